// Where a creature is: it hangs from its standing foot, and that foot stands on a floor.

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "agents/agent_manager.h"
#include "agents/script_event.h"
#include "creature/skeletal_creature.h"
#include "foundation/log.h"
#include "foundation/numbers.h"
#include "foundation/this_game.h"
#include "map/map.h"

namespace {

// Feet and boxes stay that far from floors and walls.
constexpr float margin = 0.1f;

Vector2 ToVector(Joint joint) {
    return {static_cast<float>(joint.x), static_cast<float>(joint.y)};
}

bool IsInside(const Box& box, Vector2 point) {
    return point.x > box.left && point.x < box.right && point.y > box.top && point.y < box.bottom;
}

void Place(BodyPart& part, Point corner) {
    if (!(part.GetPosition() == corner)) part.SetPosition(corner.x, corner.y);
}

}  // namespace

// ---- The body on its foot -----------------------------------------------------------------------

// The first limb at a joint of the body: the head, a leg, an arm or the tail.
Limb* SkeletalCreature::GetChain(std::size_t joint) const {
    return joint == Body::neck ? head.get() : limbs[joint - 1].get();
}

Vector2 SkeletalCreature::GetChainVector(std::size_t joint) const {
    Point sum;
    for (const Limb* limb = GetChain(joint); limb; limb = limb->next.get()) {
        const Point vector = limb->GetVector();
        sum = {sum.x + vector.x, sum.y + vector.y};
    }
    return {static_cast<float>(sum.x), static_cast<float>(sum.y)};
}

void SkeletalCreature::PlaceBody() {
    if (!IsBodyComplete()) {
        Agent::MoveTo(downFootPosition);
        return;
    }
    // All of it is measured in whole pixels from the foot, so that nothing adds up.
    const std::size_t down = standsOnRight ? rightSole : leftSole;
    const Vector2 foot = ToVector(body->GetJoint(down)) + GetChainVector(down);
    for (std::size_t i = leftSole; i < extremityCount; ++i) {
        extremities[i] =
            downFootPosition + (ToVector(body->GetJoint(i)) + GetChainVector(i) - foot);
    }
    upFootPosition = extremities[standsOnRight ? leftSole : rightSole];

    const Vector2 corner = downFootPosition - foot;
    // Something may have sent it far out of the world. The parts still need room to add up.
    constexpr float furthest = 1 << 30;
    const auto toPixel = [=](float place) {
        return ToInt32(RoundEven(std::clamp(place, -furthest, furthest)));
    };
    const Point place{toPixel(corner.x), toPixel(corner.y)};
    Place(*body, place);
    for (std::size_t i = 0; i < Body::jointCount; ++i) {
        const Joint joint = body->GetJoint(i);
        PlaceChain(GetChain(i), {place.x + joint.x, place.y + joint.y});
    }
    const Point headCorner = head->GetPosition();
    Limb* const carried[] = {head->leftEar.get(), head->rightEar.get(), head->hair.get()};
    for (std::size_t i = 0; i < std::size(carried); ++i) {
        const Joint joint = head->GetAttachment(i);
        PlaceChain(carried[i], {headCorner.x + joint.x, headCorner.y + joint.y});
    }

    const auto headLeft = static_cast<float>(headCorner.x);
    const auto headWidth = static_cast<float>(head->GetWidth());
    extremities[headPoint] = {
        headLeft + headWidth / 2,
        static_cast<float>(headCorner.y) + static_cast<float>(head->GetHeight()) / 6};
    boundingBox = {headLeft + headWidth / 6, extremities[headPoint].y,
                   headLeft + headWidth - headWidth / 6, extremities[headPoint].y};
    for (const Vector2 point : extremities) {
        boundingBox = {std::min(boundingBox.left, point.x), std::min(boundingBox.top, point.y),
                       std::max(boundingBox.right, point.x), std::max(boundingBox.bottom, point.y)};
    }
    SetWidth(boundingBox.right - boundingBox.left);
    SetHeight(boundingBox.bottom - boundingBox.top);
    Agent::MoveTo({boundingBox.left, boundingBox.top});
}

