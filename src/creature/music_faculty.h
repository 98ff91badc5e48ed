#pragma once

#include "creature/faculty.h"

// The mood of a creature, for the music that is played around it.
class MusicFaculty : public Faculty {
public:
    PERSISTENT_MEMBERS(MusicFaculty)
};
