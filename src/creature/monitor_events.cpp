#include "creature/monitor_events.h"

#include <algorithm>
#include <charconv>

namespace {

template <class Float>
std::string NumberText(Float value, int digits) {
    char text[40];
    const auto end =
        std::to_chars(text, text + sizeof text, value, std::chars_format::general, digits);
    return std::string(text, end.ptr);
}

}  // namespace

void MonitorReply::AppendText(std::string_view value) {
    text += value;
    text += '|';
    ++fields;
}
void MonitorReply::AppendInt(std::int32_t value) {
    AppendText(std::to_string(value));
}
void MonitorReply::AppendUnsigned(std::uint32_t value) {
    AppendText(std::to_string(value));
}
void MonitorReply::AppendFloat(float value) {
    AppendText(NumberText(value, 9));
}
void MonitorReply::AppendDouble(double value) {
    AppendText(NumberText(value, 17));
}

void MonitorReply::AppendInstinct(const InstinctReport& instinct) {
    for (const InstinctReport::Input& input : instinct.inputs) {
        std::string lobe = input.lobe;
        // Genomes may call their lobes anything.
        std::replace_if(
            lobe.begin(), lobe.end(),
            [](char character) { return character < '!' || character > '~' || character == '|'; },
            '?');
        AppendText(lobe);
        AppendInt(input.stored);
        AppendInt(input.neuron);
    }
    AppendInt(instinct.decision);
    AppendInt(instinct.drive);
    AppendFloat(instinct.amount);
}

void MonitorReply::AppendClassifier(const Classifier& type) {
    for (const std::uint32_t number : {type.family, type.genus, type.species})
        AppendInt(static_cast<std::int32_t>(number));
}

void MonitorReply::AppendEvent(const StimulusEvent& event) {
    Append(event.stimulusNumber, event.fromId);
    AppendClassifier(event.from);
    Append(event.scriptNumber, event.nounId, event.nounStim, event.verbId, event.verbStim,
           event.features, event.strength, event.noLearning, event.outcome, event.nounForced,
           event.verbForced);
    for (const StimulusEvent::ChemicalChange& change : event.chemicals) {
        Append(change.chemical, change.amount, change.change, change.outcome, change.drive,
               change.expectedScript, change.actualScript);
    }
}

void MonitorReply::AppendEvent(const DecisionEvent& event) {
    Append(event.oldDecision, event.newDecision, event.winner, event.forced, event.itId,
           event.attention, event.outcome, event.script, event.neuronCount);
    for (std::int32_t i = 0; i < event.neuronCount; ++i)
        AppendFloat(event.neurons[static_cast<std::size_t>(i)]);
}

void MonitorReply::AppendEvent(const AttentionEvent& event) {
    Append(event.oldAttention, event.newAttention, event.oldItId, event.newItId);
    AppendClassifier(event.it);
    Append(event.forced, event.notVisible);
}

void MonitorReply::AppendEvent(const InvoluntaryActionEvent& event) {
    Append(event.action, event.chance, event.started);
}

void MonitorReply::AppendEvent(const LifeStateEvent& event) {
    Append(event.oldState, event.newState, event.cause);
}

void MonitorReply::AppendEvent(const AgeingEvent& event) {
    Append(event.oldStage, event.newStage);
}

void MonitorReply::AppendEvent(const InstinctReport& event) {
    AppendInstinct(event);
    Append(event.rewarded, event.decisionWinner, event.stillQueued);
}

void MonitorReply::AppendEvent(const KnowledgeEvent& event) {
    Append(event.drive, event.attention, event.decision, event.strength);
}

void MonitorReply::AppendEvent(const ChemicalEvent& event) {
    Append(event.chemical, event.amount, event.change);
}

void MonitorReply::AppendEvent(const DriveEvent& event) {
    Append(event.drive, event.chemical, event.amount, event.change);
    for (const std::int32_t number : event.result)
        AppendInt(number);
}

void MonitorReply::AppendEvent(const ReinforcementReport& event) {
    Append(event.tract, event.setting, event.chemical, event.concentration, event.threshold,
           event.rate, event.changeCount, event.changeSum, event.listed);
    for (std::int32_t i = 0; i < event.listed; ++i) {
        const ReinforcementReport::Change& change = event.changes[static_cast<std::size_t>(i)];
        Append(change.dendrite, change.source, change.destination, change.sourceActivity,
               change.before, change.after);
    }
}
