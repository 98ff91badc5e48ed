#include "agents/agent_copy.h"
#include "agents/agent_manager.h"
#include "creature/skeletal_creature.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"
#include "script/operands.h"
#include "world/modules.h"

using ExportMode = VivarionsArchive::ExportMode;

namespace {

// The original keeps its genomes. Without their files the copy can't live.
void GiveOwnGenomes(const AgentHandle& copy) {
    GenomeStore& genomes = copy.GetAgentReference().GetGenomeStore();
    try {
        genomes.ReallocateMonikers();
        // Its pictures lie under the name of its genome.
        if (copy.GetIdentity()->HasType(skeletalCreatureBit)) {
            copy.GetSkeletalCreatureReference().RebuildBody();
        }
    } catch (...) {
        genomes.Forget();
        AgentManager::Instance().KillAgent(copy);
        throw;
    }
}

}  // namespace

HELP(AgentHandlers, AgentRV_TWIN) =
    "Makes a copy of an agent, with its scripts, variables and picture, and returns it.  The "
    "original lets go of what it carries, and is dropped.  With 1 for agent_null the variables of "
    "the copy that hold other agents become @#NULL@, with 0 they hold the same agents.";
AgentHandle AgentHandlers::AgentRV_TWIN(VEXOMachine& machine) {
    const AgentHandle original = machine.FetchAgent();
    const bool forgetOthers = machine.FetchInteger() == 1;
    if (!original.IsLive()) VEXOMachine::ThrowInvalidAgentHandle(RunError::NoAgent);
    original.GetAgentReference().BreakLinks();
    const ExportMode mode = forgetOthers ? ExportMode::CutOut : ExportMode::KeepOthers;
    const AgentHandle copy = ReadAgentCopy(WriteAgentCopy(original, mode), mode);
    GiveOwnGenomes(copy);
    for (ModuleInterface* module : ModuleRegistry::Instance().GetModules())
        module->ReplaceAgent(original, copy);
    AgentManager::Instance().AddAgent(copy);
    return copy;
}

HELP(AgentHandlers, Command_TOBL) =
    "Stores a copy of an agent in a variable, as a blob: its scripts, variables and picture, but "
    "no other agents.  The agent itself stays as it is.  @#FRBL@ makes an agent of it again, also "
    "after the world was saved and loaded.  Creatures can't be stored so.";
void AgentHandlers::Command_TOBL(VEXOMachine& machine) {
    const HeldVariable result(machine);
    AgentHandle agent = machine.FetchAgent();
    VEXOVar& variable = result.Get();
    if (!agent.IsValid()) VEXOMachine::ThrowInvalidAgentHandle(RunError::NoAgent);
    if (agent.IsCreatureAgent()) VEXOMachine::ThrowRunError(RunError::CreatureInBlob);
    variable.SetBlob(WriteAgentCopy(agent, ExportMode::CutOut));
}

HELP(AgentHandlers, AgentRV_FRBL) =
    "Makes a new agent of a blob from @#TOBL@ and returns it.  It appears where the agent was when "
    "it was stored.  The blob can be used again.";
AgentHandle AgentHandlers::AgentRV_FRBL(VEXOMachine& machine) {
    VEXOVar blob;
    machine.FetchVariable(blob);
    if (blob.GetKind() != VEXOVar::Kind::Blob) VEXOMachine::ThrowRunError(RunError::NotBlob);
    AgentHandle handle;
    try {
        handle = ReadLoneAgent(blob.GetString());
    } catch (const std::exception&) {
        VEXOMachine::ThrowRunError(RunError::BadBlob);
    }
    GiveOwnGenomes(handle);
    AgentManager::Instance().AddAgent(handle);
    return handle;
}
