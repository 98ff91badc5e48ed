#pragma once

#include <string>

// A run error when the Sounds folder has no such file, or the name leads out of it; also in a game
// that runs silently.
void RequireSoundFile(const std::string& name, const char* ending);
