#pragma once

#include "creature/faculty.h"

// Turns what the brain decides into scripts that run.
class MotorFaculty : public Faculty {
public:
    PERSISTENT_MEMBERS(MotorFaculty)
};
