// Going to what the creature attends to, or after its smell, and reaching out for it.

#include <algorithm>
#include <cmath>

#include "agents/agent_categories.h"
#include "creature/biochemistry/biochemistry.h"
#include "creature/motor_faculty.h"
#include "creature/sensory_faculty.h"
#include "creature/skeletal_creature.h"
#include "creature/stimulus.h"
#include "foundation/numbers.h"
#include "foundation/random.h"
#include "map/map.h"

namespace {

// Where the strongest smell is. Each but the last two has a stimulus of its own.
enum Way : std::int32_t {
    here,
    blocked,
    otherMetaRoom,
    above,
    below,
    toTheLeft,
    toTheRight,
    leftAlongFloor,
    rightAlongFloor
};
constexpr float goalDistance = 500;  // what it then walks to

struct Smell {
    const Map& map;
    std::int32_t ca;
    bool towards;

    float In(std::int32_t room) const {
        float value = 0;
        map.GetRoomCA(room, ca, value);
        return value;
    }
    bool IsBetter(float value, float than) const { return towards ? value > than : value < than; }
};

bool IsOpen(const Door* floorDoor) {
    return floorDoor && floorDoor->permeability != 0;
}

// The rooms that a creature can go to from here: through doors, but along the floor where that is
// open.
std::vector<std::int32_t> CollectNeighbours(const Room& room) {
    std::vector<std::int32_t> found;
    for (const Door* door : room.doors) {
        if (door->IsWall()) continue;
        const std::int32_t other = door->OtherRoom(room.id);
        const bool alongFloor = (other == room.leftFloorNeighbour && IsOpen(room.leftFloorDoor)) ||
                                (other == room.rightFloorNeighbour && IsOpen(room.rightFloorDoor));
        if (!alongFloor) found.push_back(other);
    }
    if (IsOpen(room.leftFloorDoor)) found.push_back(room.leftFloorNeighbour);
    if (IsOpen(room.rightFloorDoor)) found.push_back(room.rightFloorNeighbour);
    return found;
}

Way FindWay(const Map& map, const Room& from, const Room& best) {
    if (&best == &from) return here;
    if (best.id == from.leftFloorNeighbour) {
        return IsOpen(from.leftFloorDoor) ? leftAlongFloor : blocked;
    }
    if (best.id == from.rightFloorNeighbour) {
        return IsOpen(from.rightFloorDoor) ? rightAlongFloor : blocked;
    }
    if (best.metaRoomID != from.metaRoomID) return otherMetaRoom;
    const float dx = map.GetWrappedDeltaX(from.metaRoomID, from.centre.x, best.centre.x);
    const float dy = best.centre.y - from.centre.y;
    if (dx * dx + dy * dy > goalDistance * goalDistance) return blocked;
    if (dx + 2 * dy > 0) return dx > 2 * dy ? toTheRight : below;
    return dx > 2 * dy ? above : toTheLeft;
}

Way FindWayToSmell(const Smell& smell, const Room& room) {
    const Room* best = &room;
    float strongest = smell.In(room.id);
    for (const std::int32_t id : CollectNeighbours(room)) {
        const Room* neighbour = smell.map.GetRoom(id);
        const float value = smell.In(id);
        if (!neighbour || !smell.IsBetter(value, strongest)) continue;
        best = neighbour;
        strongest = value;
    }
    return FindWay(smell.map, room, *best);
}

}  // namespace

// ---- Distances ----------------------------------------------------------------------------------

// How far it is to the right of the standing foot, the short way round.
float SkeletalCreature::GetWayToIt() {
    const Vector2 there = itAgent.IsValid() ? itAgent.GetAgentReference().GetCentre() : itPoint;
    return Map::Current()->ShortestDeltaX(GetCentre(), there, downFootPosition.x, itPoint.x);
}

float SkeletalCreature::DistanceToAgent(const AgentHandle& other) {
    const Agent& agent = other.GetAgentReference();
    const Vector2 centre = GetCentre();
    return std::abs(Map::Current()->ShortestDeltaX(centre, agent.GetCentre(), centre.x,
                                                   agent.GetBottomCentre().x));
}

bool SkeletalCreature::IsWithinReachOfIt() {
    return !actionWithoutIt && itAgent.IsValid() && std::abs(GetWayToIt()) <= width * 0.8f &&
           std::abs(itPoint.y - downFootPosition.y) <= height * 1.25f;
}

bool SkeletalCreature::IsNearIt() {
    return actionWithoutIt || std::abs(GetWayToIt()) <= width * 0.8f * 0.7f;
}

// ---- Touching -----------------------------------------------------------------------------------

std::int32_t SkeletalCreature::StartTouchingIt(bool faceFront) {
    constexpr std::int32_t outOfReach = -1, touched = 1, reaching = 0;
    if (!IsWithinReachOfIt()) return outOfReach;
    if (itAgent.GetAgentReference().GetCarrier() == AgentHandle(this)) return touched;
    // The first twelve poses reach out: near, further and furthest, each from the ground up.
    const auto steps = [](float way, float step) { return ToInt32(RoundEven(way / step)); };
    const std::int32_t high = steps(downFootPosition.y - itPoint.y, height * 1.25f * 0.25f);
    const std::int32_t far = std::abs(steps(GetWayToIt(), width * 0.8f / 3));
    StopAnimation();
    PoseString reach =
        poses[static_cast<std::size_t>(std::min(far, 2) * 4 + std::clamp(high, 0, 3))];
    if (faceFront) reach[PosePlace::head] = '4';
    if (targetPose == reach) return HasReachedTargetPose() ? touched : reaching;
    targetPose = reach;
    return reaching;
}

// From the creature's own table of what things feel like.
void SkeletalCreature::SendOwnStimulus(std::int32_t number) {
    GetSensoryFaculty().SendStimulusFromTable(this, number);
}

// ---- Following a smell --------------------------------------------------------------------------

bool SkeletalCreature::ApproachIt(bool towards) {
    StartWalking();
    std::int32_t room = -1;
    if (!GetDownFootRoom(room)) {
        StopAnimation();
        return false;
    }
    const std::int32_t category = GetMotorFaculty().attention;
    const std::int32_t ca = SensoryFaculty::FindSmellOfCategory(category);
    Way way = here;
    if (ca >= 0) {
        Map& map = *Map::Current();
        // It shouldn't follow its own.
        const bool smellsOfIt = emission.appliedRoom >= 0 && emission.appliedCA == ca &&
                                GetCategoryIdOfAgent(this) == category;
        if (smellsOfIt) map.EmitCA(emission.appliedRoom, ca, -emission.appliedAmount);
        way = FindWayToSmell({map, ca, towards}, *map.GetRoom(room));
        if (smellsOfIt) map.EmitCA(emission.appliedRoom, ca, emission.appliedAmount);
        if (way == here && ca < Chemicals::smellCount) SendOwnStimulus(Stimuli::firstPeak + ca);
    }

    actionWithoutIt = !itAgent.IsValid();
    if (!actionWithoutIt) {
        if (!IsNearIt()) return true;
        StopAnimation();
        return false;
    }
    if (way == leftAlongFloor || way == rightAlongFloor) {
        itPoint =
            downFootPosition + Vector2{way == leftAlongFloor ? -goalDistance : goalDistance, 0};
        actionWithoutIt = false;  // so that it faces that point
        return true;
    }
    if (direction == Facing::north || direction == Facing::south) {
        direction = RandomGenerator::FloatInRange(0, 1) > 0.5f ? Facing::west : Facing::east;
    }
    SendOwnStimulus(Stimuli::firstWay + std::int32_t{way});
    return true;
}
