#include <cstdlib>

#include "foundation/this_game.h"
#include "script/operands.h"
#include "script/operations.h"
#include "script/vexo_machine.h"

namespace {

// Whether AND and OR leave out comparisons that can't change the result. Older games rely on each
// of them being evaluated.
bool IsShortCircuiting() {
    static const char* const setting = std::getenv("K7Q_SHORT_CIRCUIT");
    return setting ? *setting != '0' : thisGame.dialect == Dialect::Standard;
}

bool Compare(const std::string& left, const std::string& right, int comparison) {
    switch (comparison) {
        case Equal:
            return left == right;
        case NotEqual:
            return left != right;
        case Greater:
            return left > right;
        case Less:
            return left < right;
        case GreaterOrEqual:
            return left >= right;
        case LessOrEqual:
            return left <= right;
        default:
            return false;
    }
}

bool CompareAgents(const AgentHandle& left, const AgentHandle& right, int comparison) {
    if (comparison != Equal && comparison != NotEqual)
        VEXOMachine::ThrowRunError(RunError::AgentsHaveNoOrder);
    return (left == right) == (comparison == Equal);
}

bool CompareValues(const VEXOVar& left, const VEXOVar& right, int comparison) {
    switch (comparison) {
        case Equal:
            return VEXOVar::Equals(left, right);
        case NotEqual:
            return !VEXOVar::Equals(left, right);
        case Greater:
            return VEXOVar::Less(right, left);
        case Less:
            return VEXOVar::Less(left, right);
        case GreaterOrEqual:
            return !VEXOVar::Less(left, right);
        case LessOrEqual:
            return !VEXOVar::Less(right, left);
        default:
            return false;
    }
}

void RequireKind(const VEXOVar& value, VEXOVar::Kind kind) {
    if (value.GetKind() != kind) {
        VEXOMachine::ThrowRunError(kind == VEXOVar::Kind::List ? RunError::NotList
                                                               : RunError::NotBlob);
    }
}

}  // namespace

int VEXOMachine::FetchComparison() {
    if (next->kind != Cell::Comparison) ThrowRunError(RunError::WrongKind);
    return (next++)->index;
}

// The left side decides what is compared. Numbers meet as floats, even two integers.
bool VEXOMachine::EvaluateComparison() {
    switch (next->kind) {
        case Cell::Local:
        case Cell::Variable:
            return CompareVariable();
        case Cell::String:
        case Cell::StringFunction: {
            const std::string left = FetchString();
            const int comparison = FetchComparison();
            const std::string right = FetchString();
            return Compare(left, right, comparison);
        }
        case Cell::AgentFunction: {
            const AgentHandle left = FetchAgent();
            const int comparison = FetchComparison();
            const AgentHandle right = FetchAgent();
            return CompareAgents(left, right, comparison);
        }
        case Cell::List: {
            VEXOVar left;
            FetchVariable(left);
            const int comparison = FetchComparison();
            VEXOVar right;
            FetchVariable(right);
            RequireKind(right, VEXOVar::Kind::List);
            return CompareValues(left, right, comparison);
        }
        default: {
            const float left = FetchFloat();
            const int comparison = FetchComparison();
            const float right = FetchFloat();
            return Compare(left, right, comparison);
        }
    }
}

bool VEXOMachine::CompareVariable() {
    const HeldVariable variable(*this);
    const int comparison = FetchComparison();
    VEXOVar& left = variable.Get();
    left.Resolve();
    const VEXOVar::Kind kind = left.GetKind();
    switch (kind) {
        case VEXOVar::Kind::Integer:
        case VEXOVar::Kind::Float: {
            // A velocity shows as an integer, whatever fraction it has.
            const float number = kind == VEXOVar::Kind::Integer
                                     ? static_cast<float>(left.GetInteger())
                                     : left.GetFloat();
            const float right = FetchFloat();
            return Compare(number, right, comparison);
        }
        case VEXOVar::Kind::String: {
            // A literal can't free the variable, so that neither text needs a copy.
            if (next->kind == Cell::String) {
                return Compare(left.GetString(), *(next++)->text, comparison);
            }
            const std::string text = left.GetString();
            const std::string right = FetchString();
            return Compare(text, right, comparison);
        }
        case VEXOVar::Kind::Agent: {
            const AgentHandle agent = left.GetAgent();
            const AgentHandle right = FetchAgent();
            return CompareAgents(agent, right, comparison);
        }
        default: {
            VEXOVar right;
            FetchVariable(right);
            RequireKind(right, kind);
            RequireKind(variable.Get(), kind);
            return CompareValues(variable.Get(), right, comparison);
        }
    }
}

// AND and OR fold from left to right, neither before the other.
bool VEXOMachine::EvaluateCondition() {
    bool result = EvaluateComparison();
    for (;;) {
        const Cell& connective = *next;
        if (connective.kind != Cell::Connective) ThrowRunError(RunError::WrongKind);
        ++next;
        const int index = connective.index;
        if (index == End) return result;
        if (result == (index == Or) && connective.skip && IsShortCircuiting()) {
            next = connective.skip;
            continue;
        }
        const bool other = EvaluateComparison();
        result = index == And ? result && other : index == Or && (result || other);
    }
}
