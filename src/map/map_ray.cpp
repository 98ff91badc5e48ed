/*
 * Measures how far one can see or go before a barrier stops the way. CastRay splits a ray at the
 * edge of a wrapping metaroom and gives each leg to CastRayNoWrap, which tests doors through the
 * index or one by one. GetFreeDistance needs no index: it walks along an axis from room to room
 * through their doors. The index copies the ends of doors, so doorIndexValid must be cleared when
 * doors change; the next ray then rebuilds it. Rays answer -1 when nothing blocks, GetFreeDistance
 * the largest float.
 */
#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "map/map.h"

namespace {

// A barrier this near to the start doesn't count: whoever looks may touch it.
constexpr double nearStart = 1.0 / 64;
// A share of the ray's or door's length, not a distance. It keeps rays from slipping through the
// joint of two doors.
constexpr double rounding = 0.000001;

// The ends must differ in x. CastRay makes sure of that before it asks for the height at an edge.
float Interpolate(Vector2 from, Vector2 to, float x) {
    return from.y + (to.y - from.y) * (x - from.x) / (to.x - from.x);
}

}  // namespace

// Enters a door in all cells of its bounding rectangle, so a slanting one is also found in cells
// that it doesn't cross. The precise test is left to the ray.
void DoorIndex::Rebuild(const std::vector<std::unique_ptr<Door>>& doors) {
    bigDoors.clear();
    std::vector<std::pair<std::uint64_t, const Door*>> places;
    for (const auto& door : doors) {
        const std::int64_t left = CellOf(std::min(door->start.x, door->end.x));
        const std::int64_t right = CellOf(std::max(door->start.x, door->end.x));
        const std::int64_t top = CellOf(std::min(door->start.y, door->end.y));
        const std::int64_t bottom = CellOf(std::max(door->start.y, door->end.y));
        // Doors over many cells go to a list of their own instead of being repeated in each cell.
        // Columns 2 to 4 in a single row make (4 - 2 + 1) * 1 = 3 cells.
        if ((right - left + 1) * (bottom - top + 1) > maxCellsOfDoor) {
            bigDoors.push_back({door->start, door->end, door.get()});
            continue;
        }
        for (std::int64_t row = top; row <= bottom; ++row) {
            for (std::int64_t column = left; column <= right; ++column) {
                places.emplace_back(Key(column, row), door.get());
            }
        }
    }
    // Brings the doors of a cell together, so that a start and an end in entries describe the
    // cell.
    std::sort(places.begin(), places.end());
    entries.clear();
    // More than twice as many slots as places, rounded up to a power of two, so over half stay
    // free: 5 places need 12 and get 16.
    cells.assign(std::bit_ceil(2 * places.size() + 2), {});
    for (const auto& [key, door] : places) {
        Cell& cell = cells[Find(key)];
        // An end of 0 marks an unused slot. A used one has at least 1, since its end is set after
        // its first entry is added.
        if (cell.end == 0) cell = {key, static_cast<std::uint32_t>(entries.size()), 0};
        entries.push_back({door->start, door->end, door});
        cell.end = static_cast<std::uint32_t>(entries.size());
    }
}

// Setting K7Q_DOOR_INDEX to 0 lets rays test every door, to find out whether the index errs.
bool Map::IsDoorIndexWanted() {
    // Only the first character counts, and without the variable the index is used.
    const char* setting = std::getenv("K7Q_DOOR_INDEX");
    return !setting || *setting != '0';
}

