#include <algorithm>
#include <sstream>

#include "agents/screen_space.h"
#include "map/map.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"

namespace {

[[noreturn]] void RefuseMove(const Agent& agent, Vector2 place) {
    const RunError error = agent.GetMovementState() == Movement::inVehicle
                               ? RunError::OutsideRoomsInVehicle
                               : RunError::OutsideRooms;
    VEXOMachine::ThrowRunError(error, double{place.x}, double{place.y});
}

// Moves the place to the copy of it that lies in the metaroom, should that wrap, and answers the
// metaroom. The centre decides; where there is none, the corner, and then where the agent was.
std::int32_t WrapPlace(const Agent& agent, Vector2& place) {
    const Map& map = *Map::Current();
    const Vector2 toCentre = agent.GetCentre() - agent.GetPosition();
    const Vector2 centre = place + toCentre;
    std::int32_t metaRoom = map.GetMetaRoomIDForPoint(centre);
    if (metaRoom < 0) metaRoom = map.GetMetaRoomIDForPoint(place);
    if (metaRoom < 0) {
        metaRoom = map.GetMetaRoomIDForPoint(agent.GetCentre());
        if (metaRoom < 0 || !map.GetMetaRoom(metaRoom)->wraps) return -1;
    }
    place.x += FoldIntoMetaRoom(metaRoom, centre.x) - centre.x;
    return metaRoom;
}

void Place(Agent& agent, Vector2 place, bool onScreen) {
    const std::int32_t metaRoom = onScreen ? -1 : WrapPlace(agent, place);
    if (agent.GetMovementState() == Movement::floating) {
        const bool inWorldScale = !onScreen && agent.GetPlane(0) >= 0;
        if (agent.floatsInWorldScale != inWorldScale) {
            agent.floatsInWorldScale = inWorldScale;
            agent.RefreshScreenLayer();
        }
        agent.KeepFloatOffset(place);
        agent.UpdateFloatingPosition();
    } else {
        if (agent.HasType(skeletalCreatureBit)) VEXOMachine::ThrowRunError(RunError::HasSkeleton);
        if (!agent.TestMoveTo(place, false)) RefuseMove(agent, place);
        agent.MoveTo(place);
        agent.WrapIntoMetaRoom(metaRoom);
    }
    agent.notYetPlaced = false;
}

Box FetchCore(VEXOMachine& machine) {
    const float y1 = machine.FetchFloat();
    const float y2 = machine.FetchFloat();
    const float x1 = machine.FetchFloat();
    const float x2 = machine.FetchFloat();
    return {std::min(x1, x2), std::min(y1, y2), std::max(x1, x2), std::max(y1, y2)};
}

}  // namespace

HELP(AgentHandlers, Command_MVTO) =
    "Moves the top left corner of @#TARG@ to a place on the map.  It is an error when an agent "
    "that suffers collisions (@#ATTR@ 64) would stick in a wall or lie outside all rooms there; "
    "ask first with @#TMVT@, or let @#MVSF@ find a place.  Creatures with a skeleton are moved "
    "with @#MVFT@.";
void AgentHandlers::Command_MVTO(VEXOMachine& machine) {
    const Target target(machine);
    const Vector2 corner = FetchPoint(machine);
    Place(*target, corner, false);
}

HELP(AgentHandlers, Command_FLTO) =
    "Moves the top left corner of @#TARG@ to a place on the screen, or to a place relative to the "
    "agent that it floats beside (@#FREL@).  This is for floating agents (@#ATTR@ 32), which then "
    "stay there.";
void AgentHandlers::Command_FLTO(VEXOMachine& machine) {
    const Target target(machine);
    const Vector2 offset = FetchPoint(machine);
    Agent& agent = *target;
    const Vector2 origin = agent.floatRelative.IsValid()
                               ? agent.floatRelative.GetAgentReference().GetPosition()
                               : ViewOffsetToWorld({});
    Place(agent, origin + offset, true);
}

HELP(AgentHandlers, Command_MVBY) =
    "Moves @#TARG@ by that many pixels to the right and downwards.  It fails like @#MVTO@; "
    "@#TMVB@ tells beforehand.";
void AgentHandlers::Command_MVBY(VEXOMachine& machine) {
    const Target target(machine);
    Vector2 way = FetchPoint(machine);
    Agent& agent = *target;
    const Vector2 centre = agent.GetCentre();
    const std::int32_t metaRoom = Map::Current()->GetMetaRoomIDForPoint(centre);
    way.x += FoldIntoMetaRoom(metaRoom, centre.x + way.x) - (centre.x + way.x);
    if (!agent.TestMoveBy(way, false)) RefuseMove(agent, agent.GetPosition() + way);
    agent.MoveBy(way);
    agent.WrapIntoMetaRoom(metaRoom);
}

