#include "creature/brain/rule_program.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "foundation/numbers.h"
#include "foundation/random.h"

using Opcode = SVRule::Opcode;
using Operand = SVRule::Operand;

namespace {

// The arithmetic of rules is written once, for single numbers as for four side by side.
using Four = float __attribute__((vector_size(16)));
using FourInts = std::int32_t __attribute__((vector_size(16)));
// Four that stand anywhere in an array. To copy them by memcpy takes a third longer.
struct [[gnu::packed]] FourOfMany {
    Four numbers;
};
struct [[gnu::packed]] FourIntsOfMany {
    FourInts numbers;
};

float Choose(bool condition, float yes, float no) {
    return condition ? yes : no;
}
Four Choose(FourInts condition, Four yes, Four no) {
    return condition ? yes : no;
}

float Magnitude(float value) {
    return std::fabs(value);
}
Four Magnitude(Four value) {
    return reinterpret_cast<Four>(reinterpret_cast<FourInts>(value) & 0x7fffffff);
}

// What is no number counts as 0.
template <class Number>
Number Limit(Number value, float lowest = -1) {
    value = Choose(value == value, value, Number{});
    value = Choose(value < lowest, Number{} + lowest, value);
    return Choose(value > 1.0f, Number{} + 1.0f, value);
}

bool IsAny(FourInts conditions) {
    using Two = std::int64_t __attribute__((vector_size(16)));
    const auto halves = reinterpret_cast<Two>(conditions);
    return (halves[0] | halves[1]) != 0;
}

constexpr int end = SVRule::length;

bool IsCondition(Opcode opcode) {
    return (opcode >= Opcode::IfEqual && opcode <= Opcode::IfNotPositive) ||
           opcode == Opcode::StopIfZero || opcode == Opcode::StopIfNotZero ||
           (opcode >= Opcode::StopIfLess && opcode <= Opcode::StopIfAtLeast);
}

// The entry that a jump to a line leads to: lines count from 1, and none leads back.
int EntryOfLine(float number, int next) {
    const float line = RoundEven(number);
    if (line > end) return end;
    return line > 0 ? std::max(static_cast<int>(line) - 1, next) : next;
}

float DrawFraction() {
    return RandomGenerator::FloatInRange(0, 1);
}

void SetLearning(TractLearning& learning, Opcode opcode, float value) {
    const auto setChemical = [&](ReinforcementDetails& details) {
        details.chemical = static_cast<std::uint8_t>(TruncToInt32(value));
        details.enabled = true;
    };
    switch (opcode) {
        case Opcode::SetLearningRate:
            learning.rate = std::fabs(value);
            break;
        case Opcode::FirstThreshold:
            learning.first.threshold = Limit(value);
            break;
        case Opcode::FirstRate:
            learning.first.rate = Limit(value);
            break;
        case Opcode::FirstChemical:
            return setChemical(learning.first);
        case Opcode::SecondThreshold:
            learning.second.threshold = Limit(value);
            break;
        case Opcode::SecondRate:
            learning.second.rate = Limit(value);
            break;
        case Opcode::SecondChemical:
            return setChemical(learning.second);
        default:
            break;
    }
}

}  // namespace

float LimitState(float value) {
    return Limit(value);
}

RuleProgram::RuleProgram(const SVRule& rule, const RuleContext& ruleContext)
    : context(ruleContext) {
    length = SVRule::length;
    while (length > 0 && rule.entries[length - 1].opcode == Opcode::Stop)
        --length;
    for (int i = 0; i < length; ++i) {
        steps[i].opcode = rule.entries[i].opcode;
        FindOperand(steps[i], rule.entries[i]);
    }
}

