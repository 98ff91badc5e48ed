#include <cstdint>
#include <set>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "display/background.h"
#include "foundation/file_path.h"
#include "foundation/numbers.h"
#include "map/map.h"
#include "script/handlers/handlers.h"
#include "script/handlers/map_access.h"
#include "script/vexo_machine.h"

bool BackgroundFits(const std::string& name, const MetaRoom& metaRoom) {
    Background trial;
    if (!trial.SetGallery(Camera::FindBackgroundFile(name).GetLocation())) return false;
    trial.UpdateSize();
    return trial.HasImages() && static_cast<float>(trial.Width()) >= metaRoom.width;
}

namespace {

bool IsAgentOnSeam(const Map& map, const MetaRoom& metaRoom) {
    for (AgentWalk walk; const Agent* agent = walk.Next();) {
        const float left = agent->GetPosition().x;
        if (agent->movementState == Movement::autonomous &&
            map.GetMetaRoomIDForPoint(agent->GetCentre()) == metaRoom.id &&
            (left < metaRoom.left || left + agent->GetWidth() >= metaRoom.left + metaRoom.width)) {
            return true;
        }
    }
    return false;
}

void Require(bool condition, const char* message) {
    if (!condition) VEXOMachine::ThrowRunErrorFromException(BasicException(message));
}

}  // namespace

HELP(MapHandlers, Command_WRAP) =
    "Enables or disables horizontal wrapping for one metaroom. The metaroom must be at least 128 "
    "pixels wide, and the background pixel width must equal the metaroom width. Rooms join "
    "across the seam only where one is flush with the metaroom's left edge and another with "
    "left+width - a room stopping a pixel short leaves a solid wall there. Disabling is rejected "
    "while an agent intersects the seam.";
void MapHandlers::Command_WRAP(VEXOMachine& machine) {
    const std::int32_t id = machine.FetchInteger();
    const bool enable = machine.FetchInteger() != 0;
    Map& map = *Map::Current();
    const MetaRoom* metaRoom = map.GetMetaRoom(id);
    Require(metaRoom, "WRAP: invalid metaroom id");
    if (enable) {
        Require(RoundEven(metaRoom->width) >= Background::TileSize,
                "WRAP: metaroom is narrower than one background tile");
        Require(!metaRoom->background.empty(), "WRAP: metaroom has no current background");
        Require(BackgroundFits(metaRoom->background, *metaRoom),
                "WRAP: background pixel width must exactly match metaroom width");
    } else if (metaRoom->wraps) {
        Require(!IsAgentOnSeam(map, *metaRoom),
                "WRAP: cannot disable while an agent intersects the seam");
    }
    Require(map.SetWraps(id, enable),
            "WRAP: boundary geometry cannot form an unambiguous periodic seam");
    ShowMapChange();
}

HELP(MapHandlers, StringRV_BKDS) =
    "Returns the names of all backgrounds of the specified metaroom, in alphabetical order and "
    "separated by commas.";
void MapHandlers::StringRV_BKDS(VEXOMachine& machine, std::string& result) {
    std::set<std::string> names;
    if (!Map::Current()->GetBackgrounds(machine.FetchInteger(), names))
        VEXOMachine::ThrowRunError(RunError::NoBackgrounds);
    for (const std::string& name : names) {
        if (&name != &*names.begin()) result += ',';
        result += name;
    }
}

HELP(MapHandlers,
     IntegerRV_WRAP) = "Returns 1 if the specified metaroom wraps horizontally, otherwise 0.";
std::int32_t MapHandlers::IntegerRV_WRAP(VEXOMachine& machine) {
    const MetaRoom* metaRoom = Map::Current()->GetMetaRoom(machine.FetchInteger());
    return metaRoom && metaRoom->wraps;
}

HELP(MapHandlers, FloatRV_WDEL) =
    "Returns the shortest signed horizontal displacement in a metaroom. At exactly half a period "
    "the original direction is retained.";
float MapHandlers::FloatRV_WDEL(VEXOMachine& machine) {
    const std::int32_t metaRoom = machine.FetchInteger();
    const float from = machine.FetchFloat();
    const float to = machine.FetchFloat();
    return Map::Current()->GetWrappedDeltaX(metaRoom, from, to);
}
