#include "agents/text_layout.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Every character is 10 wide and 10 high; the margins are 5. Lines that follow each other on a page
// are parted by "|", pages by "#".
std::string LayOut(const std::string& text, Point size, TextFormat format = {5, 5, 5, 5}) {
    FontMetrics font;
    font.widths.fill(10);
    std::fill_n(font.widths.begin(), 32, 0);
    font.height = 10;
    TextLayout layout;
    layout.Build(text, font, size, format);
    std::string result;
    for (const TextLayout::Page& page : layout.pages) {
        if (page.firstLine != 0) result += '#';
        for (std::int32_t i = page.firstLine; i < page.endLine; ++i) {
            const TextLayout::Line& line = layout.lines[static_cast<std::size_t>(i)];
            if (i != page.firstLine) result += '|';
            result += text.substr(static_cast<std::size_t>(line.start),
                                  static_cast<std::size_t>(line.end - line.start));
            if (format.justification) result += '@' + std::to_string(line.y);
        }
    }
    return result;
}

}  // namespace

TEST(TextLayout, BreaksLinesAndPages) {
    const Point wide{70, 1000};  // six characters
    const struct {
        std::string text;
        Point size;
        std::string lines;
    } rows[] = {
        {"", wide, ""},
        {"one two", wide, "one|two"},
        {"one\n\ntwo", wide, "one||two"},
        {"abcdefghij", wide, "abcdef|ghij"},
        {"a bcd ! e", wide, "a|bcd !|e"},
        {"abcdef \ngh", wide, "abcdef|\ngh"},  // the space takes the new line along
        {"ab", {10, 1000}, "a|b"},             // no room for anything
        {"a\nb\nc", {70, 40}, "a|b#c"},
        {"a\nb\nc", {70, 5}, "a#b#c"},
    };
    for (const auto& row : rows)
        EXPECT_EQ(row.lines, LayOut(row.text, row.size)) << row.text;
}

TEST(TextLayout, TheLastPageCanBeTheFullOne) {
    TextFormat format{5, 5, 5, 5};
    format.justification = TextFormat::scrollToLastPage;
    EXPECT_EQ("a@25#b@5|c@15|d@25", LayOut("a\nb\nc\nd", {70, 40}, format));
}

TEST(TextLayout, JustifiesLines) {
    TextFormat format{10, 0, 20, 0};
    EXPECT_EQ(10, JustifyLine(30, 100, format));
    format.justification = TextFormat::right;
    EXPECT_EQ(49, JustifyLine(30, 100, format));
    format.justification = TextFormat::centre;
    EXPECT_EQ(30, JustifyLine(30, 100, format));
}

TEST(TextLayout, TakesAnyFormat) {
    for (const std::int32_t most : {INT32_MIN, INT32_MAX}) {
        for (const std::int32_t justification : {0, 16}) {
            TextFormat format{most, most, most, most, most, most, justification};
            format.KeepInRange();
            EXPECT_NE("", LayOut("some words\nand more", {70, 40}, format));
        }
    }
}
