#include "agents/agent_manager.h"
#include "agents/script_event.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

HELP(AgentHandlers, Command_NEW_SIMP) =
    "Creates a simple agent, which shows one image, and makes it @#TARG@.  The sprite_file is the "
    "name of a file in the Images folder without its ending.  The agent may use image_count images "
    "of it, from first_image on, which its @#POSE@s are counted from; an image_count of 0 means "
    "all the rest.  Agents with a higher plane are in front of others.  The Constructor script of "
    "the new agent runs at once (see @#Script Numbers@).  Place the agent with @#MVTO@ or "
    "@#MVSF@.";
void AgentHandlers::Command_NEW_SIMP(VEXOMachine& machine) {
    const Classifier type = FetchClassifier(machine);
    const std::string gallery = machine.FetchString();
    const std::int32_t imageCount = machine.FetchInteger();
    const std::int32_t firstImage = machine.FetchInteger();
    const std::int32_t plane = machine.FetchInteger();
    const AgentHandle agent =
        AgentManager::Instance().CreateSimpleAgent(type, gallery, imageCount, firstImage, plane);
    machine.SetTarg(agent);
    agent.GetAgentReference().ExecuteScriptForEvent(ScriptEvent::constructor, VEXOVar::NoParameter,
                                                    VEXOVar::NoParameter, VEXOVar::NoParameter);
}
