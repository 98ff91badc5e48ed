#include "foundation/numbers.h"
#include "map/map.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

namespace {

// From the centre of one agent to that of another, in a metaroom that wraps the short way round.
Vector2 WayBetween(const Agent& from, const Agent& to) {
    const Vector2 a = from.GetCentre();
    const Vector2 b = to.GetCentre();
    return {Map::Current()->ShortestDeltaX(a, b, a.x, b.x), b.y - a.y};
}

Vector2 FetchWay(VEXOMachine& machine) {
    const AgentHandle first = FetchLiveAgent(machine);
    const AgentHandle second = FetchLiveAgent(machine);
    return WayBetween(first.GetAgentReference(), second.GetAgentReference());
}

}  // namespace

HELP(AgentHandlers, FloatRV_POSX) = "Returns how far right the centre of @#TARG@ is on the map.";
float AgentHandlers::FloatRV_POSX(VEXOMachine& machine) {
    return RequireTarg(machine).GetCentre().x;
}

HELP(AgentHandlers, FloatRV_POSY) = "Returns how far down the centre of @#TARG@ is on the map.";
float AgentHandlers::FloatRV_POSY(VEXOMachine& machine) {
    return RequireTarg(machine).GetCentre().y;
}

HELP(AgentHandlers, FloatRV_POSL) = "Returns the place of the left edge of @#TARG@ on the map.";
float AgentHandlers::FloatRV_POSL(VEXOMachine& machine) {
    return RequireTarg(machine).GetPosition().x;
}

HELP(AgentHandlers, FloatRV_POST) = "Returns the place of the upper edge of @#TARG@ on the map.";
float AgentHandlers::FloatRV_POST(VEXOMachine& machine) {
    return RequireTarg(machine).GetPosition().y;
}

HELP(AgentHandlers, FloatRV_POSR) = "Returns the place of the right edge of @#TARG@ on the map.";
float AgentHandlers::FloatRV_POSR(VEXOMachine& machine) {
    const Agent& agent = RequireTarg(machine);
    return agent.GetPosition().x + agent.GetWidth();
}

HELP(AgentHandlers, FloatRV_POSB) = "Returns the place of the lower edge of @#TARG@ on the map.";
float AgentHandlers::FloatRV_POSB(VEXOMachine& machine) {
    const Agent& agent = RequireTarg(machine);
    return agent.GetPosition().y + agent.GetHeight();
}

HELP(AgentHandlers, IntegerRV_WDTH) = "Returns the width of @#TARG@ in pixels.";
std::int32_t AgentHandlers::IntegerRV_WDTH(VEXOMachine& machine) {
    return RoundToInt32(RequireTarg(machine).GetWidth());
}

HELP(AgentHandlers, IntegerRV_HGHT) = "Returns the height of @#TARG@ in pixels.";
std::int32_t AgentHandlers::IntegerRV_HGHT(VEXOMachine& machine) {
    return RoundToInt32(RequireTarg(machine).GetHeight());
}

HELP(AgentHandlers, IntegerRV_PWTH) =
    "Returns the width of the current @#PART@ of @#TARG@ in pixels, or that of the whole agent if "
    "it has no such part.";
std::int32_t AgentHandlers::IntegerRV_PWTH(VEXOMachine& machine) {
    return RoundToInt32(RequireTarg(machine).GetPhysicalWidth(machine.GetPart()));
}

HELP(AgentHandlers, IntegerRV_PHGT) =
    "Returns the height of the current @#PART@ of @#TARG@ in pixels, or that of the whole agent if "
    "it has no such part.";
std::int32_t AgentHandlers::IntegerRV_PHGT(VEXOMachine& machine) {
    return RoundToInt32(RequireTarg(machine).GetPhysicalHeight(machine.GetPart()));
}

HELP(AgentHandlers, IntegerRV_POSE) =
    "Returns the pose of @#TARG@, or of its current @#PART@, counted from the @#BASE@.  -1 if "
    "there is no such part.";
std::int32_t AgentHandlers::IntegerRV_POSE(VEXOMachine& machine) {
    return RequireTarg(machine).GetPose(machine.GetPart());
}

HELP(AgentHandlers, FloatRV_DISQ) =
    "Returns the square of the distance between the centres of @#TARG@ and another agent, which is "
    "quicker than the distance itself.  Compare it with the square of what you are looking for.";
float AgentHandlers::FloatRV_DISQ(VEXOMachine& machine) {
    const Target target(machine);
    const AgentHandle other = machine.FetchAgent();
    return WayBetween(*target, other.GetAgentReference()).SquaredLength();
}

HELP(AgentHandlers, FloatRV_RELX) =
    "Returns how far right of the first agent the second one is, from centre to centre.  In a "
    "metaroom that wraps this is the short way round.";
float AgentHandlers::FloatRV_RELX(VEXOMachine& machine) {
    return FetchWay(machine).x;
}

HELP(AgentHandlers, FloatRV_RELY) =
    "Returns how far below the first agent the second one is, from centre to centre.";
float AgentHandlers::FloatRV_RELY(VEXOMachine& machine) {
    return FetchWay(machine).y;
}
