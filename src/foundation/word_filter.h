#pragma once

#include <string>

// Replaces words that players shouldn't read in what the text parts of the game show.
class WordFilter {
public:
    static void Apply(std::string& text);
};
