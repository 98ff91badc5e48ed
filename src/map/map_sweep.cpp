/*
 * Finds how far a mover gets along its motion before a barrier stops it, and how it bounces where
 * barriers end. The public tests build a BoxSweep or a FeetSweep; SweepThroughMap gathers the
 * rooms nearby and passes their doors to the sweep's Test. One hit is shared by the whole search:
 * its best holds the nearest squared distance so far, so it is reset before the search and not
 * between rooms. Motion in a cabin skips the rooms and tries the sides it heads for.
 * CollectWallsAtPoint is a separate step that starts from a point where barriers end.
 */
#include <algorithm>
#include <array>

#include "map/map.h"
#include "map/map_geometry.h"

// How far a mover gets before it meets a barrier, and how it bounces off. At equal distances the
// kind of hit decides: the comparisons below are strict or not on purpose.

namespace {

// Segments and rooms this near to the swept box are tried.
constexpr float reach = 0.5f;

// A barrier can have no thickness, so the margin lets strict comparisons catch one that is merely
// touched: a swept bottom of 100 against a level floor at 100 passes as 100.5 > 100.
bool IsNear(const Box& swept, const Box& extent) {
    return swept.right + reach > extent.left && extent.right > swept.left - reach &&
           swept.bottom + reach > extent.top && extent.bottom > swept.top - reach;
}

// The box grown by the motion.
Box Swept(Box box, Vector2 motion) {
    (motion.x > 0 ? box.right : box.left) += motion.x;
    (motion.y > 0 ? box.bottom : box.top) += motion.y;
    return box;
}

void SetPointHit(SweepHit& hit, float distance, Vector2 point, Vector2 stop, const Door* barrier) {
    hit.best = distance;
    hit.move = stop - point;
    hit.position = stop;
    hit.barrier = barrier;
    hit.endHit = false;
}

// The end of a barrier came, as the mover sees it, by the reversed velocity.
void SetEndHit(SweepHit& hit, float distance, Vector2 end, const SweepContact& contact) {
    hit.best = distance;
    // Here the end did the travelling, so the mover's own way runs from stop back to end. With end
    // (100, 0), stop (96, 0) and contact (95, 0) the move is (4, 0), and the touched point of the
    // mover comes to rest at (99, 0).
    hit.move = end - contact.stop;
    hit.position = contact.contact + hit.move;
    hit.barrier = nullptr;
    hit.endHit = true;
    hit.endPoint = end;
}

// The half of a box's diamond that leads the way.
struct BoxSweep {
    using Hit = BoxHit;

    // In order along the outline with the leading tip in the middle, so that neighbours make the
    // two edges Test needs.
    std::array<Vector2, 3> corners;
    Vector2 velocity;
    int permeability;
    Box swept;

    BoxSweep(Vector2 position, float width, float height, Vector2 v, int limit)
        : velocity(v), permeability(limit) {
        const auto [x, y] = position;
        const float right = x + width - 1;
        const float bottom = y + height - 1;
        const Vector2 middle{x + (width - 1) / 2, y + (height - 1) / 2};
        const float diagonal = (height - 1) / (width - 1);
        // The slope of the motion against the box's diagonal tells which side leads. A box 21 by
        // 41 has a diagonal of 2: velocity (5, 3) leads with the right middle, (1, -3) with the
        // top middle. Upright motion is sorted out first, as its slope would divide by zero.
        if (v.x != 0 && -diagonal <= v.y / v.x && v.y / v.x <= diagonal) {
            corners = {Vector2{middle.x, y}, Vector2{v.x > 0 ? right : x, middle.y},
                       Vector2{middle.x, bottom}};
        } else {
            corners = {Vector2{x, middle.y}, Vector2{middle.x, v.y > 0 ? bottom : y},
                       Vector2{right, middle.y}};
        }
        swept = Swept({x, y, right, bottom}, v);
    }

    void MoveBy(float x) {
        for (Vector2& corner : corners)
            corner.x += x;
        swept.left += x;
        swept.right += x;
    }

