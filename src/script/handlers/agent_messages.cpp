#include "agents/agent_manager.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"
#include "script/vexo_machine.h"
#include "world/world.h"

HELP(AgentHandlers, Command_MESG_WRIT) =
    "Sends a message to another agent, which receives it at the end of this tick.  The message_id "
    "is from the table of @#Message Numbers@.";
void AgentHandlers::Command_MESG_WRIT(VEXOMachine& machine) {
    const AgentHandle agent = FetchLiveAgent(machine);
    const std::int32_t message = machine.FetchInteger();
    World::Current()->WriteMessage(machine.GetOwner(), agent, message, VEXOVar::NoParameter,
                                   VEXOVar::NoParameter, 0);
}

HELP(AgentHandlers, Command_MESG_WRTPlus) =
    "Send a message with parameters to another agent.  Waits delay ticks before sending the "
    "message.  The message_id is from the table of @#Message Numbers@.";
void AgentHandlers::Command_MESG_WRTPlus(VEXOMachine& machine) {
    const AgentHandle agent = FetchLiveAgent(machine);
    const std::int32_t message = machine.FetchInteger();
    VEXOVar first;
    machine.FetchVariable(first);
    VEXOVar second;
    machine.FetchVariable(second);
    const std::int32_t delay = machine.FetchInteger();
    if (delay < 0) VEXOMachine::ThrowRunError(RunError::OutOfRange);
    World::Current()->WriteMessage(machine.GetOwner(), agent, message, first, second, delay);
}

HELP(AgentHandlers, Command_CALL) =
    "Runs the script of @#OWNR@ for the event as a subroutine, with the parameters as its @#_P1_@ "
    "and @#_P2_@, and in one go if this one runs so (see @#INST@).  This script goes on when that "
    "one has ended.  At most ten scripts can wait for each other so.";
void AgentHandlers::Command_CALL(VEXOMachine& machine) {
    const AgentHandle owner = RequireOwner(machine).GetSelfHandle();
    const std::int32_t event = machine.FetchInteger();
    VEXOVar first;
    machine.FetchVariable(first);
    VEXOVar second;
    machine.FetchVariable(second);
    owner.GetAgentReference().CallScript(event, first, second);
}

HELP(AgentHandlers, Command_KILL) =
    "Destroys an agent.  The @#OWNR@ of this script goes at the end of its update, and the script "
    "ends here.  The pointer can't be destroyed.";
void AgentHandlers::Command_KILL(VEXOMachine& machine) {
    const AgentHandle handle = FetchLiveAgent(machine);
    if (handle == PointerAgentHandle) return;
    if (handle == machine.GetOwner()) {
        Agent& agent = handle.GetAgentReference();
        agent.markedForDeath = true;
        agent.StopAllScripts();
    } else {
        AgentManager::Instance().KillAgent(handle);
    }
}

HELP(AgentHandlers, Command_TICK) =
    "Starts the timer of @#TARG@: its script @#Timer@ runs every tick_rate ticks.  0 stops the "
    "timer.";
void AgentHandlers::Command_TICK(VEXOMachine& machine) {
    const AgentHandle target = RequireTarg(machine).GetSelfHandle();
    const std::int32_t rate = machine.FetchInteger();
    Agent& agent = target.GetAgentReference();
    agent.timerRate = rate;
    agent.timerCounter = 0;
}
