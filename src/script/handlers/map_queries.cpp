#include <cstdint>
#include <vector>

#include "foundation/numbers.h"
#include "map/map.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

namespace {

std::int32_t Rounded(float value) {
    return ToInt32(RoundEven(value));
}

void JoinRounded(std::initializer_list<float> values, std::string& text) {
    for (const float value : values) {
        if (!text.empty()) text += ' ';
        text += std::to_string(Rounded(value));
    }
}

void AppendEach(const std::vector<int>& ids, std::string& text) {
    for (const int id : ids)
        text += ' ' + std::to_string(id);
}

const Room& FetchRoom(VEXOMachine& machine) {
    const Room* room = Map::Current()->GetRoom(machine.FetchInteger());
    if (!room) VEXOMachine::ThrowRunError(RunError::NoRoom);
    return *room;
}

}  // namespace

HELP(MapHandlers, IntegerRV_ROOM) =
    "Returns the id of the room that contains the centre of the agent, or -1 if it is in none.";
std::int32_t MapHandlers::IntegerRV_ROOM(VEXOMachine& machine) {
    const AgentHandle agent = FetchLiveAgent(machine);
    std::int32_t room = -1;
    return agent.GetAgentReference().FindCurrentRoom(room) ? room : -1;
}

HELP(MapHandlers, IntegerRV_GRAP) =
    "Returns the id of the room at the point (x, y) of the map, or -1 if there is none.";
std::int32_t MapHandlers::IntegerRV_GRAP(VEXOMachine& machine) {
    const Vector2 point = FetchPoint(machine);
    const Map& map = *Map::Current();
    int metaRoom = -1;
    return map.GetMetaRoomIDForPoint(point, metaRoom) ? map.GetRoomIDForPoint(point) : -1;
}

HELP(MapHandlers, IntegerRV_GMAP) =
    "Returns the id of the metaroom at the point (x, y) of the map, or -1 if there is none.";
std::int32_t MapHandlers::IntegerRV_GMAP(VEXOMachine& machine) {
    return Map::Current()->GetMetaRoomIDForPoint(FetchPoint(machine));
}

HELP(MapHandlers, IntegerRV_GRID) =
    "Returns the id of the room that adjoins the agent's room in a direction: 0 left, 1 right, 2 "
    "up, 3 down.  Returns -1 if there is none at the agent's own height or, for up and down, above "
    "or below its centre, and for passengers of a vehicle with a room of its own.";
std::int32_t MapHandlers::IntegerRV_GRID(VEXOMachine& machine) {
    AgentHandle handle = machine.FetchAgent();
    const std::int32_t direction = machine.FetchInteger();
    if (!handle.IsValid()) VEXOMachine::ThrowInvalidAgentHandle(RunError::NoAgent);
    const Agent& agent = handle.GetAgentReference();
    if (agent.movementState == Movement::inVehicle && agent.carrier.IsLive() &&
        agent.carrier.GetAgentReference().GetCabin().room >= 0) {
        return -1;
    }
    return Map::Current()->GetAdjoiningRoom(agent.GetCentre(), direction);
}

HELP(MapHandlers, StringRV_RLOC) =
    "Returns the location of the specified room as a string formated as follows: xLeft xRight "
    "yLeftCeiling yRightCeiling yLeftFloor yRightFloor.";
void MapHandlers::StringRV_RLOC(VEXOMachine& machine, std::string& result) {
    const Room& room = FetchRoom(machine);
    JoinRounded({room.floorLeft.x, room.floorRight.x, room.ceilingLeft.y, room.ceilingRight.y,
                 room.floorLeft.y, room.floorRight.y},
                result);
}

HELP(MapHandlers, StringRV_MLOC) =
    "Returns the location of the specified metaroom as a string formated as follows: x y width "
    "height.";
void MapHandlers::StringRV_MLOC(VEXOMachine& machine, std::string& result) {
    const MetaRoom* metaRoom = Map::Current()->GetMetaRoom(machine.FetchInteger());
    if (!metaRoom) VEXOMachine::ThrowRunError(RunError::NoMetaRoom);
    JoinRounded({metaRoom->left, metaRoom->top, metaRoom->width, metaRoom->height}, result);
}

HELP(MapHandlers, StringRV_EMID) =
    "Returns the ids of all metarooms, each after a space, in the order in which they were added.";
void MapHandlers::StringRV_EMID(VEXOMachine&, std::string& result) {
    AppendEach(Map::Current()->GetMetaRoomIDs(), result);
}