void RuleProgram::FindOperand(Step& step, const SVRule::Entry& entry) {
    const auto takeVector = [&](const RuleContext::Vector& vector) {
        step.column = vector.GetColumn(entry.index);
        step.item = vector.item;
    };
    const auto takeConstant = [&](float value) {
        step.constant = value;
        step.column = &step.constant;
    };
    const auto takeChemical = [&](Step::Special special) {
        step.special = special;
        step.chemical = entry.index;
    };
    if (SVRule::IsStore(entry.opcode) && !SVRule::IsVector(entry.operand)) {
        step.opcode = Opcode::Nothing;
    }
    if (!SVRule::HasOperand(step.opcode)) return;
    switch (entry.operand) {
        case Operand::Accumulator:
            step.special = Step::Special::Accumulator;
            break;
        case Operand::Input:
            return takeVector(context.input);
        case Operand::Dendrite:
            return takeVector(context.dendrite);
        case Operand::Neuron:
            return takeVector(context.neuron);
        case Operand::Spare:
            return takeVector(context.spare);
        case Operand::Random:
            step.special = Step::Special::Random;
            break;
        case Operand::ChemicalOfSource:
            return takeChemical(Step::Special::ChemicalOfSource);
        case Operand::Chemical:
            step.column = context.chemicals + entry.index;
            break;
        case Operand::ChemicalOfNeuron:
            return takeChemical(Step::Special::ChemicalOfNeuron);
        case Operand::Zero:
            break;
        case Operand::One:
            return takeConstant(1);
        case Operand::Value:
            return takeConstant(entry.value);
        case Operand::NegativeValue:
            return takeConstant(-entry.value);
        case Operand::TenfoldValue:
            return takeConstant(entry.value * 10);
        case Operand::TenthOfValue:
            return takeConstant(entry.value / 10);
        case Operand::GeneByte:
            return takeConstant(RoundEven(entry.value * 248));
        case Operand::count:
            break;
    }
}

// A run for one neuron or dendrite.
class RuleProgram::OneItem {
public:
    OneItem(const RuleProgram& rule, const RuleItems& ruleItems)
        : program(rule), items(ruleItems), accumulator(rule.context.input.At(ruleItems, 0)) {}

    // Goes to the next entry and reads its operand.
    const Step& Next() {
        step = next++;
        operand = step->special == Step::Special::None ? step->column[items[step->item]]
                                                       : ReadSpecialOperand();
        return *step;
    }

    template <class Function>
    void Load(Function function) {
        accumulator = function(accumulator, operand, rate);
    }
    template <class Function>
    void SetTendRate(Function function) {
        rate = function(operand);
    }
    template <class Function>
    void Store(Function function) {
        step->column[items[step->item]] = function(operand, accumulator, rate);
    }
    template <class Function>
    void Change(const RuleContext::Vector& vector, Function function) {
        function(vector.At(items, 0), vector.At(items, 1), accumulator, operand, rate);
    }
    template <class Function>
    void Branch(Function condition, const Step* ifTrue, const Step* ifFalse) {
        next = condition(accumulator, operand) ? ifTrue : ifFalse;
    }
    void Jump(const Step* target) { next = target; }
    bool Stop() { return true; }
    float GetFirstOperand() const { return operand; }
    void RunAlone() { won |= program.RunAlone(step->opcode, operand, items); }
    bool HasWon() const { return won; }

private:
    float ReadSpecialOperand() const {
        switch (step->special) {
            case Step::Special::Accumulator:
                return accumulator;
            case Step::Special::Random:
                return DrawFraction();
            case Step::Special::ChemicalOfSource:
                return ReadChemical(RuleItem::Source);
            case Step::Special::ChemicalOfNeuron:
                return ReadChemical(RuleItem::Neuron);
            case Step::Special::None:
                break;
        }
        return 0;
    }
    float ReadChemical(RuleItem item) const {
        return program.context.chemicals[(step->chemical + items[item]) % 256];
    }

    const RuleProgram& program;
    const RuleItems& items;
    const Step* step = nullptr;
    const Step* next = program.steps.data();
    float accumulator;
    float rate = 0;
    float operand = 0;
    bool won = false;
};

