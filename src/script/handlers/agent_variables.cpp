#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

VEXOVar& AgentHandlers::Variable_OV(VEXOMachine& machine) {
    Agent& agent = RequireTarg(machine);
    return agent.objectVariables[static_cast<std::size_t>(machine.GetVariableNumber())];
}

VEXOVar& AgentHandlers::Variable_MV(VEXOMachine& machine) {
    Agent& agent = RequireOwner(machine);
    return agent.objectVariables[static_cast<std::size_t>(machine.GetVariableNumber())];
}

HELP(AgentHandlers,
     AgentRV_NULL) = "Returns no agent: what agent variables hold when they name none.";
AgentHandle AgentHandlers::AgentRV_NULL(VEXOMachine&) {
    return nullptr;
}
