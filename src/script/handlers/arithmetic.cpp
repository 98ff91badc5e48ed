#include <cmath>
#include <optional>

#include "script/handlers/handlers.h"
#include "script/operands.h"
#include "script/operations.h"

namespace {

struct Dividing {
    template <class Number>
    Number operator()(Number a, Number b) const {
        if (b == 0) VEXOMachine::ThrowRunError(RunError::DivisionByZero);
        if constexpr (std::is_integral_v<Number>) {
            return Divide(a, b);
        } else {
            return a / b;
        }
    }
};

// Whether one of the operands up to the next command does.
bool RunsScripts(const Cell* operand) {
    for (; operand->kind != Cell::Command; ++operand) {
        if (operand->kind == Cell::StringFunction &&
            operand->stringFunction == GeneralHandlers::StringRV_VEXO) {
            return true;
        }
    }
    return false;
}

// The variable is read after the operand, but its kind counts as it was before.
template <class Operation>
void Calculate(VEXOMachine& machine, Operation operation) {
    const HeldVariable held(machine);
    const bool isInteger = held.Get().GetKind() == VEXOVar::Kind::Integer;
    std::int32_t integer = 0;
    float real = 0;
    const bool byInteger = machine.FetchNumber(integer, real);
    VEXOVar& variable = held.Get();
    if (isInteger && byInteger) {
        variable.SetInteger(operation(variable.GetInteger(), integer));
        return;
    }
    if (byInteger) real = static_cast<float>(integer);
    const float value = isInteger ? static_cast<float>(variable.GetInteger()) : variable.GetFloat();
    variable.SetFloat(operation(value, real));
}

// The same for integers only; here the variable is read before the operand.
template <class Operation>
void CalculateInteger(VEXOMachine& machine, Operation operation) {
    const HeldVariable held(machine);
    if (held.Get().GetKind() != VEXOVar::Kind::Integer)
        VEXOMachine::ThrowRunError(RunError::NotInteger);
    const std::int32_t value = held.Get().GetInteger();
    const std::int32_t operand = machine.FetchInteger();
    held.Get().SetInteger(operation(value, operand));
}

}  // namespace

HELP(GeneralHandlers, Command_SETV) =
    "Stores an integer or float in a variable, which then holds that kind of number, whatever it "
    "held before.";
void GeneralHandlers::Command_SETV(VEXOMachine& machine) {
    const HeldVariable variable(machine);
    std::int32_t integer = 0;
    float real = 0;
    if (machine.FetchNumber(integer, real)) {
        variable.Get().SetInteger(integer);
    } else {
        variable.Get().SetFloat(real);
    }
}

HELP(GeneralHandlers, Command_SETS) = "Stores a string in a variable.";
void GeneralHandlers::Command_SETS(VEXOMachine& machine) {
    const HeldVariable variable(machine);
    std::string text;
    machine.FetchString(text);
    variable.Get().SetString(text);
}

HELP(GeneralHandlers, Command_SETA) =
    "Stores a reference to an agent in a variable.  When the agent is killed, the variable holds "
    "@#NULL@.";
void GeneralHandlers::Command_SETA(VEXOMachine& machine) {
    const HeldVariable variable(machine);
    const AgentHandle agent = machine.FetchAgent();
    variable.Get().SetAgent(agent);
}

HELP(GeneralHandlers, Command_ADDS) =
    "Joins a string to the end of the string in a variable, so var = var + append.  The variable "
    "has to hold a string.";
void GeneralHandlers::Command_ADDS(VEXOMachine& machine) {
    const HeldVariable held(machine);
    if (held.Get().GetKind() != VEXOVar::Kind::String)
        VEXOMachine::ThrowRunError(RunError::NotString);
    // The text is taken before the operand, in which a script may change it.
    std::optional<std::string> before;
    if (RunsScripts(machine.PeekOperand())) before = held.Get().GetString();
    std::string text;
    machine.FetchString(text);
    VEXOVar& variable = held.Get();
    if (before) variable.SetString(*before);
    variable.AppendString(text);
}

HELP(GeneralHandlers, Command_ADDV) =
    "Adds an integer or float to a variable, so var = var + sum.  The result is a float when "
    "either number is one.  Integers wrap round at 32 bits.";
