/*
 * Finds rooms and metarooms by position and measures horizontal distances. The grid gives the
 * candidate rooms for a point, HoldsPoint decides for one room, and the lookups differ in how they
 * treat several hits: by angle, by lowest id, or by listing them all. Lookups that name a metaroom
 * fold x into it first, so they also accept points beyond its edges. Const lookups still write
 * lastMetaRoomFound and roomsAtPoint, so the content of roomsAtPoint holds only until the next
 * lookup that fills it.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "map/map.h"
#include "map/map_geometry.h"

// Which room or metaroom lies where, and distances in metarooms that wrap.

namespace {

// Slack for heights alone, as the height of a sloping line is rounded. The left and right bounds
// are compared exactly.
constexpr float onTheLine = 0.0001f;

float HeightAt(const Door& segment, float x) {
    // Level pieces give their exact height. An upright piece would divide by zero below, which is
    // why FindSegmentAt passes them over. From (0, 10) along (20, 5), x = 8 gives 10 + 8 * 0.25 =
    // 12.
    if (segment.direction.y == 0) return segment.start.y;
    return segment.start.y + (x - segment.start.x) * (segment.direction.y / segment.direction.x);
}

// The piece of a floor or ceiling above or below x. Upright ones only bridge a gap of a pixel.
const Door* FindSegmentAt(const std::vector<Door*>& segments, float x) {
    // Both ends count, so where two pieces meet, the earlier one in the list is taken. Pieces must
    // run from left to right, or no x would match.
    for (const Door* segment : segments) {
        if (x >= segment->start.x && x <= segment->end.x && segment->direction.x != 0) {
            return segment;
        }
    }
    return nullptr;
}

// Edges belong to the rooms on both sides. The pieces count, not the room's own lines: where a
// neighbour lies a pixel off, its edge has become the boundary.
bool HoldsPoint(const Room& room, Vector2 point) {
    // Written as a negation so that a NaN coordinate is turned away too.
    if (!(point.x >= room.bounds.left && point.x <= room.bounds.right &&
          point.y >= room.ceilingTop - onTheLine && point.y <= room.floorBottom + onTheLine)) {
        return false;
    }
    // Between the lowest point of the ceiling and the highest of the floor, slopes can't matter,
    // which spares the search for pieces.
    if (point.y >= room.ceilingBottom && point.y <= room.floorTop) return true;
    const Door* ceiling = FindSegmentAt(room.ceilingSegments, point.x);
    // Without a piece at this x the room has no boundary to measure against, so it doesn't hold
    // the point.
    if (!ceiling || !(point.y >= HeightAt(*ceiling, point.x) - onTheLine)) return false;
    const Door* floor = FindSegmentAt(room.floorSegments, point.x);
    return floor && point.y <= HeightAt(*floor, point.x) + onTheLine;
}

// 0 below the room's centre, a quarter turn to its right, and on.
float AngleAroundCentre(const Room& room, Vector2 point) {
    // x comes first in atan2, which turns the zero direction to straight down. An offset of (-1,
    // 0) gives minus a quarter turn, which becomes three quarters.
    const Vector2 offset = point - room.centre;
    const float angle = std::atan2(offset.x, offset.y);
    return angle < 0 ? angle + 2 * std::numbers::pi_v<float> : angle;
}

}  // namespace

// The result tells whether the point is on the map at all. If so, id is the metaroom or -1 for
// none; if not, id keeps its old value.
bool Map::GetMetaRoomIDForPoint(Vector2 point, int& id) const {
    if (!(point.x >= 0 && point.x < grid.Width() && point.y >= 0 && point.y < grid.Height())) {
        return false;
    }
    // Most questions in a row are about the same metaroom.
    if (metaRoomsDisjoint) {
        // Only right while metarooms don't overlap: otherwise an earlier one in the order might
        // hold the point as well and would have to win.
        const MetaRoom* last = GetMetaRoom(lastMetaRoomFound);
        if (last && last->Contains(point)) {
            id = last->id;
            return true;
        }
    }
    for (const int candidate : metaRooms.Order()) {
        if (metaRooms[candidate].Contains(point)) {
            id = lastMetaRoomFound = candidate;
            return true;
        }
    }
    id = -1;
    return true;
}

int Map::GetMetaRoomIDForPoint(Vector2 point) const {
    int id = -1;
    return GetMetaRoomIDForPoint(point, id) ? id : -1;
}

// On a shared edge, the room with the smallest angle wins, whatever order the grid has. With
// centres level, a point on the wall between two rooms is at a quarter turn for the left one and
// three quarters for the right one, so the left one is the answer. On a level edge, the upper room
// wins with 0.
int Map::GetRoomIDForPoint(Vector2 point) const {
    const Room* answer = nullptr;
    float bestAngle = -1;  // of the answer; not known while it is alone
    for (const Room* room : grid.RoomsAt(point)) {
        if (!HoldsPoint(*room, point)) continue;
        if (!answer) {
            answer = room;
            continue;
        }
        // A room centred on the point has no angle to compare, so it wins outright.
        if (answer->centre == point) break;
        if (bestAngle < 0) bestAngle = AngleAroundCentre(*answer, point);
        const float angle = AngleAroundCentre(*room, point);
        if (room->centre == point || angle < bestAngle) {
            answer = room;
            bestAngle = angle;
        }
    }
    return answer ? answer->id : -1;
}

bool Map::IsInRoom(Vector2 point) const {
    const std::vector<const Room*>& near = grid.RoomsAt(point);
    return std::any_of(near.begin(), near.end(),
                       [&](const Room* room) { return HoldsPoint(*room, point); });
}

void Map::CollectRoomsAtPoint(Vector2 point, std::vector<const Room*>& found) const {
    found.clear();
    for (const Room* room : grid.RoomsAt(point)) {
        if (HoldsPoint(*room, point)) found.push_back(room);
    }
}

// With a wrapping metaroom from 100 and 50 wide, x = 270 is looked up at 120. An unknown metaroom
// or a height outside it leaves the list empty.
void Map::CollectRoomsAtPoint(Vector2 point, int metaRoomID,
                              std::vector<const Room*>& found) const {
    found.clear();
    const MetaRoom* metaRoom = GetMetaRoom(metaRoomID);
    if (!metaRoom) return;
    if (metaRoom->wraps) point.x = FoldPosition(point.x, metaRoom->left, metaRoom->width);
    if (!(point.y >= metaRoom->top && point.y < metaRoom->top + metaRoom->height)) return;
    CollectRoomsAtPoint(point, found);
    // The grid knows nothing of the wanted metaroom, so rooms of others at this place must go.
    std::erase_if(found, [&](const Room* room) { return room->metaRoomID != metaRoomID; });
}

// Takes the lowest id, not the angle, so on a shared edge the answer can differ from that of
// GetRoomIDForPoint.
int Map::GetRoomIDForPointInMetaRoom(int metaRoomID, Vector2 point) const {
    CollectRoomsAtPoint(point, metaRoomID, roomsAtPoint);
    int lowest = std::numeric_limits<int>::max();
    for (const Room* room : roomsAtPoint)
        lowest = std::min(lowest, room->id);
    return roomsAtPoint.empty() ? -1 : lowest;
}

void Map::CollectFloorNeighbours(Vector2 point, std::vector<RoomCopy>& found) const {
    found.clear();
    // Adds up to the given number of rooms beyond the start, not the start itself, and ends early
    // where there is no next one.
    const auto walk = [&](const Room& start, int Room::*next, int rooms) {
        const Room* room = &start;
        for (; rooms > 0 && (room = GetRoom(room->*next)); --rooms)
            found.push_back({room, 0});
    };
    CollectRoomsAtPoint(point, roomsAtPoint);
    if (roomsAtPoint.empty()) return;
    const Room* left = roomsAtPoint[0];
    if (roomsAtPoint.size() == 1) {
        found.push_back({left, 0});
        walk(*left, &Room::leftFloorNeighbour, 2);
        walk(*left, &Room::rightFloorNeighbour, 2);
        return;
    }
    const Room* right = roomsAtPoint[1];
    // Puts the two in order from left to right, so that each walk below leads away from the other
    // room. Further rooms at the point are ignored.
    if (right->bounds.left <= left->bounds.left) std::swap(left, right);
    found.push_back({left, 0});
    found.push_back({right, 0});
    walk(*left, &Room::leftFloorNeighbour, 1);
    walk(*right, &Room::rightFloorNeighbour, 1);
}

// The shortcut of movers in the open: whether one room holds both corners well inside. The first
// room that holds the first corner decides.
bool Map::IsBoxInsideOneRoom(const Box& box, const std::vector<const Room*>& candidates) {
    constexpr float inside = 0.5f;
    const auto spans = [](const Room& room, float x) {
        return room.bounds.left + inside < x && x < room.bounds.right - inside;
    };
    const auto holds = [](const Room& room, float x, float y) {
        return y > room.CeilingAt(x) + inside && y < room.FloorAt(x) - inside;
    };
    for (const Room* room : candidates) {
        if (!spans(*room, box.left) || !holds(*room, box.left, box.top)) continue;
        return spans(*room, box.right) && holds(*room, box.left, box.bottom) &&
               holds(*room, box.right, box.top) && holds(*room, box.right, box.bottom);
    }
    return false;
}

// The result has a sign. In a width of 1000, from 950 to 50 is +100, not -900.
float Map::GetWrappedDeltaX(int metaRoomID, float from, float to) const {
    const MetaRoom* metaRoom = GetMetaRoom(metaRoomID);
    return metaRoom && metaRoom->wraps ? FoldDistance(from, to, metaRoom->width) : to - from;
}

// The points only choose the metaroom; the distance is between from and to. Unless both points lie
// in the same metaroom, it isn't folded.
float Map::ShortestDeltaX(Vector2 pointA, Vector2 pointB, float from, float to) const {
    if (wrappingMetaRooms == 0) return to - from;
    const int metaRoomID = GetMetaRoomIDForPoint(pointA);
    if (metaRoomID < 0 || GetMetaRoomIDForPoint(pointB) != metaRoomID) return to - from;
    return GetWrappedDeltaX(metaRoomID, from, to);
}

// Lists each shift that makes the stretch a to b touch the stretch c to d. With a period of 100,
// 90 to 110 against 0 to 20 gives k from ceil(-1.1) to floor(-0.7), so just -100. True with an
// empty list means that they never meet; false means that no list could be made.
bool Map::GetWrapOffsets(int metaRoomID, float a, float b, float c, float d,
                         std::vector<float>& offsets) const {
    offsets.clear();
    const MetaRoom* metaRoom = GetMetaRoom(metaRoomID);
    if (!metaRoom) return false;
    if (!metaRoom->wraps) {
        // Here the ends must come in ascending order, while the wrapping case below sorts them
        // itself.
        if (b >= c && a <= d) offsets.push_back(0);
        return true;
    }
    const double period = metaRoom->width;
    if (!std::isfinite(a) || !std::isfinite(b) || !std::isfinite(c) || !std::isfinite(d) ||
        !IsPeriod(metaRoom->width)) {
        return false;
    }
    constexpr double furthest = 1099511627776.0;  // 2^40 periods
    // Keeps far apart or huge stretches from filling the memory. Within the other limit, k is
    // exact in a double and ++k surely advances.
    constexpr double mostOffsets = 4096;
    const double first = std::ceil((static_cast<double>(std::min(c, d)) - std::max(a, b)) / period);
    const double last = std::floor((static_cast<double>(std::max(c, d)) - std::min(a, b)) / period);
    if (first > last) return true;
    if (first < -furthest || last > furthest || last - first + 1 > mostOffsets) return false;
    for (double k = first; k <= last; ++k)
        offsets.push_back(static_cast<float>(k * period));
    return true;
}
