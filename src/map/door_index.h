#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/geometry.h"
#include "map/room.h"

// Finds the walls and doors that a ray may hit, by the square cells that it crosses. Built on the
// first ray after any change of the doors.
class DoorIndex {
public:
    // What the ray needs to know of a door before it has to look at the door itself.
    struct Entry {
        Vector2 start;
        Vector2 end;
        const Door* door;
    };

    void Rebuild(const std::vector<std::unique_ptr<Door>>& doors);

    // Calls test with all entries that a ray may meet inside the area, some of them repeatedly, the
    // nearest about first. It answers how far the ray gets, as a fraction; what lies beyond is
    // left out.
    template <class Test>
    void Visit(Vector2 from, Vector2 to, const Box& area, Test test) const;

private:
    static constexpr int cellShift = 7;
    static constexpr std::int64_t maxCellsOfDoor = 64;

    // A hash table; a cell without entries is free.
    struct Cell {
        std::uint64_t key = 0;
        std::uint32_t begin = 0;
        std::uint32_t end = 0;
    };

    static std::int64_t CellOf(double v) {
        return static_cast<std::int64_t>(std::floor(std::clamp(v, -1e11, 1e11))) >> cellShift;
    }
    static std::uint64_t Key(std::int64_t column, std::int64_t row) {
        return static_cast<std::uint64_t>(row) << 32 ^ static_cast<std::uint32_t>(column);
    }
    // The cell, or the free one that it would take.
    std::size_t Find(std::uint64_t key) const {
        const std::size_t mask = cells.size() - 1;
        std::size_t place = (key * 0x9E3779B97F4A7C15u >> 32) & mask;
        while (cells[place].end != 0 && cells[place].key != key)
            place = (place + 1) & mask;
        return place;
    }

    std::vector<Cell> cells;      // a power of two, at most half of them taken
    std::vector<Entry> entries;   // cell by cell
    std::vector<Entry> bigDoors;  // in no cell, lest they fill too many
};

template <class Test>
void DoorIndex::Visit(Vector2 from, Vector2 to, const Box& area, Test test) const {
    double reached = 2;
    for (const Entry& entry : bigDoors)
        reached = test(entry);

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

    // Column after column along the ray, and in each the rows between its ends there. A hair more
    // than the ray covers, so that rounding at the border of a cell loses no door.
    constexpr double slack = 0.001;
    const std::int64_t step = dx < 0 ? -1 : 1;
    const std::int64_t lastColumn = CellOf(from.x + last * dx + static_cast<double>(step) * slack);
    std::int64_t column = CellOf(from.x + first * dx - static_cast<double>(step) * slack);
    for (double entered = first; entered <= reached + 1e-6; column += step) {
        double left = last;
        if (column != lastColumn && dx != 0) {
            const std::int64_t border = (step > 0 ? column + 1 : column) * (1 << cellShift);
            left = std::clamp((static_cast<double>(border) - from.x) / dx, entered, last);
        }
        const double yA = from.y + entered * dy;
        const double yB = from.y + left * dy;
        const std::int64_t lastRow = CellOf(std::max(yA, yB) + slack);
        for (std::int64_t row = CellOf(std::min(yA, yB) - slack); row <= lastRow; ++row) {
            const Cell& cell = cells[Find(Key(column, row))];
            for (std::uint32_t i = cell.begin; i < cell.end; ++i)
                reached = test(entries[i]);
        }
        if (column == lastColumn) return;
        if (dx != 0) entered = left;
    }
}
