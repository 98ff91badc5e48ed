#include "agents/agent_manager.h"
#include "creature/skeletal_creature.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"

namespace {

// From now on it is one of the world's agents.
void BringIntoTheWorld(Creature& creature) {
    AgentManager::Instance().AddCreature(&creature);
    RunConstructor(creature);
}

}  // namespace

HELP(AgentHandlers, Command_NEW_CRAG) =
    "Makes a creature that has no body of its own, but looks like any compound agent (see @#NEW: "
    "COMP@), and makes it @#TARG@.  Its genome is that in the gene_slot of the gene_agent, as for "
    "@#NEW: CREA@: the slot is empty afterwards.  Sex is 1 for male, 2 for female or 0 for random; "
    "the variant is 1 to 8, or 0 for random.  The creature senses, thinks and lives as others do, "
    "but its own scripts show what it does: see @#Script Numbers@.";
void AgentHandlers::Command_NEW_CRAG(VEXOMachine& machine) {
    const CreatureOrigin origin = FetchCreatureOrigin(machine);
    const std::string gallery = machine.FetchString();
    const std::int32_t imageCount = machine.FetchInteger();
    const std::int32_t firstImage = machine.FetchInteger();
    const std::int32_t plane = machine.FetchInteger();
    CheckCreatureOrigin(origin);
    machine.SetTarg(nullptr);  // when there is no new one
    const AgentHandle creature = AgentManager::Instance().CreateCreatureAgent(
        origin, gallery, imageCount, firstImage, plane);
    machine.SetPart(0);
    machine.SetTarg(creature);
    BringIntoTheWorld(creature.GetCreatureAgentReference());
}

// ---- Creatures with a body of limbs -------------------------------------------------------------

namespace {

[[noreturn]] void GiveUp(VEXOMachine& machine, SkeletalCreature& creature) {
    creature.Trash();
    machine.SetTarg(nullptr);
    VEXOMachine::ThrowRunError(RunError::CantBuildBody);
}

}  // namespace

HELP(AgentHandlers, Command_NEW_CREA) =
    "Makes a creature using the genome from the given gene slot in another agent.  You'll want "
    "to use @#GENE CROS@ or @#GENE LOAD@ to fill that slot in first.  The gene slot is cleared, "
    "as control of that genome is moved to the special slot 0 of the new creature, where it is "
    "expressed.  Sex is 1 for male, 2 for female or 0 for random.  The variant can also be 0 for "
    "a random value between 1 and 8.  See also @#NEWC@.";
void AgentHandlers::Command_NEW_CREA(VEXOMachine& machine) {
    const CreatureOrigin origin = FetchCreatureOrigin(machine);
    CheckCreatureOrigin(origin);
    machine.SetTarg(nullptr);
    const AgentHandle handle = AgentManager::Instance().CreateCreature(origin);
    machine.SetTarg(handle);
    SkeletalCreature& creature = handle.GetSkeletalCreatureReference();
    while (!creature.IsBodyComplete()) {
        if (creature.ReexpressAppearanceGenes()) continue;
        // The genome goes back to where it was, for another try.
        origin.geneAgent.GetAgentReference().GetGenomeStore().MoveSlot(
            origin.geneSlot, creature.GetGenomeStore(), 0);
        GiveUp(machine, creature);
    }
    BringIntoTheWorld(creature);
}

HELP(AgentHandlers, Command_NEWC) =
    "Makes a creature like @#NEW: CREA@, but waits while its body is built in small steps, so that "
    "the game doesn't stop for a moment.  Can't be used in scripts that run in one go.";
void AgentHandlers::Command_NEWC(VEXOMachine& machine) {
    if (!machine.IsBlocked()) {
        const CreatureOrigin origin = FetchCreatureOrigin(machine);
        CheckCreatureOrigin(origin);
        machine.SetTarg(nullptr);
        machine.Block();
        machine.SetTarg(AgentManager::Instance().CreateCreature(origin));
        return;
    }
    RequireTarg(machine);
    const AgentHandle handle = machine.GetTarg();
    SkeletalCreature& creature = handle.GetSkeletalCreatureReference();
    if (!creature.IsBodyComplete()) {
        if (!creature.ReexpressAppearanceGenes()) GiveUp(machine, creature);
        return;
    }
    machine.Unblock();
    BringIntoTheWorld(creature);
}
