#pragma once

#include <deque>
#include <memory>
#include <string_view>
#include <vector>

#include "sound/music/music_track.h"

// What a music script makes.
struct MusicScore {
    std::deque<MusicEffect> effects;  // the tracks point to them
    std::vector<std::unique_ptr<MusicTrack>> tracks;
};

// Reads a script into the score, and its global variables and blocks into the music. Throws
// BasicException, which tells the line, when it isn't well formed; what was read before stays.
void ReadMusicScript(std::string_view script, MusicUpdatable& music, MusicScore& score);
