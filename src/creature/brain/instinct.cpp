#include "creature/brain/instinct.h"

#include <cmath>

#include "creature/brain/brain.h"
#include "creature/brain/brain_gene.h"
#include "creature/creature_tables.h"

std::int32_t ActionScriptToNeuron(std::int32_t script) {
    const auto& decisions = CreatureTables::Instance().decisionOfActionScript;
    const auto found = decisions.find(script);
    return found == decisions.end() ? -1 : found->second;
}

std::int32_t Instinct::Input::GetNeuron() const {
    if (lobeToken == noLobe) return -1;
    return lobeToken == "verb" ? ActionScriptToNeuron(neuron) : neuron;
}

// A dream excites what creatures hear and see in place of what they decide.
Instinct::Instinct(BrainGene gene, Brain& owner) : brain(&owner) {
    for (Input& input : inputs) {
        const int tissue = gene.ReadByte() - 1;
        input.neuron = gene.ReadByte();
        for (const Lobe* lobe : owner.GetLobes()) {
            if (lobe->tissue != tissue) continue;
            input.lobeToken = LobeTokenText(lobe->token);
            break;
        }
        if (input.lobeToken == "decn") input.lobeToken = "verb";
        if (input.lobeToken == "attn") input.lobeToken = "noun";
    }
    decision = ActionScriptToNeuron(gene.ReadByte());
    drive = gene.ReadByte();
    amount = static_cast<float>(gene.ReadByte() % 249) / 124.0f - 1.0f;
}

InstinctReport Instinct::GetDetails() const {
    InstinctReport report;
    for (std::size_t i = 0; i < inputs.size(); ++i)
        report.inputs[i] = {inputs[i].lobeToken, inputs[i].neuron, inputs[i].GetNeuron()};
    report.decision = decision;
    report.drive = drive;
    report.amount = amount;
    return report;
}

template <class Record>
void Instinct::Describe(Record& r) {
    r.Others(brain);
    for (Input& input : inputs) {
        r.Int(input.neuron);
        r.Text(input.lobeToken);
    }
    r.Int(decision);
    r.Int(drive);
    r.Float(amount);
    std::int32_t reserved = 0;
    r.Int(reserved);
    if constexpr (Record::Reading()) {
        if (!std::isfinite(amount)) amount = 0;
    }
}
PERSISTENT_RECORD(Instinct)
