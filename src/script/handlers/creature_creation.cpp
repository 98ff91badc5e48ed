#include "agents/agent_manager.h"
#include "agents/script_event.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"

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
    AgentManager& manager = AgentManager::Instance();
    const AgentHandle creature =
        manager.CreateCreatureAgent(origin, gallery, imageCount, firstImage, plane);
    machine.SetPart(0);
    machine.SetTarg(creature);
    manager.AddCreature(creature);
    creature.GetAgentReference().ExecuteScriptForEvent(
        ScriptEvent::constructor, VEXOVar::NoParameter, VEXOVar::NoParameter, VEXOVar::NoParameter);
}