HELP(MapHandlers, StringRV_ERID) =
    "Returns a string containing all the room ids in the specified metaroom separated by "
    "spaces.  Returns all rooms in the world if metaroom_id is -1.";
void MapHandlers::StringRV_ERID(VEXOMachine& machine, std::string& result) {
    const std::int32_t id = machine.FetchInteger();
    const Map& map = *Map::Current();
    const MetaRoom* metaRoom = map.GetMetaRoom(id);
    if (!metaRoom && id != -1) VEXOMachine::ThrowRunError(RunError::NoRooms);
    AppendEach(metaRoom ? metaRoom->rooms : map.GetRoomIDs(), result);
}

HELP(MapHandlers, FloatRV_TORX) =
    "Returns the horizontal distance from the top left corner of @#TARG@ to the centre of a room, "
    "negative if the room lies to the left.  In a metaroom that wraps it is the shortest way.";
float MapHandlers::FloatRV_TORX(VEXOMachine& machine) {
    RequireTarg(machine);
    const std::int32_t id = machine.FetchInteger();
    if (id < 0) return 0;
    const Agent& agent = RequireTarg(machine);
    const Map& map = *Map::Current();
    const Room* room = map.GetRoom(id);
    const float from = agent.GetPosition().x;
    if (!room) return -from;
    const int metaRoom = map.GetMetaRoomIDForPoint(agent.GetCentre());
    return room->metaRoomID == metaRoom ? map.GetWrappedDeltaX(metaRoom, from, room->centre.x)
                                        : room->centre.x - from;
}

HELP(MapHandlers, FloatRV_TORY) =
    "Returns the vertical distance from the top left corner of @#TARG@ to the centre of a room, "
    "negative if the room lies above.";
float MapHandlers::FloatRV_TORY(VEXOMachine& machine) {
    RequireTarg(machine);
    const std::int32_t id = machine.FetchInteger();
    if (id < 0) return 0;
    const Room* room = Map::Current()->GetRoom(id);
    return (room ? room->centre.y : 0) - RequireTarg(machine).GetPosition().y;
}

HELP(MapHandlers, FloatRV_SLPE) =
    "Returns the screen-coordinate slope of the specified room's floor.  Direction 0 returns "
    "(right_floor_y - left_floor_y) / (right_x - left_x); direction 1 returns the opposite.  "
    "Returns 0 for a room of zero width.";
float MapHandlers::FloatRV_SLPE(VEXOMachine& machine) {
    const std::int32_t id = machine.FetchInteger();
    const std::int32_t direction = machine.FetchInteger();
    const Room* room = Map::Current()->GetRoom(id);
    if (!room) VEXOMachine::ThrowRunError(RunError::NoRoom);
    const float width = RoundEven(room->floorRight.x) - RoundEven(room->floorLeft.x);
    const float rise = RoundEven(room->floorRight.y) - RoundEven(room->floorLeft.y);
    if (width == 0) return 0;
    return direction == 0 ? rise / width : -rise / width;
}

HELP(MapHandlers, FloatRV_OBSP) =
    "Returns the distance from a point to the first obstacle in a direction: 0 left, 1 right, 2 "
    "up, 3 down.  Obstacles are walls, and doors with a permeability below perm (0 to 100).  "
    "Returns a very large number if there is none within range, or the point is in no room.";
float MapHandlers::FloatRV_OBSP(VEXOMachine& machine) {
    const std::int32_t direction = machine.FetchInteger();
    const Vector2 point = FetchPoint(machine);
    const float range = machine.FetchFloat();
    const std::int32_t permeability = machine.FetchInteger();
    return Map::Current()->GetFreeDistance(point, direction, range, permeability);
}

HELP(MapHandlers, FloatRV_OBRY) =
    "Casts a ray from one point to another, and returns the distance to the first obstacle on the "
    "way: a wall, or a door with a permeability below perm (0 to 100).  Returns -1 if the way is "
    "free or the first point is in no room.";
float MapHandlers::FloatRV_OBRY(VEXOMachine& machine) {
    const Vector2 from = FetchPoint(machine);
    const Vector2 to = FetchPoint(machine);
    const std::int32_t permeability = machine.FetchInteger();
    const Map& map = *Map::Current();
    int metaRoom = -1;
    if (!map.GetMetaRoomIDForPoint(from, metaRoom) || map.GetRoomIDForPoint(from) < 0) return -1;
    return map.CastRay(from, to, std::clamp(permeability, 0, 100));
}
