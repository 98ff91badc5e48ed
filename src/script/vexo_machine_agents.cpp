#include "agents/agent.h"
#include "script/vexo_machine.h"

Agent& VEXOMachine::RequireTarg() {
    if (!targ.IsValid()) ThrowInvalidAgentHandle(RunError::NoTarg);
    return targ.GetAgentReference();
}

Agent& VEXOMachine::RequireOwner() {
    if (!owner.IsValid()) ThrowInvalidAgentHandle(RunError::NoOwnr);
    return owner.GetAgentReference();
}
