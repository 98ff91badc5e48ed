// Where an agent is, where it fits, and what is around it.

#include <algorithm>
#include <cmath>
#include <limits>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "agents/agent_spatial_index.h"
#include "agents/pointer_agent.h"
#include "agents/screen_space.h"
#include "display/entity_image.h"
#include "map/map.h"

namespace {

constexpr float noObstacle = std::numeric_limits<float>::max();

// Whether the middles of a box's sides are inside. A box that is w wide reaches to x + w - 1.
bool FitsIntoCabin(const Box& cabin, Vector2 corner, float width, float height) {
    const Vector2 end = corner + Vector2{width - 1, height - 1};
    const Vector2 middle = corner + Vector2{(width - 1) / 2, (height - 1) / 2};
    for (const Vector2 point : {Vector2{corner.x, middle.y}, Vector2{middle.x, corner.y},
                                Vector2{end.x, middle.y}, Vector2{middle.x, end.y}}) {
        if (!(point.x > cabin.left && point.x < cabin.right && point.y > cabin.top &&
              point.y < cabin.bottom)) {
            return false;
        }
    }
    return true;
}

}  // namespace

// ---- Where it is --------------------------------------------------------------------------------

bool Agent::FindCurrentRoom(std::int32_t& room) {
    if (movementState == Movement::inVehicle) {
        const Cabin cabin = GetCabinAround();
        if (cabin.room >= 0) {
            room = cabin.room;
            return true;
        }
    }
    const std::int32_t found = FindRoomAtCentre();
    if (found < 0) return false;
    room = found;
    return true;
}

std::int32_t Agent::FindRoomAtCentre() {
    const Map& map = *Map::Current();
    const Vector2 centre = GetCentre();
    if (roomCache.stamp != map.GetGeometryGeneration() || !(roomCache.point == centre))
        roomCache = {map.GetGeometryGeneration(), map.GetRoomIDForPoint(centre), centre};
    return roomCache.room;
}

std::int32_t Agent::GetMetaRoomID() const {
    const Map& map = *Map::Current();
    if (!map.AnyMetaRoomWraps()) return -1;
    const int here = map.GetMetaRoomIDForPoint(GetCentre());
    if (here >= 0) return here;
    for (const int id : map.GetMetaRoomIDs()) {
        const MetaRoom* room = map.GetMetaRoom(id);
        if (room->wraps && position.x < room->left + room->width &&
            position.x + width > room->left && position.y < room->top + room->height &&
            position.y + height > room->top) {
            return id;
        }
    }
    return -1;
}

std::int32_t Agent::GetMetaRoomForCoreAt(Vector2 corner) const {
    const Vector2 centre = corner + Vector2{coreWidth / 2, coreHeight / 2};
    const int here = Map::Current()->GetMetaRoomIDForPoint(centre);
    return here >= 0 ? here : GetMetaRoomID();
}

Vector2 Agent::WrapPointToAgent(Vector2 point) const {
    const std::int32_t metaRoom = GetMetaRoomID();
    if (metaRoom < 0) return point;
    const Map& map = *Map::Current();
    if (!map.GetMetaRoom(metaRoom)->wraps || map.GetMetaRoomIDForPoint(point) != metaRoom) {
        return point;
    }
    const float centre = GetCentre().x;
    return {centre + map.GetWrappedDeltaX(metaRoom, centre, point.x), point.y};
}

// ---- Moving -------------------------------------------------------------------------------------

void Agent::MoveTo(Vector2 corner) {
    position = corner;
    corePosition = corner + Vector2{core.left, core.top};
    moved = true;
    AgentSpatialIndex::Instance().Move(*this);
}

void Agent::MoveBy(Vector2 way) {
    if (movementState != Movement::floating) {
        MoveTo(position + way);
        return;
    }
    if (floatRelative.IsValid()) {
        floatOffset += way;
    } else {
        floatOffset = WorldToViewOffset(ViewOffsetToWorld(floatOffset) + way);
    }
    UpdateFloatingPosition();
}

