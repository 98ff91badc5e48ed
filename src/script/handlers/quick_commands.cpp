#include "script/quick_commands.h"

#include <algorithm>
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

    // What a quick way knows: first of all local variables and single comparisons.
    struct Locals {
        static constexpr bool joinsConditions = false;
        static VEXOVar* Find(VEXOMachine& machine, const Cell& cell) {
            return cell.kind == Cell::Local ? &machine.locals[cell.index] : nullptr;
        }
    };
    // Then the variables of agents too, and AND and OR.
    struct Everything {
        static constexpr bool joinsConditions = true;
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

    template <class Known, class Value>
    static bool Read(VEXOMachine& machine, const Cell& cell, Value& value) {
        if (cell.kind == Cell::Integer) {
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

    template <class Operation, class Known>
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
        if (!Read<Known>(machine, cell[0], left) || cell[1].kind != Cell::Comparison ||
            !Read<Known>(machine, cell[2], right)) {
            return false;
        }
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

struct QuickTable {
    QuickTable() {
        const VEXODescription& dictionary = VEXODescription::Instance();
        firstOf.resize(dictionary.GetTable(CommandTable).size());
        const auto enter = [&](const char* name, QuickCommand forLocals, QuickCommand forAll) {
            firstOf[static_cast<std::size_t>(dictionary.Find(CommandTable, name)->id)] =
                static_cast<std::uint8_t>(commands.size());
            commands.insert(commands.end(), {forLocals, forAll});
        };
        using Quick = VEXOMachine::Quick;
        using Locals = Quick::Locals;
        using Everything = Quick::Everything;
        Everything::ofTarg = dictionary.Find(VariableTable, "OV00")->handlers.variable;
        Everything::ofOwner = dictionary.Find(VariableTable, "MV00")->handlers.variable;
        enter("SETV", Quick::Set<Locals>::Run, Quick::Set<Everything>::Run);
        enter("ADDV", Quick::Calculate<Adding, Locals>::Run,
              Quick::Calculate<Adding, Everything>::Run);
        enter("SUBV", Quick::Calculate<Subtracting, Locals>::Run,
              Quick::Calculate<Subtracting, Everything>::Run);
        enter("MULV", Quick::Calculate<Multiplying, Locals>::Run,
              Quick::Calculate<Multiplying, Everything>::Run);
        enter("MODV", Quick::TakeRemainder<Locals>::Run, Quick::TakeRemainder<Everything>::Run);
        enter("DOIF", Quick::Doif<Locals>::Run, Quick::Doif<Everything>::Run);
        enter("ELIF", Quick::Doif<Locals>::Run, Quick::Doif<Everything>::Run);
        enter("UNTL", Quick::Untl<Locals>::Run, Quick::Untl<Everything>::Run);
        enter("ENDI", Quick::Endi, Quick::Endi);
        enter("GOTO", Quick::Goto, Quick::Goto);
        enter("REPE", Quick::Repe, Quick::Repe);
        enter("EVER", Quick::Ever, Quick::Ever);
    }

    std::vector<QuickCommand> commands = {nullptr};
    std::vector<std::uint8_t> firstOf;  // of each command of the dictionary: its first way, or 0
};

const QuickTable& GetTable() {
    static const QuickTable table;
    return table;
}

}  // namespace

const QuickCommand* GetQuickCommands() {
    return GetTable().commands.data();
}

std::uint8_t FindQuickCommand(std::span<const Cell> statement) {
    const std::uint8_t first = GetTable().firstOf[statement[0].index];
    const bool needsAll = std::ranges::any_of(statement, [](const Cell& cell) {
        return cell.kind == Cell::Variable || (cell.kind == Cell::Connective && cell.index != End);
    });
    return first && needsAll ? first + 1 : first;
}
