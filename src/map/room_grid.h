#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <vector>

#include "foundation/geometry.h"

class Room;

// Finds the rooms near a point: square cells over the whole map, each with the rooms whose bounds
// touch it, in the order in which they were entered. That order decides ties, so it is saved with
// the map.
class RoomGrid {
public:
    RoomGrid() { Resize(100, 100, 100); }

    // Starts an empty grid. False, with the old one left as it was, when the sizes make no grid or
    // there is no memory for it.
    bool Resize(float width, float height, float cellSize);
    float Width() const { return width; }
    float Height() const { return height; }
    float CellSize() const { return cellSize; }
    int Columns() const { return columns; }
    int Rows() const { return rows; }

    // -1 when there are no cells, or the coordinate is no number.
    int ColumnAt(float x) const { return CellAt(x, width, columns); }
    int RowAt(float y) const { return CellAt(y, height, rows); }

    // A room so large that it alone would fill the memory with entries fits no grid.
    bool CanHold(const Box& bounds) const;
    void Add(const Room& room);
    void Remove(const Room& room);
    const std::vector<const Room*>& RoomsIn(int column, int row) const {
        return lists[heads[column + static_cast<std::size_t>(row) * columns]];
    }
    const std::vector<const Room*>& RoomsAt(Vector2 point) const {
        const int column = ColumnAt(point.x);
        const int row = RowAt(point.y);
        return column < 0 || row < 0 ? lists[0] : RoomsIn(column, row);
    }
    // Gives a cell the same rooms in another order.
    void Reorder(int column, int row, std::vector<const Room*> rooms);

    // Appends each room in the cells from the top-left to the bottom-right corner once. The stamp
    // must be larger than that of any search before.
    void Collect(const Box& box, std::uint64_t stamp, std::vector<const Room*>& found) const;
    // False once there was a room whose ceiling lies below its floor, or the like: it may be
    // missing in some of the cells that its walls touch.
    bool HoldsWholeRooms() const { return holdsWholeRooms; }

private:
    struct Free {
        void operator()(void* memory) const { std::free(memory); }
    };
    struct CellRange {
        int firstColumn, lastColumn, firstRow, lastRow;
        bool IsEmpty() const {
            return firstColumn < 0 || firstRow < 0 || firstColumn > lastColumn ||
                   firstRow > lastRow;
        }
    };

    int CellAt(float v, float extent, int count) const;
    CellRange CellsOf(const Box& box) const;

    float width = 0, height = 0, cellSize = 0;
    int columns = 0, rows = 0;
    // Most cells of a large map are empty. The system gives memory for zeroes only where something
    // else is written, so the number of a cell's list costs nothing there; list 0 stays empty.
    std::unique_ptr<std::uint32_t[], Free> heads;
    std::vector<std::vector<const Room*>> lists;
    bool holdsWholeRooms = true;
};
