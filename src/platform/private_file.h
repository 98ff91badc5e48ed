#pragma once

#include <string_view>

// Makes a file that only the user can read. False when there is one already, or it can't be made
// whole.
bool MakePrivateFile(std::string_view name, std::string_view content);
// From now on only the user can read or write this file, if there is one.
void MakePrivate(std::string_view name);