    // Tries the corners against the door, then the door's ends, moving backwards, against the two
    // leading edges; the second pass catches an end that comes in between corners. Returns whether
    // the hit was replaced, not whether the door was touched.
    bool Test(const Door& door, BoxHit& hit) const {
        bool found = false;
        const std::array edges{corners[1] - corners[0], corners[2] - corners[1]};
        for (int i = 0; i < 3; ++i) {
            const auto contact =
                SweepPointAgainstSegment(corners[i], velocity, door.start, door.direction);
            if (!contact) continue;
            const float distance = (contact->stop - corners[i]).SquaredLength();
            if (!(distance < hit.best)) continue;
            SetPointHit(hit, distance, corners[i], contact->stop, &door);
            hit.edgeInterior = false;
            hit.axis = edges[i / 2];
            found = true;
        }
        for (const Vector2 end : {door.start, door.end}) {
            int edge = 0;
            auto contact = SweepPointAgainstSegment(end, -velocity, corners[0], edges[0]);
            // An end at the tip can meet both edges. The second is tried only where the first was
            // missed, so it counts once.
            if (!contact) {
                edge = 1;
                contact = SweepPointAgainstSegment(end, -velocity, corners[1], edges[1]);
            }
            if (!contact) continue;
            const float distance = (end - contact->stop).SquaredLength();
            // Not strict, unlike the corners above: where a corner meets the very end of a
            // barrier, both passes can find the same distance, and the end hit then takes over and
            // records endPoint.
            if (!(distance <= hit.best)) continue;
            SetEndHit(hit, distance, end, *contact);
            hit.edgeInterior =
                contact->contact != corners[edge] && contact->contact != corners[edge + 1];
            hit.axis = edges[edge];
            found = true;
        }
        return found;
    }
};

// A creature's feet, the points above them, and the lines between.
struct FeetSweep {
    using Hit = FeetHit;

    struct Edge {
        Vector2 start;
        Vector2 vector;
    };

    // The feet come first, so an index below 2 is also the foot number of a landing.
    std::array<Vector2, 4> points;
    std::array<Edge, 3> edges;
    Vector2 velocity;
    int permeability;
    Box swept;

    FeetSweep(const Feet& feet, Vector2 v, int limit) : velocity(v), permeability(limit) {
        const auto [a, b, top] = feet;
        points = {a, b, Vector2{a.x, top}, Vector2{b.x, top}};
        edges = {Edge{a, {0, top - a.y}}, Edge{b, {0, top - b.y}}, Edge{points[2], {b.x - a.x, 0}}};
        swept = Swept({std::min(a.x, b.x), top, std::max(a.x, b.x), std::max(a.y, b.y)}, v);
    }

    void MoveBy(float x) {
        for (Vector2& point : points)
            point.x += x;
        for (Edge& edge : edges)
            edge.start.x += x;
        swept.left += x;
        swept.right += x;
    }

    bool Test(const Door& door, FeetHit& hit) const {
        bool found = false;
        // A foot lands only on a barrier that the motion doesn't leave upwards. For a floor
        // running right, (10, 0), velocity (3, 5) gives a cross product of 50 and may land, while
        // (3, -5) gives -50 and may not. Moving along the floor gives 0 and still counts.
        const bool canLand =
            door.orientation == Door::horizontal && door.direction.Cross(velocity) >= 0;
        for (int i = 0; i < 4; ++i) {
            const auto contact =
                SweepPointAgainstSegment(points[i], velocity, door.start, door.direction);
            if (!contact) continue;
            const float distance = (contact->stop - points[i]).SquaredLength();
            if (!Accept(distance, canLand && i < 2 ? i : noFoot, hit)) continue;
            SetPointHit(hit, distance, points[i], contact->stop, &door);
            found = true;
        }
        for (const Edge& edge : edges) {
            for (const Vector2 end : {door.start, door.end}) {
                const auto contact =
                    SweepPointAgainstSegment(end, -velocity, edge.start, edge.vector);
                if (!contact) continue;
                const float distance = (end - contact->stop).SquaredLength();
                int foot = noFoot;
                // A floor's end that meets a foot exactly is a landing as well, so coming down on
                // the very edge of a floor isn't taken for a plain end.
                if (canLand && contact->contact == points[0]) {
                    foot = 0;
                } else if (canLand && contact->contact == points[1]) {
                    foot = 1;
                }
                if (!Accept(distance, foot, hit)) continue;
                SetEndHit(hit, distance, end, *contact);
                found = true;
            }
        }
        return found;
    }

    static constexpr int noFoot = -1;

