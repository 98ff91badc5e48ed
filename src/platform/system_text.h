#pragma once

#include <string>
#include <string_view>

// The texts of the engine have the 256 characters of Latin-1, a byte for each. Those of the system
// are in UTF-8: what is typed, copied, or shown in titles and dialogs.

// Characters that the engine doesn't have are left out.
std::string FromUtf8(std::string_view text);
// A text with other characters, or in no UTF-8 at all, stays as it is. So do the names of files.
std::string FromUtf8IfWhole(const std::string& text);
// What is in UTF-8 already stays: the names of files come so.
std::string ToUtf8(std::string_view text);

// Whether the user's terminal is one of the few that show another kind of text.
bool IsTerminalInLatin1();
