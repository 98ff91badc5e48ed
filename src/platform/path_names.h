#pragma once

#include <string>
#include <string_view>

// The rules for names of files, whatever there is on the disk.

inline bool IsSeparator(char c) {
    return c == '/' || c == '\\';
}
// The folder name, with a separator at its end unless it has one or is empty.
std::string WithSeparator(std::string_view folder);

// Turns "\" into "/", and takes out "." and every ".." that has a folder before it. The result has
// no separator at its end, but for the root folder.
std::string NormalisePath(std::string_view name);

// Whether a name, put behind a folder, stays inside that folder: no drive, no leading separator,
// no more ".." than folders before it.
bool IsInnerName(std::string_view name);
// Whether a name is that of one thing in a folder, and not the folder itself or the one above.
bool IsPlainName(std::string_view name);

// "*" stands for any run of characters and "?" for one; letter case doesn't count, and "*.*"
// matches every name.
bool MatchesPattern(std::string_view name, std::string_view pattern);
// Negative when the first comes before the second, and 0 when they differ in letter case at most.
int CompareNames(std::string_view a, std::string_view b);