// What depends on the order of neurons or dendrites. True when the neuron wins.
bool RuleProgram::RunAlone(Opcode opcode, float operand, const RuleItems& items) const {
    const auto neuron = [&](std::size_t state) -> float& {
        return context.neuron.At(items, state);
    };
    const auto spare = [&](std::size_t state) -> float& { return context.spare.At(items, state); };
    const auto namedState = [operand] { return std::fmod(RoundEven(operand), SVRule::states); };
    switch (opcode) {
        case Opcode::BecomeSpare:
            return true;
        case Opcode::Compete:
            if (!(neuron(0) >= spare(0))) return false;
            spare(2) = 0;
            neuron(2) = neuron(0);
            return true;
        case Opcode::DisturbNeuron:
            neuron(0) += operand * DrawFraction();
            return false;
        case Opcode::FetchNeuronState:
            if (const float state = namedState(); state >= 0)
                neuron(4) = neuron(std::size_t(state));
            return false;
        case Opcode::PutNeuronState:
            if (const float state = namedState(); state >= 0)
                neuron(std::size_t(state)) = neuron(4);
            return false;
        case Opcode::FetchSpareState:
            if (const float state = namedState(); state >= 0) spare(4) = spare(std::size_t(state));
            return false;
        case Opcode::PutSpareState:
            if (const float state = namedState(); state >= 0) spare(std::size_t(state)) = spare(4);
            return false;
        default:
            return false;
    }
}

// A run for dendrites, or for a lobe's neurons, side by side. Each group of four goes through an
// entry together; a dendrite that has jumped waits for the entry that it jumped to.
class RuleProgram::ManyItems {
public:
    ManyItems(const RuleProgram& rule, RuleItems& firstItems, std::size_t count, bool sameSource)
        : program(rule),
          items(firstItems),
          sourceIsSame(sameSource),
          allRun(count % 4 == 0),
          last((count + 3) / 4 * 4) {
        for (std::size_t i = 0; i < last; i += 4) {
            Set(&resume[i], FourInts{});
            Set(&rate[i], Four{});
        }
        for (std::size_t i = count; i < last; ++i)
            resume[i] = end;
        if (rule.context.inputs) {
            std::copy_n(rule.context.inputs + items[RuleItem::Neuron], count, accumulator.begin());
            return;
        }
        TakeColumn(rule.context.input.GetColumn(0), rule.context.input.item);
        for (std::size_t i = 0; i < last; i += 4)
            Set(&accumulator[i], GetOperand(i));
    }

    const Step& Next() {
        entry = next++;
        step = &program.steps[entry];
        FindOperand();
        return *step;
    }

