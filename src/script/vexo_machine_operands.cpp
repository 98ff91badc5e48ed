#include "foundation/numbers.h"
#include "script/operands.h"
#include "script/vexo_machine.h"

// No fetch looks at a cell again after it called a handler: that may have run another script on
// this machine, and the cells with the old one are gone.

VEXOVar& VEXOMachine::CallVariable() {
    const Cell& cell = *next;
    if (cell.kind == Cell::Local) {
        ++next;
        return locals[cell.index];
    }
    if (cell.kind != Cell::Variable) ThrowRunError(RunError::WrongKind);
    ++next;
    variableIndex = cell.index;
    return cell.variable(*this);
}

bool VEXOMachine::FetchOtherNumber(std::int32_t& integer, float& real) {
    const Cell& cell = *next;
    switch (cell.kind) {
        case Cell::Float:
            ++next;
            real = cell.real;
            return false;
        case Cell::Local:
        case Cell::Variable: {
            VEXOVar& variable = CallVariable();
            variable.Resolve();
            switch (variable.GetKind()) {
                case VEXOVar::Kind::Integer:
                    integer = variable.GetInteger();
                    return true;
                case VEXOVar::Kind::Float:
                    real = variable.GetFloat();
                    return false;
                default:
                    ThrowRunError(RunError::NotNumber);
            }
        }
        case Cell::IntegerFunction:
            ++next;
            integer = cell.integerFunction(*this);
            return true;
        case Cell::FloatFunction:
            ++next;
            real = cell.floatFunction(*this);
            return false;
        default:
            ThrowRunError(RunError::NotNumber);
    }
}

std::int32_t VEXOMachine::FetchRounded() {
    std::int32_t integer = 0;
    float real = 0;
    return FetchNumber(integer, real) ? integer : RoundToInt32(real);
}

float VEXOMachine::FetchFloat() {
    std::int32_t integer = 0;
    float real = 0;
    return FetchNumber(integer, real) ? static_cast<float>(integer) : real;
}

void VEXOMachine::FetchString(std::string& text) {
    const Cell& cell = *next;
    switch (cell.kind) {
        case Cell::String:
            ++next;
            text = *cell.text;
            break;
        case Cell::Local:
        case Cell::Variable: {
            const VEXOVar& variable = CallVariable();
            if (variable.GetKind() != VEXOVar::Kind::String) ThrowRunError(RunError::NotString);
            text = variable.GetString();
            break;
        }
        case Cell::StringFunction:
            ++next;
            text.clear();
            cell.stringFunction(*this, text);
            break;
        default:
            ThrowRunError(RunError::NotString);
    }
}

std::string VEXOMachine::FetchString() {
    std::string text;
    FetchString(text);
    return text;
}

AgentHandle VEXOMachine::FetchAgent() {
    const Cell& cell = *next;
    switch (cell.kind) {
        case Cell::Local:
        case Cell::Variable: {
            const VEXOVar& variable = CallVariable();
            if (variable.GetKind() != VEXOVar::Kind::Agent) ThrowRunError(RunError::NotAgent);
            return variable.GetAgent();
        }
        case Cell::AgentFunction: {
            ++next;
            AgentHandle agent = cell.agentFunction(*this);
            agent.IsValid();
            return agent;
        }
        default:
            ThrowRunError(RunError::NotAgent);
    }
}

void VEXOMachine::FetchVariable(VEXOVar& value, int depthLimit) {
    const Cell& cell = *next;
    switch (cell.kind) {
        case Cell::Integer:
        case Cell::Float:
        case Cell::IntegerFunction:
        case Cell::FloatFunction: {
            std::int32_t integer = 0;
            float real = 0;
            if (FetchNumber(integer, real)) {
                value.SetInteger(integer);
            } else {
                value.SetFloat(real);
            }
            break;
        }
        case Cell::String:
            ++next;
            value.SetString(*cell.text);
            break;
        case Cell::StringFunction:
            value = VEXOVar(FetchString());
            break;
        case Cell::AgentFunction:
            value.SetAgent(FetchAgent());
            break;
        case Cell::Local:
        case Cell::Variable:
            value = CallVariable();
            break;
        case Cell::List: {
            const std::int32_t count = cell.integer;
            if (count < 0 || count > VEXOVar::maxListSize) ThrowRunError(RunError::ListTooLong);
            if (depthLimit < 1) ThrowRunError(RunError::ListTooDeep);
            ++next;
            VEXOVar::Sequence elements;
            elements.reserve(static_cast<std::size_t>(std::min(count, 4096)));
            for (std::int32_t i = 0; i < count; ++i) {
                VEXOVar element;
                FetchVariable(element, depthLimit - 1);
                if (element.ListDeeperThan(depthLimit - 1)) ThrowRunError(RunError::ListTooDeep);
                elements.push_back(std::move(element));
            }
            value.SetList(std::move(elements));
            break;
        }
        default:
            ThrowRunError(RunError::WrongKind);
    }
}

void VEXOMachine::FetchByteString(std::vector<std::uint8_t>& bytes) {
    if (next->kind != Cell::Bytes) ThrowRunError(RunError::WrongKind);
    const std::string& text = *(next++)->text;
    bytes.assign(text.begin(), text.end());
}

namespace {

bool Contains(const VEXOVar& value, const VEXOVar* sought) {
    if (value.GetKind() != VEXOVar::Kind::List) return false;
    const VEXOVar::Sequence& list = value.GetList();
    return std::any_of(list.begin(), list.end(), [sought](const VEXOVar& element) {
        return &element == sought || Contains(element, sought);
    });
}

}  // namespace

bool HeldVariable::Overlaps(const HeldVariable& other) const {
    if (&variable == &other.variable) return true;
    const VEXOVar* root = reference.root ? reference.root : &variable;
    const VEXOVar* otherRoot = other.reference.root ? other.reference.root : &other.variable;
    // Only lists in the same outermost list can hold each other. The walk is long for long ones.
    return root == otherRoot &&
           (Contains(variable, &other.variable) || Contains(other.variable, &variable));
}
