#include "script/value_text.h"

#include <algorithm>
#include <charconv>
#include <iterator>

#include "script/scripted_agent.h"

namespace {

// Long lists are cut, and nested ones as soon as so many elements have been written in all.
constexpr int elementBudget = 10000;
constexpr std::size_t shownElements = 1000;

void AppendElement(std::string& text, VEXOVar& value, int& budget);

void AppendList(std::string& text, VEXOVar::Sequence& list, int& budget) {
    text += '{';
    const std::size_t shown = std::min(list.size(), shownElements);
    for (std::size_t i = 0; i < shown; ++i) {
        if (i > 0) text += ", ";
        if (budget == 0) {
            text += "...}";
            return;
        }
        --budget;
        AppendElement(text, list[i], budget);
    }
    if (list.size() > shown) {
        text += ", ...(" + std::to_string(list.size() - shown) + " more)";
    }
    text += '}';
}

void AppendElement(std::string& text, VEXOVar& value, int& budget) {
    switch (value.GetKind()) {
        case VEXOVar::Kind::List:
            AppendList(text, value.GetList(), budget);
            break;
        case VEXOVar::Kind::Agent: {
            const AgentHandle agent = value.GetAgent();
            if (!agent.IsLive()) {
                text += "<null>";
                break;
            }
            const Classifier& classifier = agent.GetScriptedAgentReference().GetClassifier();
            text += "<agent " + std::to_string(classifier.family) + ' ' +
                    std::to_string(classifier.genus) + ' ' + std::to_string(classifier.species) +
                    '>';
            break;
        }
        case VEXOVar::Kind::String:
            text += '"' + value.GetString() + '"';
            break;
        default:
            AppendValueText(text, value);
            break;
    }
}

}  // namespace

void AppendFloat(std::string& text, double value) {
    char digits[32];
    const auto end = std::to_chars(digits, std::end(digits), value, std::chars_format::general, 6);
    text.append(digits, end.ptr);
}

std::string FixedFloatText(float value) {
    char digits[64];
    const auto end = std::to_chars(digits, std::end(digits), static_cast<double>(value),
                                   std::chars_format::fixed, 6);
    return std::string(digits, end.ptr);
}

void AppendValueText(std::string& text, VEXOVar& value) {
    value.Resolve();
    switch (value.GetKind()) {
        case VEXOVar::Kind::Float:
            AppendFloat(text, value.GetFloat());
            break;
        case VEXOVar::Kind::String:
            text += value.GetString();
            break;
        case VEXOVar::Kind::Agent: {
            const AgentHandle agent = value.GetAgent();
            if (agent.IsLive()) {
                text +=
                    std::to_string(static_cast<std::uint32_t>(agent.GetIdentity()->GetUniqueId()));
            } else {
                text += "NULL";
            }
            break;
        }
        case VEXOVar::Kind::List: {
            int budget = elementBudget;
            AppendList(text, value.GetList(), budget);
            break;
        }
        case VEXOVar::Kind::Blob:
            text += "<blob " + std::to_string(value.GetString().size()) + " bytes>";
            break;
        default:
            text += std::to_string(value.GetInteger());
            break;
    }
}
