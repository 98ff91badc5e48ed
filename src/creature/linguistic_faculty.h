#pragma once

#include "creature/faculty.h"

// The words that a creature knows, and what it says and understands.
class LinguisticFaculty : public Faculty {
public:
    PERSISTENT_MEMBERS(LinguisticFaculty)
};
