#pragma once

#include <array>

#include "creature/faculty.h"

// Shows on the face how the creature feels, and lets it blink.
class ExpressiveFaculty : public Faculty {
public:
    void Update() override;
    void ReadFromGenome(Genome& genome) override;
    PERSISTENT_MEMBERS(ExpressiveFaculty)

private:
    struct Expression {
        float amount = 0;
        // -1 to 1: what each drive says for it
        std::array<float, CreatureFacultyInterface::driveCount> weights{};
    };

    void Blink();
    std::int32_t ChooseExpression() const;
    template <class Record>
    static void DescribeExpression(Record& record, Expression& expression);

    std::array<Expression, 6> expressions;  // the first one is what faces look like by themselves
};
