#pragma once

#include <cstdint>

// Whether a key helps with debugging: only those on the list do that the reference page shows. What
// each does is up to the application.
bool IsDebugKey(std::int32_t virtualKey, bool withShift);
