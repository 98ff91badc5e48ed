#include <algorithm>
#include <array>

#include "map/map.h"
#include "map/map_geometry.h"

// Where movers may be: the rooms near a box, whether a mover fits, and the search for a place where
// it does.

// What must not cross a barrier when a mover stands somewhere. Its second segment starts at the
// point that must lie in a room.
struct Map::Outline {
    std::array<Vector2, 4> starts;
    std::array<Vector2, 4> ends;
    int count;
    Box box;

    // The diamond between the middles of the sides. A box w wide covers w pixels.
    static Outline OfBox(Vector2 position, float width, float height) {
        const auto [x, y] = position;
        const float right = x + width - 1;
        const float bottom = y + height - 1;
        const Vector2 l{x, y + (height - 1) / 2};
        const Vector2 t{x + (width - 1) / 2, y};
        const Vector2 r{right, l.y};
        const Vector2 b{t.x, bottom};
        return {{l, t, r, b}, {t, r, b, l}, 4, {x, y, right, bottom}};
    }

    // Both legs and the top; nothing between the feet.
    static Outline OfFeet(const Feet& feet) {
        const auto [a, b, top] = feet;
        return {{a, b, Vector2{a.x, top}, {}},
                {Vector2{a.x, top}, Vector2{b.x, top}, Vector2{b.x, top}, {}},
                3,
                {std::min(a.x, b.x), top, std::max(a.x, b.x), std::max(a.y, b.y)}};
    }
};

void Map::CollectWallsInBox(int metaRoomID, const Box& box, std::vector<RoomCopy>& found) const {
    found.clear();
    const MetaRoom* metaRoom = GetMetaRoom(metaRoomID);
    if (!metaRoom || !metaRoom->wraps ||
        !GetWrapOffsets(metaRoomID, box.left, box.right, metaRoom->left,
                        metaRoom->left + metaRoom->width, wrapOffsets)) {
        return;
    }
    for (const float offset : wrapOffsets) {
        const Box moved{box.left + offset, box.top, box.right + offset, box.bottom};
        candidates.clear();
        grid.Collect(moved, ++lastStamp, candidates);
        for (const Room* room : candidates) {
            if (room->metaRoomID == metaRoomID && moved.top <= room->bounds.bottom &&
                moved.bottom >= room->bounds.top && moved.left <= room->bounds.right &&
                moved.right >= room->bounds.left) {
                found.push_back({room, -offset});
            }
        }
    }
}

bool Map::Wraps(int metaRoomID) const {
    const MetaRoom* metaRoom = GetMetaRoom(metaRoomID);
    return metaRoom && metaRoom->wraps;
}

void Map::CollectBarriers(int metaRoomID, const Box& box, int permeability) const {
    // Crossing is computed with rounding, so a barrier that just misses the box counts as near.
    constexpr float slack = 1;
    barriers.clear();
    const auto add = [&](const Room& room, float offset) {
        if (room.lowestDoorPermeability >= permeability) return;
        for (const Door* door : room.doors) {
            if (door->permeability < permeability &&
                door->extent.left + offset <= box.right + slack &&
                door->extent.right + offset >= box.left - slack &&
                door->extent.top <= box.bottom + slack && door->extent.bottom >= box.top - slack) {
                barriers.push_back({{door->start.x + offset, door->start.y},
                                    door->direction,
                                    door->extent.top - slack,
                                    door->extent.bottom + slack});
            }
        }
    };
    if (Wraps(metaRoomID)) {
        CollectWallsInBox(metaRoomID, box, nearRooms);
        for (const RoomCopy& copy : nearRooms)
            add(*copy.room, copy.offset);
    } else {
        candidates.clear();
        grid.Collect(box, ++lastStamp, candidates);
        for (const Room* room : candidates)
            add(*room, 0);
    }
}

// Whether the outline is clear of the barriers collected for a box around it.
bool Map::Fits(const Outline& outline, int metaRoomID) const {
    for (const Barrier& barrier : barriers) {
        if (barrier.top > outline.box.bottom || barrier.bottom < outline.box.top) continue;
        for (int i = 0; i < outline.count; ++i) {
            if (SegmentsCross(outline.starts[i], outline.ends[i] - outline.starts[i], barrier.start,
                              barrier.direction)) {
                return false;
            }
        }
    }
    return Wraps(metaRoomID) ? GetRoomIDForPointInMetaRoom(metaRoomID, outline.starts[1]) >= 0
                             : IsInRoom(outline.starts[1]);
}

bool Map::TestMotionAgainstWalls(Vector2 position, float width, float height, int permeability,
                                 int metaRoomID) const {
    const Outline outline = Outline::OfBox(position, width, height);
    CollectBarriers(metaRoomID, outline.box, permeability);
    return Fits(outline, metaRoomID);
}

bool Map::TestMotionAgainstWalls(const Feet& feet, int permeability, int metaRoomID) const {
    const Outline outline = Outline::OfFeet(feet);
    CollectBarriers(metaRoomID, outline.box, permeability);
    return Fits(outline, metaRoomID);
}

// Tries places in steps of 5 pixels, up to 100 steps each way: straight up, then the columns to the
// left and right, the nearest first; then the same downwards. The place itself is not tried.
template <class OutlineAt>
bool Map::FindFreePlace(OutlineAt outlineAt, int permeability, int metaRoomID,
                        Vector2& offset) const {
    constexpr int steps = 100;
    constexpr float step = 5;
    for (const float down : {-step, step}) {
        for (int column = 0; column <= 2 * steps; ++column) {
            const int aside = (column + 1) / 2;
            const float x = step * static_cast<float>(column % 2 ? -aside : aside);
            // The barriers along the whole column, once for all its places.
            const Box first = outlineAt(Vector2{x, down}).box;
            const Box last = outlineAt(Vector2{x, down * steps}).box;
            CollectBarriers(metaRoomID,
                            {first.left, std::min(first.top, last.top), first.right,
                             std::max(first.bottom, last.bottom)},
                            permeability);
            for (int i = 1; i <= steps; ++i) {
                offset = {x, down * static_cast<float>(i)};
                if (Fits(outlineAt(offset), metaRoomID)) return true;
            }
        }
    }
    return false;
}

bool Map::TestPointMotionAgainstWalls(Vector2 position, float width, float height, int permeability,
                                      int metaRoomID, Vector2& found) const {
    Vector2 offset;
    const auto outlineAt = [&](Vector2 by) { return Outline::OfBox(position + by, width, height); };
    if (!FindFreePlace(outlineAt, permeability, metaRoomID, offset)) return false;
    found = position + offset;
    return true;
}

bool Map::TestCreatureMotionAgainstWalls(const Feet& feet, bool chooseFootB, int permeability,
                                         int metaRoomID, Vector2& found) const {
    Vector2 offset;
    const auto outlineAt = [&](Vector2 by) {
        return Outline::OfFeet({feet.a + by, feet.b + by, feet.top + by.y});
    };
    if (!FindFreePlace(outlineAt, permeability, metaRoomID, offset)) return false;
    found = (chooseFootB ? feet.b : feet.a) + offset;
    return true;
}
