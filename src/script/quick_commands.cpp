#include "script/quick_commands.h"

#include <vector>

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
    static bool Read(const VEXOMachine& machine, const Cell& cell, Number& number) {
        switch (cell.kind) {
            case Cell::Integer:
                number = {true, cell.integer, 0};
                return true;
            case Cell::Float:
                number = {false, 0, cell.real};
                return true;
            case Cell::Local:
                return Read(machine.locals[cell.index], number);
            default:
                return false;
        }
    }

    static const Cell* Set(VEXOMachine& machine, const Cell* cell) {
        Number number;
        if (cell[1].kind != Cell::Local || !Read(machine, cell[2], number)) return nullptr;
        VEXOVar& variable = machine.locals[cell[1].index];
        if (number.isInteger) {
            variable.SetInteger(number.integer);
        } else {
            variable.SetFloat(number.real);
        }
        return cell + 3;
    }

    template <class Operation>
    static const Cell* Calculate(VEXOMachine& machine, const Cell* cell) {
        Number value, operand;
        if (cell[1].kind != Cell::Local) return nullptr;
        VEXOVar& variable = machine.locals[cell[1].index];
        if (!Read(variable, value) || !Read(machine, cell[2], operand)) return nullptr;
        if (value.isInteger && operand.isInteger) {
            variable.SetInteger(Operation()(value.integer, operand.integer));
        } else {
            variable.SetFloat(Operation()(value.AsFloat(), operand.AsFloat()));
        }
        return cell + 3;
    }

    static const Cell* TakeRemainder(VEXOMachine& machine, const Cell* cell) {
        Number value, divisor;
        if (cell[1].kind != Cell::Local) return nullptr;
        VEXOVar& variable = machine.locals[cell[1].index];
        if (!Read(variable, value) || !value.isInteger || !Read(machine, cell[2], divisor) ||
            !divisor.isInteger || divisor.integer == 0) {
            return nullptr;
        }
        variable.SetInteger(Remainder(value.integer, divisor.integer));
        return cell + 3;
    }

    // A condition of one comparison between numbers, which takes four cells.
    static bool Test(const VEXOMachine& machine, const Cell* cell, bool& result) {
        Number left, right;
        if (!Read(machine, cell[0], left) || cell[1].kind != Cell::Comparison ||
            !Read(machine, cell[2], right) || cell[3].index != End) {
            return false;
        }
        result = Compare(left.AsFloat(), right.AsFloat(), cell[1].index);
        return true;
    }

    static const Cell* Doif(VEXOMachine& machine, const Cell* cell) {
        bool result;
        if (!Test(machine, cell + 2, result)) return nullptr;
        return result ? cell + 6 : machine.cells->At(cell[1].integer);
    }

    static const Cell* Untl(VEXOMachine& machine, const Cell* cell) {
        bool result;
        if (machine.integers.empty() || !Test(machine, cell + 1, result)) return nullptr;
        if (!result) return machine.cells->At(machine.integers.back());
        machine.integers.pop_back();
        return cell + 5;
    }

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
        enter("SETV", Quick::Set);
        enter("ADDV", Quick::Calculate<Adding>);
        enter("SUBV", Quick::Calculate<Subtracting>);
        enter("MULV", Quick::Calculate<Multiplying>);
        enter("MODV", Quick::TakeRemainder);
        enter("DOIF", Quick::Doif);
        enter("ELIF", Quick::Doif);
        enter("ENDI", Quick::Endi);
        enter("GOTO", Quick::Goto);
        enter("UNTL", Quick::Untl);
        enter("REPE", Quick::Repe);
        return table;
    }();
    return commands.data();
}
