#include "agents/agent_manager.h"
#include "agents/compound_agent.h"
#include "agents/vehicle.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

namespace {

using Creator = AgentHandle (AgentManager::*)(const Classifier& type, const std::string& gallery,
                                              std::int32_t imageCount, std::int32_t firstImage,
                                              std::int32_t plane);

AgentHandle Create(VEXOMachine& machine, Creator create) {
    const Classifier type = FetchClassifier(machine);
    const std::string gallery = machine.FetchString();
    const std::int32_t imageCount = machine.FetchInteger();
    const std::int32_t firstImage = machine.FetchInteger();
    const std::int32_t plane = machine.FetchInteger();
    machine.SetTarg(nullptr);  // when there is no new one
    const AgentHandle agent =
        (AgentManager::Instance().*create)(type, gallery, imageCount, firstImage, plane);
    machine.SetTarg(agent);
    return agent;
}

}  // namespace

HELP(AgentHandlers, Command_NEW_SIMP) =
    "Creates a simple agent, which shows one image, and makes it @#TARG@.  The sprite_file is the "
    "name of a file in the Images folder without its ending.  The agent may use image_count images "
    "of it, from first_image on, which its @#POSE@s are counted from; an image_count of 0 means "
    "all the rest.  Agents with a higher plane are in front of others.  The Constructor script of "
    "the new agent runs at once (see @#Script Numbers@).  Place the agent with @#MVTO@ or "
    "@#MVSF@.";
void AgentHandlers::Command_NEW_SIMP(VEXOMachine& machine) {
    RunConstructor(Create(machine, &AgentManager::CreateSimpleAgent).GetAgentReference());
}

HELP(AgentHandlers, Command_NEW_VHCL) =
    "Creates a vehicle and makes it @#TARG@.  It is a compound agent that other agents can ride "
    "in, and takes the same parameters as @#NEW: COMP@.  Its cabin (@#CABN@) is as large as its "
    "first image, and it picks up what the hand drops there (@#ATTR@ 8).";
void AgentHandlers::Command_NEW_VHCL(VEXOMachine& machine) {
    const AgentHandle vehicle = Create(machine, &AgentManager::CreateVehicle);
    machine.SetPart(0);
    RunConstructor(vehicle.GetVehicleReference());
}

HELP(AgentHandlers, Command_NEW_COMP) =
    "Creates a compound agent, which can have many parts, and makes it @#TARG@.  It takes the same "
    "parameters as @#NEW: SIMP@, and begins with part 0, which shows that image.  Add further "
    "parts with the @#PAT: DULL@ command and its relatives, and choose with @#PART@ which one the "
    "other commands act on.";
void AgentHandlers::Command_NEW_COMP(VEXOMachine& machine) {
    const AgentHandle agent = Create(machine, &AgentManager::CreateCompoundAgent);
    machine.SetPart(0);
    RunConstructor(agent.GetCompoundAgentReference());
}
