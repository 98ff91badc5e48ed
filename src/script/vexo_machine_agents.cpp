#include "agents/agent.h"
#include "script/vexo_machine.h"

Agent& VEXOMachine::RequireTarg() {
    if (!targ.IsValid()) ThrowInvalidAgentHandle(7);
    return targ.GetAgentReference();
}

Agent& VEXOMachine::RequireOwner() {
    if (!owner.IsValid()) ThrowInvalidAgentHandle(8);
    return owner.GetAgentReference();
}
