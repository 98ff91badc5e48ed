#pragma once

#include <string>

// Splits the running program's path. A copy of the program installed as a screen saver takes its
// game's name from its own. A name without "." counts as its own extension.
void GetExecutableFromCommandLine(std::string& folder, std::string& baseName,
                                  std::string& extension);

// One program serves several games; this says which. machine.cfg may still decide otherwise.
void SetGameName(const std::string& name);
