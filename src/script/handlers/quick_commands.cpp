#include "script/quick_commands.h"

#include <vector>

#include "agents/agent.h"
#include "script/description.h"
#include "script/operations.h"
#include "script/vexo_machine.h"

struct VEXOMachine::Quick {
    struct Number {
        bool isInteger;
        std::int32_t integer;
        float real;

        float AsFloat() const { return isInteger ? static_cast<float>(integer) : real; }
    };

    static bool Read(const VEXOVar& variable, Number& number) {
        if (variable.IsPlainInteger()) {
            number = {true, variable.GetInteger(), 0};
            return true;
        }
        if (variable.GetKind() != VEXOVar::Kind::Float) return false;
        number = {false, 0, variable.GetFloat()};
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

    // The second way stays out of line: loops over local variables would pay for it.
    template <template <class> class Command>
    static const Cell* Run(VEXOMachine& machine, const Cell* cell) {
        const Cell* after = Command<Locals>::Run(machine, cell);
        return after ? after : RunWithEverything<Command>(machine, cell);
    }
    template <template <class> class Command>
    [[gnu::noinline]] static const Cell* RunWithEverything(VEXOMachine& machine, const Cell* cell) {
        return Command<Everything>::Run(machine, cell);
    }

    template <class Known>
    static bool Read(VEXOMachine& machine, const Cell& cell, Number& number) {
        if (cell.kind == Cell::Integer) {
            number = {true, cell.integer, 0};
            return true;
        }
        if (cell.kind == Cell::Float) {
            number = {false, 0, cell.real};
            return true;
        }
        const VEXOVar* variable = Known::Find(machine, cell);
        return variable && Read(*variable, number);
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

    template <class Operation>
    struct Calculate {
        template <class Known>
        struct With {
            static const Cell* Run(VEXOMachine& machine, const Cell* cell) {
                Number value, operand;
                VEXOVar* variable = Known::Find(machine, cell[1]);
                if (!variable || !Read(*variable, value) ||
                    !Read<Known>(machine, cell[2], operand)) {
                    return nullptr;
                }
                if (value.isInteger && operand.isInteger) {
                    variable->SetInteger(Operation()(value.integer, operand.integer));
                } else {
                    variable->SetFloat(Operation()(value.AsFloat(), operand.AsFloat()));
                }
                return cell + 3;
            }
        };
    };

    template <class Known>
    struct TakeRemainder {
        static const Cell* Run(VEXOMachine& machine, const Cell* cell) {
            Number value, divisor;
            VEXOVar* variable = Known::Find(machine, cell[1]);
            if (!variable || !Read(*variable, value) || !value.isInteger ||
                !Read<Known>(machine, cell[2], divisor) || !divisor.isInteger ||
                divisor.integer == 0) {
                return nullptr;
            }
            variable->SetInteger(Remainder(value.integer, divisor.integer));
            return cell + 3;
        }
    };

    // A comparison between numbers, which takes three cells.
    template <class Known>
    static bool TestOne(VEXOMachine& machine, const Cell* cell, bool& result) {
        Number left, right;
        if (!Read<Known>(machine, cell[0], left) || cell[1].kind != Cell::Comparison ||
            !Read<Known>(machine, cell[2], right)) {
            return false;
        }
        result = Compare(left.AsFloat(), right.AsFloat(), cell[1].index);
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
            if (machine.integers.empty()) return nullptr;
            const Cell* after = Test<Known>(machine, cell + 1, result);
            if (!after) return nullptr;
            if (!result) return machine.cells->At(machine.integers.back());
            machine.integers.pop_back();
            return after;
        }
    };

    static const Cell* Repe(VEXOMachine& machine, const Cell* cell) {
        std::vector<std::int32_t>& integers = machine.integers;
        if (integers.size() < 2) return nullptr;
        if (integers.back() > 1) {
            const Cell* body = machine.cells->At(integers[integers.size() - 2]);
            if (body) --integers.back();
            return body;
        }
        integers.resize(integers.size() - 2);
        return cell + 1;
    }

    static const Cell* Goto(VEXOMachine& machine, const Cell* cell) {
        return machine.cells->At(cell[1].integer);
    }

    static const Cell* Endi(VEXOMachine&, const Cell* cell) { return cell + 1; }
};

const QuickCommand* GetQuickCommands() {
    static const std::vector<QuickCommand> commands = [] {
        const VEXODescription& dictionary = VEXODescription::Instance();
        std::vector<QuickCommand> table(dictionary.GetTable(CommandTable).size());
        const auto enter = [&](const char* name, QuickCommand command) {
            table[static_cast<std::size_t>(dictionary.Find(CommandTable, name)->id)] = command;
        };
        using Quick = VEXOMachine::Quick;
        Quick::Everything::ofTarg = dictionary.Find(VariableTable, "OV00")->handlers.variable;
        Quick::Everything::ofOwner = dictionary.Find(VariableTable, "MV00")->handlers.variable;
        enter("SETV", Quick::Run<Quick::Set>);
        enter("ADDV", Quick::Run<Quick::Calculate<Adding>::With>);
        enter("SUBV", Quick::Run<Quick::Calculate<Subtracting>::With>);
        enter("MULV", Quick::Run<Quick::Calculate<Multiplying>::With>);
        enter("MODV", Quick::Run<Quick::TakeRemainder>);
        enter("DOIF", Quick::Run<Quick::Doif>);
        enter("ELIF", Quick::Run<Quick::Doif>);
        enter("ENDI", Quick::Endi);
        enter("GOTO", Quick::Goto);
        enter("UNTL", Quick::Run<Quick::Untl>);
        enter("REPE", Quick::Repe);
        return table;
    }();
    return commands.data();
}