    template <class Function>
    void Load(Function function) {
        for (std::size_t i = first; i < last; i += 4) {
            Put(&accumulator[i], i, function(Get(&accumulator[i]), GetOperand(i), Get(&rate[i])));
        }
    }
    template <class Function>
    void SetTendRate(Function function) {
        for (std::size_t i = first; i < last; i += 4)
            Put(&rate[i], i, function(GetOperand(i)));
    }
    template <class Function>
    void Store(Function function) {
        float* target = step->column + items[step->item];
        for (std::size_t i = first; i < last; i += 4) {
            Put(target + i, i, function(Get(target + i), Get(&accumulator[i]), Get(&rate[i])));
        }
    }
    template <class Function>
    void Change(const RuleContext::Vector& vector, Function function) {
        float* const zeroth = vector.GetColumn(0) + items[vector.item];
        float* const second = vector.GetColumn(1) + items[vector.item];
        for (std::size_t i = first; i < last; i += 4) {
            Four newFirst = Get(zeroth + i);
            Four newSecond = Get(second + i);
            Four newAccumulator = Get(&accumulator[i]);
            function(newFirst, newSecond, newAccumulator, GetOperand(i), Get(&rate[i]));
            Put(zeroth + i, i, newFirst);
            Put(second + i, i, newSecond);
            Put(&accumulator[i], i, newAccumulator);
        }
    }
    template <class Function>
    void Branch(Function condition, const Step* ifTrue, const Step* ifFalse) {
        const FourInts yes = FourInts{} + program.GetNumber(ifTrue);
        const FourInts no = FourInts{} + program.GetNumber(ifFalse);
        FourInts earliest = FourInts{} + end;
        std::size_t start = last;
        std::size_t finish = first;
        for (std::size_t i = first; i < last; i += 4) {
            const FourInts target = condition(Get(&accumulator[i]), GetOperand(i)) ? yes : no;
            const FourInts waiting = Get(&resume[i]);
            const FourInts later = waiting <= entry ? target : waiting;
            Set(&resume[i], later);
            earliest = later < earliest ? later : earliest;
            if (IsAny(later < end)) {
                start = std::min(start, i);
                finish = i + 4;
            }
        }
        next = std::min({earliest[0], earliest[1], earliest[2], earliest[3]});
        allRun = false;
        first = start;
        last = finish;
    }
    void Jump(const Step* target) {
        Branch([](Four, Four) { return FourInts{} == 0; }, target, target);
    }
    // True when none is left.
    bool Stop() {
        if (allRun || entry >= program.length) return true;
        Jump(&program.steps[end]);
        return next == end;
    }
    float GetFirstOperand() const { return operand[isSpread ? first : 0]; }
    // Neurons take turns here. Rules of tracts have no such entries: see CanRunSideBySide.
    void RunAlone() {
        RuleItems one = items;
        for (std::size_t i = first; i < last; ++i) {
            if (!allRun && resume[i] > entry) continue;
            one[RuleItem::Source] = one[RuleItem::Neuron] = items[RuleItem::Neuron] + i;
            if (program.RunAlone(step->opcode, operand[isSpread ? i : 0], one))
                one[RuleItem::Spare] = one[RuleItem::Neuron];
        }
        items[RuleItem::Spare] = one[RuleItem::Spare];
    }

private:
    static Four Get(const float* from) {
        return reinterpret_cast<const FourOfMany*>(from)->numbers;
    }
    static FourInts Get(const std::int32_t* from) {
        return reinterpret_cast<const FourIntsOfMany*>(from)->numbers;
    }
    static void Set(float* to, Four value) { reinterpret_cast<FourOfMany*>(to)->numbers = value; }
    static void Set(std::int32_t* to, FourInts value) {
        reinterpret_cast<FourIntsOfMany*>(to)->numbers = value;
    }
    // Changes the numbers of those dendrites that are at this entry.
    void Put(float* numbers, std::size_t i, Four value) {
        if (!allRun) value = Get(&resume[i]) <= entry ? value : Get(numbers);
        Set(numbers, value);
    }

    bool IsSame(RuleItem item) const {
        return item == RuleItem::None || item == RuleItem::Spare ||
               (item == RuleItem::Source && sourceIsSame);
    }
    Four GetOperand(std::size_t i) const { return Get(operand + (isSpread ? i : 0)); }
    void TakeColumn(const float* column, RuleItem item) {
        const float* const value = column + items[item];
        isSpread = !IsSame(item);
        if (isSpread) {
            operand = value;
        } else {
            std::fill_n(spread.begin(), 4, *value);
            operand = spread.data();
        }
    }
    void TakeChemicals(RuleItem item) {
        for (std::size_t i = first; i < last; ++i) {
            const std::size_t id = items[item] + (IsSame(item) ? 0 : i);
            spread[i] = program.context.chemicals[(step->chemical + id) % 256];
        }
        isSpread = true;
        operand = spread.data();
    }
    void FindOperand() {
        switch (step->special) {
            case Step::Special::Accumulator:
                isSpread = true;
                operand = accumulator.data();
                break;
            case Step::Special::ChemicalOfSource:
                return TakeChemicals(RuleItem::Source);
            case Step::Special::ChemicalOfNeuron:
                return TakeChemicals(RuleItem::Neuron);
            default:
                TakeColumn(step->column, step->item);
        }
    }

