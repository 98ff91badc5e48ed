#include "agents/agent.h"

#include <algorithm>
#include <cmath>

#include "agents/agent_manager.h"
#include "agents/machine_pool.h"
#include "agents/screen_space.h"
#include "display/entity_image.h"
#include "map/map.h"
#include "script/vexo_machine.h"

Agent& AgentHandle::GetAgentReference() const {
    return static_cast<Agent&>(Require(agentBit, 1, "raw agent"));
}

AgentFacultyInterface& AgentHandle::GetAgentFacultyInterface() const {
    return GetAgentReference();
}

AgentPulse::~AgentPulse() = default;

Agent::Agent() = default;

Agent::~Agent() {
    for (auto& machine : machines)
        MachinePool::GiveBack(std::move(machine));
}

// ---- Life ---------------------------------------------------------------------------------------

void Agent::Trash() {
    if (!emission.spread.shares.empty()) Map::Current()->TakeBack(emission.spread);
    emission = {};
    genomes.ClearAllSlots();
    if (movementState == Movement::floating) {
        AgentManager::Instance().RemoveFloatingAgent(this);
    }
    for (VEXOVar& variable : objectVariables)
        variable.SetInteger(0);
    namedVariables.clear();
    running = false;
    StopAllScripts();
    ports = {};
    hasInputs = emits = false;
    image = nullptr;
    typeBits = 0;
    // Links that couldn't be broken may hold the agent itself.
    carrier = carriedAgent = floatRelative = nullptr;
    floaters.clear();
    StopSound(false);
    BecomeGarbage();
}

void Agent::WakeUp() {
    AgentManager::Instance().Wake(*this);
}

void Agent::BreakLinks() {
    ports.DisconnectAll();
    // Each of these runs scripts, which may make new links.
    const AgentHandle self = this;
    if (carrier.IsValid()) DropFromCarrier(self, VEXOVar::NoParameter, VEXOVar::NoParameter, true);
    if (carriedAgent.IsValid()) {
        const AgentHandle dropped = carriedAgent;
        dropped.GetAgentReference().DropFromCarrier(self, VEXOVar::NoParameter,
                                                    VEXOVar::NoParameter, true);
    }
    carrier = nullptr;
    carriedAgent = nullptr;
    ClearFloatRelative();
    while (!floaters.empty()) {
        const AgentHandle floater = floaters.front();
        if (floater.IsLive() && floater.GetAgentReference().floatRelative == self) {
            floater.GetAgentReference().ClearFloatRelative();
        } else {
            floaters.erase(floaters.begin());
        }
    }
}

// ---- Variables ----------------------------------------------------------------------------------

VEXOVar& Agent::GetNamedVariable(const VEXOVar& key) {
    return namedVariables[key];
}

void Agent::NextNamedVariable(VEXOVar& key) const {
    auto next = namedVariables.begin();
    if (key.GetKind() != VEXOVar::Kind::String || !key.GetString().empty()) {
        next = namedVariables.find(key);
        if (next != namedVariables.end()) ++next;
    }
    key = next != namedVariables.end() ? next->first : VEXOVar("");
}

// ---- Floating -----------------------------------------------------------------------------------

void Agent::KeepFloatOffset(Vector2 place) {
    floatOffset = floatRelative.IsValid() ? place - floatRelative.GetAgentReference().GetPosition()
                                          : WorldToViewOffset(place);
}

void Agent::ClearFloatRelative() {
    if (!floatRelative.GetIdentity()) return;
    if (!floatRelative.IsValid()) return;
    std::erase(floatRelative.GetAgentReference().floaters, AgentHandle(this));
    floatRelative = nullptr;
    floatsInWorldScale = false;
    RefreshScreenLayer();
}

// ---- Wires --------------------------------------------------------------------------------------

void Agent::SetInputPort(std::int32_t number, std::unique_ptr<InputPort> port) {
    ports.SetInput(number, std::move(port));
    hasInputs = !ports.inputs.empty();
}

void Agent::SetOutputPort(std::int32_t number, std::unique_ptr<OutputPort> port) {
    ports.SetOutput(number, std::move(port));
}

Port* Agent::FindPortAt(Vector2 point) {
    if (ports.IsEmpty()) return nullptr;
    point = WrapPointToAgent(point);
    const auto isNear = [&](const Port* port) {
        if (!port) return false;
        const Vector2 distance = position + port->relativePosition - point;
        return std::abs(distance.x) <= 10 && std::abs(distance.y) <= 10;
    };
    for (const auto& input : ports.inputs) {
        if (isNear(input.get())) return input.get();
    }
    for (const auto& output : ports.outputs) {
        if (isNear(output.get())) return output.get();
    }
    return nullptr;
}
