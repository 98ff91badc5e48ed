// What a brain does while its creature dreams.

#include <utility>

#include "creature/brain/brain.h"
#include "creature/monitor.h"

void Brain::SetDreaming(bool flag) {
    dreaming = flag;
    if (flag) {
        SetChemical(dreamStartChemical, 1);
        SetChemical(dreamChemical, 0);
        UpdateComponents();
        SetChemical(dreamStartChemical, 0);
        SetChemical(dreamChemical, 1);
    } else {
        SetChemical(dreamStartChemical, 0);
        SetChemical(dreamChemical, 0);
    }
}

void Brain::SetChemical(std::uint8_t chemical, float level) {
    const float change = level - chemicals[chemical];
    chemicals[chemical] = level;
    if (monitor) monitor->RecordChemicalChange(chemical, change);
}

// Friends and foes are remembered by their neurons' states, which a dream must not wipe out.
void Brain::Dream() {
    Lobe& friends = GetLobeFromToken("forf");
    std::vector<float> remembered;
    for (std::int32_t i = 0; i < friends.GetNeuronCount(); ++i)
        remembered.push_back(friends.State(i, 0));
    if (!instincts.empty()) {
        ReplayInstinct();
    } else if (GetLobeFromToken("driv").HasNeuron(knowledgePosition)) {
        TestDrive();
    }
    for (std::int32_t i = 0; i < friends.GetNeuronCount(); ++i)
        friends.State(i, 0) = remembered[i];
}

void Brain::ClearActivity() {
    for (Lobe* lobe : lobes) {
        for (std::int32_t i = 0; i < lobe->GetNeuronCount(); ++i)
            lobe->State(i, 0) = 0;
    }
}

void Brain::TestDrive() {
    ClearActivity();
    const auto exciteAll = [&](std::string_view token, float amount) {
        Lobe& lobe = GetLobeFromToken(token);
        for (std::int32_t i = 0; i < lobe.GetNeuronCount(); ++i)
            lobe.AddInput(i, amount);
    };
    exciteAll("noun", 0.5f);
    exciteAll("visn", 0.1f);
    AddLobeInput("driv", knowledgePosition, 1);
    UpdateComponents();

    const Lobe& decisions = GetLobeFromToken("decn");
    const std::int32_t decision = decisions.GetWinner();
    const Knowledge found{GetLobeFromToken("attn").GetWinner(), decision,
                          decisions.HasNeuron(decision) ? decisions.State(decision, 0) : 0};
    if (std::cmp_less(knowledgePosition, knowledge.size())) knowledge[knowledgePosition] = found;
    if (monitor) {
        monitor->RecordKnowledge(knowledgePosition, found.attention, found.decision,
                                 found.strength);
    }
    if (++knowledgePosition == GetLobeFromToken("driv").GetNeuronCount()) {
        dreaming = false;
        knowledgePosition = 0;
    }
    ClearActivity();
}

// The reward comes a pass after the situation, as it does in life.
void Brain::ReplayInstinct() {
    const std::unique_ptr<Instinct> instinct = std::move(instincts.back());
    instincts.pop_back();
    ClearActivity();
    for (const Instinct::Input& input : instinct->inputs) {
        const std::int32_t neuron = input.GetNeuron();
        if (input.lobeToken == "noun") {
            AddLobeInput("visn", neuron, 0.1f);
            AddLobeInput("smel", neuron, 1);
        }
        AddLobeInput(input.lobeToken, neuron, 1);
    }
    AddLobeInput("verb", instinct->decision, 1);
    UpdateComponents();
    const std::int32_t winner = GetLobeFromToken("decn").GetWinner();
    const bool rewarded = winner == instinct->decision;
    if (rewarded) {
        AddLobeInput("resp", instinct->drive, instinct->amount * 0.5f);
        UpdateComponents();
    }
    if (!monitor) return;
    InstinctReport report = instinct->GetDetails();
    report.rewarded = rewarded;
    report.decisionWinner = winner;
    report.stillQueued = static_cast<std::int32_t>(instincts.size());
    monitor->RecordInstinct(report);
}
