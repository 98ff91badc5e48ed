#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "creature/faculty.h"
#include "creature/stimulus.h"

// What a creature sees, feels and smells.
class SensoryFaculty : public Faculty {
public:
    PERSISTENT_MEMBERS(SensoryFaculty)

    std::array<Stimulus, 99> stimulusTable;    // what each numbered stimulus does to this creature
    std::vector<std::int32_t> driveChemicals;  // by drive
};