    // A landing wins against anything as near.
    template <class AnyHit>
    static bool Accept(float distance, int foot, AnyHit& hit) {
        const bool landing = foot != noFoot;
        // Accepting already changes the hit, so the caller must then fill in the rest. With best
        // at 9, a landing at 9 replaces it, and another hit needs less than 9.
        if (!(landing ? distance <= hit.best : distance < hit.best)) return false;
        hit.landing = landing;
        if (landing) hit.foot = foot;
        return true;
    }
};

// A door blocks only if its permeability is below the mover's: with a limit of 50, a door of 49
// stops it and one of 50 lets it through.
template <class Sweep>
bool SweepThroughRoom(const Sweep& sweep, const Room& room, typename Sweep::Hit& hit) {
    bool found = false;
    for (const Door* door : room.doors) {
        if (door->permeability < sweep.permeability && IsNear(sweep.swept, door->extent)) {
            found |= sweep.Test(*door, hit);
        }
    }
    return found;
}

bool SweepAgainstCabinSide(Vector2 point, Vector2 motion, int side, const Box& cabin, int foot,
                           CabinHit& hit) {
    const bool upright = side == CabinHit::left || side == CabinHit::right;
    const Vector2 start{side == CabinHit::right ? cabin.right : cabin.left,
                        side == CabinHit::bottom ? cabin.bottom : cabin.top};
    const Vector2 vector =
        upright ? Vector2{0, cabin.bottom - cabin.top} : Vector2{cabin.right - cabin.left, 0};
    const auto contact = SweepPointAgainstSegment(point, motion, start, vector);
    if (!contact) return false;
    const float distance = (contact->stop - point).SquaredLength();
    if (!FeetSweep::Accept(distance, foot, hit)) return false;
    hit.best = distance;
    hit.move = contact->stop - point;
    hit.position = contact->stop;
    hit.sideVector = vector;
    hit.side = side;
    return true;
}

// The sides of a cabin that a motion heads for.
struct CabinSides {
    std::array<int, 2> sides;
    int count;

    // Motion (3, -2) heads for the right and the top, (0, 5) for the bottom alone. No motion would
    // still give the bottom, so both callers turn it away first.
    explicit CabinSides(Vector2 motion) {
        const int across = motion.x > 0 ? CabinHit::right : CabinHit::left;
        const int along = motion.y < 0 ? CabinHit::top : CabinHit::bottom;
        if (motion.x == 0) {
            sides = {along, along};
            count = 1;
        } else {
            sides = {across, along};
            count = motion.y == 0 ? 1 : 2;
        }
    }
    const int* begin() const { return sides.data(); }
    const int* end() const { return sides.data() + count; }
};

Vector2 Normalised(Vector2 v) {
    const float length = v.Length();
    return length > 0 ? Vector2{v.x / length, v.y / length} : Vector2{};
}

}  // namespace

// The hit may be read only after true: the early return for a box inside one room leaves it as the
// caller passed it.
template <class Sweep>
bool Map::SweepThroughMap(const Sweep& sweep, int metaRoomID, typename Sweep::Hit& hit) const {
    bool found = false;
    if (Wraps(metaRoomID)) {
        hit = {};
        CollectWallsInBox(metaRoomID, sweep.swept, nearRooms);
        for (const RoomCopy& copy : nearRooms) {
            Sweep moved = sweep;
            // The mover goes to the room, not the room to the mover. With a copy at offset 1000, a
            // mover at 1005 is tried at 5, and a hit at 8 is handed back as 1008. The shift
            // doesn't change distances, so best still compares across copies.
            moved.MoveBy(-copy.offset);
            if (!SweepThroughRoom(moved, *copy.room, hit)) continue;
            hit.position.x += copy.offset;
            hit.endPoint.x += copy.offset;
            found = true;
        }
        return found;
    }
    candidates.clear();
    grid.Collect(sweep.swept, ++lastStamp, candidates);
    if (IsBoxInsideOneRoom(sweep.swept, candidates)) return false;
    hit = {};
    for (const Room* room : candidates) {
        // If even the least permeable door lets the mover through, the whole room can be passed
        // over.
        if (room->lowestDoorPermeability < sweep.permeability &&
            IsNear(sweep.swept, room->bounds)) {
            found |= SweepThroughRoom(sweep, *room, hit);
        }
    }
    return found;
}

bool Map::TestAgentBoxMotion(Vector2 position, float width, float height, Vector2 velocity,
                             int permeability, int metaRoomID, BoxHit& hit) const {
    return SweepThroughMap(BoxSweep(position, width, height, velocity, permeability), metaRoomID,
                           hit);
}

bool Map::TestCreatureBoxMotion(const Feet& feet, Vector2 velocity, int permeability,
                                int metaRoomID, FeetHit& hit) const {
    return SweepThroughMap(FeetSweep(feet, velocity, permeability), metaRoomID, hit);
}

bool Map::TestBoxMotionInCabin(Vector2 position, float width, float height, Vector2 motion,
                               const Box& cabin, CabinHit& hit) {
    if (motion == Vector2{}) return false;
    hit = {};
    const Vector2 middle{position.x + (width - 1) / 2, position.y + (height - 1) / 2};
    bool found = false;
    // The point tried is the middle of the box's leading side. A box at (10, 20), 21 by 11, moving
    // right uses (30, 25).
    for (const int side : CabinSides(motion)) {
        Vector2 point = middle;
        if (side == CabinHit::left) point.x = position.x;
        if (side == CabinHit::right) point.x = position.x + width - 1;
        if (side == CabinHit::top) point.y = position.y;
        if (side == CabinHit::bottom) point.y = position.y + height - 1;
        found |= SweepAgainstCabinSide(point, motion, side, cabin, FeetSweep::noFoot, hit);
    }
    return found;
}

