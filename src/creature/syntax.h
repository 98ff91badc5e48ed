#pragma once

#include <string>

// The order of words. Creatures think in patterns of letters, one for each word, and languages may
// have an order of their own for some of them.
std::string LocaliseSyntax(const std::string& pattern);
std::string DelocaliseSyntax(const std::string& pattern);