    const RuleProgram& program;
    RuleItems& items;
    const bool sourceIsSame;
    bool allRun;            // none has branched yet
    std::size_t first = 0;  // and last: those that aren't over, rounded to groups of four
    std::size_t last;
    const Step* step = nullptr;
    const float* operand = nullptr;  // of each dendrite, one behind the other, or four of the same
    bool isSpread = false;
    int entry = 0;
    int next = 0;
    std::array<float, mostAtOnce> accumulator;
    std::array<float, mostAtOnce> rate;
    std::array<float, mostAtOnce> spread;
    std::array<std::int32_t, mostAtOnce> resume;  // the entry at which each dendrite goes on
};

// Inlined, so that a run for one item keeps its numbers in registers.
template <class Items>
[[gnu::always_inline]] inline void RuleProgram::Execute(Items& items) const {
    for (;;) {
        const Step& step = items.Next();
        const Step* const next = &step + 1;
        const auto target = [&] {
            return &steps[EntryOfLine(items.GetFirstOperand(), GetNumber(next))];
        };
        const auto load = [&](auto function) { items.Load(function); };
        const auto store = [&](auto function) { items.Store(function); };
        const auto change = [&](auto function) { items.Change(context.neuron, function); };
        const auto only = [&](auto condition) { items.Branch(condition, next, next + 1); };
        const auto stop = [&](auto condition) { items.Branch(condition, &steps[end], next); };
        const auto go = [&](auto condition) { items.Branch(condition, target(), next); };

        // a: the accumulator, v: the operand, r: the tend rate, t: where to store,
        // n and m: the neuron's first two states
        // clang-format off
        switch (step.opcode) {
            case Opcode::Nothing: break;
            case Opcode::Stop: if (items.Stop()) return; break;

            case Opcode::Load: load([](auto, auto v, auto) { return v; }); break;
            case Opcode::LoadNegative: load([](auto, auto v, auto) { return -v; }); break;
            case Opcode::LoadMagnitude: load([](auto, auto v, auto) { return Magnitude(v); }); break;
            case Opcode::LoadPositive: load([](auto, auto v, auto) { return Limit(v, 0); }); break;
            case Opcode::LoadLimited: load([](auto, auto v, auto) { return Limit(v); }); break;
            case Opcode::Add: load([](auto a, auto v, auto) { return a + v; }); break;
            case Opcode::Subtract: load([](auto a, auto v, auto) { return a - v; }); break;
            case Opcode::SubtractFrom: load([](auto a, auto v, auto) { return v - a; }); break;
            case Opcode::SubtractFromAlso: load([](auto a, auto v, auto) { return v - a; }); break;
            case Opcode::Multiply: load([](auto a, auto v, auto) { return a * v; }); break;
            case Opcode::Divide: load([](auto a, auto v, auto) { return Choose(v != 0.0f, a / v, a); }); break;
            case Opcode::DivideInto: load([](auto a, auto v, auto) { return Choose(a != 0.0f, v / a, a); }); break;
            case Opcode::Minimum: load([](auto a, auto v, auto) { return Choose(v < a, v, a); }); break;
            case Opcode::Maximum: load([](auto a, auto v, auto) { return Choose(a < v, v, a); }); break;
            case Opcode::Distance: load([](auto a, auto v, auto) { return Magnitude(a - v); }); break;
            case Opcode::Tend: load([](auto a, auto v, auto r) { return v * r + a * (1.0f - r); }); break;
            case Opcode::SetTendRate: items.SetTendRate([](auto v) { return Magnitude(v); }); break;
            case Opcode::SetSignedTendRate: items.SetTendRate([](auto v) { return v; }); break;

            case Opcode::Clear: store([](auto t, auto, auto) { return decltype(t){}; }); break;
            case Opcode::Store: store([](auto, auto a, auto) { return Limit(a); }); break;
            case Opcode::StoreMagnitude: store([](auto, auto a, auto) { return Limit(Magnitude(a)); }); break;
            case Opcode::AddAndStore: store([](auto t, auto a, auto) { return Limit(t + a); }); break;
            case Opcode::TendAndStore: store([](auto t, auto a, auto r) { return Limit(t * r + a * (1.0f - r)); }); break;

            case Opcode::IfEqual: only([](auto a, auto v) { return a == v; }); break;
            case Opcode::IfNotEqual: only([](auto a, auto v) { return a != v; }); break;
            case Opcode::IfGreater: only([](auto a, auto v) { return a > v; }); break;
            case Opcode::IfLess: only([](auto a, auto v) { return a < v; }); break;
            case Opcode::IfAtLeast: only([](auto a, auto v) { return a >= v; }); break;
            case Opcode::IfAtMost: only([](auto a, auto v) { return a <= v; }); break;
            case Opcode::IfZero: only([](auto, auto v) { return v == 0.0f; }); break;
            case Opcode::IfNotZero: only([](auto, auto v) { return v != 0.0f; }); break;
            case Opcode::IfPositive: only([](auto, auto v) { return v > 0.0f; }); break;
            case Opcode::IfNegative: only([](auto, auto v) { return v < 0.0f; }); break;
            case Opcode::IfNotNegative: only([](auto, auto v) { return v >= 0.0f; }); break;
            case Opcode::IfNotPositive: only([](auto, auto v) { return v <= 0.0f; }); break;
            case Opcode::StopIfZero: stop([](auto, auto v) { return v == 0.0f; }); break;
            case Opcode::StopIfNotZero: stop([](auto, auto v) { return v != 0.0f; }); break;
            case Opcode::StopIfLess: stop([](auto a, auto v) { return a < v; }); break;
            case Opcode::StopIfGreater: stop([](auto a, auto v) { return a > v; }); break;
            case Opcode::StopIfAtMost: stop([](auto a, auto v) { return a <= v; }); break;
            case Opcode::StopIfAtLeast: stop([](auto a, auto v) { return a >= v; }); break;
            case Opcode::Go: items.Jump(target()); break;
            case Opcode::GoIfZero: go([](auto a, auto) { return a == 0.0f; }); break;
            case Opcode::GoIfNotZero: go([](auto a, auto) { return a != 0.0f; }); break;
            case Opcode::GoIfNegative: go([](auto a, auto) { return a < 0.0f; }); break;
            case Opcode::GoIfPositive: go([](auto a, auto) { return a > 0.0f; }); break;

            case Opcode::ForgetBelow: change([](auto&, auto& m, auto&, auto v, auto) { m = Choose(v > m, decltype(v){}, m); }); break;
            case Opcode::TendNeuron: change([](auto&, auto& m, auto&, auto v, auto r) { m = v * r + m * (1.0f - r); }); break;
            case Opcode::ScaleNeuron: change([](auto&, auto& m, auto&, auto v, auto) { m = m * v; }); break;
            case Opcode::RelaxNeuron: change([](auto& n, auto& m, auto&, auto v, auto) { n = v * n + (1.0f - v) * m; }); break;
            case Opcode::MultiplyAndExcite: change([](auto&, auto& m, auto& a, auto v, auto) { a = v * a; m = Limit(m + a); }); break;
            case Opcode::DivideAndExcite: change([](auto&, auto& m, auto& a, auto v, auto) {
                m = Choose(v != 0.0f, Limit(m + a / v), m);
                a = Choose(v != 0.0f, a / v, a);
            }); break;

            case Opcode::Learn:
                if (!context.learning) break;
                // d and e: the dendrite's first two states
                items.Change(context.dendrite, [rate = context.learning->rate](auto& d, auto& e, auto&, auto v, auto) {
                    const auto difference = e - d;
                    e = e + v * (d - e);
                    d = d + rate * difference;
                });
                break;
            case Opcode::SetLearningRate:
            case Opcode::FirstThreshold: case Opcode::FirstRate: case Opcode::FirstChemical:
            case Opcode::SecondThreshold: case Opcode::SecondRate: case Opcode::SecondChemical:
                if (context.learning) SetLearning(*context.learning, step.opcode, items.GetFirstOperand());
                break;

            case Opcode::BecomeSpare: case Opcode::Compete: case Opcode::DisturbNeuron:
            case Opcode::FetchNeuronState: case Opcode::PutNeuronState:
            case Opcode::FetchSpareState: case Opcode::PutSpareState:
                items.RunAlone();
                break;
            case Opcode::count: break;
        }
        // clang-format on
    }
}

