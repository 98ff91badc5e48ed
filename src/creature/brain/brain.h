#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "creature/brain/instinct.h"
#include "creature/brain/lobe.h"
#include "creature/brain/tract.h"
#include "creature/faculty.h"

// The faculty that thinks. The others write into the inputs of its lobes and read which neurons
// won; what lies between is inherited and learnt. While the creature dreams, the brain replays its
// instincts instead, and then tries out what it would do about each drive.
class Brain : public Faculty {
public:
    static constexpr std::size_t maxLobes = 255;  // and as many tracts
    static constexpr std::size_t maxInstincts = 255;
    // Neurons and dendrites together: a hundred times as many as any creature has. A genome that
    // somebody has made to do harm could otherwise hold up the game with every thought.
    static constexpr std::size_t maxParts = 250'000;

    // What the creature would do about a drive, as its last dream showed.
    struct Knowledge {
        std::int32_t attention = -1;
        std::int32_t decision = -1;
        float strength = 0;
    };

    // Reads the chemicals of dreaming from the catalogue, and throws when they aren't there.
    Brain();
    PERSISTENT_MEMBERS(Brain)

    void SetInterfaces(AgentFacultyInterface& itsAgent,
                       CreatureFacultyInterface& itsCreature) override;
    void Update() override;
    void ReadFromGenome(Genome& genome) override;
    // Of each neuron, the first four states are loci.
    float* GetLocusAddress(const LocusName& name) override;
    // The creature's 256 chemicals, which the brain reads and, for dreams, changes.
    void SetChemicals(float* concentrations);

    // Components. For a token that no lobe bears there is one without neurons.
    Lobe& GetLobeFromToken(std::uint32_t token);
    Lobe& GetLobeFromToken(std::string_view token) { return GetLobeFromToken(LobeToken(token)); }
    void AddLobeInput(std::string_view token, std::int32_t neuron, float amount) {
        GetLobeFromToken(token).AddInput(neuron, amount);
    }
    const std::vector<Lobe*>& GetLobes() const { return lobes; }
    const std::vector<Tract*>& GetTracts() const { return tracts; }
    std::size_t CountParts() const;

    // Dreams
    void SetDreaming(bool flag);
    bool IsDreaming() const { return dreaming; }
    // Does nothing when there are too many already.
    void AddInstinct(std::unique_ptr<Instinct> instinct);
    const std::vector<std::unique_ptr<Instinct>>& GetInstincts() const { return instincts; }
    const std::vector<Knowledge>& GetKnowledge() const { return knowledge; }

private:
    void ReadLobes(Genome& genome);
    void ReadTracts(Genome& genome);
    void SortComponents();
    void UpdateComponents();
    void CheckParts() const;

    void Dream();
    void ReplayInstinct();
    void TestDrive();
    void ClearActivity();
    void SetChemical(std::uint8_t chemical, float level);

    std::vector<std::unique_ptr<BrainComponent>> components;  // in the order of their updates
    std::vector<Lobe*> lobes;                                 // in that of their genes
    std::vector<std::uint32_t> tokens;                        // theirs, once somebody has asked
    std::vector<Tract*> tracts;
    float* chemicals = BrainComponent::noChemicals.data();

    bool dreaming = false;
    std::uint8_t dreamChemical;                        // is there while the creature dreams
    std::uint8_t dreamStartChemical;                   // is there for the first update of a dream
    std::vector<std::unique_ptr<Instinct>> instincts;  // the last one is dreamt first
    std::vector<Knowledge> knowledge;                  // by drives
    std::int32_t knowledgePosition = 0;                // the drive to test next
};
