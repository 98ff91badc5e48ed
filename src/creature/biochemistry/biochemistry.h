#pragma once

#include "creature/faculty.h"

// The chemicals of a creature, and the organs that work on them.
class Biochemistry : public Faculty {
public:
    PERSISTENT_MEMBERS(Biochemistry)
};
