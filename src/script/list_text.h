#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "script/vexo_var.h"

// Lists as text, in the form of list literals: {25 3 {8 "eight" 2.5}}. What is written reads back
// equal. Run errors tell what can't be written or read.

void WriteListText(const VEXOVar& list, std::string& text);

class ListTextParser {
public:
    explicit ListTextParser(std::string_view source) : text(source) {}

    // The whole text as one list that nests at most that many levels.
    VEXOVar::Sequence Parse(int maxDepth);

private:
    VEXOVar::Sequence ParseList(int maxDepth);
    VEXOVar ParseElement(int maxDepth);
    std::string ParseString();
    VEXOVar ParseBinary();
    VEXOVar ParseCharacter();
    VEXOVar ParseNumber();
    char ParseEscape();
    void SkipBlanks();
    bool AtEnd() const { return position == text.size(); }
    [[noreturn]] void Fail(std::size_t where, const char* reason) const;

    std::string_view text;
    std::size_t position = 0;
};
