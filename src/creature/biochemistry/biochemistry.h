#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <iosfwd>
#include <memory>
#include <vector>

#include "creature/biochemistry/fairness.h"
#include "creature/biochemistry/organ.h"
#include "creature/faculty.h"
#include "creature/monitor.h"

// Chemicals that the engine knows. What the others mean is up to the genome. Wherever a chemical is
// named, 0 stands for none.
namespace Chemicals {
inline constexpr std::size_t count = 256;
inline constexpr std::int32_t energy = 35;
inline constexpr std::int32_t spentEnergy = 36;
inline constexpr std::int32_t progesterone = 48;
inline constexpr std::int32_t firstAntigen = 82;
inline constexpr std::size_t antigenCount = 8;
inline constexpr std::int32_t life = 125;
inline constexpr std::int32_t injury = 127;
inline constexpr std::int32_t firstDrive = 148;
inline constexpr std::int32_t firstSmell = 165;
inline constexpr std::int32_t smellCount = 20;  // of as many properties of rooms
inline bool Exists(std::int32_t chemical) {
    return chemical >= 0 && static_cast<std::size_t>(chemical) < count;
}
}  // namespace Chemicals

// Drives that the engine knows, likewise.
namespace Drives {
inline constexpr std::int32_t sleepiness = 7;
inline constexpr std::int32_t loneliness = 8;
inline constexpr std::int32_t fear = 10;
inline constexpr std::int32_t anger = 12;
inline constexpr std::int32_t friendliness = 13;
}  // namespace Drives

// The nearest value from 0 to 1; no number at all gives 0.
inline float ToLevel(float value) {
    return std::min(1.0f, std::max(0.0f, value));
}

// What is left of a chemical after one update when half of it is left after 2.2^exponent of them.
float GetDecay(float exponent);

// Doses chemicals by the states of neurons.
struct Neuroemitter {
    struct Output {
        float amount = 0;
        std::uint8_t chemical = 0;
        bool suppressed = false;  // makes energy for nothing (see MetabolicFairness)
    };

    template <class Record>
    void Describe(Record& record);

    float rate = 0;
    float clock = 0;
    std::array<float*, 3> inputs{};  // null counts as 1
    std::array<Output, 4> outputs;
};

// The blood of a creature, and what works on it. Chemicals decay, each at its own pace; organs turn
// them into each other and tie them to the loci of brain and body.
class Biochemistry : public Faculty {
public:
    static constexpr std::size_t maxOrgans = 128;
    static constexpr std::size_t maxNeuroemitters = 128;

    PERSISTENT_MEMBERS(Biochemistry)

    void SetInterfaces(AgentFacultyInterface& itsAgent,
                       CreatureFacultyInterface& itsCreature) override;
    void Update() override;
    void UpdateFairness();  // analyses the metabolism when the world has changed its mind
    void ReadFromGenome(Genome& genome) override;

    // Adds to a chemical, as far as it goes, and returns by how much it has changed. A monitor
    // takes that for the doing of its present source.
    float Adjust(std::int32_t chemical, float amount) {
        return SetLevel(chemical, levels[static_cast<std::size_t>(chemical)] + amount);
    }
    float Adjust(std::int32_t chemical, float amount, const ChemicalChangeSource& source) {
        const CreatureMonitor::SourceScope scope(monitor, source);
        return Adjust(chemical, amount);
    }
    float SetLevel(std::int32_t chemical, float value) {
        float& level = levels[static_cast<std::size_t>(chemical)];
        const float before = level;
        level = ToLevel(value);
        if (monitor) monitor->AddChemicalChange(chemical, level - before);
        return level - before;
    }

    // All chemicals as a file, which scripts save and load with a brain. What is no such file
    // changes nothing.
    void WriteDump(std::ostream& stream) const;
    bool ReadDump(std::istream& stream);

    CreatureFacultyInterface& GetCreature() { return *creature; }
    float* GetCreatureLocusAddress(const LocusName& name) {
        return creature->GetLocusAddress(name);
    }

    std::array<float, Chemicals::count> levels{};  // 0 to 1; the brain knows their address
    std::array<float, Chemicals::count> decays{};  // what an update leaves of each, 0 to 1
    std::vector<Neuroemitter> neuroemitters;
    std::vector<std::unique_ptr<Organ>> organs;  // the first one is the body

    // Whether the last analysis of the metabolism found that fairness is wanted, and what it
    // suppressed.
    bool isFair = false;
    std::vector<MetabolicFairness::SuppressedOperation> suppressed;

private:
    void FireNeuroemitters();
    void Decay();

    void ReadNeuroemitters(Genome& genome);
    void ReadHalfLives(Genome& genome);
    void ReadInitialLevels(Genome& genome);
    void ReadOrgans(Genome& genome);
    void AddOrgan(std::unique_ptr<Organ> organ);
    float* GetNeuronAddress(std::int32_t tissue, std::int32_t neuron);

    void DescribeOrgans(SaveRecord& record);
    void DescribeOrgans(LoadRecord& record);
    void DropForeignInputs();
};