void SkeletalCreature::PlaceChain(Limb* first, Point joint) {
    for (Limb* limb = first; limb; limb = limb->next.get()) {
        const Joint start = limb->GetStart();
        const Point vector = limb->GetVector();
        Place(*limb, {joint.x - start.x, joint.y - start.y});
        joint = {joint.x + vector.x, joint.y + vector.y};
    }
}

// What the next step is measured from.
void SkeletalCreature::Settle() {
    previousUpFootPosition = upFootPosition;
    previousTop = boundingBox.top;
}

// ---- Walking on floors --------------------------------------------------------------------------

// Brings a step to where the floors and walls allow it.
SkeletalCreature::Stride SkeletalCreature::FindStride(Vector2 down, Vector2 up, const Box& swept,
                                                      bool rightward, std::int32_t metaRoom) const {
    const Map& map = *Map::Current();
    std::vector<RoomCopy> near;
    if (metaRoom >= 0 && map.GetMetaRoom(metaRoom)->wraps) {
        // Where the creature stands belongs to it too: otherwise it would lose its footing between
        // two rooms.
        const auto [left, right] = std::minmax({swept.left, swept.right, down.x, up.x});
        map.CollectWallsInBox(metaRoom, {left - 10, swept.top - 50, right + 10, swept.bottom + 50},
                              near);
    } else {
        map.CollectFloorNeighbours(downFootPosition, near);
    }
    Stride stride;
    float correction = 0;
    // The free foot may hang below the floor for a moment, where the sides of a pit are none of its
    // walls.
    stride.hitsWall =
        Map::GetSideWallCorrection(near, permeability, swept.left, swept.right, swept.top,
                                   std::min(swept.bottom, down.y), rightward, correction);
    if (stride.hitsWall) {
        down.x += correction;
        up.x += correction;
    }
    const FloorBelow floor = Map::FindFloorUnderFeet(down, up, near, permeability, rightward);
    stride.foot = floor.point;
    stride.changesFeet = floor.footB;
    stride.hasFloor = floor.floor != nullptr;
    if (floor.floor) {
        const Vector2 way = floor.floor->direction;
        // A floor that stands upright is as steep as one can get.
        stride.slope = way.x == 0 ? 1 : std::clamp(way.y / way.x, -1.0f, 1.0f);
    }
    return stride;
}

void SkeletalCreature::TakeStride(const Stride& stride, std::int32_t metaRoom) {
    const bool moves = stride.changesFeet || !(stride.foot == downFootPosition);
    if (stride.changesFeet) standsOnRight = !standsOnRight;
    downFootPosition = stride.foot;
    if (moves) PlaceBody();
    Settle();
    WrapIntoMetaRoom(metaRoom);
}

void SkeletalCreature::FinishStride(const Stride& stride, bool rightward) {
    if (!stride.hasFloor) SetVelocity({});
    if (stride.hitsWall) BumpIntoWall(rightward ? CabinHit::right : CabinHit::left);
}

void SkeletalCreature::BumpIntoWall(std::int32_t side) {
    lastWall = side;
    ExecuteOwnEvent(ScriptEvent::bump);
}

// After a change of pose: the free foot may have come down, or the body against a wall. The
// metaroom is the one from before, since the new pose may lie wholly beyond its seam. Scripts that
// hear of it may end the creature.
void SkeletalCreature::FollowFloor(std::int32_t metaRoom, bool turned) {
    const bool rightward = upFootPosition.x > previousUpFootPosition.x;
    const Box swept{rightward ? previousUpFootPosition.x : boundingBox.left,
                    std::min(previousTop, boundingBox.top),
                    rightward ? boundingBox.right : previousUpFootPosition.x,
                    std::max(previousUpFootPosition.y, upFootPosition.y)};
    const Stride stride = FindStride(downFootPosition, upFootPosition, swept, rightward, metaRoom);
    if (turned && stride.changesFeet) {
        // On a slope, the free foot may turn into the ground. That is no step, or the creature
        // would hop uphill with every turn: the foot comes to stand where the other one stood.
        standsOnRight = !standsOnRight;
        PlaceBody();
        FollowFloor(metaRoom, false);
        return;
    }
    // The chemistry feels how the floor rises in the direction of the creature.
    const float rise = direction == Facing::east ? -stride.slope : stride.slope;
    upslope = std::max(rise, 0.0f);
    downslope = std::max(-rise, 0.0f);
    TakeStride(stride, metaRoom);
    EmergencyEscape();
    FinishStride(stride, rightward);
}

