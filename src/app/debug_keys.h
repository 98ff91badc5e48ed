#pragma once

#include <cstdint>

// Keys that help with debugging; reference/debug_keys.h lists them. A world allows most of them by
// its variable "engine_debug_keys".

// In the tick after a key was pressed
void HandleDebugKey(std::int32_t virtualKey, bool withShift);
// As soon as it is pressed, for those that must work while the game is paused
void HandleDebugKeyAtOnce(std::int32_t virtualKey, bool withShift, bool isRepeat);