bool Map::TestFeetMotionInCabin(const Feet& feet, Vector2 motion, const Box& cabin, CabinHit& hit) {
    if (motion == Vector2{}) return false;
    hit = {};
    const std::array points{feet.a, feet.b, Vector2{feet.a.x, feet.top},
                            Vector2{feet.b.x, feet.top}};
    bool found = false;
    for (const int side : CabinSides(motion)) {
        for (int i = 0; i < 4; ++i) {
            // Only the two feet can land, and only on the cabin's bottom; elsewhere a tie leaves
            // the earlier hit in place.
            const int foot = side == CabinHit::bottom && i < 2 ? i : FeetSweep::noFoot;
            found |= SweepAgainstCabinSide(points[i], motion, side, cabin, foot, hit);
        }
    }
    return found;
}

// Ends are compared exactly, so the point must be a barrier's own end, such as the endPoint of a
// hit. Where the meta room wraps, the point may lie past the seam and is folded back first.
Bounce Map::CollectWallsAtPoint(Vector2 point, Vector2 velocity, std::optional<Vector2> axis,
                                int permeability, int metaRoomID) const {
    if (Wraps(metaRoomID)) {
        const MetaRoom& metaRoom = *GetMetaRoom(metaRoomID);
        point.x = FoldPosition(point.x, metaRoom.left, metaRoom.width);
        CollectRoomsAtPoint(point, metaRoomID, roomsAtPoint);
    } else {
        CollectRoomsAtPoint(point, roomsAtPoint);
    }

    // The barriers that end here, each with its direction away from the point.
    struct Ending {
        const Door* door = nullptr;
        Vector2 away;
    };
    std::vector<Ending> endings;
    for (const Room* room : roomsAtPoint) {
        for (const Door* door : room->doors) {
            if (door->permeability >= permeability) continue;
            // A door can be in the lists of two rooms, and counted twice it would look like two
            // barriers that meet.
            if (std::any_of(endings.begin(), endings.end(),
                            [&](const Ending& known) { return known.door == door; })) {
                continue;
            }
            if (door->start == point) {
                endings.push_back({door, Normalised(door->direction)});
            } else if (door->end == point) {
                endings.push_back({door, -Normalised(door->direction)});
            }
        }
    }
    if (endings.empty()) return {-velocity, nullptr, true};
    if (endings.size() == 1) {
        const Vector2 d = endings[0].door->direction;
        // A lone end is struck like a surface square to its barrier unless the caller gives an
        // axis: direction (10, 0) yields (0, 10).
        return {Reflect(velocity, axis.value_or(Vector2{-d.y, d.x})), endings[0].door, true};
    }

    // Between the two that lie nearest to where the mover comes from, one on each side of its way.
    const Vector2 back = -Normalised(velocity);
    Ending left, right, parallel;
    float bestLeft = -2;
    float bestRight = -2;
    for (const Ending& ending : endings) {
        // The sign of the cross product tells the side, the dot product how close an ending lies
        // to the way back. Take velocity (1, 1) into the corner of a floor running away to the
        // left, (-1, 0), and a wall running up, (0, -1): the wall becomes left and the floor
        // right.
        const float side = back.Cross(ending.away);
        const float nearness = back.Dot(ending.away);
        if (side > 0 && nearness > bestLeft) {
            left = ending;
            bestLeft = nearness;
        } else if (side < 0 && nearness > bestRight) {
            right = ending;
            bestRight = nearness;
        } else if (side == 0) {
            parallel = ending;
        }
    }
    // Floors and ceilings are reported before side walls, the one that lies ahead before the other.
    const auto choose = [&](const Door* x, const Door* y) {
        if (x->orientation == Door::vertical) return y;
        if (y->orientation == Door::vertical) return x;
        if (velocity.x >= 0) return x->end.x > y->end.x ? x : y;
        return x->end.x < y->end.x ? x : y;
    };
    if (!left.door || !right.door) {
        // All on one side, or none: one that lies along the way takes the place of the missing.
        const Ending& only = left.door ? left : right;
        if (!only.door) return {Reflect(velocity, parallel.away), parallel.door, false};
        if (!parallel.door) return {Reflect(velocity, only.away), only.door, false};
        return {Reflect(velocity, parallel.away - only.away), choose(parallel.door, only.door),
                false};
    }
    // The difference of the two unit vectors spans the corner like a single surface. In the corner
    // above, (0, -1) minus (-1, 0) is (1, -1), square to the way in, and the floor is the one
    // reported.
    return {Reflect(velocity, left.away - right.away), choose(left.door, right.door), false};
}