void Agent::MoveCoreTo(Vector2 corner) {
    MoveTo(corner - Vector2{core.left, core.top});
}

void Agent::MoveByWithDependants(Vector2 way) {
    if (way == Vector2{}) return;
    AgentSet visited;
    MoveWithDependants(way, visited);
}

void Agent::MoveWithDependants(Vector2 way, AgentSet& visited) {
    if (!visited.insert(this).second) return;
    MoveByVector(way);
    MoveDependants(way, visited);
    roomCache.stamp = 0;
}

void Agent::MoveDependants(Vector2 way, AgentSet& visited) {
    if (carriedAgent.IsValid()) {
        Agent& other = carriedAgent.GetAgentReference();
        if (other.carrier == AgentHandle(this)) other.MoveWithDependants(way, visited);
    }
    for (AgentHandle& floater : floaters) {
        if (!floater.IsValid()) continue;
        Agent& other = floater.GetAgentReference();
        if (other.floatRelative == AgentHandle(this)) other.MoveWithDependants(way, visited);
    }
}

void Agent::UpdateFloatingPosition() {
    if (movementState != Movement::floating) return;
    MoveTo(floatRelative.IsValid() ? floatRelative.GetAgentReference().GetPosition() + floatOffset
                                   : ViewOffsetToWorld(floatOffset));
}

void Agent::WrapIntoMetaRoom(std::int32_t metaRoom) {
    if (metaRoom < 0) return;
    const float centre = position.x + width / 2;
    MoveByWithDependants({FoldIntoMetaRoom(metaRoom, centre) - centre, 0});
}

bool Agent::MoveToSafePositionNear(Vector2 corner) {
    const Vector2 coreCorner = corner + Vector2{core.left, core.top};
    return MoveCoreToSafePosition(coreCorner, GetMetaRoomForCoreAt(coreCorner));
}

bool Agent::MoveToSafePosition() {
    return MoveCoreToSafePosition(corePosition, GetMetaRoomID());
}

bool Agent::MoveCoreToSafePosition(Vector2 corner, std::int32_t metaRoom) {
    Vector2 found;
    if (!Map::Current()->TestPointMotionAgainstWalls(corner, coreWidth, coreHeight, permeability,
                                                     metaRoom, found)) {
        return false;
    }
    MoveCoreTo(found);
    WrapIntoMetaRoom(metaRoom);
    return true;
}

// ---- Size ---------------------------------------------------------------------------------------

void Agent::SetWidth(float value) {
    if (value == width) return;
    width = value;
    if (core == Box{}) coreWidth = value;
    AgentSpatialIndex::Instance().Move(*this);
}

void Agent::SetHeight(float value) {
    if (value == height) return;
    height = value;
    if (core == Box{}) coreHeight = value;
    AgentSpatialIndex::Instance().Move(*this);
}

void Agent::SetCore(const Box& box) {
    core = box;
    const bool whole = box == Box{};
    coreWidth = whole ? width : box.right - box.left;
    coreHeight = whole ? height : box.bottom - box.top;
    corePosition = position + Vector2{box.left, box.top};
}

// ---- What it meets ------------------------------------------------------------------------------

bool Agent::TestMoveTo(Vector2 corner, bool force) {
    if (!force && !TestAttributes(Attribute::sufferCollisions)) return true;
    if (movementState == Movement::floating || movementState == Movement::carried) return true;
    const Vector2 coreCorner = corner + Vector2{core.left, core.top};
    if (movementState == Movement::inVehicle) {
        return FitsIntoCabin(GetCabinAround().box, coreCorner, coreWidth, coreHeight);
    }
    return Map::Current()->TestMotionAgainstWalls(coreCorner, coreWidth, coreHeight, permeability,
                                                  GetMetaRoomForCoreAt(coreCorner));
}

bool Agent::TestCoreAtPosition() {
    if (!TestAttributes(Attribute::sufferCollisions)) return true;
    return Map::Current()->TestMotionAgainstWalls(corePosition, coreWidth, coreHeight, permeability,
                                                  GetMetaRoomID());
}

