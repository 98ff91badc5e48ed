#pragma once

#include "agents/compound_agent.h"
#include "script/vexo_machine.h"

// TARG as a compound agent; a run error when it is none.
inline CompoundAgent& RequireCompoundTarget(VEXOMachine& machine) {
    if (!machine.RequireTarg().HasType(compoundAgentBit))
        VEXOMachine::ThrowRunError(RunError::NotCompound);
    return machine.GetTarg().GetCompoundAgentReference();
}

// A part of TARG that has a picture.
inline CompoundPart& RequirePart(VEXOMachine& machine, std::int32_t number) {
    const CompoundAgent& agent = RequireCompoundTarget(machine);
    if (!agent.IsValidPart(number)) VEXOMachine::ThrowRunError(RunError::NoPart, number);
    return *agent.GetPart(number);
}