// The distance to the nearest barrier, or -1 if there is none or the ray is shorter than 0.01. A
// door stops the ray when its permeability is below the given one.
float Map::CastRayNoWrap(Vector2 from, Vector2 to, int permeability) const {
    const double dx = static_cast<double>(to.x) - from.x;
    const double dy = static_cast<double>(to.y) - from.y;
    const auto length = static_cast<float>(std::sqrt(dx * dx + dy * dy));
    if (length < 0.01f) return -1;
    const Box box{std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x),
                  std::max(from.y, to.y)};
    double best = 2;  // as a fraction of the ray; beyond 1 nothing is hit

    const auto test = [&](const DoorIndex::Entry& entry) {
        const Vector2 a = entry.start;
        const Vector2 b = entry.end;
        // Cheap rejection by bounding boxes; those that merely touch go on to the full test.
        if (std::max(a.x, b.x) < box.left || std::min(a.x, b.x) > box.right ||
            std::max(a.y, b.y) < box.top || std::min(a.y, b.y) > box.bottom) {
            return best;
        }
        const double doorX = static_cast<double>(b.x) - a.x;
        const double doorY = static_cast<double>(b.y) - a.y;
        const double cross = dx * doorY - dy * doorX;
        // Parallel lines have no single crossing, so a ray along a wall isn't stopped by that
        // wall.
        if (std::abs(cross) < 1e-12) return best;
        const double x = static_cast<double>(a.x) - from.x;
        const double y = static_cast<double>(a.y) - from.y;
        // Solves for the crossing as a share of both lines. A ray from (0, 0) to (10, 0) and a
        // door from (4, -5) to (4, 5) give cross = 100, alongDoor = 0.5 and alongRay = 0.4, so a
        // distance of 4.
        const double alongDoor = (x * dy - y * dx) / cross;
        if (alongDoor < -rounding || alongDoor > 1 + rounding) return best;
        const double alongRay = (x * doorY - y * doorX) / cross;
        // The limit at the start is a distance, hence the factor. It also drops crossings behind
        // the start, whose share is negative.
        if (alongRay > 1 + rounding || alongRay * length <= nearStart || alongRay >= best)
            return best;
        // A wall blocks even those whom no door stops.
        if (entry.door->IsWall() || entry.door->permeability < permeability) best = alongRay;
        return best;
    };

    if (useDoorIndex) {
        if (!doorIndexValid) {
            doorIndex.Rebuild(doors);
            doorIndexValid = true;
        }
        doorIndex.Visit(from, to, {0, 0, grid.Width(), grid.Height()}, test);
    } else {
        for (const auto& door : doors)
            test({door->start, door->end, door.get()});
    }
    return best <= 1 ? static_cast<float>(best * length) : -1;
}

// The plain ray serves unless the start lies in a metaroom that wraps and the target in the same
// one or in none.
float Map::CastRay(Vector2 from, Vector2 to, int permeability) const {
    if (!std::isfinite(from.x) || !std::isfinite(from.y) || !std::isfinite(to.x) ||
        !std::isfinite(to.y)) {
        return -1;
    }
    const MetaRoom* metaRoom =
        wrappingMetaRooms > 0 ? GetMetaRoom(GetMetaRoomIDForPoint(from)) : nullptr;
    if (!metaRoom || !metaRoom->wraps) return CastRayNoWrap(from, to, permeability);
    const int targetMetaRoom = GetMetaRoomIDForPoint(to);
    if (targetMetaRoom >= 0 && targetMetaRoom != metaRoom->id) {
        return CastRayNoWrap(from, to, permeability);
    }

    // Towards the nearest copy of the target, at most once round.
    if (GetRoomIDForPointInMetaRoom(metaRoom->id, to) >= 0) {
        // The target may now lie beyond an edge. In a metaroom from 0 to 1000, from 950 to 50
        // becomes 950 to 1050: a leg to 1000, then one from 0 to 50.
        to.x = from.x + GetWrappedDeltaX(metaRoom->id, from.x, to.x);
    }
    const float left = metaRoom->left;
    const float right = metaRoom->left + metaRoom->width;
    float travelled = 0;
    for (int wraps = 0;; ++wraps) {
        const bool inside = to.x >= left && to.x <= right;
        // An upright ray outside never reaches an edge, and Interpolate would divide by zero.
        if (!inside && std::abs(to.x - from.x) < 0.000001f) return -1;
        const float edge = to.x < left ? left : right;
        const Vector2 legEnd = inside ? to : Vector2{edge, Interpolate(from, to, edge)};
        const float distance = CastRayNoWrap(from, legEnd, permeability);
        if (distance >= 0) return travelled + distance;
        if (inside || wraps == 1) return -1;
        // Must be added before from moves on, as a hit on the next leg is measured from the edge
        // only.
        travelled += (legEnd - from).Length();
        const float shift = edge == left ? metaRoom->width : -metaRoom->width;
        // Start and target shift by the same width, which keeps the slope of the ray. The barrier
        // on the edge now lies at the start of the new leg, where nearStart leaves it out.
        from = {legEnd.x + shift, legEnd.y};
        to.x += shift;
    }
}

