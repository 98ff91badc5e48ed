#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/geometry.h"
#include "world/room.h"

// Finds the walls and doors that a ray may hit, by the 256-pixel cells that it crosses. Built on
// the first ray after any change of the doors.
class DoorIndex {
public:
    // What the ray needs to know of a door before it has to look at the door itself.
    struct Entry {
        Vector2 start;
        Vector2 end;
        const Door* door;
    };

    void Rebuild(const std::vector<std::unique_ptr<Door>>& doors);

    // Calls test with all entries that a ray inside the area may meet, some of them repeatedly.
    template <class Test>
    void Visit(Vector2 from, Vector2 to, const Box& area, Test test) const;

private:
    static constexpr int cellShift = 8;
    static constexpr std::int64_t maxCellsOfDoor = 64;

    static std::int64_t CellOf(double v) {
        return static_cast<std::int64_t>(std::floor(std::clamp(v, -1e11, 1e11))) >> cellShift;
    }
    static std::uint64_t Key(std::int64_t column, std::int64_t row) {
        return static_cast<std::uint64_t>(row) << 32 ^ static_cast<std::uint32_t>(column);
    }
    struct Hash {
        std::size_t operator()(std::uint64_t key) const {
            return static_cast<std::size_t>((key * 0x9E3779B97F4A7C15u) >> 20);
        }
    };

    std::unordered_map<std::uint64_t, std::vector<Entry>, Hash> cells;
    std::vector<Entry> bigDoors;  // in no cell, lest they fill too many
};

template <class Test>
void DoorIndex::Visit(Vector2 from, Vector2 to, const Box& area, Test test) const {
    for (const Entry& entry : bigDoors)
        test(entry);

    // The part of the ray inside the area, as fractions of it.
    const double dx = static_cast<double>(to.x) - from.x;
    const double dy = static_cast<double>(to.y) - from.y;
    double first = 0;
    double last = 1;
    const auto clip = [&](double start, double delta, double low, double high) {
        if (delta == 0) return start >= low && start <= high;
        const double a = (low - start) / delta;
        const double b = (high - start) / delta;
        first = std::max(first, std::min(a, b));
        last = std::min(last, std::max(a, b));
        return first <= last;
    };
    if (!clip(from.x, dx, area.left, area.right) || !clip(from.y, dy, area.top, area.bottom)) {
        return;
    }

    // A hair more than the ray covers, so that rounding at the border of a cell loses no door.
    constexpr double slack = 0.001;
    const double xA = from.x + first * dx;
    const double xB = from.x + last * dx;
    const double left = std::min(xA, xB);
    const double right = std::max(xA, xB);
    const double yLeft = from.y + (xA <= xB ? first : last) * dy;
    const double yRight = from.y + (xA <= xB ? last : first) * dy;
    const double slope = right > left ? (yRight - yLeft) / (right - left) : 0;
    const std::int64_t lastColumn = CellOf(right + slack);
    for (std::int64_t column = CellOf(left - slack); column <= lastColumn; ++column) {
        double yA = yLeft;
        double yB = yRight;
        if (right > left) {
            const double cellLeft = static_cast<double>(column << cellShift);
            const double cellRight = static_cast<double>((column + 1) << cellShift);
            yA = yLeft + (std::clamp(cellLeft, left, right) - left) * slope;
            yB = yLeft + (std::clamp(cellRight, left, right) - left) * slope;
        }
        const std::int64_t lastRow = CellOf(std::max(yA, yB) + slack);
        for (std::int64_t row = CellOf(std::min(yA, yB) - slack); row <= lastRow; ++row) {
            const auto cell = cells.find(Key(column, row));
            if (cell == cells.end()) continue;
            for (const Entry& entry : cell->second)
                test(entry);
        }
    }
}
