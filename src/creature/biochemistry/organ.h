#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "creature/locus.h"
#include "foundation/persistent_object.h"
#include "foundation/record.h"

class Biochemistry;
class Genome;

// Sets a locus by the level of a chemical. Several receptors may set one locus together.
class Receptor : public PersistentObject {
public:
    enum Flags : std::uint8_t { lowers = 1, digital = 2 };

    Receptor() = default;
    // From the data of a gene; the last reaction is the one whose gene stands before it.
    Receptor(Genome& genome, std::int32_t lastReaction);
    PERSISTENT_MEMBERS(Receptor)

    bool SharesLocusWith(const Receptor& other) const {
        return organ == other.organ && tissue == other.tissue && locus == other.locus;
    }
    bool SetsOwnClock() const { return organ == LocusName::ownOrgan && locus == 0; }
    bool SetsDeath() const {
        return organ == LocusName::creature && tissue == LocusName::immune && locus == 0;
    }

    float* target = nullptr;
    float threshold = 0;
    float nominal = 0;
    float gain = 0;
    std::int16_t tissue = 0;  // a reaction's number where the organ is ownReactions
    std::uint8_t organ = 0;
    std::uint8_t locus = 0;
    std::uint8_t chemical = 0;
    std::uint8_t flags = 0;
};

// Adds to a chemical by the value of a locus.
struct Emitter {
    enum Flags : std::uint8_t { clearsSource = 1, digital = 2, inverted = 4 };

    Emitter() = default;
    explicit Emitter(Genome& genome);
    template <class Record>
    void Describe(Record& record);

    bool HasEndsOf(const Emitter& other) const {
        return organ == other.organ && tissue == other.tissue && locus == other.locus &&
               chemical == other.chemical;
    }

    float* source = nullptr;
    float clock = 0;
    float rate = 1;
    float threshold = 0;
    float gain = 0;
    std::uint8_t organ = 0;
    std::uint8_t tissue = 0;
    std::uint8_t locus = 0;
    std::uint8_t chemical = 0;
    std::uint8_t flags = 0;
    bool suppressed = false;  // makes energy for nothing (see MetabolicFairness)
};

// Turns up to two chemicals into up to two others.
struct Reaction {
    struct Share {
        float amount = 1;  // 1 to 16
        std::uint8_t chemical = 0;

        template <class Record>
        void Describe(Record& record);
    };

    Reaction() = default;
    explicit Reaction(Genome& genome);
    template <class Record>
    void Describe(Record& record);

    float GetFactor();

    Share reactants[2];
    Share products[2];
    float rate = 0;  // a locus; 1 is the fastest
    // What part of the scarcer reactant goes in one tick, and the rate for which that was worked
    // out.
    float factor = 0;
    float rateOfFactor = -1;
    bool suppressed = false;
};

// A part of the body that works on the creature's chemicals. It ticks by a clock of its own and
// pays each tick with energy. Damage wears it out, and then it stands still for good.
//
// Its receptors and emitters know the addresses of their loci: it can't be copied or moved.
class Organ : public PersistentObject, public ChemicallyActive {
public:
    static constexpr std::size_t maxReceptors = 128;
    static constexpr std::size_t maxEmitters = 128;
    static constexpr std::size_t maxReactions = 127;

    Organ() = default;
    explicit Organ(Genome& genome);  // from the data of an organ gene
    Organ(const Organ&) = delete;
    Organ& operator=(const Organ&) = delete;
    PERSISTENT_MEMBERS(Organ)

    // Its place among the organs of its creature. Before anything below.
    void SetOwner(Biochemistry& itsOwner, std::int32_t itsNumber);
    // Adds what stands behind the organ's own gene, and leaves the genome where it was.
    void ReadGenes(Genome& genome);
    // Looks all loci up again.
    void ResolveLoci();
    float* GetLocusAddress(const LocusName& name) override;

    // False when the organ has failed. One that is kept going ticks at every other update at least.
    bool Update(bool keptGoing);
    void ApplyDamage(float damage);

    // ---- Loci -----------------------------------------------------------------------------------

    Locus clockRate{0.5f};
    Locus repairRate;
    Locus injury;                // of the next tick
    Locus lifeForceShare{0.5f};  // short-term life force by the initial one

    // ---- Life force -----------------------------------------------------------------------------

    float initialLifeForce = 500000;
    float shortTermLifeForce = 500000;  // lowered by damage, raised by repair
    float longTermLifeForce = 500000;   // what repair can reach; the organ fails at 0.5
    float longTermRateDamage = 10.0f / 255;
    float energyCost = 0;  // of one tick
    float zeroEnergyDamage = 3906.25f;
    bool hadEnergy = true;

    // ---- Operations -----------------------------------------------------------------------------

    std::vector<Receptor> receptors;  // those of one locus side by side
    std::vector<Emitter> emitters;
    std::vector<Reaction> reactions;

private:
    void AddReceptor(const Receptor& receptor);
    void AddEmitter(const Emitter& emitter);
    void RecomputeEnergyCost();

    bool ConsumeEnergy();
    bool Repair();
    void RunEmitters();
    void RunReactions();
    bool UpdateReceptors();
    bool UpdateOwnClock();
    bool SetLocus(std::size_t& next, bool evenWithoutChemical);
    void Age();

    void DescribeOperations(SaveRecord& record);
    void DescribeOperations(LoadRecord& record);

    Biochemistry* owner = nullptr;
    std::int32_t number = -1;
    float clock = 0;
    // The receptors from the first to behind the last of those that set the organ's own clock
    std::size_t firstOfClock = 0;
    std::size_t endOfClock = 0;
};
