#pragma once

#include "creature/creature.h"
#include "heredity/genome_store.h"
#include "script/handlers/agent_access.h"

// TARG of a command for creatures, which most of these take behind their operands.
inline Creature& RequireCreatureTarg(VEXOMachine& machine) {
    RequireTarg(machine);
    if (!machine.GetTarg().IsCreatureAgent())
        VEXOMachine::ThrowInvalidAgentHandle(RunError::NotCreature);
    return machine.GetTarg().GetCreatureAgentReference();
}

// The event that the running script answers, or -1.
inline std::int32_t GetRunningEvent(const VEXOMachine& machine) {
    const ScriptHandle& script = machine.GetScript();
    return script ? static_cast<std::int32_t>(script->classifier.event) : -1;
}

// What a new creature comes from. It is checked behind the last operand of the command.
inline CreatureOrigin FetchCreatureOrigin(VEXOMachine& machine) {
    CreatureOrigin origin;
    origin.family = machine.FetchInteger();
    origin.geneAgent = machine.FetchAgent();
    origin.geneSlot = machine.FetchInteger();
    origin.sex = machine.FetchInteger();
    origin.variant = machine.FetchInteger();
    return origin;
}
inline void CheckCreatureOrigin(const CreatureOrigin& origin) {
    if (!origin.geneAgent.IsLive()) VEXOMachine::ThrowInvalidAgentHandle(RunError::NoAgent);
    const GenomeStore& genomes = origin.geneAgent.GetAgentReference().GetGenomeStore();
    // The genome in slot 0 is that of the agent itself.
    if (origin.geneSlot <= 0 || genomes.GetSlot(origin.geneSlot).empty()) {
        VEXOMachine::ThrowRunError(RunError::NoGenome);
    }
}
