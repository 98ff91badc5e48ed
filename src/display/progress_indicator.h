#pragma once

#include <cstdint>
#include <string>

// The screen that stands in front of the view while a world is read, written or filled. The
// catalogue's "progress_indicators" say what it looks like; without them, or without their
// pictures, there is none.
class ProgressIndicator {
public:
    // Where a kind's entries begin in the catalogue.
    enum Kind : std::int32_t { Reading = 2, Writing = 8 };

    // Loads the pictures, once, when the window stands. Throws when they can't be read.
    static void Load();
    static void Unload();

    // The world of the start shows none. Does nothing while one is shown.
    static void Start(Kind kind, const std::string& worldName);
    // How many steps there will be.
    static void SetTotal(std::int32_t steps);
    static void Advance(std::int32_t steps);
    // Also without a start, and without an error whatever happens.
    static void End();
};
