#pragma once

#include <algorithm>
#include <cstdint>

// Archives and scripts give any numbers; sums of these don't overflow.
inline std::int32_t KeepInWorld(std::int32_t coordinate) {
    return std::clamp(coordinate, -(1 << 28), 1 << 28);
}

struct Point {
    std::int32_t x = 0;
    std::int32_t y = 0;

    bool operator==(const Point&) const = default;
};

// A rectangle in whole pixels. Right and bottom lie just outside it, unless its user says
// otherwise.
struct Rect {
    std::int32_t left = 0;
    std::int32_t top = 0;
    std::int32_t right = 0;
    std::int32_t bottom = 0;

    std::int32_t Width() const { return right - left; }
    std::int32_t Height() const { return bottom - top; }
    bool IsEmpty() const { return left >= right || top >= bottom; }
    // Cuts a line to the pixels of it that lie inside. False when there are none.
    bool ClipLine(Point& from, Point& to) const;
    bool operator==(const Rect&) const = default;
};
