#include "agents/agent_manager.h"
#include "agents/compound_agent.h"
#include "agents/pointer_agent.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

namespace {

// Null while there is no pointer: before the first world, and when its pictures are missing.
PointerAgent* FindPointer() {
    return PointerAgentHandle.IsValid() ? &PointerAgentHandle.GetPointerAgentReference() : nullptr;
}

// The part of an agent that the hotspot is on. Agents of one image have only part 0.
std::int32_t FindPartBelow(const PointerAgent& pointer, AgentHandle agent) {
    if (!agent.IsCompoundAgent()) return 0;
    return agent.GetCompoundAgentReference().FindPartAt(pointer.GetHotspotForAgent(agent));
}

}  // namespace

HELP(AgentHandlers, Command_MOUS) =
    "Sets what the mouse buttons do with the hand:<br>0 - what they normally do<br>1 - the right "
    "button does what the left one does<br>2 - the left button does what the right one does";
void AgentHandlers::Command_MOUS(VEXOMachine& machine) {
    const std::int32_t behaviour = machine.FetchInteger();
    if (PointerAgent* pointer = FindPointer()) {
        pointer->buttonMapping = static_cast<std::uint8_t>(behaviour);
    }
}

HELP(AgentHandlers, Command_PURE) =
    "Lets the hand click, carry and wire agents by itself (1), or leaves all that to scripts (0), "
    "which then get the mouse events with @#IMSK@.";
void AgentHandlers::Command_PURE(VEXOMachine& machine) {
    const std::int32_t value = machine.FetchInteger();
    if (PointerAgent* pointer = FindPointer()) pointer->defaultBehaviour = value == 1;
}

HELP(AgentHandlers, IntegerRV_PURE) =
    "Returns 1 if the hand clicks and carries agents by itself, 0 if the @#PURE@ command has left "
    "that to scripts, and -1 if there is no hand.";
std::int32_t AgentHandlers::IntegerRV_PURE(VEXOMachine&) {
    const PointerAgent* pointer = FindPointer();
    return pointer ? pointer->defaultBehaviour : -1;
}

HELP(AgentHandlers, AgentRV_HOTS) =
    "Returns the foremost agent under the hotspot of the hand, or @#NULL@.  The hand itself and "
    "agents with the click through attribute (8192) don't count; see also @#HOTR@.";
AgentHandle AgentHandlers::AgentRV_HOTS(VEXOMachine&) {
    const PointerAgent* pointer = FindPointer();
    return pointer ? pointer->FindAgentUnderPointer() : nullptr;
}

HELP(AgentHandlers, AgentRV_HOTR) =
    "As @#HOTS@, but also finds agents with the click through attribute (8192), which the "
    "pointer itself passes over.  Use it in tools that must still reach such agents.";
AgentHandle AgentHandlers::AgentRV_HOTR(VEXOMachine&) {
    const PointerAgent* pointer = FindPointer();
    if (!pointer) return nullptr;
    return AgentManager::Instance().FindTopmostAgentAt(pointer->GetHotspot(),
                                                       pointer->GetSelfHandle(), 0, 0, true);
}

HELP(AgentHandlers, IntegerRV_HOTP) =
    "Returns the number of the part under the hotspot of the hand, on the agent that @#HOTS@ "
    "returns.  It is 0 for an agent of one image, and -1 if there is none.";
std::int32_t AgentHandlers::IntegerRV_HOTP(VEXOMachine&) {
    const PointerAgent* pointer = FindPointer();
    const AgentHandle agent = pointer ? pointer->FindAgentUnderPointer() : AgentHandle();
    return agent.IsLive() ? FindPartBelow(*pointer, agent) : -1;
}

HELP(AgentHandlers, IntegerRV_HOTA) =
    "Returns the number of the part of this agent under the hotspot of the hand, whatever lies in "
    "front of it.  It is 0 for an agent of one image, and -1 if the hotspot isn't on the agent.";
std::int32_t AgentHandlers::IntegerRV_HOTA(VEXOMachine& machine) {
    const AgentHandle agent = machine.FetchAgent();
    const PointerAgent* pointer = FindPointer();
    if (!pointer || !agent.IsLive() || agent == PointerAgentHandle) return -1;
    const Vector2 hotspot = pointer->GetHotspotForAgent(agent);
    if (!agent.GetAgentReference().HitTest(hotspot, false)) return -1;
    return FindPartBelow(*pointer, agent);
}
