#include "creature/biochemistry/organ.h"

#include <algorithm>

#include "creature/biochemistry/biochemistry.h"

void Organ::SetOwner(Biochemistry& itsOwner, std::int32_t itsNumber) {
    owner = &itsOwner;
    number = itsNumber;
}

bool Organ::Update(bool keptGoing) {
    if (!(longTermLifeForce > 0.5f)) return false;
    clock += keptGoing ? std::max<float>(clockRate, 0.5f) : float{clockRate};
    if (clock < 1) {
        if (UpdateOwnClock()) Age();
        return true;
    }
    clock -= 1;
    hadEnergy = ConsumeEnergy();
    if (hadEnergy) {
        RunEmitters();
        RunReactions();
    } else {
        ApplyDamage(zeroEnergyDamage);
    }
    const bool repaired = Repair();
    if (injury != 0) {
        ApplyDamage(injury * initialLifeForce / 10);
        injury = 0;
    }
    const bool worked = UpdateReceptors();
    if (hadEnergy || worked || repaired) Age();
    return true;
}

void Organ::Age() {
    constexpr float perTick = -0.00001f;
    shortTermLifeForce += shortTermLifeForce * perTick;
    longTermLifeForce += longTermLifeForce * perTick;
    lifeForceShare = shortTermLifeForce / initialLifeForce;
}

// ---- Energy and damage --------------------------------------------------------------------------

bool Organ::ConsumeEnergy() {
    if (!(owner->levels[Chemicals::energy] >= energyCost)) return false;
    const ChemicalChangeSource source{ChemicalChangeSource::energyUse, {number}};
    owner->Adjust(Chemicals::energy, -energyCost, source);
    owner->Adjust(Chemicals::spentEnergy, energyCost, source);
    return true;
}

void Organ::ApplyDamage(float damage) {
    shortTermLifeForce = std::max(0.0f, shortTermLifeForce - damage);
    lifeForceShare = shortTermLifeForce / initialLifeForce;
    owner->Adjust(Chemicals::injury, damage / initialLifeForce,
                  {ChemicalChangeSource::injury, {number}});
}

// True when there was something to repair. Part of the damage becomes permanent in any case.
bool Organ::Repair() {
    const float damage = longTermLifeForce - shortTermLifeForce;
    longTermLifeForce -= longTermRateDamage * damage;
    if (hadEnergy) {
        const float repaired = repairRate * damage;
        shortTermLifeForce += repaired;
        owner->Adjust(Chemicals::injury, -(repaired / initialLifeForce),
                      {ChemicalChangeSource::repair, {number}});
    }
    lifeForceShare = shortTermLifeForce / initialLifeForce;
    return hadEnergy && damage > 0.5f;
}

// ---- Operations ---------------------------------------------------------------------------------

void Organ::RunEmitters() {
    std::int32_t index = -1;
    for (Emitter& emitter : emitters) {
        ++index;
        if (emitter.suppressed) continue;
        emitter.clock += emitter.rate;
        if (!(emitter.clock > 1)) continue;
        emitter.clock -= 1;
        float value = *emitter.source;
        if (emitter.flags & Emitter::inverted) value = 1 - value;
        if (value == 0) continue;
        value -= emitter.threshold;
        if (!(value > 0)) continue;
        if (emitter.chemical != 0) {
            owner->Adjust(emitter.chemical,
                          emitter.flags & Emitter::digital ? emitter.gain : value * emitter.gain,
                          {ChemicalChangeSource::emitter, {number, index}});
        }
        if (emitter.flags & Emitter::clearsSource) *emitter.source = 0;
    }
}

void Organ::RunReactions() {
    const auto portion = [this](const Reaction::Share& reactant) {
        return reactant.chemical == 0
                   ? 1.0f
                   : owner->levels[static_cast<std::size_t>(reactant.chemical)] / reactant.amount;
    };
    std::int32_t index = -1;
    for (Reaction& reaction : reactions) {
        ++index;
        if (reaction.suppressed) continue;
        const float first = portion(reaction.reactants[0]);
        const float second = portion(reaction.reactants[1]);
        const float scarcer = std::min(first, second);
        if (scarcer == 0) continue;
        const float turned = scarcer * reaction.GetFactor();
        const ChemicalChangeSource source{ChemicalChangeSource::reaction, {number, index}};
        for (const Reaction::Share& reactant : reaction.reactants) {
            if (reactant.chemical != 0)
                owner->Adjust(reactant.chemical, -(reactant.amount * turned), source);
        }
        for (const Reaction::Share& product : reaction.products) {
            if (product.chemical != 0)
                owner->Adjust(product.chemical, product.amount * turned, source);
        }
    }
}

float Reaction::GetFactor() {
    if (rate != rateOfFactor) {
        factor = 1 - GetDecay((1 - rate) * 32);
        rateOfFactor = rate;
    }
    return factor;
}

bool Organ::UpdateReceptors() {
    bool worked = false;
    for (std::size_t next = 0; next < receptors.size();)
        worked |= SetLocus(next, true);
    return worked;
}

// Between its ticks an organ only listens to what sets its clock.
bool Organ::UpdateOwnClock() {
    bool worked = false;
    for (std::size_t next = firstOfClock; next < endOfClock;) {
        if (receptors[next].SetsOwnClock()) {
            worked |= SetLocus(next, false);
        } else {
            ++next;
        }
    }
    return worked;
}

// Takes the receptors of one locus, from the given one on, and goes behind the last of them. False
// when none of them has a chemical to read; the locus is set to 0 then, or left alone.
bool Organ::SetLocus(std::size_t& next, bool evenWithoutChemical) {
    struct Sum {
        float value = 0;
        int count = 0;
        void Add(float more) {
            value += more;
            ++count;
        }
        float Average() const { return value / static_cast<float>(count); }
    } nominal, raising, lowering;
    const Receptor& first = receptors[next];
    for (; next < receptors.size() && receptors[next].SharesLocusWith(first); ++next) {
        const Receptor& receptor = receptors[next];
        if (receptor.chemical == 0) continue;
        float signal = std::max(0.0f, owner->levels[receptor.chemical] - receptor.threshold);
        if (signal != 0) {
            signal = receptor.flags & Receptor::digital ? receptor.gain : signal * receptor.gain;
        }
        nominal.Add(receptor.nominal);
        (receptor.flags & Receptor::lowers ? lowering : raising).Add(signal);
    }
    float value = nominal.count > 0 ? nominal.Average() : 0;
    if (raising.count > 0) value = std::min(1.0f, value + raising.Average());
    if (lowering.count > 0) value = std::max(0.0f, value - lowering.Average());
    if (first.SetsDeath()) value = lowering.value < nominal.value + raising.value ? 1 : 0;
    if (nominal.count > 0 || evenWithoutChemical) *first.target = value;
    return nominal.count > 0;
}
