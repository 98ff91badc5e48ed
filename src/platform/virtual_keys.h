#pragma once

#include <cstdint>

// Games and their settings name keys by virtual-key codes. Those of letters and digits are their
// capital characters.
namespace Key {
enum : std::int32_t {
    backspace = 8,
    tab = 9,
    enter = 13,
    shift = 16,
    ctrl = 17,
    alt = 18,
    pause = 19,
    escape = 27,
    space = 32,
    pageUp = 33,
    pageDown = 34,
    end = 35,
    home = 36,
    left = 37,
    up = 38,
    right = 39,
    down = 40,
    insert = 45,
    del = 46,
    pad0 = 96,
    padPlus = 107,
    padMinus = 109,
    equals = 187,  // which writes "+" together with Shift
    minus = 189
};
}

// From the number that SDL gives a key. Punctuation keeps the number of its character, which can be
// the code of another key: the full stop has that of Delete.
std::int32_t ToVirtualKey(std::uint32_t key);

// Whether a key is held now.
bool IsKeyDown(std::int32_t virtualKey);
