#pragma once

#include "creature/faculty.h"

// Where chemistry and breeding meet.
class ReproductiveFaculty : public Faculty {
public:
    PERSISTENT_MEMBERS(ReproductiveFaculty)
};
