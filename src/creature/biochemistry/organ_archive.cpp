#include "creature/biochemistry/biochemistry.h"
#include "creature/biochemistry/organ.h"

// Organs keep references to loci, but look them up by their names once the creature is whole (see
// Organ::ResolveLoci): a damaged archive may let them point to anything that was read with it.

template <class Record>
void Receptor::Describe(Record& r) {
    r.Int(organ);
    r.Int(tissue);
    r.Int(locus);
    r.Int(chemical);
    r.FiniteFloat(threshold);
    r.FiniteFloat(nominal);
    r.FiniteFloat(gain);
    r.Int(flags);
    r.Reference(target);
    bool setsOwnClock = SetsOwnClock();
    r.Int(setsOwnClock);
}
PERSISTENT_RECORD(Receptor)

template <class Record>
void Emitter::Describe(Record& r) {
    r.Int(organ);
    r.Int(tissue);
    r.Int(locus);
    r.Int(chemical);
    r.FiniteFloat(threshold);
    r.FiniteFloat(rate);
    r.FiniteFloat(gain);
    r.Int(flags);
    r.Reference(source);
}

template <class Record>
void Reaction::Share::Describe(Record& r) {
    r.Float(amount);
    r.Int(chemical);
    if (!(amount >= 1 && amount <= 16)) amount = 1;
}

template <class Record>
void Reaction::Describe(Record& r) {
    for (Share& reactant : reactants)
        reactant.Describe(r);
    r.Target(rate);
    for (Share& product : products)
        product.Describe(r);
}

template <class Record>
void Organ::Describe(Record& r) {
    for (Locus* locus : {&clockRate, &lifeForceShare, &repairRate, &injury})
        r.Value(*locus);
    for (float* number : {&clock, &initialLifeForce, &shortTermLifeForce, &longTermLifeForce,
                          &longTermRateDamage, &energyCost, &zeroEnergyDamage}) {
        r.FiniteFloat(*number);
    }
    if (initialLifeForce <= 0) initialLifeForce = 1;
    r.Int(hadEnergy);
    DescribeOperations(r);
}
PERSISTENT_RECORD(Organ)

// Receptors are stored in groups, one for each locus.
void Organ::DescribeOperations(SaveRecord& r) {
    std::vector<std::size_t> groups;
    for (std::size_t i = 0; i < receptors.size(); ++i) {
        if (i == 0 || !receptors[i].SharesLocusWith(receptors[i - 1])) groups.push_back(i);
    }
    r.Int(receptors.size());
    r.Int(groups.size());
    r.Int(reactions.size());
    for (Reaction& reaction : reactions)
        reaction.Describe(r);
    groups.push_back(receptors.size());
    for (std::size_t group = 0; group + 1 < groups.size(); ++group) {
        r.Int(groups[group + 1] - groups[group]);
        for (std::size_t i = groups[group]; i < groups[group + 1]; ++i)
            r.Archive().WriteObject(&receptors[i]);
    }
    r.Int(emitters.size());
    for (Emitter& emitter : emitters)
        emitter.Describe(r);
    r.Archive().WriteObject(owner);
}

void Organ::DescribeOperations(LoadRecord& r) {
    VivarionsArchive& archive = r.Archive();
    archive.ReadCount(maxReceptors);
    std::int32_t groups = archive.ReadCount(maxReceptors);
    reactions.resize(static_cast<std::size_t>(archive.ReadCount(maxReactions)));
    for (Reaction& reaction : reactions)
        reaction.Describe(r);
    receptors.clear();
    for (; groups > 0; --groups) {
        std::int32_t left = archive.ReadInt();
        if (left < 0) throw VivarionsArchive::Exception("Organ::Read: negative vector size");
        for (; left > 0; --left) {
            const auto receptor = archive.ReadOwnObject<Receptor>();
            if (!receptor || receptors.size() == maxReceptors)
                throw VivarionsArchive::Exception("The receptors of an organ are damaged");
            AddReceptor(*receptor);
        }
    }
    emitters.resize(static_cast<std::size_t>(archive.ReadCount(maxEmitters)));
    for (Emitter& emitter : emitters)
        emitter.Describe(r);
    // The owner makes itself known (see SetOwner).
    archive.ReadOthersObject<Biochemistry>();
}
