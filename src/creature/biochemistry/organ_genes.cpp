#include <algorithm>

#include "creature/biochemistry/biochemistry.h"
#include "creature/biochemistry/organ.h"
#include "heredity/genome.h"

namespace {

float ReadShare(Genome& genome) {
    return static_cast<float>(genome.ReadByte()) / 255;
}

Reaction::Share ReadReactionShare(Genome& genome) {
    const std::uint8_t amount = genome.ReadByte();
    Reaction::Share share;
    share.amount = static_cast<float>(amount >= 1 && amount <= 16 ? amount : (amount & 15) + 1);
    share.chemical = genome.ReadByte();
    return share;
}

}  // namespace

Receptor::Receptor(Genome& genome, std::int32_t lastReaction) {
    organ = genome.ReadByte() & 3;
    tissue = genome.ReadByte();
    if (organ == LocusName::ownReactions) tissue = static_cast<std::int16_t>(lastReaction);
    locus = genome.ReadByte();
    chemical = genome.ReadByte();
    threshold = ReadShare(genome);
    nominal = ReadShare(genome);
    gain = ReadShare(genome);
    flags = genome.ReadByte();
}

Emitter::Emitter(Genome& genome) {
    organ = genome.ReadByte() % 3;
    tissue = genome.ReadByte();
    locus = genome.ReadByte();
    chemical = genome.ReadByte();
    threshold = ReadShare(genome);
    rate = 1 / static_cast<float>(std::max<std::uint8_t>(1, genome.ReadByte()));
    gain = ReadShare(genome);
    flags = genome.ReadByte();
}

Reaction::Reaction(Genome& genome) {
    for (Share* share : {&reactants[0], &reactants[1], &products[0], &products[1]})
        *share = ReadReactionShare(genome);
    rate = 1 - ReadShare(genome);
}

Organ::Organ(Genome& genome) {
    clockRate = ReadShare(genome);
    longTermRateDamage = ReadShare(genome);
    lifeForceShare = std::max(ReadShare(genome), 1.0f / 255);
    initialLifeForce = lifeForceShare * 1000000;
    shortTermLifeForce = longTermLifeForce = initialLifeForce;
    clock = ReadShare(genome);
    zeroEnergyDamage = initialLifeForce * ReadShare(genome) / 255;
}

// Receptors may set the rate of a reaction: of the last one whose gene stands before theirs.
void Organ::ReadGenes(Genome& genome) {
    const auto beginning = genome.GetPlace();
    std::int32_t reaction = -1;
    while (true) {
        const auto place = genome.GetPlace();
        while (receptors.size() < maxReceptors &&
               genome.SeekGeneBefore(Genes::receptor, {Genes::reaction, Genes::organ})) {
            AddReceptor(Receptor(genome, reaction));
        }
        genome.SetPlace(place);
        if (reactions.size() == maxReactions ||
            !genome.SeekGeneBefore(Genes::reaction, {Genes::organ})) {
            break;
        }
        reaction = static_cast<std::int32_t>(reactions.size());
        reactions.emplace_back(genome);
    }
    genome.SetPlace(beginning);
    while (emitters.size() < maxEmitters && genome.SeekGeneBefore(Genes::emitter, {Genes::organ})) {
        AddEmitter(Emitter(genome));
    }
    genome.SetPlace(beginning);
    RecomputeEnergyCost();
    ResolveLoci();
}

void Organ::AddReceptor(const Receptor& receptor) {
    const auto sharesLocus = [&](const Receptor& other) { return other.SharesLocusWith(receptor); };
    const auto last = std::find_if(receptors.rbegin(), receptors.rend(), sharesLocus);
    receptors.insert(last == receptors.rend() ? receptors.end() : last.base(), receptor);
}

// A later gene for the same locus and chemical replaces the earlier one.
void Organ::AddEmitter(const Emitter& emitter) {
    const auto known = std::find_if(emitters.begin(), emitters.end(),
                                    [&](const Emitter& other) { return other.HasEndsOf(emitter); });
    if (known == emitters.end()) {
        emitters.push_back(emitter);
        return;
    }
    const float clockBefore = known->clock;
    *known = emitter;
    known->clock = clockBefore;
}

void Organ::RecomputeEnergyCost() {
    const std::size_t operations = receptors.size() + emitters.size() + reactions.size();
    energyCost = static_cast<float>(static_cast<double>(operations) / 2550 + 0.0078);
}

void Organ::ResolveLoci() {
    firstOfClock = endOfClock = 0;
    for (std::size_t i = 0; i < receptors.size(); ++i) {
        Receptor& receptor = receptors[i];
        receptor.target =
            GetLocusAddress({LocusName::receptor, receptor.organ, receptor.tissue, receptor.locus});
        if (!receptor.SetsOwnClock()) continue;
        if (endOfClock == 0) firstOfClock = i;
        endOfClock = i + 1;
    }
    for (Emitter& emitter : emitters) {
        emitter.source =
            GetLocusAddress({LocusName::emitter, emitter.organ, emitter.tissue, emitter.locus});
    }
}

float* Organ::GetLocusAddress(const LocusName& name) {
    if (name.organ == LocusName::ownReactions) {
        const auto reaction = static_cast<std::size_t>(name.tissue);
        if (name.tissue >= 0 && reaction < reactions.size()) return &reactions[reaction].rate;
    } else if (name.organ == LocusName::ownOrgan) {
        const bool read = name.kind != LocusName::receptor;
        Locus* const loci[] = {&clockRate, &repairRate, read ? &lifeForceShare : &injury};
        if (name.locus >= 0 && name.locus < 3) return loci[name.locus]->GetAddress();
    }
    return owner->GetCreatureLocusAddress(name);
}
