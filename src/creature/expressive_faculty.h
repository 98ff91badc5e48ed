#pragma once

#include "creature/faculty.h"

// Shows in the face how a creature feels.
class ExpressiveFaculty : public Faculty {
public:
    PERSISTENT_MEMBERS(ExpressiveFaculty)
};