bool RuleProgram::Run(const RuleItems& items) const {
    OneItem item(*this, items);
    Execute(item);
    return item.HasWon();
}

// Also compiled for processors with wider registers, where the compiler can choose at the start.
#if defined(__x86_64__) && defined(__GLIBC__) && !defined(__clang__)
[[gnu::target_clones("arch=x86-64-v3", "default")]]
#endif
void RuleProgram::RunSideBySide(RuleItems& first, std::size_t count, bool sameSource) const {
    ManyItems items(*this, first, count, sameSource);
    Execute(items);
}

bool RuleProgram::CanRunSideBySide(const RuleProgram& first, const RuleProgram& second) {
    bool learned = false;
    return first.CanRunSideBySide(learned, false) && second.CanRunSideBySide(learned, false);
}

// Neurons take turns where chance disturbs them, and at the end, where they compete. That is as if
// each ran alone, as long as no other entry knows of chance, of the spare neuron or of the input.
bool RuleProgram::CanRunSideBySide() const {
    bool isDisturbed = false;
    for (int i = 0; i < length; ++i) {
        const Step& step = steps[i];
        const bool competes = step.opcode == Opcode::Compete || step.opcode == Opcode::BecomeSpare;
        if (competes && i + 1 < length) return false;
        if (step.opcode == Opcode::DisturbNeuron && std::exchange(isDisturbed, true)) return false;
        if (step.item == RuleItem::Spare || step.column == RuleContext::scratch.data())
            return false;
    }
    bool learned = false;
    return CanRunSideBySide(learned, true);
}