HELP(AgentHandlers, Command_MVSF) =
    "Moves @#TARG@ to a safe place on the map, a little above the given one or else near it.  It "
    "is an error when there is none, and when the agent is carried, floating or in a vehicle.";
void AgentHandlers::Command_MVSF(VEXOMachine& machine) {
    const Target target(machine);
    const Vector2 corner = FetchPoint(machine);
    Agent& agent = *target;
    if (agent.GetMovementState() != Movement::autonomous)
        VEXOMachine::ThrowRunError(RunError::NotFree);
    if (!agent.MoveToSafePositionNear(corner)) {
        VEXOMachine::ThrowRunError(RunError::NoSafePlace, double{corner.x}, double{corner.y});
    }
    agent.notYetPlaced = false;
}

HELP(AgentHandlers, Command_PERM) =
    "Sets which boundaries between rooms @#TARG@ can pass, from 1 to 100: it passes a @#DOOR@ "
    "whose permeability is at least as high.  New agents have 50.";
void AgentHandlers::Command_PERM(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t permeability = machine.FetchInteger();
    Agent& agent = *target;
    agent.permeability = std::clamp(permeability, 1, 100);
    if (agent.TestAttributes(Attribute::sufferCollisions) && !agent.notYetPlaced &&
        !agent.TestCurrentPosition(true)) {
        VEXOMachine::ThrowRunError(RunError::OutsideRoomsThen, permeability);
    }
}

HELP(AgentHandlers, IntegerRV_PERM) =
    "Returns which boundaries between rooms @#TARG@ can pass, as the @#PERM@ command sets it.";
std::int32_t AgentHandlers::IntegerRV_PERM(VEXOMachine& machine) {
    return RequireTarg(machine).permeability;
}

HELP(AgentHandlers, Command_CORE) =
    "Sets the physical core of @#TARG@: the box that walls and floors stop, in pixels from the top "
    "left corner of the agent.  It may be smaller or larger than the picture.  With four times 0 "
    "it is the whole picture, as for new agents.  @#TCOR@ tells whether a core fits, @#DCOR@ "
    "shows it.";
void AgentHandlers::Command_CORE(VEXOMachine& machine) {
    const Target target(machine);
    const Box core = FetchCore(machine);
    (*target).SetCore(core);
}

HELP(AgentHandlers, IntegerRV_TCOR) =
    "Returns 1 if @#TARG@ would fit where it is with this physical core, otherwise 0.  The agent "
    "keeps the core that it has.  See @#CORE@.";
std::int32_t AgentHandlers::IntegerRV_TCOR(VEXOMachine& machine) {
    const Target target(machine);
    const Box core = FetchCore(machine);
    Agent& agent = *target;
    const Box before = agent.core;
    agent.SetCore(core);
    const bool fits = agent.TestCurrentPosition(true);
    agent.SetCore(before);
    return fits ? 1 : 0;
}

HELP(AgentHandlers, StringRV_CORE) =
    "Returns the physical core bounding box of the object TARG as a space-separated string in "
    "the order: topY bottomY leftX rightX.  See also the @#CORE@ command.";
void AgentHandlers::StringRV_CORE(VEXOMachine& machine, std::string& result) {
    const Box& core = RequireTarg(machine).core;
    std::ostringstream text;
    text << core.top << ' ' << core.bottom << ' ' << core.left << ' ' << core.right;
    result = text.str();
}

HELP(AgentHandlers, Command_DCOR) =
    "Shows the physical core of @#TARG@ as a frame (1), or hides it again (0).  See @#CORE@.";
void AgentHandlers::Command_DCOR(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t on = machine.FetchInteger();
    (*target).showCore = on != 0;
}

HELP(CreatureHandlers, Command_MVFT) =
    "Puts the foot that the target creature stands on to x y, from where it falls to the floor.  "
    "An error when the creature doesn't fit there.  Nothing happens while the player leads it by "
    "the hand.  Other agents are placed with @#MVTO@.";
void CreatureHandlers::Command_MVFT(VEXOMachine& machine) {
    Vector2 point = FetchPoint(machine);
    Creature& creature = RequireCreatureTarg(machine);
    const std::int32_t metaRoom = WrapPlace(creature, point);
    if (creature.IsHoldingHands()) return;
    if (!creature.TestDownFootAt(point, false)) RefuseMove(creature, point);
    creature.MoveDownFootTo(point);
    creature.WrapIntoMetaRoom(metaRoom);
    creature.notYetPlaced = false;
    creature.EndRest();
}

HELP(AgentHandlers, IntegerRV_TMVF) =
    "Returns 1 if the target creature would fit there with the foot that it stands on at x y, as "
    "@#MVFT@ would put it; 0 if not.";
std::int32_t AgentHandlers::IntegerRV_TMVF(VEXOMachine& machine) {
    const Vector2 point = FetchPoint(machine);
    return RequireCreatureTarg(machine).TestDownFootAt(point, true);
}