float Agent::GetObstacleDistance(std::int32_t direction) {
    const Vector2 ways[] = {{-range, 0}, {range, 0}, {0, -range}, {0, range}};
    const bool rides = movementState == Movement::inVehicle;
    const Cabin cabin = rides ? GetCabinAround() : Cabin{};
    if (direction < 0 || direction > 3 || range < 1 || coreWidth <= 1 || coreHeight <= 1) {
        return noObstacle;
    }
    if (rides) {
        CabinHit hit;
        const bool met = Map::TestBoxMotionInCabin(corePosition, coreWidth, coreHeight,
                                                   ways[direction], cabin.box, hit);
        return met ? std::sqrt(hit.best) : noObstacle;
    }
    if (movementState != Movement::autonomous || permeability < 0 || permeability > 100) {
        return noObstacle;
    }
    BoxHit hit;
    const bool met = Map::Current()->TestAgentBoxMotion(
        corePosition, coreWidth, coreHeight, ways[direction], permeability, GetMetaRoomID(), hit);
    return met ? std::sqrt(hit.best) : noObstacle;
}

bool Agent::OverlapsRect(const Box& box) const {
    const float right = position.x + width;
    if (box.top > position.y + height || position.y > box.bottom) return false;
    if (!(box.left > right) && !(position.x > box.right)) return true;

    // They may still meet across the edge of a metaroom that wraps.
    const std::int32_t id = GetMetaRoomID();
    if (id < 0) return false;
    const Map& map = *Map::Current();
    const MetaRoom& metaRoom = *map.GetMetaRoom(id);
    const Vector2 centre{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
    if (!metaRoom.wraps || !(metaRoom.width > 0) || map.GetMetaRoomIDForPoint(centre) != id) {
        return false;
    }
    const auto [low, high] = std::minmax({box.left, box.right});
    const auto [own, ownEnd] = std::minmax({position.x, right});
    const float first = std::ceil((low - ownEnd) / metaRoom.width);
    const float last = std::floor((high - own) / metaRoom.width);
    return std::isfinite(first) && std::isfinite(last) && first <= last;
}

bool Agent::IsTouching(const AgentHandle& handle) const {
    if (handle.GetIdentity() == this) return false;
    const Agent& other = handle.GetAgentReference();
    const Vector2 centre = GetCentre();
    const Vector2 otherCentre = other.GetCentre();
    const float x =
        centre.x + Map::Current()->ShortestDeltaX(centre, otherCentre, centre.x, otherCentre.x);
    const float left = x - other.width / 2;
    return !(other.position.y > position.y + height ||
             other.position.y + other.height < position.y || position.x + width < left ||
             left + other.width < position.x);
}

bool Agent::CanSee(const AgentHandle& handle) {
    if (handle.GetIdentity() == this) return false;
    Agent& other = handle.GetAgentReference();
    const Vector2 from = GetCentre();
    const Vector2 there = other.GetCentre();
    const Map& map = *Map::Current();
    const Vector2 way{map.ShortestDeltaX(from, there, from.x, there.x), there.y - from.y};
    if (way.SquaredLength() > range * range || permeability > 100) return false;
    const std::int32_t room = FindRoomAtCentre();
    if (room < 0) return false;
    // Rooms have no corners to hide behind, but the way may lead out of one and round the world.
    const bool isDirect = way.x == there.x - from.x;
    return (isDirect && other.FindRoomAtCentre() == room) ||
           map.CastRay(from, from + way, permeability) < 0;
}

AgentHandle Agent::FindTopmostAgentUnder(std::int32_t mask, std::int32_t value) {
    const AgentHandle self = this;
    const Vector2 point = self == PointerAgentHandle
                              ? PointerAgentHandle.GetPointerAgentReference().GetHotspot()
                              : GetBottomCentre();
    return AgentManager::Instance().FindTopmostAgentAt(point, self, mask, value);
}
