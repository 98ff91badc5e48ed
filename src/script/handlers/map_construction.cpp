#include <cstdint>

#include "foundation/numbers.h"
#include "map/map.h"
#include "script/handlers/handlers.h"
#include "script/handlers/map_access.h"
#include "script/vexo_machine.h"

namespace {

// After a change of the map that may have been refused.
void Require(bool done, RunError error) {
    if (!done) VEXOMachine::ThrowRunError(error);
    ShowMapChange();
}

}  // namespace

HELP(MapHandlers, Command_MAPD) =
    "Sets the dimensions of the map, the space in which all metarooms lie.  The map can only be as "
    "small as its metarooms allow; a size that leaves one of them outside is ignored.";
void MapHandlers::Command_MAPD(VEXOMachine& machine) {
    const std::int32_t width = machine.FetchInteger();
    const std::int32_t height = machine.FetchInteger();
    Map& map = *Map::Current();
    const auto newWidth = static_cast<float>(width);
    const auto newHeight = static_cast<float>(height);
    if (width >= 2 && height >= 2 && newWidth > map.GetMetaRoomRight() &&
        newHeight > map.GetMetaRoomBottom()) {
        map.SetSize(newWidth, newHeight, map.GetCellSize());
    }
    ShowMapChange();
}

HELP(MapHandlers, Command_MAPK) =
    "Resets and clears the map: all metarooms, rooms, doors and links are gone.  Set its "
    "dimensions with @#MAPD@ again before you add new ones.";
void MapHandlers::Command_MAPK(VEXOMachine&) {
    Map::Current()->Reset();
    ShowMapChange();
}

HELP(MapHandlers, IntegerRV_MAPW) = "Returns the width of the map in pixels.  @#MAPD@ sets it.";
std::int32_t MapHandlers::IntegerRV_MAPW(VEXOMachine&) {
    return ToInt32(RoundEven(Map::Current()->GetWidth()));
}

HELP(MapHandlers, IntegerRV_MAPH) = "Returns the height of the map in pixels.  @#MAPD@ sets it.";
std::int32_t MapHandlers::IntegerRV_MAPH(VEXOMachine&) {
    return ToInt32(RoundEven(Map::Current()->GetHeight()));
}

HELP(MapHandlers, IntegerRV_ADDM) =
    "Creates a new metaroom with the given position and size on the map, and returns its id.  The "
    "background is the name of a background file without its ending; @#ADDB@ adds further ones.  "
    "Metarooms should not overlap.";
std::int32_t MapHandlers::IntegerRV_ADDM(VEXOMachine& machine) {
    const std::int32_t x = machine.FetchInteger();
    const std::int32_t y = machine.FetchInteger();
    const std::int32_t width = machine.FetchInteger();
    const std::int32_t height = machine.FetchInteger();
    const std::string background = machine.FetchString();
    const std::int32_t id = Map::Current()->AddMetaRoom(x, y, width, height, background);
    Require(id >= 0, RunError::CantAddMetaRoom);
    return id;
}

HELP(MapHandlers, IntegerRV_ADDR) =
    "Creates a new room inside a metaroom, and returns its id.  The side walls of rooms are "
    "vertical; floor and ceiling are given by their heights at both ends and may slope.  Where the "
    "room touches rooms of the same metaroom, doors with a permeability of 100 join them.  In a "
    "metaroom that wraps, rooms at its edges must not overlap.";
std::int32_t MapHandlers::IntegerRV_ADDR(VEXOMachine& machine) {
    const std::int32_t metaRoom = machine.FetchInteger();
    const std::int32_t xLeft = machine.FetchInteger();
    const std::int32_t xRight = machine.FetchInteger();
    const std::int32_t yLeftCeiling = machine.FetchInteger();
    const std::int32_t yRightCeiling = machine.FetchInteger();
    const std::int32_t yLeftFloor = machine.FetchInteger();
    const std::int32_t yRightFloor = machine.FetchInteger();
    const std::int32_t id = Map::Current()->AddRoom(metaRoom, xLeft, xRight, yLeftCeiling,
                                                    yRightCeiling, yLeftFloor, yRightFloor);
    Require(id >= 0, RunError::CantAddRoom);
    return id;
}

