#pragma once

#include <cstdint>

// Keys that help with debugging. A world allows them by its variable "engine_debug_keys".
bool AreDebugKeysEnabled();
void HandleDebugKey(std::int32_t virtualKey, bool withShift);
