#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "world/map.h"

namespace {

// A barrier this near to the start doesn't count: whoever looks may touch it.
constexpr double nearStart = 1.0 / 64;
constexpr double rounding = 0.000001;

float Interpolate(Vector2 from, Vector2 to, float x) {
    return from.y + (to.y - from.y) * (x - from.x) / (to.x - from.x);
}

}  // namespace

void DoorIndex::Rebuild(const std::vector<std::unique_ptr<Door>>& doors) {
    cells.clear();
    bigDoors.clear();
    for (const auto& door : doors) {
        const Entry entry{door->start, door->end, door.get()};
        const std::int64_t left = CellOf(std::min(entry.start.x, entry.end.x));
        const std::int64_t right = CellOf(std::max(entry.start.x, entry.end.x));
        const std::int64_t top = CellOf(std::min(entry.start.y, entry.end.y));
        const std::int64_t bottom = CellOf(std::max(entry.start.y, entry.end.y));
        if ((right - left + 1) * (bottom - top + 1) > maxCellsOfDoor) {
            bigDoors.push_back(entry);
            continue;
        }
        for (std::int64_t row = top; row <= bottom; ++row) {
            for (std::int64_t column = left; column <= right; ++column) {
                cells[Key(column, row)].push_back(entry);
            }
        }
    }
}

// Setting K7Q_DOOR_INDEX to 0 lets rays test every door, to find out whether the index errs.
bool Map::IsDoorIndexWanted() {
    const char* setting = std::getenv("K7Q_DOOR_INDEX");
    return !setting || *setting != '0';
}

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
        if (std::max(a.x, b.x) < box.left || std::min(a.x, b.x) > box.right ||
            std::max(a.y, b.y) < box.top || std::min(a.y, b.y) > box.bottom) {
            return;
        }
        const double doorX = static_cast<double>(b.x) - a.x;
        const double doorY = static_cast<double>(b.y) - a.y;
        const double cross = dx * doorY - dy * doorX;
        if (std::abs(cross) < 1e-12) return;
        const double x = static_cast<double>(a.x) - from.x;
        const double y = static_cast<double>(a.y) - from.y;
        const double alongDoor = (x * dy - y * dx) / cross;
        if (alongDoor < -rounding || alongDoor > 1 + rounding) return;
        const double alongRay = (x * doorY - y * doorX) / cross;
        if (alongRay > 1 + rounding || alongRay * length <= nearStart || alongRay >= best) return;
        // A wall blocks even those whom no door stops.
        if (entry.door->IsWall() || entry.door->permeability < permeability) best = alongRay;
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
        to.x = from.x + GetWrappedDeltaX(metaRoom->id, from.x, to.x);
    }
    const float left = metaRoom->left;
    const float right = metaRoom->left + metaRoom->width;
    float travelled = 0;
    for (int wraps = 0;; ++wraps) {
        const bool inside = to.x >= left && to.x <= right;
        if (!inside && std::abs(to.x - from.x) < 0.000001f) return -1;
        const float edge = to.x < left ? left : right;
        const Vector2 legEnd = inside ? to : Vector2{edge, Interpolate(from, to, edge)};
        const float distance = CastRayNoWrap(from, legEnd, permeability);
        if (distance >= 0) return travelled + distance;
        if (inside || wraps == 1) return -1;
        travelled += (legEnd - from).Length();
        const float shift = edge == left ? metaRoom->width : -metaRoom->width;
        from = {legEnd.x + shift, legEnd.y};
        to.x += shift;
    }
}
