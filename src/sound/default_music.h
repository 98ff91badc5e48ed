#pragma once

#include <string>

// The music file that plays where a world names no other.
std::string GetDefaultMungeFile();
