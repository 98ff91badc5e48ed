#pragma once

#include <string>
#include <string_view>

// The texts of the engine have the 256 characters of Latin-1, a byte for each. Those of the system
// are in UTF-8: what is typed, copied, or shown in titles and dialogs.

// Characters that the engine doesn't have are left out.
std::string FromUtf8(std::string_view text);
// What is in UTF-8 already stays: the names of files come so.
std::string ToUtf8(std::string_view text);