void GeneralHandlers::Command_ADDV(VEXOMachine& machine) {
    Calculate(machine, Adding());
}

HELP(GeneralHandlers, Command_SUBV) =
    "Subtracts an integer or float from a variable, so var = var - sub.  The result is a float "
    "when either number is one.  Integers wrap round at 32 bits.";
void GeneralHandlers::Command_SUBV(VEXOMachine& machine) {
    Calculate(machine, Subtracting());
}

HELP(GeneralHandlers, Command_MULV) =
    "Multiplies a variable by an integer or float, so var = var * mul.  The result is a float when "
    "either number is one.  Integers wrap round at 32 bits.";
void GeneralHandlers::Command_MULV(VEXOMachine& machine) {
    Calculate(machine, Multiplying());
}

HELP(GeneralHandlers, Command_DIVV) =
    "Divides a variable by an integer or float, so var = var / div.  Uses integer division if "
    "both numbers are integers, or floating point division otherwise.";
void GeneralHandlers::Command_DIVV(VEXOMachine& machine) {
    Calculate(machine, Dividing());
}

HELP(GeneralHandlers, Command_MODV) =
    "Gives the remainder, or modulus, when an integer variable is divided by an integer, so var = "
    "var % mod.  It has the sign that the variable had.  The variable has to hold an integer; a "
    "float operand is rounded.";
void GeneralHandlers::Command_MODV(VEXOMachine& machine) {
    CalculateInteger(machine, [](std::int32_t value, std::int32_t divisor) {
        if (divisor == 0) VEXOMachine::ThrowRunError(RunError::DivisionByZero);
        return Remainder(value, divisor);
    });
}

HELP(GeneralHandlers, Command_ANDV) =
    "Performs a bitwise AND on an integer variable, so var = var & value.  Clears the bits that "
    "value lacks.";
void GeneralHandlers::Command_ANDV(VEXOMachine& machine) {
    CalculateInteger(machine, std::bit_and<>());
}

HELP(GeneralHandlers, Command_ORRV) =
    "Performs a bitwise OR on an integer variable, so var = var | value.  Sets the bits that value "
    "has.";
void GeneralHandlers::Command_ORRV(VEXOMachine& machine) {
    CalculateInteger(machine, std::bit_or<>());
}

HELP(GeneralHandlers, Command_NOTV) =
    "Performs a bitwise NOT on an integer variable: each bit that was set is cleared, and each "
    "other one set.";
void GeneralHandlers::Command_NOTV(VEXOMachine& machine) {
    VEXOVar& variable = machine.FetchVariableReference();
    if (variable.GetKind() != VEXOVar::Kind::Integer)
        VEXOMachine::ThrowRunError(RunError::NotInteger);
    variable.SetInteger(~variable.GetInteger());
}

HELP(GeneralHandlers,
     Command_NEGV) = "Reverses the sign of the integer or float in a variable, so var = 0 - var.";
void GeneralHandlers::Command_NEGV(VEXOMachine& machine) {
    VEXOVar& variable = machine.FetchVariableReference();
    switch (variable.GetKind()) {
        case VEXOVar::Kind::Integer:
            variable.SetInteger(Subtracting()(0, variable.GetInteger()));
            break;
        case VEXOVar::Kind::Float:
            variable.SetFloat(-variable.GetFloat());
            break;
        default:
            VEXOMachine::ThrowRunError(RunError::NotNumber);
    }
}

HELP(GeneralHandlers,
     Command_ABSV) = "Makes the integer or float in a variable positive, so var = |var|.";
void GeneralHandlers::Command_ABSV(VEXOMachine& machine) {
    VEXOVar& variable = machine.FetchVariableReference();
    switch (variable.GetKind()) {
        case VEXOVar::Kind::Integer: {
            const std::int32_t value = variable.GetInteger();
            variable.SetInteger(value < 0 ? Subtracting()(0, value) : value);
            break;
        }
        case VEXOVar::Kind::Float:
            variable.SetFloat(std::fabs(variable.GetFloat()));
            break;
        default:
            VEXOMachine::ThrowRunError(RunError::NotNumber);
    }
}
