#pragma once

#include "agents/agent.h"
#include "agents/script_event.h"
#include "script/classifier.h"
#include "script/vexo_machine.h"

// TARG and OWNR; a run error when there is none, or it is dying.
inline Agent& RequireTarg(VEXOMachine& machine) {
    if (!machine.GetTarg().IsValid()) VEXOMachine::ThrowInvalidAgentHandle(RunError::NoTarg);
    return machine.GetTarg().GetAgentReference();
}
inline Agent& RequireOwner(VEXOMachine& machine) {
    if (!machine.GetOwner().IsValid()) VEXOMachine::ThrowInvalidAgentHandle(RunError::NoOwnr);
    return machine.GetOwner().GetAgentReference();
}

// TARG of a command that has operands. It is tested when this is made, before the operands are
// read. They may run scripts that end the agent or take TARG elsewhere, so it is looked up again
// with every use: take the reference once, behind the last operand.
class Target {
public:
    explicit Target(VEXOMachine& m) : machine(m) { RequireTarg(machine); }
    Agent& operator*() const { return machine.GetTarg().GetAgentReference(); }

private:
    VEXOMachine& machine;
};

// An agent operand; a run error when it is null or dead.
inline AgentHandle FetchLiveAgent(VEXOMachine& machine) {
    AgentHandle agent = machine.FetchAgent();
    if (!agent.IsValid()) VEXOMachine::ThrowInvalidAgentHandle(RunError::NoAgent);
    return agent;
}

// Two operands, x and y.
inline Vector2 FetchPoint(VEXOMachine& machine) {
    const float x = machine.FetchFloat();
    const float y = machine.FetchFloat();
    return {x, y};
}

// Family, genus and species.
inline Classifier FetchClassifier(VEXOMachine& machine) {
    const std::int32_t family = machine.FetchInteger();
    const std::int32_t genus = machine.FetchInteger();
    const std::int32_t species = machine.FetchInteger();
    return {static_cast<std::uint32_t>(family), static_cast<std::uint32_t>(genus),
            static_cast<std::uint32_t>(species)};
}

// The first event of a new agent. It may end it.
inline void RunConstructor(Agent& agent) {
    agent.ExecuteScriptForEvent(ScriptEvent::constructor, VEXOVar::NoParameter,
                                VEXOVar::NoParameter, VEXOVar::NoParameter);
}
