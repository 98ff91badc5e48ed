#pragma once

#include <cstdint>

// Games and their settings name keys by virtual-key codes: letters and digits by their capital
// characters, the arrows 37 to 40, Shift 16, Ctrl 17, Alt 18.

// From the number that SDL gives a key. Punctuation keeps the number of its character, which can be
// the code of another key: the full stop has that of Delete.
std::int32_t ToVirtualKey(std::uint32_t key);

// Whether a key is held now.
bool IsKeyDown(std::int32_t virtualKey);
