#pragma once

#include "agents/compound_agent.h"
#include "script/handlers/agent_access.h"

// TARG as a compound agent; a run error when it is none.
inline CompoundAgent& RequireCompoundTarget(VEXOMachine& machine) {
    if (!RequireTarg(machine).HasType(compoundAgentBit))
        VEXOMachine::ThrowRunError(RunError::NotCompound);
    return machine.GetTarg().GetCompoundAgentReference();
}

// A part of TARG that has a picture.
inline CompoundPart& RequirePart(VEXOMachine& machine, std::int32_t number) {
    const CompoundAgent& agent = RequireCompoundTarget(machine);
    if (!agent.IsValidPart(number)) VEXOMachine::ThrowRunError(RunError::NoPart, number);
    return *agent.GetPart(number);
}