// The floor and the sides of a cabin, likewise.
void SkeletalCreature::StayInCabin(const Box& cabin) {
    const float floor = cabin.bottom - margin;
    const float leftReach = std::min(downFootPosition.x, upFootPosition.x) - boundingBox.left;
    const float rightReach = boundingBox.right - std::max(downFootPosition.x, upFootPosition.x);
    const float least = cabin.left + leftReach + margin;
    const float most = cabin.right - rightReach - margin;
    const bool hitsLeft = upFootPosition.x < least;
    const bool hitsRight = !hitsLeft && upFootPosition.x > most;
    const float x = hitsLeft ? least : std::min(most, upFootPosition.x);
    if (upFootPosition.y > floor) {
        standsOnRight = !standsOnRight;
        downFootPosition = {x, floor};
    } else if (hitsLeft || hitsRight) {
        downFootPosition.x += x - upFootPosition.x;
    } else {
        Settle();
        return;
    }
    PlaceBody();
    Settle();
    if (hitsLeft || hitsRight) BumpIntoWall(hitsLeft ? CabinHit::left : CabinHit::right);
}

// A creature that has grown, or was put there by a script, may not fit between the walls.
void SkeletalCreature::EmergencyEscape() {
    if (notYetPlaced || thisGame.dialect == Dialect::Village || !IsBodyComplete()) return;
    if (Map::Current()->TestMotionAgainstWalls(GetFeet(), permeability, GetMetaRoomID())) {
        isStuck = false;
        return;
    }
    if (isStuck) return;
    // One that walks through walls gets there again and again.
    const bool isNews = !std::exchange(hasEscaped, true);
    if (isNews) {
        FlightRecorder::Log(FlightRecorder::Fatal,
                            "Emergency escape for creature from down foot %f, %f.  The map is too "
                            "tight for the skeletal vivarions to properly fit in.",
                            static_cast<double>(downFootPosition.x),
                            static_cast<double>(downFootPosition.y));
    }
    isStuck = !MoveToSafePosition();
    if (isStuck && isNews) {
        FlightRecorder::Log(FlightRecorder::Fatal,
                            "Emergency safe place for Creature was not found");
    }
}

// ---- Being moved --------------------------------------------------------------------------------

// Stands it on the foot that hangs lower, with the left one at the origin.
void SkeletalCreature::StandOnLowerFoot() {
    standsOnRight = false;
    downFootPosition = {};
    PlaceBody();
    standsOnRight = IsBodyComplete() && extremities[rightSole].y > 0;
}

void SkeletalCreature::PutDownFoot(Vector2 point) {
    downFootPosition = point;
    PlaceBody();
    Settle();
    EndRest();
}

void SkeletalCreature::MoveTo(Vector2 corner) {
    StandOnLowerFoot();
    const Vector2 foot = standsOnRight ? extremities[rightSole] : Vector2{};
    PutDownFoot(corner - position + foot);
}

void SkeletalCreature::MoveBy(Vector2 way) {
    if (movementState == Movement::floating) {
        Creature::MoveBy(way);
    } else {
        PutDownFoot(downFootPosition + way);
    }
}

// With a lift, or over the seam of a metaroom: it goes on standing.
void SkeletalCreature::MoveByVector(Vector2 way) {
    const bool wasAtRest = atRest;
    PutDownFoot(downFootPosition + way);
    atRest = wasAtRest;
}

void SkeletalCreature::MoveDependants(Vector2 way, AgentSet& visited) {
    Creature::MoveDependants(way, visited);
    if (holdingHands && PointerAgentHandle.IsValid()) {
        PointerAgentHandle.GetAgentReference().MoveWithDependants(way, visited);
    }
}

void SkeletalCreature::MoveDownFootTo(Vector2 point) {
    StandOnLowerFoot();
    PutDownFoot(point);
}

