#pragma once

#include "creature/faculty.h"

// What a creature thinks with.
class Brain : public Faculty {
public:
    PERSISTENT_MEMBERS(Brain)
};
