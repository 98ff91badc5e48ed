/*
 * Makes creatures from a genome that lies in a gene slot of some agent, for three script commands.
 * Each reads and checks the origin, clears TARG, has the AgentManager create the creature, makes
 * it TARG and at last adds it to the world and runs its constructor. A creature with limbs must
 * have a complete body before that last step: one command builds it in a loop, the other over
 * repeated calls while the script is blocked. Between those calls, TARG holds the unborn creature
 * and the machine's stacks hold the origin.
 */
#include "agents/agent_manager.h"
#include "creature/skeletal_creature.h"
#include "foundation/numbers.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"

namespace {

// From now on it is one of the world's agents.
void BringIntoTheWorld(Creature& creature) {
    // Adding comes first, so that the constructor runs for a creature which the manager has
    // already taken in.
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
    // Comes after the last operand but before TARG is cleared, so an origin that is refused with
    // an error leaves TARG as it was.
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

// Ends a creature that hasn't come into the world. Its genome goes back to where it was, for
// another try.
void GiveUpBirth(const CreatureOrigin& origin, const AgentHandle& unborn) {
    // Nothing is left to return or to remove once the creature is gone.
    if (!unborn.IsLive()) return;
    Agent& creature = unborn.GetAgentReference();
    if (origin.geneAgent.IsLive()) {
        GenomeStore& source = origin.geneAgent.GetAgentReference().GetGenomeStore();
        // A genome that has been put into the slot in the meantime is kept; the unborn creature's
        // own is then not moved back. The move has to precede Trash, as it takes the genome out of
        // the creature's slot 0.
        if (source.GetSlot(origin.geneSlot).empty())
            source.MoveSlot(origin.geneSlot, creature.GetGenomeStore(), 0);
    }
    creature.Trash();
}

// A birth may be saved with the world: where the genome came from stays on the machine's stacks.
void PushOrigin(VEXOMachine& machine, const CreatureOrigin& origin) {
    machine.PushAgent(origin.geneAgent);
    machine.PushString(std::to_string(origin.geneSlot));
}
// Takes off what PushOrigin put on. NEWC pushes again whenever it goes on waiting, so there is one
// agent and one string for each birth under way.
CreatureOrigin PopOrigin(VEXOMachine& machine) {
    CreatureOrigin origin;
    if (!machine.HasPushedString()) return origin;  // older worlds don't tell
    origin.geneSlot = ToInt32(machine.PopString());
    origin.geneAgent = machine.PopAgent();
    return origin;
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
    try {
        // Each round expresses the appearance genes once more, until the body is complete or no
        // further attempt is possible. The error is thrown inside the try block, so that this
        // failure too returns the genome before it reaches the script.
        while (!creature.IsBodyComplete()) {
            if (!creature.ReexpressAppearanceGenes())
                VEXOMachine::ThrowRunError(RunError::CantBuildBody);
        }
    } catch (...) {
        GiveUpBirth(origin, handle);
        throw;
    }
    BringIntoTheWorld(creature);
}

HELP(AgentHandlers, Command_NEWC) =
    "Makes a creature like @#NEW: CREA@, but waits while its body is built in small steps, so that "
    "the game doesn't stop for a moment.  Can't be used in scripts that run in one go.";
// Runs once per step of the birth. The first call finds the machine unblocked, reads the operands,
// creates the creature and stores the origin. Later calls take the origin back and express the
// genes again while the body is incomplete. The call that finds it complete unblocks the script
// and finishes.
void AgentHandlers::Command_NEWC(VEXOMachine& machine) {
    const bool begins = !machine.IsBlocked();
    const CreatureOrigin origin = begins ? FetchCreatureOrigin(machine) : PopOrigin(machine);
    if (begins) {
        CheckCreatureOrigin(origin);
        machine.SetTarg(nullptr);
        machine.Block();
        machine.SetTarg(AgentManager::Instance().CreateCreature(origin));
    }
    RequireTarg(machine);
    const AgentHandle unborn = machine.GetTarg();
    // Captures copies, because the origin and the handle are locals that end with this call.
    machine.UndoUnlessFinished([=] { GiveUpBirth(origin, unborn); });
    SkeletalCreature& creature = unborn.GetSkeletalCreatureReference();
    // The first call stops here even if the body is already complete, so a birth takes at least
    // two calls.
    if (begins || !creature.IsBodyComplete()) {
        if (!begins && !creature.ReexpressAppearanceGenes())
            VEXOMachine::ThrowRunError(RunError::CantBuildBody);
        return PushOrigin(machine, origin);
    }
    machine.Unblock();
    BringIntoTheWorld(creature);
}
