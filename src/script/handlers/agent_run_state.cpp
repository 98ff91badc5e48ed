#include "agents/pointer_agent.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

HELP(AgentHandlers, Command_PAUS) =
    "Pauses @#TARG@ (1), or lets it go on (0).  A paused agent doesn't move, runs no scripts and "
    "gets no events.";
void AgentHandlers::Command_PAUS(VEXOMachine& machine) {
    const std::int32_t paused = machine.FetchInteger();
    RequireTarg(machine).running = paused != 1;
}

HELP(AgentHandlers, IntegerRV_PAUS) = "Returns 1 if @#TARG@ is paused, otherwise 0.";
std::int32_t AgentHandlers::IntegerRV_PAUS(VEXOMachine& machine) {
    return RequireTarg(machine).running ? 0 : 1;
}

HELP(AgentHandlers,
     Command_STPT) = "Stops any script that @#TARG@ is running.  Its next event starts one again.";
void AgentHandlers::Command_STPT(VEXOMachine& machine) {
    RequireTarg(machine).StopAllScripts();
}

HELP(AgentHandlers, Command_FREL) =
    "Lets the floating agent @#TARG@ float beside another agent, and move along with it, instead "
    "of on the screen; with @#NULL@ it floats on the screen again.  Then place it with @#FLTO@.  "
    "The agent has to be @#Floatable@ (@#ATTR@ 32).";
void AgentHandlers::Command_FREL(VEXOMachine& machine) {
    AgentHandle relative = machine.FetchAgent();
    Agent& agent = machine.GetTarg().GetAgentReference();
    agent.ClearFloatRelative();
    agent.floatsInWorldScale = false;
    if (!relative.IsValid()) return;
    agent.floatRelative = relative;
    relative.GetAgentReference().floaters.push_back(agent.GetSelfHandle());
    agent.RefreshScreenLayer();
}

HELP(AgentHandlers, AgentRV_FREL) =
    "Returns the agent that @#TARG@ floats beside, or @#NULL@.  The @#FREL@ command sets it.";
AgentHandle AgentHandlers::AgentRV_FREL(VEXOMachine& machine) {
    return RequireTarg(machine).floatRelative;
}

HELP(AgentHandlers, Command_DROP) =
    "Forces @#TARG@ to drop what it carries, at a place that is safe for it.  Of a vehicle it is "
    "one passenger at random; see also @#DPAS@.  The hand keeps what it holds while the @#GAME@ "
    "variable @#engine_pointerCanCarryObjectsBetweenMetaRooms@ is set.";
void AgentHandlers::Command_DROP(VEXOMachine& machine) {
    Agent& agent = RequireTarg(machine);
    const AgentHandle carrier = agent.GetSelfHandle();
    if (agent.HasType(pointerAgentBit) &&
        carrier.GetPointerAgentReference().canCarryBetweenMetaRooms) {
        return;
    }
    AgentHandle carried = agent.GetCarried();
    if (!carried.IsValid()) return;
    carried.GetAgentReference().DropFromCarrier(carrier, VEXOVar::NoParameter, VEXOVar::NoParameter,
                                                true);
}
