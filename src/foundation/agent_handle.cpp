#include "foundation/agent_handle.h"

#include <cstdio>
#include <vector>

#include "foundation/archive.h"

namespace {

bool keepingDeadAgents = false;
std::vector<HandledAgent*> deadAgents;

}  // namespace

AgentHandle PointerAgentHandle;

void AgentHandle::ThrowMissing(int firstCode, const char* kind) const {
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

void AgentHandle::KeepDeadAgents() {
    keepingDeadAgents = true;
}

void AgentHandle::FreeDeadAgents() {
    if (!keepingDeadAgents) return;
    keepingDeadAgents = false;
    for (HandledAgent* agent : std::exchange(deadAgents, {})) {
        delete agent;
    }
}

void AgentHandle::Dispose(HandledAgent* agent) {
    if (keepingDeadAgents && agent->IsGarbaged()) {
        deadAgents.push_back(agent);
    } else {
        delete agent;
    }
}

void AgentHandle::Write(VivarionsArchive& archive) {
    IsValid();
    archive.WriteObject(agent);
}

void AgentHandle::Read(VivarionsArchive& archive) {
    *this = AgentHandle(archive.ReadObject<HandledAgent>());
}
