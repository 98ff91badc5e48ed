#include "creature/biochemistry/biochemistry.h"

#include <cmath>
#include <limits>

#include "creature/life_faculty.h"

// Worked out in double precision and rounded once, so that every machine gets the same result.
float GetDecay(float exponent) {
    return static_cast<float>(std::exp2(-1 / std::pow(2.2, double{exponent})));
}

void Biochemistry::Update() {
    UpdateFairness();
    FireNeuroemitters();
    // Where fairness is wanted, nobody who was born can live by slowing his body down or by
    // outliving it.
    const bool isHeldToAccount = isFair && creature->GetLifeFaculty().born && !organs.empty();
    for (const std::unique_ptr<Organ>& organ : organs)
        organ->Update(isHeldToAccount && organ == organs.front());
    if (isHeldToAccount && !(organs.front()->longTermLifeForce > 0.5f)) {
        *GetCreatureLocusAddress({LocusName::receptor, LocusName::creature, LocusName::immune, 0}) =
            1;
    }
    Decay();
}

void Biochemistry::UpdateFairness() {
    if (isFair != MetabolicFairness::IsWanted()) MetabolicFairness::Analyse(*this);
}

void Biochemistry::FireNeuroemitters() {
    const float* spare = creature->GetSpareLocus();
    std::int32_t index = -1;
    for (Neuroemitter& neuroemitter : neuroemitters) {
        ++index;
        neuroemitter.clock += neuroemitter.rate;
        if (!(neuroemitter.clock > 1)) continue;
        neuroemitter.clock -= 1;
        float value = 1;
        for (const float* input : neuroemitter.inputs) {
            if (input && input != spare) value *= *input;
        }
        for (const Neuroemitter::Output& output : neuroemitter.outputs) {
            if (output.chemical == 0 || output.suppressed) continue;
            Adjust(output.chemical, output.amount * value,
                   {ChemicalChangeSource::neuroEmitter, {index}});
        }
    }
}

// A chemical that is all but gone is gone. Otherwise it would stay for good at the smallest numbers
// there are, with which processors are slow, and reactions would go on with it.
void Biochemistry::Decay() {
    const auto remainder = [this](std::size_t chemical) {
        const float left = levels[chemical] * decays[chemical];
        return left < std::numeric_limits<float>::min() ? 0 : left;
    };
    if (!monitor) {
        for (std::size_t i = 0; i < levels.size(); ++i)
            levels[i] = remainder(i);
        return;
    }
    const CreatureMonitor::SourceScope scope(monitor, {ChemicalChangeSource::decay});
    for (std::size_t i = 0; i < levels.size(); ++i)
        SetLevel(static_cast<std::int32_t>(i), remainder(i));
}

float* Biochemistry::GetNeuronAddress(std::int32_t tissue, std::int32_t neuron) {
    constexpr std::int32_t lociOfNeuron = 4;
    return GetCreatureLocusAddress(
        {LocusName::emitter, LocusName::brain, tissue, neuron * lociOfNeuron});
}