bool SkeletalCreature::MoveToFreePlace(Vector2 way, std::int32_t metaRoom) {
    if (!IsBodyComplete()) return true;
    Vector2 found;
    if (!Map::Current()->TestCreatureMotionAgainstWalls(GetFeet(way), standsOnRight, permeability,
                                                        metaRoom, found)) {
        return false;
    }
    PutDownFoot(found);
    WrapIntoMetaRoom(GetMetaRoomID());
    return true;
}

bool SkeletalCreature::MoveToSafePositionNear(Vector2 point) {
    const int there = Map::Current()->GetMetaRoomIDForPoint(point);
    return MoveToFreePlace(point - downFootPosition, there >= 0 ? there : GetMetaRoomID());
}

bool SkeletalCreature::MoveToSafePosition() {
    return MoveToFreePlace({}, GetMetaRoomID());
}

// ---- Where it fits ------------------------------------------------------------------------------

Feet SkeletalCreature::GetFeet(Vector2 way) const {
    return {extremities[leftSole] + way, extremities[rightSole] + way, boundingBox.top + way.y};
}

bool SkeletalCreature::TestMoveBy(Vector2 way, bool force) {
    if ((!force && !TestAttributes(Attribute::sufferCollisions)) || !IsBodyComplete() ||
        movementState == Movement::floating || movementState == Movement::carried) {
        return true;
    }
    const Feet feet = GetFeet(way);
    if (movementState == Movement::inVehicle) {
        const Box cabin = GetCabinAround().box;
        return IsInside(cabin, feet.a) && IsInside(cabin, feet.b) &&
               IsInside(cabin, {feet.a.x, feet.top}) && IsInside(cabin, {feet.b.x, feet.top});
    }
    const Map& map = *Map::Current();
    const int there = map.GetMetaRoomIDForPoint((feet.a + feet.b) * 0.5f);
    return map.TestMotionAgainstWalls(feet, permeability, there >= 0 ? there : GetMetaRoomID());
}

bool SkeletalCreature::TestMoveTo(Vector2 corner, bool force) {
    return TestMoveBy(corner - position, force);
}

bool SkeletalCreature::TestCurrentPosition(bool force) {
    return TestMoveBy({}, force);
}

bool SkeletalCreature::TestCoreAtPosition() {
    return !TestAttributes(Attribute::sufferCollisions) || !IsBodyComplete() ||
           Map::Current()->TestMotionAgainstWalls(GetFeet(), permeability, GetMetaRoomID());
}

bool SkeletalCreature::TestDownFootAt(Vector2 point, bool force) {
    return TestMoveBy(point - downFootPosition, force);
}

float SkeletalCreature::GetObstacleDistance(std::int32_t side) {
    constexpr float noObstacle = std::numeric_limits<float>::max();
    const Vector2 ways[] = {{-range, 0}, {range, 0}, {0, -range}, {0, range}};
    if (side < 0 || side > 3 || range < 1 || !IsBodyComplete()) return noObstacle;
    if (movementState == Movement::inVehicle) {
        CabinHit hit;
        const bool met =
            Map::TestFeetMotionInCabin(GetFeet(), ways[side], GetCabinAround().box, hit);
        return met ? std::sqrt(hit.best) : noObstacle;
    }
    if (movementState != Movement::autonomous || permeability > 100) return noObstacle;
    FeetHit hit;
    const bool met = Map::Current()->TestCreatureBoxMotion(GetFeet(), ways[side], permeability,
                                                           GetMetaRoomID(), hit);
    return met ? std::sqrt(hit.best) : noObstacle;
}

std::int32_t SkeletalCreature::FindRoomAt(Vector2 point) const {
    const Map& map = *Map::Current();
    const std::int32_t metaRoom = GetMetaRoomID();
    return metaRoom >= 0 ? map.GetRoomIDForPointInMetaRoom(metaRoom, point)
                         : map.GetRoomIDForPoint(point);
}

bool SkeletalCreature::GetDownFootRoom(std::int32_t& room) {
    room = FindRoomAt(downFootPosition);
    return room >= 0;
}
