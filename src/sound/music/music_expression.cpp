#include "sound/music/music_expression.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>

#include "foundation/random.h"
#include "foundation/strings.h"

namespace {

// The part of a wave that is reached at a, when b is its length.
double GetPhase(float a, float b) {
    return static_cast<double>(a / b) * 2 * std::numbers::pi;
}

}  // namespace

bool MusicExpression::FindOperator(std::string_view name, Operator& found) {
    static constexpr std::string_view names[] = {
        "Add",      "Subtract",   "Multiply", "Divide",     "Mod",     "Div",           "Random",
        "SineWave", "CosineWave", "Less",     "LessEquals", "Greater", "GreaterEquals", "Equals"};
    const auto place = std::find(std::begin(names), std::end(names), name);
    if (place == std::end(names)) return false;
    found = static_cast<Operator>(place - std::begin(names) + 1);
    return true;
}

float MusicExpression::Evaluate() const {
    const float x = a.Get();
    const float y = b.Get();
    switch (operation) {
        case Operator::None:
            return x;
        case Operator::Add:
            return x + y;
        case Operator::Subtract:
            return x - y;
        case Operator::Multiply:
            return x * y;
        case Operator::Divide:
            return y == 0 ? 0 : x / y;
        case Operator::Mod:
            return y == 0 ? 0 : (x / y - std::floor(x / y)) * y;
        case Operator::Div:
            return y == 0 ? 0 : std::floor(x / y);
        case Operator::Random:
            return x + RandomGenerator::Part() * (y - x);
        case Operator::SineWave:
            return y == 0 ? 0 : static_cast<float>(std::sin(GetPhase(x, y)));
        case Operator::CosineWave:
            return y == 0 ? 0 : static_cast<float>(std::cos(GetPhase(x, y)));
        case Operator::Less:
            return x < y;
        case Operator::LessEquals:
            return x <= y;
        case Operator::Greater:
            return x > y;
        case Operator::GreaterEquals:
            return x >= y;
        case Operator::Equals:
            return x == y;
    }
    return 0;
}

// In order: later ones see the results of earlier ones.
void Run(const MusicAssignments& assignments) {
    for (const MusicAssignment& assignment : assignments)
        *assignment.target = assignment.expression.Evaluate();
}

float* MusicUpdatable::GetVariable(std::string_view wanted, bool) {
    for (Variable& variable : variables) {
        if (EqualsIgnoringCase(variable.name, wanted)) return &variable.value;
    }
    return nullptr;
}

void MusicUpdatable::Declare(const std::string& variable, float value) {
    variables.push_back({variable, value, value});
}

void MusicUpdatable::Initialise(double now) {
    for (Variable& variable : variables)
        variable.value = variable.initial;
    Run(initialise);
    nextUpdate = now;
}

void MusicUpdatable::RunUpdate(double now) {
    if (updateRate > 0) {
        if (nextUpdate > now + musicStep) return;
        nextUpdate += updateRate;
    }
    Run(update);
}
