#include "script/quick_commands.h"

#include <utility>
#include <vector>

#include "agents/agent.h"
#include "script/description.h"
#include "script/operations.h"
#include "script/vexo_machine.h"

struct VEXOMachine::Quick {
    struct Number {
        Number() = default;
        Number(std::int32_t value) : isInteger(true), integer(value) {}
        Number(float value) : isInteger(false), real(value) {}
        float AsFloat() const { return isInteger ? static_cast<float>(integer) : real; }

        bool isInteger;
        std::int32_t integer;
        float real;
    };

    // A value is a Number, or a float where integers count as floats.
    template <class Value>
    static bool Read(const VEXOVar& variable, Value& value) {
        if (variable.IsPlainInteger()) {
            value = variable.GetInteger();
            return true;
        }
        if (variable.GetKind() != VEXOVar::Kind::Float) return false;
        value = variable.GetFloat();
        return true;
    }

    // What a quick way knows: local variables and single comparisons.
    struct Locals {
        static constexpr bool joinsConditions = false, isSure = false;
        static VEXOVar* Find(VEXOMachine& machine, const Cell& cell) {
            return cell.kind == Cell::Local ? &machine.locals[cell.index] : nullptr;
        }
    };
    // Then the variables of agents too, and AND and OR.
    struct Everything {
        static constexpr bool joinsConditions = true, isSure = false;
        static VEXOVar* Find(VEXOMachine& machine, const Cell& cell) {
            if (cell.kind != Cell::Variable) return Locals::Find(machine, cell);
            const AgentHandle* agent = cell.variable == ofTarg    ? &machine.targ
                                       : cell.variable == ofOwner ? &machine.owner
                                                                  : nullptr;
            if (!agent || !agent->IsLive()) return nullptr;
            return &static_cast<Agent*>(agent->GetIdentity())->objectVariables[cell.index % 100u];
        }
        static inline VariableHandler ofTarg = nullptr;
        static inline VariableHandler ofOwner = nullptr;
    };
    // Or only local variables, each with an integer behind it that stands in the script. Whoever
    // chooses this way has seen that it is so, and nobody has to look again.
    struct LocalsAndIntegers {
        static constexpr bool joinsConditions = true, isSure = true;
        static VEXOVar* Find(VEXOMachine& machine, const Cell& cell) {
            return &machine.locals[cell.index];
        }
    };

    template <class Known, class Value>
    static bool Read(VEXOMachine& machine, const Cell& cell, Value& value) {
        if (Known::isSure || cell.kind == Cell::Integer) {
            value = cell.integer;
            return true;
        }
        if (cell.kind == Cell::Float) {
            value = cell.real;
            return true;
        }
        const VEXOVar* variable = Known::Find(machine, cell);
        return variable && Read(*variable, value);
    }

    template <class Known>
    struct Set {
        static const Cell* Run(VEXOMachine& machine, const Cell* cell) {
            Number number;
            VEXOVar* variable = Known::Find(machine, cell[1]);
            if (!variable || !Read<Known>(machine, cell[2], number)) return nullptr;
            if (number.isInteger) {
                variable->SetInteger(number.integer);
            } else {
                variable->SetFloat(number.real);
            }
            return cell + 3;
        }
    };

    template <class Known, class Operation>
    struct Calculate {
        static const Cell* Run(VEXOMachine& machine, const Cell* cell) {
            Number operand;
            float value;
            VEXOVar* variable = Known::Find(machine, cell[1]);
            if (!variable || !Read<Known>(machine, cell[2], operand)) return nullptr;
            if (variable->IsPlainInteger() && operand.isInteger) {
                variable->SetInteger(Operation()(variable->GetInteger(), operand.integer));
                return cell + 3;
            }
            if (!Read(*variable, value)) return nullptr;
            variable->SetFloat(Operation()(value, operand.AsFloat()));
            return cell + 3;
        }
    };

    template <class Known>
    using Add = Calculate<Known, Adding>;
    template <class Known>
    using Subtract = Calculate<Known, Subtracting>;
    template <class Known>
    using Multiply = Calculate<Known, Multiplying>;

    template <class Known>
    struct TakeRemainder {
        static const Cell* Run(VEXOMachine& machine, const Cell* cell) {
            Number divisor;
            VEXOVar* variable = Known::Find(machine, cell[1]);
            if (!variable || !Read<Known>(machine, cell[2], divisor) || !divisor.isInteger ||
                divisor.integer == 0 || !variable->IsPlainInteger()) {
                return nullptr;
            }
            variable->SetInteger(Remainder(variable->GetInteger(), divisor.integer));
            return cell + 3;
        }
    };

    // A comparison between numbers, which takes three cells.
    template <class Known>
    static bool TestOne(VEXOMachine& machine, const Cell* cell, bool& result) {
        float left, right;
        if constexpr (Known::isSure) {
            if (!Read(*Known::Find(machine, cell[0]), left)) return false;
        } else if (!Read<Known>(machine, cell[0], left) || cell[1].kind != Cell::Comparison) {
            return false;
        }
        if (!Read<Known>(machine, cell[2], right)) return false;
        result = Compare(left, right, cell[1].index);
        return true;
    }

