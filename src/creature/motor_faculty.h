#pragma once

#include <array>
#include <cstdint>

#include "creature/faculty.h"
#include "script/classifier.h"

struct DecisionEvent;

// Turns what the brain attends to and decides into scripts that run on the creature.
class MotorFaculty : public Faculty {
public:
    static constexpr std::int32_t none = -1;
    static constexpr std::size_t involuntaryActionCount = 8;

    // What the body does by itself, such as a sneeze, when its chemistry wants it.
    struct InvoluntaryAction {
        Locus chance;
        std::uint8_t latency = 0;  // updates during which it can't happen again
    };

    // Whether it is done to somebody or something.
    static bool NeedsIt(std::int32_t decision);
    static std::int32_t DecisionOfNeuron(std::int32_t neuron);

    void Update() override;
    float* GetLocusAddress(const LocusName& name) override;
    PERSISTENT_MEMBERS(MotorFaculty)

    std::int32_t attention = none;  // a category of agents
    std::int32_t decision = none;
    std::int32_t involuntary = none;  // the one that goes on
    // Strong stimuli set these over the head of the brain, and weaker ones take them back.
    std::int32_t forcedAttention = none;
    std::int32_t forcedDecision = none;
    std::array<InvoluntaryAction, involuntaryActionCount> involuntaryActions;

private:
    bool UpdateAttention();  // true when _IT_ is another one now
    bool IsBusyWithInvoluntaryAction();
    std::int32_t ChooseInvoluntaryAction();
    void UpdateDecision(bool itChanged);
    // Runs the script of the decision, and reports which one that was.
    void StartAction(const AgentHandle& it, DecisionEvent& report);
    bool StartScriptOfIt(const AgentHandle& it, std::int32_t event);
    bool StartScript(const Classifier& type, std::int32_t event);
};
