/*
 * Answers two questions about the rooms near a walking creature: which floor is under its feet,
 * and how far a side wall pushes it back. Both take room copies with an x offset, which is added
 * to the barriers so that rooms across a seam line up with the creature. FindFloorUnderFeet runs
 * FindFloor for both feet and picks between them; the wall correction works by itself. Nothing is
 * kept between calls.
 */
#include <limits>

#include "map/map.h"
#include "map/map_geometry.h"

// What a walking creature asks: where the floor is under its feet, and how far a side wall pushes
// it back.

namespace {

constexpr float lowest = std::numeric_limits<float>::lowest();
constexpr float largest = std::numeric_limits<float>::max();
constexpr float deepestStep = 50;  // a floor this far below a foot is out of its reach

struct FootOnFloor {
    explicit FootOnFloor(Vector2 position) : foot(position) {}

    Vector2 foot;
    const Door* floor = nullptr;
    Vector2 point;
    float distance = 0;
    float height = largest;
    float floorStart = 0;
};

// Both ends of a segment count, so at a joint two segments match and the tie is settled by the
// facing. A floor from (100, 200) along (50, 10) is at 205 under x 125; a foot at 203 then has a
// distance of 2. A floor above the foot gives a negative distance and is accepted however high it
// is.
void FindFloor(FootOnFloor& found, const std::vector<RoomCopy>& near, int permeability,
               bool facingRight) {
    for (const auto& [room, offset] : near) {
        for (const Door* segment : room->floorSegments) {
            const float start = segment->start.x + offset;
            if (segment->permeability >= permeability || !(start <= found.foot.x) ||
                !(found.foot.x <= segment->end.x + offset)) {
                continue;
            }
            const float slope =
                segment->direction.y == 0 ? 0 : segment->direction.y / segment->direction.x;
            const float height = segment->start.y + (found.foot.x - start) * slope;
            const float distance = height - found.foot.y;
            // The highest floor wins; where two meet, the one that lies ahead.
            if (!(distance < deepestStep && height <= found.height)) continue;
            if (height < found.height ||
                (facingRight ? start > found.floorStart : start < found.floorStart)) {
                found.floor = segment;
                found.floorStart = start;
            }
            found.height = height;
            found.point = {found.foot.x, height - barrierMargin};
            found.distance = distance;
        }
    }
}

}  // namespace

FloorBelow Map::FindFloorUnderFeet(Vector2 footA, Vector2 footB, const std::vector<RoomCopy>& near,
                                   int permeability, bool facingRight) {
    constexpr float aside = 10;
    for (int pass = 0;; ++pass) {
        FootOnFloor a(footA);
        FootOnFloor b(footB);
        FindFloor(a, near, permeability, facingRight);
        FindFloor(b, near, permeability, facingRight);
        if (!a.floor && !b.floor) return {footA, nullptr, false};
        // With one foot over a gap, see what is a little further on that foot's side.
        if (pass == 0 && !(a.floor && b.floor)) {
            // Both feet shift towards the one without a floor. If B is right of A and only A has a
            // floor, the gap is on the right and both move by 10. The second pass takes whatever
            // it finds, so the loop ends there.
            const bool toTheRight = (footB.x > footA.x) == (a.floor != nullptr);
            footA.x += toTheRight ? aside : -aside;
            footB.x += toTheRight ? aside : -aside;
            continue;
        }
        // The foot with the smaller distance decides, and a tie goes to A: 3 for A and -2 for B
        // choose B.
        const bool chooseB = !a.floor || (b.floor && b.distance < a.distance);
        const FootOnFloor& chosen = chooseB ? b : a;
        return {chosen.point, chosen.floor, chooseB};
    }
}

bool Map::GetSideWallCorrection(const std::vector<RoomCopy>& near, int permeability, float xMin,
                                float xMax, float yA, float yB, bool rightward, float& correction) {
    correction = rightward ? lowest : largest;
    const float top = std::min(yA, yB);
    const float bottom = std::max(yA, yB);
    bool found = false;
    for (const auto& [room, offset] : near) {
        for (const Door* wall : rightward ? room->rightWallSegments : room->leftWallSegments) {
            const float x = wall->start.x + offset;
            if (wall->permeability >= permeability || !(x >= xMin && x <= xMax) ||
                wall->extent.top > bottom || wall->extent.bottom < top) {
                continue;
            }
            // The smallest push wins. For xMin 100, xMax 120 and right walls at 110 and 115, the
            // pushes are -10 and -5, less the margin, and -5 is kept. Without a wall the
            // correction stays at its extreme start value, so it counts only after true.
            found = true;
            correction = rightward ? std::max(correction, x - xMax - barrierMargin)
                                   : std::min(correction, x - xMin + barrierMargin);
        }
    }
    return found;
}
