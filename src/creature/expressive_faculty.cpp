#include "creature/expressive_faculty.h"

#include <cmath>

#include "creature/biochemistry/biochemistry.h"
#include "creature/life_faculty.h"
#include "foundation/numbers.h"
#include "foundation/random.h"
#include "heredity/genome.h"

void ExpressiveFaculty::Update() {
    Blink();
    // From one expression to another it goes by way of the first.
    const std::int32_t chosen = ChooseExpression();
    const std::int32_t shown = creature->GetExpression();
    if (chosen != shown) creature->SetExpression(shown == 0 ? chosen : 0);
}

// The more it wants to sleep, the longer the eyes stay closed.
void ExpressiveFaculty::Blink() {
    const auto state = creature->GetLifeFaculty().GetState();
    if (state != LifeFaculty::alert && state != LifeFaculty::zombie) {
        creature->SetEyesOpen(false);
        return;
    }
    const std::int64_t tired = ToInt32(RoundEven(creature->GetDriveLevel(Drives::sleepiness) * 16));
    creature->SetEyesOpen(RandomGenerator::Below(ToInt32(18 - tired)) >= 1);
}

std::int32_t ExpressiveFaculty::ChooseExpression() const {
    std::int32_t chosen = 0;
    float best = 0.1f;
    for (std::size_t i = 0; i < expressions.size(); ++i) {
        float sum = 0;
        for (std::int32_t drive = 0; drive < CreatureFacultyInterface::driveCount; ++drive) {
            const float weight = expressions[i].weights[static_cast<std::size_t>(drive)];
            const float level = creature->GetDriveLevel(drive);
            sum += std::abs(weight) * (weight >= 0 ? level : 1 - level);
        }
        const float score = sum * expressions[i].amount;
        if (!(score > best)) continue;
        best = score;
        chosen = static_cast<std::int32_t>(i);
    }
    return chosen;
}

void ExpressiveFaculty::ReadFromGenome(Genome& genome) {
    genome.Rewind();
    while (genome.SeekGene(Genes::expression)) {
        Expression& expression = expressions[genome.ReadByte() % expressions.size()];
        genome.ReadByte();
        expression = {static_cast<float>(genome.ReadByte()) / 255, {}};
        int used = 0;
        for (int pair = 0; pair < 4; ++pair) {
            const std::size_t drive = genome.ReadByte();
            const int weight = genome.ReadByte() % 249;
            if (drive >= expression.weights.size()) continue;
            expression.weights[drive] = static_cast<float>(weight) / 124 - 1;
            ++used;
        }
        if (used > 0) expression.amount /= static_cast<float>(used);
    }
}

template <class Record>
void ExpressiveFaculty::DescribeExpression(Record& r, Expression& expression) {
    r.Float(expression.amount);
    for (float& weight : expression.weights)
        r.Float(weight);
}

template <class Record>
void ExpressiveFaculty::Describe(Record& r) {
    DescribeFaculty(r);
    for (Expression& expression : expressions)
        DescribeExpression(r, expression);
    if (HasVillageLayout(r.Version())) {
        // These had twice as many.
        for (std::size_t i = 0; i < expressions.size(); ++i) {
            Expression dropped;
            DescribeExpression(r, dropped);
        }
    }
}
PERSISTENT_RECORD(ExpressiveFaculty)
