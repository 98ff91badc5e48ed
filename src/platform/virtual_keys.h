#pragma once

#include <cstdint>

// Whether a key is held now. Games and their settings name keys by virtual-key codes: letters and
// digits by their capital characters, the arrows 37 to 40, Shift 16, Ctrl 17, Alt 18.
bool IsKeyDown(std::int32_t virtualKey);
