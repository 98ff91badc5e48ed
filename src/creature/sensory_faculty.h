#pragma once

#include "creature/faculty.h"

// What a creature sees, feels and smells.
class SensoryFaculty : public Faculty {
public:
    PERSISTENT_MEMBERS(SensoryFaculty)
};
