#include "agents/text_layout.h"

#include <algorithm>

namespace {

constexpr std::int32_t farAway = 1 << 24;  // where lines end up whose spacing is negative

// The last place at or before the character where the line may end: a space, but not one before a
// mark that belongs to the word in front of it. Without any the word itself is cut.
std::size_t FindBreak(std::string_view text, std::size_t start, std::size_t last) {
    const auto isClosingMark = [](char c) { return c == '!' || c == ':' || c == '?'; };
    for (std::size_t place = last + 1; place > start; --place) {
        if (text[place - 1] != ' ') continue;
        if (place == text.size() || !isClosingMark(text[place])) return place - 1;
    }
    return last;
}

}  // namespace

void TextFormat::KeepInRange() {
    constexpr std::int32_t farOutside = 10000;
    for (std::int32_t* value : {&leftMargin, &topMargin, &rightMargin, &bottomMargin})
        *value = std::clamp(*value, -farOutside, farOutside);
    lineSpacing = std::clamp(lineSpacing, -farOutside, farOutside);
}

std::int32_t FontMetrics::WidthOf(std::string_view text) const {
    std::int32_t sum = 0;
    for (const char c : text)
        sum += WidthOf(c);
    return sum;
}

void TextLayout::Build(std::string_view text, const FontMetrics& font, Point size,
                       const TextFormat& format) {
    lines.clear();
    pages.clear();
    const std::int32_t step = font.height + format.lineSpacing;
    const std::int32_t lowest = size.y - font.height - format.bottomMargin;
    const std::int32_t usable = size.x - format.leftMargin - format.rightMargin;
    std::int32_t y = format.topMargin;
    std::size_t start = 0;
    const auto endPage = [this] {
        const std::int32_t first = pages.empty() ? 0 : pages.back().endLine;
        pages.push_back({first, static_cast<std::int32_t>(lines.size())});
    };
    const auto endLine = [&](std::size_t end) {
        lines.push_back({static_cast<std::int32_t>(start), static_cast<std::int32_t>(end), y});
        y = std::max(y + step, -farAway);
        if (y < lowest) return;
        endPage();
        y = format.topMargin;
    };

    std::int32_t width = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\n') {
            endLine(i);
            start = i + 1;
            width = 0;
            continue;
        }
        width += font.WidthOf(text[i]);
        if (width <= usable || i == start) continue;
        std::size_t end = FindBreak(text, start, i);
        endLine(end);
        while (end < text.size() && text[end] == ' ')
            ++end;
        start = i = end;
        width = i < text.size() ? font.WidthOf(text[i]) : 0;
    }
    lines.push_back({static_cast<std::int32_t>(start), static_cast<std::int32_t>(text.size()), y});
    endPage();
    if (format.justification & TextFormat::scrollToLastPage) {
        AlignWithLastLine(lowest, format.topMargin, step);
    }
}

// The last page is the full one, and the first has what remains.
void TextLayout::AlignWithLastLine(std::int32_t lowest, std::int32_t highest, std::int32_t step) {
    pages.clear();
    std::int32_t y = lowest;
    auto endLine = static_cast<std::int32_t>(lines.size());
    for (std::int32_t line = endLine - 1; line >= 0; --line) {
        lines[static_cast<std::size_t>(line)].y = y;
        y = std::min(y - step, farAway);
        if (y >= highest && line > 0) continue;
        pages.push_back({line, endLine});
        endLine = line;
        y = lowest;
    }
    std::reverse(pages.begin(), pages.end());
}

std::int32_t JustifyLine(std::int32_t lineWidth, std::int32_t width, const TextFormat& format) {
    switch (format.justification & 3) {
        case TextFormat::right:
            return width - format.rightMargin - lineWidth - 1;
        case TextFormat::centre:
            return (format.leftMargin + width - format.rightMargin) / 2 - lineWidth / 2;
        default:
            return format.leftMargin;
    }
}