    // Returns the cell behind the condition. Looking at numbers changes nothing, so that it makes
    // no difference whether a comparison that can't matter is left out.
    template <class Known>
    static const Cell* Test(VEXOMachine& machine, const Cell* cell, bool& result) {
        if (!TestOne<Known>(machine, cell, result)) return nullptr;
        for (cell += 3; cell->kind == Cell::Connective; cell += 4) {
            if (cell->index == End) return cell + 1;
            bool other;
            if (!Known::joinsConditions || !TestOne<Known>(machine, cell + 1, other)) {
                return nullptr;
            }
            result = cell->index == And ? result && other : result || other;
        }
        return nullptr;
    }

    template <class Known>
    struct Doif {
        static const Cell* Run(VEXOMachine& machine, const Cell* cell) {
            bool result;
            const Cell* body = Test<Known>(machine, cell + 2, result);
            return !body || result ? body : machine.cells->At(cell[1].integer);
        }
    };

    template <class Known>
    struct Untl {
        static const Cell* Run(VEXOMachine& machine, const Cell* cell) {
            bool result;
            if (machine.integers.IsEmpty()) return nullptr;
            const Cell* after = Test<Known>(machine, cell + 1, result);
            if (!after) return nullptr;
            if (!result) return machine.cells->At(machine.integers.Peek());
            machine.integers.Drop();
            return after;
        }
    };

    static const Cell* Repe(VEXOMachine& machine, const Cell* cell) {
        IntegerStack& integers = machine.integers;
        if (integers.GetSize() < 2) return nullptr;
        if (integers.Peek() > 1) {
            const Cell* body = machine.cells->At(integers.Peek(1));
            if (body) --integers.Peek();
            return body;
        }
        integers.Drop(2);
        return cell + 1;
    }

    static const Cell* Ever(VEXOMachine& machine, const Cell*) {
        return machine.integers.IsEmpty() ? nullptr : machine.cells->At(machine.integers.Peek());
    }

    static const Cell* Goto(VEXOMachine& machine, const Cell* cell) {
        return machine.cells->At(cell[1].integer);
    }

    static const Cell* Endi(VEXOMachine&, const Cell* cell) { return cell + 1; }
};

namespace {

using Quick = VEXOMachine::Quick;

enum Operands : std::uint8_t { locals, everything, localsAndIntegers };

template <template <class> class Way>
std::vector<QuickCommand> ForEachOperands() {
    return {Way<Quick::Locals>::Run, Way<Quick::Everything>::Run,
            Way<Quick::LocalsAndIntegers>::Run};
}

struct QuickTable {
    QuickTable() {
        const VEXODescription& dictionary = VEXODescription::Instance();
        firstOf.resize(dictionary.GetTable(CommandTable).size());
        Quick::Everything::ofTarg = dictionary.Find(VariableTable, "OV00")->handlers.variable;
        Quick::Everything::ofOwner = dictionary.Find(VariableTable, "MV00")->handlers.variable;
        const std::pair<const char*, std::vector<QuickCommand>> rows[] = {
            {"SETV", ForEachOperands<Quick::Set>()},
            {"ADDV", ForEachOperands<Quick::Add>()},
            {"SUBV", ForEachOperands<Quick::Subtract>()},
            {"MULV", ForEachOperands<Quick::Multiply>()},
            {"MODV", ForEachOperands<Quick::TakeRemainder>()},
            {"DOIF", ForEachOperands<Quick::Doif>()},
            {"ELIF", ForEachOperands<Quick::Doif>()},
            {"UNTL", ForEachOperands<Quick::Untl>()},
            {"ENDI", {Quick::Endi}},
            {"GOTO", {Quick::Goto}},
            {"REPE", {Quick::Repe}},
            {"EVER", {Quick::Ever}},
        };
        for (const auto& [name, ways] : rows) {
            firstOf[static_cast<std::size_t>(dictionary.Find(CommandTable, name)->id)] =
                static_cast<std::uint8_t>(commands.size());
            commands.insert(commands.end(), ways.begin(), ways.end());
        }
    }

    std::vector<QuickCommand> commands = {nullptr};
    std::vector<std::uint8_t> firstOf;  // of each command of the dictionary: its first way, or 0
};

const QuickTable& GetTable() {
    static const QuickTable table;
    return table;
}

Operands FindOperands(std::span<const Cell> statement) {
    std::size_t numbers = 0;
    bool inPairs = true, needsAll = false;
    for (const Cell& cell : statement) {
        if (cell.kind == Cell::Variable || (cell.kind == Cell::Connective && cell.index != End)) {
            needsAll = true;
        }
        if (cell.kind <= Cell::Local) {
            inPairs &= cell.kind == (numbers % 2 == 0 ? Cell::Local : Cell::Integer);
            ++numbers;
        }
    }
    if (inPairs && numbers > 0 && numbers % 2 == 0) return localsAndIntegers;
    return needsAll ? everything : locals;
}

}  // namespace

const QuickCommand* GetQuickCommands() {
    return GetTable().commands.data();
}

std::uint8_t FindQuickCommand(std::span<const Cell> statement) {
    const std::uint8_t first = GetTable().firstOf[statement[0].index];
    return first ? first + FindOperands(statement) : first;
}
