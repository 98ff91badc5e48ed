#include <cstdint>
#include <unordered_map>
#include <vector>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "map/map.h"
#include "script/handlers/handlers.h"
#include "script/operands.h"

namespace {

// A list of room types. What is no number in it, or no room type, avoids nothing.
Map::RoomTypes FetchAvoidedTypes(VEXOMachine& machine) {
    VEXOVar list;
    machine.FetchVariable(list);
    if (list.GetKind() != VEXOVar::Kind::List) VEXOMachine::ThrowRunError(RunError::NotList);
    Map::RoomTypes types;
    for (const VEXOVar& element : list.GetList()) {
        if (!element.IsNumber()) continue;
        const std::int32_t type = element.GetInteger();
        if (type >= 0 && type < Map::roomTypeCount) types.set(static_cast<std::size_t>(type));
    }
    return types;
}

struct RouteOperands {
    explicit RouteOperands(VEXOMachine& machine)
        : from(machine.FetchInteger()),
          to(machine.FetchInteger()),
          permeability(machine.FetchInteger()),
          avoid(FetchAvoidedTypes(machine)) {}

    std::int32_t from;
    std::int32_t to;
    std::int32_t permeability;
    Map::RoomTypes avoid;
};

}  // namespace

HELP(MapHandlers, IntegerRV_PATH) =
    "Returns the room ID of the next room on the optimal path from src_room to dest_room, "
    "considering only doors with permeability >= perm. avoid_types is a list of room types to "
    "skip (e.g. {8 9}); pass {} to avoid nothing. Returns src_room itself when src and dest are "
    "the same (you are already there), or -1 if no path exists.";
std::int32_t MapHandlers::IntegerRV_PATH(VEXOMachine& machine) {
    const RouteOperands o(machine);
    return Map::Current()->GetNextRoom(o.from, o.to, o.permeability, o.avoid);
}

HELP(MapHandlers, IntegerRV_PATL) =
    "Returns the number of rooms on the optimal path from src_room to dest_room, both of them "
    "included, or -1 if no path exists.  The parameters are those of @#PATH@.";
std::int32_t MapHandlers::IntegerRV_PATL(VEXOMachine& machine) {
    const RouteOperands o(machine);
    return Map::Current()->GetRouteLength(o.from, o.to, o.permeability, o.avoid);
}

HELP(MapHandlers, Command_RUTE) =
    "Stores the optimal path from src_room to dest_room in a variable, as a list of room ids that "
    "begins with src_room and ends with dest_room.  The list is empty if no path exists.  The "
    "other parameters are those of @#PATH@.";
void MapHandlers::Command_RUTE(VEXOMachine& machine) {
    const HeldVariable route(machine);
    const RouteOperands o(machine);
    VEXOVar& target = route.Get();
    if (route.GetRoom() < 1) VEXOMachine::ThrowRunError(RunError::ListTooDeep);
    VEXOVar::Sequence rooms;
    for (const int id : Map::Current()->GetRoute(o.from, o.to, o.permeability, o.avoid)) {
        rooms.emplace_back(std::int32_t{id});
    }
    target.SetList(std::move(rooms));
}

HELP(MapHandlers, AgentRV_PNEA) =
    "Returns the agent of a classification that is the fewest rooms away from src_room, or "
    "@#NULL@ if none can be reached.  As in @#ENUM@, 0 stands for any family, genus or species.  "
    "The other parameters are those of @#PATH@.";
AgentHandle MapHandlers::AgentRV_PNEA(VEXOMachine& machine) {
    const std::int32_t from = machine.FetchInteger();
    const std::int32_t family = machine.FetchInteger();
    const std::int32_t genus = machine.FetchInteger();
    const std::int32_t species = machine.FetchInteger();
    const std::int32_t permeability = machine.FetchInteger();
    const Map::RoomTypes avoid = FetchAvoidedTypes(machine);

    std::vector<AgentHandle> agents;
    AgentManager::Instance().FindByClassifier(Classifier(family, genus, species), agents);
    std::unordered_map<int, AgentHandle> firstInRoom;
    for (const AgentHandle& agent : agents) {
        std::int32_t room = -1;
        if (agent.GetAgentReference().FindCurrentRoom(room)) firstInRoom.try_emplace(room, agent);
    }
    const int nearest = Map::Current()->FindNearestRoom(
        from, permeability, avoid, [&](int room) { return firstInRoom.contains(room); });
    return nearest < 0 ? AgentHandle() : firstInRoom[nearest];
}
