#pragma once

#include "foundation/agent_handle.h"
#include "script/classifier.h"

// An agent as the language knows it: whoever owns scripts, or is a value of theirs.
class ScriptedAgent : public HandledAgent {
public:
    virtual const Classifier& GetClassifier() const = 0;
    // What a creature looks at; its scripts call it _IT_.
    virtual AgentHandle GetAttendedAgent() { return {}; }
    // A script has stored a velocity.
    virtual void StartMoving() = 0;

    // It dies after its update, or after a load as soon as the whole world is there.
    bool markedForDeath = false;
};

inline ScriptedAgent& AgentHandle::GetScriptedAgentReference() const {
    return static_cast<ScriptedAgent&>(Require(agentBit, 1, "raw agent"));
}
