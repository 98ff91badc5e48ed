#pragma once

#include <cstdint>
#include <cstdlib>

#include "foundation/rect.h"
#include "images/pixel.h"

// How lines are drawn, whatever they are drawn on.

// Black is taken for "no colour given".
inline Colour LineColour(std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
    if (red == 0 && green == 0 && blue == 0) return {192, 255, 255};
    return {red, green, blue};
}

// Calls visit(point) for every pixel from one end to the other, both included.
template <class Visit>
void ForEachLinePixel(Point from, Point to, Visit visit) {
    const int width = std::abs(to.x - from.x), height = std::abs(to.y - from.y);
    const int stepX = to.x < from.x ? -1 : 1, stepY = to.y < from.y ? -1 : 1;
    const bool flat = width >= height;
    const int length = flat ? width : height;
    const int rise = flat ? height : width;
    int error = length / 2;
    for (int left = length;; --left) {
        visit(from);
        if (left == 0) return;
        error += rise;
        const bool turn = error > length;
        if (turn) error -= length;
        if (flat || turn) from.x += stepX;
        if (!flat || turn) from.y += stepY;
    }
}
