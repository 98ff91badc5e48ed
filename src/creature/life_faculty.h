#pragma once

#include "creature/faculty.h"

// Sex, age, sleep and death.
class LifeFaculty : public Faculty {
public:
    PERSISTENT_MEMBERS(LifeFaculty)
};