HELP(MapHandlers, Command_ADDB) =
    "Adds another background to the specified metaroom, by the name of its file without the "
    "ending.  @#BKGD@ shows it.";
void MapHandlers::Command_ADDB(VEXOMachine& machine) {
    const std::int32_t metaRoom = machine.FetchInteger();
    const std::string background = machine.FetchString();
    if (!Map::Current()->AddBackground(metaRoom, background))
        VEXOMachine::ThrowRunError(RunError::CantAddBackground);
}

HELP(MapHandlers, Command_DELR) =
    "Deletes the specified room.  Its doors become walls of its neighbours, and its links go too.";
void MapHandlers::Command_DELR(VEXOMachine& machine) {
    Require(Map::Current()->RemoveRoom(machine.FetchInteger()), RunError::CantRemoveRoom);
}

HELP(MapHandlers, Command_DELM) =
    "Deletes the specified metaroom.  Delete its rooms first with @#DELR@: a metaroom that still "
    "has some is an error.";
void MapHandlers::Command_DELM(VEXOMachine& machine) {
    Require(Map::Current()->RemoveMetaRoom(machine.FetchInteger()), RunError::CantRemoveMetaRoom);
}

HELP(MapHandlers, Command_DOOR) =
    "Sets the permeability of the door between two rooms, from 0 for a closed door to 100.  Agents "
    "pass a door when their own permeability (@#PERM@) is not higher.  It also decides how readily "
    "smells and other properties flow through.  If the rooms share several doors, the first one is "
    "changed.  What lies at rest on a door that opens stays there until something moves it: give "
    "it a push with @#VELO@.";
void MapHandlers::Command_DOOR(VEXOMachine& machine) {
    const std::int32_t roomA = machine.FetchInteger();
    const std::int32_t roomB = machine.FetchInteger();
    const std::int32_t permeability = machine.FetchInteger();
    Require(Map::Current()->SetDoorPermeability(roomA, roomB, permeability), RunError::CantSetDoor);
}

HELP(MapHandlers, IntegerRV_DOOR) =
    "Returns the permeability of the door between two rooms, from 0 to 100.  It is an error if "
    "they share none.";
std::int32_t MapHandlers::IntegerRV_DOOR(VEXOMachine& machine) {
    const std::int32_t roomA = machine.FetchInteger();
    const std::int32_t roomB = machine.FetchInteger();
    const std::int32_t permeability = Map::Current()->GetDoorPermeability(roomA, roomB);
    if (permeability < 0) VEXOMachine::ThrowRunError(RunError::NoDoor);
    return permeability;
}

HELP(MapHandlers, Command_LINK) =
    "Joins two rooms, wherever they lie, for smells and other room properties only: nothing else "
    "passes through a link.  The permeability is 1 to 100; 0 removes the link.";
void MapHandlers::Command_LINK(VEXOMachine& machine) {
    const std::int32_t roomA = machine.FetchInteger();
    const std::int32_t roomB = machine.FetchInteger();
    const std::int32_t permeability = machine.FetchInteger();
    Require(Map::Current()->SetLink(roomA, roomB, permeability), RunError::CantLink);
}

HELP(MapHandlers, IntegerRV_LINK) =
    "Returns the permeability of the link between two rooms, or 0 if they have none.";
std::int32_t MapHandlers::IntegerRV_LINK(VEXOMachine& machine) {
    const std::int32_t roomA = machine.FetchInteger();
    const std::int32_t roomB = machine.FetchInteger();
    const std::int32_t permeability = Map::Current()->GetLinkStrength(roomA, roomB);
    if (permeability < 0) VEXOMachine::ThrowRunError(RunError::NoLink);
    return permeability;
}

HELP(MapHandlers, Command_BRMI) =
    "Sets the lowest ids that @#ADDM@ and @#ADDR@ give to new metarooms and rooms, so that an "
    "addon can keep its ids apart.  Metaroom ids end at 4999 and room ids at 49999; higher bases "
    "are ignored.";
void MapHandlers::Command_BRMI(VEXOMachine& machine) {
    const std::int32_t metaRoomBase = machine.FetchInteger();
    const std::int32_t roomBase = machine.FetchInteger();
    Map::Current()->SetIDBases(metaRoomBase, roomBase);
}
