#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "foundation/rect.h"

// How a text stands on its part; FRMT sets it.
struct TextFormat {
    std::int32_t leftMargin = 8;
    std::int32_t topMargin = 8;
    std::int32_t rightMargin = 8;
    std::int32_t bottomMargin = 8;
    std::int32_t lineSpacing = 0;
    std::int32_t characterSpacing = 0;  // kept, but has no effect
    enum : std::int32_t { right = 1, centre = 2, bottom = 4, middle = 8, scrollToLastPage = 16 };
    std::int32_t justification = 0;

    // Scripts and archives give any numbers. Within these limits no sum of them overflows.
    void KeepInRange();
};

// The widths of all characters, and the height of a line.
struct FontMetrics {
    std::array<std::int32_t, 256> widths{};
    std::int32_t height = 0;

    std::int32_t WidthOf(char c) const { return widths[static_cast<unsigned char>(c)]; }
    std::int32_t WidthOf(std::string_view text) const;
};

// A text broken into lines, and the lines into pages. There is always at least one of both.
struct TextLayout {
    struct Line {
        std::int32_t start = 0;  // places in the text; the end is behind the last character
        std::int32_t end = 0;
        std::int32_t y = 0;
    };
    struct Page {
        std::int32_t firstLine = 0;
        std::int32_t endLine = 0;
    };
    std::vector<Line> lines;
    std::vector<Page> pages;

    void Build(std::string_view text, const FontMetrics& font, Point size,
               const TextFormat& format);

private:
    void AlignWithLastLine(std::int32_t lowest, std::int32_t highest, std::int32_t step);
};

// Where a line of that width begins.
std::int32_t JustifyLine(std::int32_t lineWidth, std::int32_t width, const TextFormat& format);