// Directions are 0 left, 1 right, 2 up and 3 down. Bad arguments and a start outside all rooms
// give the same answer as a free way.
float Map::GetFreeDistance(Vector2 from, int direction, float range, int permeability) const {
    constexpr float unlimited = std::numeric_limits<float>::max();
    constexpr float tolerance = 0.001f;
    constexpr std::array<Vector2, 4> steps{{{-1, 0}, {1, 0}, {0, -1}, {0, 1}}};
    int ignored = -1;
    const Room* room = GetRoom(GetRoomIDForPoint(from));
    if (!room || !GetMetaRoomIDForPoint(from, ignored) || permeability < 0 || permeability > 100 ||
        direction < 0 || direction > 3 || !(range >= 1)) {
        return unlimited;
    }
    const Vector2 step = steps[static_cast<std::size_t>(direction)];

    // In a metaroom that wraps, the way may have no end.
    const MetaRoom& metaRoom = metaRooms[room->metaRoomID];
    std::int64_t crossings = 50000;
    if (metaRoom.wraps) {
        // Leaves room to cross every room in each round, plus two rounds. A range of 2500 in a
        // width of 1000 gives 3 + 2 = 5 rounds; with 40 rooms that is 200, raised to the minimum
        // of 50000.
        const float rounds = std::min(4096.0f, std::ceil(range / metaRoom.width) + 2);
        crossings = std::clamp(static_cast<std::int64_t>(rounds * metaRoom.rooms.size()), crossings,
                               std::int64_t{200000});
    }

    float travelled = 0;
    for (; crossings > 0; --crossings) {
        // Where the way leaves the room, and through which door.
        const auto measure = [&](const Door& door) {
            // The step has length 1, so the solution is a distance at once. It must exceed the
            // tolerance, or the door just passed would be hit again.
            const float det = step.Cross(door.direction);
            if (std::abs(det) <= tolerance) return unlimited;
            const Vector2 offset = door.start - from;
            const float distance = offset.Cross(door.direction) / det;
            const float along = offset.Cross(step) / det;
            const bool hits = distance > tolerance && distance <= range - travelled + tolerance &&
                              along >= -tolerance && along <= 1 + tolerance;
            return hits ? distance : unlimited;
        };
        float nearest = unlimited;
        for (const Door* door : room->doors)
            nearest = std::min(nearest, measure(*door));
        if (nearest == unlimited || travelled + nearest > range) return unlimited;
        // At a joint, the way meets several doors at once, and a single closed one stops it. The
        // nearest door always matches itself, so exit is set when the loop ends without a return.
        const Door* exit = nullptr;
        for (const Door* door : room->doors) {
            if (std::abs(measure(*door) - nearest) > tolerance) continue;
            if (door->IsWall() || door->permeability < permeability) return travelled + nearest;
            if (!exit) exit = door;
        }
        from = from + step * nearest;
        // A seam carries the point over to the opposite edge, where the room behind it lies.
        from.x += exit->seamOffset;
        travelled += nearest;
        room = &rooms[exit->OtherRoom(room->id)];
    }
    return unlimited;
}

// Finds the neighbour whose facing side spans the point, or -1. It takes the same direction
// numbers as GetFreeDistance.
int Map::GetAdjoiningRoom(Vector2 point, int direction) const {
    const Room* room = GetRoom(GetRoomIDForPoint(point));
    if (!room || direction < 0 || direction > 3) return -1;
    const std::array lists{&room->leftNeighbours, &room->rightNeighbours, &room->neighboursAbove,
                           &room->neighboursBelow};
    int best = -1;
    float bestStart = std::numeric_limits<float>::max();
    for (const int id : *lists[static_cast<std::size_t>(direction)]) {
        const Room& next = rooms[id];
        // The side that faces the room: its right or left wall, or its whole width.
        float start = next.bounds.left;
        float end = next.bounds.right;
        float place = point.x;
        if (direction < 2) {
            start = direction == 0 ? next.ceilingRight.y : next.ceilingLeft.y;
            end = direction == 0 ? next.floorRight.y : next.floorLeft.y;
            place = point.y;
        }
        // Both ends count, so two neighbours can match at their joint. The smaller start wins: for
        // sides from 0 to 50 and 50 to 90, height 50 belongs to the first.
        if (start <= place && place <= end && start < bestStart) {
            best = id;
            bestStart = start;
        }
    }
    return best;
}
