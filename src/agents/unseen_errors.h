#pragma once

#include <cstdint>
#include <map>
#include <string>

// How often each error of a script has come while nobody could answer, by the script, the place and
// the text. They go with the agents.
extern std::map<std::string, std::uint32_t> unseenErrors;
