#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

#include "creature/brain/brain_reports.h"
#include "script/classifier.h"

// What happens inside a creature, as a monitor keeps it and tells it to whoever reads.

// Something reached the creature from outside: see Stimulus.
struct StimulusEvent {
    enum Outcome : std::int32_t {
        applied,
        appliedInSleep,  // at half strength
        ignored,         // it isn't awake,
        woken            // but heard its name
    };
    struct ChemicalChange {
        std::int32_t chemical = 0;
        float amount = 0;
        float change = 0;
        std::int32_t outcome = 0;  // and the rest of a DriveChangeResult
        std::int32_t drive = -1;
        std::int32_t expectedScript = -1;
        std::int32_t actualScript = -1;
    };

    std::int32_t stimulusNumber = -1;
    std::uint32_t fromId = 0;
    Classifier from;
    std::int32_t scriptNumber = -1;
    std::int32_t nounId = -1;
    float nounStim = 0;
    std::int32_t verbId = -1;
    float verbStim = 0;
    std::int32_t features = 0;
    float strength = 1;
    bool noLearning = false;
    Outcome outcome = applied;
    bool nounForced = false;
    bool verbForced = false;
    std::array<ChemicalChange, 4> chemicals;
};

struct DecisionEvent {
    enum Outcome : std::int32_t { ownScript, scriptOfIt, lacksIt, noScript };

    std::int32_t oldDecision = -1;
    std::int32_t newDecision = -1;
    std::int32_t winner = 0;  // of the decision lobe
    bool forced = false;
    std::uint32_t itId = 0;
    std::int32_t attention = -1;
    Outcome outcome = ownScript;
    std::int32_t script = -1;
    std::int32_t neuronCount = 0;
    std::array<float, 32> neurons{};  // how strong each decision is
};

struct AttentionEvent {
    std::int32_t oldAttention = -1;
    std::int32_t newAttention = -1;
    std::uint32_t oldItId = 0;
    std::uint32_t newItId = 0;
    Classifier it;
    bool forced = false;
    bool notVisible = false;
};

struct InvoluntaryActionEvent {
    std::int32_t action = 0;
    float chance = 0;
    bool started = false;  // its script
};

struct LifeStateEvent {
    std::int32_t oldState = 0;
    std::int32_t newState = 0;
    std::int32_t cause = 0;  // 0 unknown, 1 a script, 2 its name was said, 3 the death locus, 4 age
};

struct AgeingEvent {
    std::int32_t oldStage = 0;
    std::int32_t newStage = 0;
};

struct KnowledgeEvent {
    std::int32_t drive = 0;
    std::int32_t attention = -1;
    std::int32_t decision = -1;
    float strength = 0;
};

// By the script command CHEM
struct ChemicalEvent {
    std::int32_t chemical = 0;
    float amount = 0;
    float change = 0;
};

// By the script command DRIV
struct DriveEvent {
    std::int32_t drive = 0;
    std::int32_t chemical = 0;
    float amount = 0;
    float change = 0;
    std::array<std::int32_t, 4> result{};  // see DriveChangeResult
};

// ---- As text ------------------------------------------------------------------------------------

// What a monitor answers: fields with a "|" behind each.
class MonitorReply {
public:
    void AppendText(std::string_view value);
    void AppendInt(std::int32_t value);
    void AppendUnsigned(std::uint32_t value);
    void AppendFloat(float value);
    void AppendDouble(double value);
    // What it consists of, but not what became of it in a dream.
    void AppendInstinct(const InstinctReport& instinct);

    void AppendEvent(const StimulusEvent& event);
    void AppendEvent(const DecisionEvent& event);
    void AppendEvent(const AttentionEvent& event);
    void AppendEvent(const InvoluntaryActionEvent& event);
    void AppendEvent(const LifeStateEvent& event);
    void AppendEvent(const AgeingEvent& event);
    void AppendEvent(const InstinctReport& event);
    void AppendEvent(const KnowledgeEvent& event);
    void AppendEvent(const ChemicalEvent& event);
    void AppendEvent(const DriveEvent& event);
    void AppendEvent(const ReinforcementReport& event);

    const std::string& GetText() const { return text; }
    std::int32_t GetFieldCount() const { return fields; }

private:
    // Numbers of any type
    template <class... Values>
    void Append(Values... values) {
        (AppendNumber(values), ...);
    }
    template <class Value>
    void AppendNumber(Value value) {
        if constexpr (std::is_same_v<Value, float>) {
            AppendFloat(value);
        } else if constexpr (std::is_same_v<Value, std::uint32_t>) {
            AppendUnsigned(value);
        } else {
            AppendInt(static_cast<std::int32_t>(value));
        }
    }
    void AppendClassifier(const Classifier& type);

    std::string text;
    std::int32_t fields = 0;
};