// Not when the run for one dendrite may change what the next one reads: their source neuron, the
// random numbers, or what is set for the whole tract, unless each of them sets it alike.
bool RuleProgram::CanRunSideBySide(bool& learned, bool takesTurns) const {
    bool branched = false;
    for (int i = 0; i < length; ++i) {
        const Step& step = steps[i];
        const bool isSame = step.special == Step::Special::None && step.item == RuleItem::None;
        if (step.special == Step::Special::Random) return false;
        switch (step.opcode) {
            case Opcode::BecomeSpare:
            case Opcode::Compete:
            case Opcode::DisturbNeuron:
                if (!takesTurns) return false;
                break;
            case Opcode::FetchNeuronState:
            case Opcode::PutNeuronState:
            case Opcode::FetchSpareState:
            case Opcode::PutSpareState:
                return false;
            case Opcode::Clear:
            case Opcode::Store:
            case Opcode::AddAndStore:
            case Opcode::TendAndStore:
            case Opcode::StoreMagnitude:
                if (step.item != RuleItem::Dendrite && step.item != RuleItem::Neuron) return false;
                break;
            case Opcode::SetLearningRate:
                if (learned) return false;
                [[fallthrough]];
            case Opcode::FirstThreshold:
            case Opcode::FirstRate:
            case Opcode::FirstChemical:
            case Opcode::SecondThreshold:
            case Opcode::SecondRate:
            case Opcode::SecondChemical:
                if (branched || !isSame) return false;
                break;
            case Opcode::Learn:
                learned = true;
                break;
            case Opcode::Go:
            case Opcode::GoIfZero:
            case Opcode::GoIfNotZero:
            case Opcode::GoIfNegative:
            case Opcode::GoIfPositive:
                if (!isSame) return false;
                branched = true;
                break;
            default:
                branched = branched || IsCondition(step.opcode);
        }
    }
    return true;
}
