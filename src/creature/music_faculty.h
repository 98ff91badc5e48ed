#pragma once

#include "creature/faculty.h"

// What a creature feels, for the music that the world plays and for its own senses.
class MusicFaculty : public Faculty {
public:
    PERSISTENT_MEMBERS(MusicFaculty)

    // From about 0, when everything is wrong, to 1.
    float CalculateMood() const;
    // Whether the creature is one of the player's own: only these set the mood of the music.
    bool IsSelectable() const;
};
