#include "foundation/agent_handle_base.h"

#include <vector>

#include "foundation/archive.h"

namespace {

bool keepingDeadAgents = false;
std::vector<HandledAgent*> deadAgents;

}  // namespace

void AgentHandleBase::KeepDeadAgents() {
    keepingDeadAgents = true;
}

void AgentHandleBase::FreeDeadAgents() {
    if (!keepingDeadAgents) return;
    keepingDeadAgents = false;
    for (HandledAgent* agent : std::exchange(deadAgents, {})) {
        delete agent;
    }
}

void AgentHandleBase::Dispose(HandledAgent* agent) {
    if (keepingDeadAgents && agent->IsGarbaged()) {
        deadAgents.push_back(agent);
    } else {
        delete agent;
    }
}

void AgentHandleBase::Write(VivarionsArchive& archive) {
    IsValid();
    archive.WriteObject(agent);
}

void AgentHandleBase::Read(VivarionsArchive& archive) {
    *this = AgentHandleBase(archive.ReadObject<HandledAgent>());
}
