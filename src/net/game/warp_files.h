#pragma once

#include <string>

#include "net/client/user_id.h"

// What travels between users lies in files whose names tell the other one: to whom it goes, or from
// whom it came.
constexpr const char* warpExtension = ".warp";

// A path for a new file. Any thread may ask.
std::string MakeWarpFileName(const std::string& folder, UserId user);
// Empty for other names.
std::string ExtractUserFromWarpFileName(const std::string& name);
void MoveWarpFiles(const std::string& from, const std::string& to);
