#pragma once

#include <array>

#include "creature/faculty.h"

// The chemicals of a creature, and the organs that work on them.
class Biochemistry : public Faculty {
public:
    PERSISTENT_MEMBERS(Biochemistry)

    std::array<float, 256> levels{};  // of the chemicals, from 0 to 1
};
