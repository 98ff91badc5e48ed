/*
 * Maps coordinates to cells and keeps a list of rooms for each cell in use. Resize builds the
 * empty table; Add, Remove and Collect then turn a box into a range of cells through CellsOf. A
 * cell's head is an index into lists, and 0 stands for the empty list that unused cells share. The
 * bounds of a room must not change between Add and Remove, or entries stay behind in the old
 * cells.
 */
#include "map/room_grid.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "map/room.h"

namespace {

constexpr std::int64_t maxCells = std::numeric_limits<std::int32_t>::max();
constexpr std::int64_t maxCellsOfRoom = 1 << 24;

// Cells along an axis. Halves to even, like the rule that finds the cell of a coordinate.
double CellCount(float extent, float cellSize) {
    // With cells of 100, an extent of 1000 gives 10.99 - 0.5 = 10.49 and so 10 cells; 1002 gives
    // 10.51 and so 11.
    const float quotient = (cellSize - 1 + extent) / cellSize;
    return quotient < 1 ? 0 : std::nearbyint(quotient - 0.5f);
}

}  // namespace

bool RoomGrid::Resize(float newWidth, float newHeight, float newCellSize) {
    if (!std::isfinite(newWidth) || !std::isfinite(newHeight) || !std::isfinite(newCellSize) ||
        newCellSize < 1) {
        return false;
    }
    const double newColumns = CellCount(newWidth, newCellSize);
    const double newRows = CellCount(newHeight, newCellSize);
    if (newColumns > maxCells || newRows > maxCells || newColumns * newRows > maxCells) {
        return false;
    }
    const auto count = static_cast<std::size_t>(newColumns * newRows);
    // For no cells at all calloc may give null, which would look like a lack of memory, so at
    // least one is asked for. The members change only after this has succeeded.
    auto* memory =
        static_cast<std::uint32_t*>(std::calloc(std::max<std::size_t>(count, 1), sizeof heads[0]));
    if (!memory) return false;
    heads.reset(memory);
    lists.assign(1, {});
    holdsWholeRooms = true;
    width = newWidth;
    height = newHeight;
    cellSize = newCellSize;
    columns = static_cast<int>(newColumns);
    rows = static_cast<int>(newRows);
    return true;
}

// Coordinates outside the map fall into the cells at its edge. With cells of 100 on a wide map,
// 300 gives 2.5 and stays in cell 2, while 301 gives 2.51 and falls into cell 3.
int RoomGrid::CellAt(float v, float extent, int count) const {
    if (!std::isfinite(v) || columns == 0 || rows == 0) return -1;
    if (v < cellSize) return 0;
    if (v >= extent - 1) return count - 1;
    return std::min(count - 1, static_cast<int>(std::nearbyint(v / cellSize - 0.5f)));
}

RoomGrid::CellRange RoomGrid::CellsOf(const Box& box) const {
    return {ColumnAt(box.left), ColumnAt(box.right), RowAt(box.top), RowAt(box.bottom)};
}

bool RoomGrid::CanHold(const Box& bounds) const {
    const CellRange range = CellsOf(bounds);
    return range.IsEmpty() || std::int64_t{range.lastColumn - range.firstColumn + 1} *
                                      (range.lastRow - range.firstRow + 1) <=
                                  maxCellsOfRoom;
}

void RoomGrid::Add(const Room& room) {
    // Once false, it stays so even when the room is removed, until Resize.
    holdsWholeRooms = holdsWholeRooms && room.bounds.left <= room.bounds.right &&
                      room.ceilingLeft.y <= room.floorLeft.y &&
                      room.ceilingRight.y <= room.floorRight.y;
    const CellRange range = CellsOf(room.bounds);
    if (range.IsEmpty()) return;
    for (int row = range.firstRow; row <= range.lastRow; ++row) {
        for (int column = range.firstColumn; column <= range.lastColumn; ++column) {
            std::uint32_t& head = heads[column + static_cast<std::size_t>(row) * columns];
            if (head == 0) {
                head = static_cast<std::uint32_t>(lists.size());
                lists.emplace_back();
            }
            lists[head].push_back(&room);
        }
    }
}

void RoomGrid::Remove(const Room& room) {
    const CellRange range = CellsOf(room.bounds);
    if (range.IsEmpty()) return;
    for (int row = range.firstRow; row <= range.lastRow; ++row) {
        for (int column = range.firstColumn; column <= range.lastColumn; ++column) {
            std::erase(lists[heads[column + static_cast<std::size_t>(row) * columns]], &room);
        }
    }
}

// Only for a cell that has had a room: the others share list 0, which has to stay empty.
void RoomGrid::Reorder(int column, int row, std::vector<const Room*> rooms) {
    lists[heads[column + static_cast<std::size_t>(row) * columns]] = std::move(rooms);
}

void RoomGrid::Collect(const Box& box, std::uint64_t stamp, std::vector<const Room*>& found) const {
    const CellRange range = CellsOf(box);
    if (range.IsEmpty()) return;
    for (int column = range.firstColumn; column <= range.lastColumn; ++column) {
        for (int row = range.firstRow; row <= range.lastRow; ++row) {
            for (const Room* room : RoomsIn(column, row)) {
                // A room may lie in several cells; its stamp lets it through once. The cells are
                // visited column by column, which sets the order of the result.
                if (room->visited == stamp) continue;
                room->visited = stamp;
                found.push_back(room);
            }
        }
    }
}
