#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "creature/brain/state_table.h"
#include "creature/brain/sv_rule.h"

// What tells one run of a rule from the next: which source neuron, dendrite, neuron (in a tract,
// the one that the dendrite leads to) and spare neuron it is for.
enum class RuleItem : std::uint8_t { None, Source, Dendrite, Neuron, Spare, count };

class RuleItems {
public:
    std::size_t& operator[](RuleItem item) { return numbers[static_cast<std::size_t>(item)]; }
    std::size_t operator[](RuleItem item) const { return numbers[static_cast<std::size_t>(item)]; }

private:
    std::array<std::size_t, static_cast<std::size_t>(RuleItem::count)> numbers{};
};

// Between -1 and 1. What is no number counts as 0.
float LimitState(float value);

// How a chemical changes a tract's dendrites apart from its rules.
struct ReinforcementDetails {
    bool enabled = false;
    float threshold = 0;
    float rate = 0;
    std::uint8_t chemical = 0;
};

// What rules may set for their whole tract.
struct TractLearning {
    float rate = 0;
    ReinforcementDetails first;
    ReinforcementDetails second;
};

// Where a rule finds what its operands name.
struct RuleContext {
    struct Vector {
        float* states = scratch.data();
        std::size_t stride = 1;
        RuleItem item = RuleItem::None;

        float* GetColumn(std::size_t state) const { return states + state * stride; }
        float& At(const RuleItems& items, std::size_t state) const {
            return GetColumn(state)[items[item]];
        }
    };
    static Vector Of(StateTable& table, RuleItem item) {
        return {table.GetColumn(0), table.GetStride(), item};
    }

    // Eight floats that the rules of all creatures share. They stand in for each vector that a
    // context lacks, and the first of them brings a neuron its input.
    inline static std::array<float, SVRule::states> scratch{};

    Vector input;                   // the accumulator begins with its first state
    const float* inputs = nullptr;  // of a lobe's neurons: with them it begins side by side
    Vector dendrite;
    Vector neuron;
    Vector spare;
    float* chemicals = nullptr;
    TractLearning* learning = nullptr;  // none in lobes
};

// A rule made ready for one pass over the neurons or dendrites of a component: all that its
// operands name is found already.
class RuleProgram {
public:
    RuleProgram(const SVRule& rule, const RuleContext& ruleContext);
    RuleProgram(const RuleProgram&) = delete;
    RuleProgram& operator=(const RuleProgram&) = delete;

    // True when the neuron won and is to be the spare one of its lobe.
    bool Run(const RuleItems& items) const;

    // Runs for neighbouring dendrites at once, to the same results as one after the other. The
    // neurons that they lead to must be neighbours too; the source neurons are, or are all the
    // same.
    void RunSideBySide(RuleItems& first, std::size_t count, bool sameSource) const;
    static constexpr std::size_t mostAtOnce = 64;
    // Whether two rules that run in turn for each dendrite allow it. The source neurons must belong
    // to another lobe.
    static bool CanRunSideBySide(const RuleProgram& first, const RuleProgram& second);
    // The same for a rule that runs for the neurons of a lobe. The last one that wins becomes the
    // spare one.
    bool CanRunSideBySide() const;

private:
    struct Step {
        // Operands that lie in no column
        enum class Special : std::uint8_t {
            None,
            Accumulator,
            Random,
            ChemicalOfSource,
            ChemicalOfNeuron
        };

        inline static float zero = 0;

        float* column = &zero;  // the operand, for the first item of its kind
        float constant = 0;
        SVRule::Opcode opcode = SVRule::Opcode::Stop;
        RuleItem item = RuleItem::None;
        Special special = Special::None;
        std::uint8_t chemical = 0;
    };
    class OneItem;
    class ManyItems;

    void FindOperand(Step& step, const SVRule::Entry& entry);
    int GetNumber(const Step* step) const { return static_cast<int>(step - steps.data()); }
    template <class Items>
    void Execute(Items& items) const;
    bool RunAlone(SVRule::Opcode opcode, float operand, const RuleItems& items) const;
    bool CanRunSideBySide(bool& learned, bool takesTurns) const;

    RuleContext context;
    // Ends with two that stop: a condition in the last entry skips one.
    std::array<Step, SVRule::length + 2> steps;
    int length = 0;  // up to the last entry that does anything
};
