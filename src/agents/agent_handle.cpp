#include "agents/agent_handle.h"

#include <cstdio>

#include "agents/agent.h"
#include "agents/agent_manager.h"

AgentHandle PointerAgentHandle;

HandledAgent& AgentHandle::Require(std::uint32_t bit, int firstCode, const char* kind) const {
    HandledAgent* const agent = GetIdentity();
    if (agent && !agent->IsGarbaged() && agent->HasType(bit)) {
        // Whoever reaches for an agent may give it something to do.
        Agent& reached = static_cast<Agent&>(*agent);
        if (reached.asleep) AgentManager::Instance().Wake(reached);
        return *agent;
    }
    const int code = firstCode + (!agent ? 0 : agent->IsGarbaged() ? 1 : 2);
    char text[128];
    if (!agent) {
        std::snprintf(text, sizeof text, "AHE%04d: Attempt to access NULL handle", code);
    } else if (agent->IsGarbaged()) {
        std::snprintf(text, sizeof text, "AHE%04d: Attempt to access garbaged handle", code);
    } else {
        std::snprintf(text, sizeof text, "AHE%04d: Attempt to access incorrect type (%s expected)",
                      code, kind);
    }
    throw AgentHandleException(text);
}

Agent& AgentHandle::GetAgentReference() const {
    return static_cast<Agent&>(Require(agentBit, 1, "raw agent"));
}

AgentFacultyInterface& AgentHandle::GetAgentFacultyInterface() const {
    return GetAgentReference();
}

Agent& AgentHandle::GetVehicleAsAgent() const {
    return static_cast<Agent&>(Require(vehicleBit, 13, "vehicle"));
}
