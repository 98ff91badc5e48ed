#include "agents/agent_manager.h"
#include "foundation/random.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"
#include "world/world.h"

namespace {

void TargetAny(VEXOMachine& machine, const std::vector<AgentHandle>& found) {
    const auto count = static_cast<std::int32_t>(found.size());
    machine.SetTarg(count > 0 ? found[static_cast<std::size_t>(RandomGenerator::Below(count))]
                              : NullAgentHandle);
}

AgentHandle FindNeighbour(VEXOMachine& machine, bool backwards) {
    const AgentHandle agent = machine.FetchAgent();
    const Classifier pattern = FetchClassifier(machine);
    return AgentManager::Instance().FindNextByClassifier(agent, pattern, backwards);
}

}  // namespace

HELP(AgentHandlers, Command_STAR) =
    "Makes a random agent of a class that @#OWNR@ can see the @#TARG@, or @#NULL@ if there is "
    "none.  0 stands for any family, genus or species.  See @#RNGE@ for how far an agent sees, and "
    "@#ESEE@ to go through all of them.";
void AgentHandlers::Command_STAR(VEXOMachine& machine) {
    RequireOwner(machine);
    const Classifier pattern = FetchClassifier(machine);
    std::vector<AgentHandle> found;
    AgentManager::Instance().FindVisibleAgents(machine.GetOwner(), found, pattern);
    TargetAny(machine, found);
}

HELP(AgentHandlers, Command_TTAR) =
    "Makes a random agent of a class that touches @#OWNR@ the @#TARG@, or @#NULL@ if there is "
    "none.  0 stands for any family, genus or species.  It may be OWNR itself.  See also @#ETCH@.";
void AgentHandlers::Command_TTAR(VEXOMachine& machine) {
    RequireOwner(machine);
    const Classifier pattern = FetchClassifier(machine);
    const Agent& owner = machine.GetOwner().GetAgentReference();
    const Vector2 corner = owner.GetPosition();
    std::vector<AgentHandle> found;
    AgentManager::Instance().FindByClassifierInRect(
        pattern, {corner.x, corner.y, corner.x + owner.GetWidth(), corner.y + owner.GetHeight()},
        found);
    TargetAny(machine, found);
}

HELP(AgentHandlers, Command_RTAR) =
    "Makes a random agent of a class the @#TARG@, or @#NULL@ if there is none.  0 stands for any "
    "family, genus or species.  See also @#ENUM@.";
void AgentHandlers::Command_RTAR(VEXOMachine& machine) {
    const Classifier pattern = FetchClassifier(machine);
    const AgentManager& manager = AgentManager::Instance();
    const auto count = static_cast<std::int32_t>(manager.CountByClassifier(pattern));
    const std::int32_t place = count > 0 ? RandomGenerator::Below(count) : 0;
    machine.SetTarg(manager.GetByClassifier(pattern, static_cast<std::size_t>(place)));
}

HELP(AgentHandlers, IntegerRV_TOTL) =
    "Returns the number of agents of a class.  0 stands for any family, genus or species.";
std::int32_t AgentHandlers::IntegerRV_TOTL(VEXOMachine& machine) {
    const Classifier pattern = FetchClassifier(machine);
    return static_cast<std::int32_t>(AgentManager::Instance().CountByClassifier(pattern));
}

HELP(AgentHandlers, AgentRV_NCLS) =
    "Returns the next agent of a class after the previous one, and the first again after the last. "
    " 0 stands for any family, genus or species.  With @#NULL@ as previous it returns the first, "
    "and NULL when there is none at all.  See also @#PCLS@.";
AgentHandle AgentHandlers::AgentRV_NCLS(VEXOMachine& machine) {
    return FindNeighbour(machine, false);
}

HELP(AgentHandlers, AgentRV_PCLS) =
    "Returns the agent of a class that comes before the next one: @#NCLS@ backwards.";
AgentHandle AgentHandlers::AgentRV_PCLS(VEXOMachine& machine) {
    return FindNeighbour(machine, true);
}

HELP(AgentHandlers, IntegerRV_MOWS) = "Returns whether the lawn was cut last Sunday or not.";
std::int32_t AgentHandlers::IntegerRV_MOWS(VEXOMachine&) {
    constexpr std::size_t highGrass = 14;
    return AgentManager::Instance().CountByClassifier({2, 6, 1}) < highGrass ? 1 : 0;
}

HELP(AgentHandlers, IntegerRV_TOUC) =
    "Returns 1 if the two agents touch each other, otherwise 0.  Their whole pictures count, as "
    "boxes.";
std::int32_t AgentHandlers::IntegerRV_TOUC(VEXOMachine& machine) {
    const AgentHandle first = machine.FetchAgent();
    const AgentHandle second = machine.FetchAgent();
    return first.IsLive() && second.IsLive() && first.GetAgentReference().IsTouching(second);
}

HELP(AgentHandlers, IntegerRV_SEEE) =
    "Returns 1 if the first agent can see the second one, otherwise 0: it is within its range "
    "(@#RNGE@), and no wall is between them.";
std::int32_t AgentHandlers::IntegerRV_SEEE(VEXOMachine& machine) {
    const AgentHandle first = machine.FetchAgent();
    const AgentHandle second = machine.FetchAgent();
    return first.IsLive() && second.IsLive() && first.GetAgentReference().CanSee(second);
}

HELP(AgentHandlers, AgentRV_PNTR) =
    "Returns the pointer, the agent that follows the player's mouse.  It is also called the hand.";
AgentHandle AgentHandlers::AgentRV_PNTR(VEXOMachine&) {
    return PointerAgentHandle;
}

HELP(AgentHandlers, AgentRV_MIRL) =
    "Returns the creature that the player has selected, or @#NULL@.  The @#MIRL@ "
    "command selects one.";
AgentHandle AgentHandlers::AgentRV_MIRL(VEXOMachine&) {
    return World::Current()->GetSelectedCreature();
}

HELP(AgentHandlers, AgentRV_HELD) =
    "Returns the agent that @#TARG@ carries, or @#NULL@.  Of a vehicle it is one of the "
    "passengers at random; go through them with @#EPAS@.";
AgentHandle AgentHandlers::AgentRV_HELD(VEXOMachine& machine) {
    return RequireTarg(machine).GetCarried();
}

HELP(AgentHandlers, AgentRV_CARR) =
    "Returns the agent that carries @#TARG@, be it the hand, a creature or a vehicle, or @#NULL@.";
AgentHandle AgentHandlers::AgentRV_CARR(VEXOMachine& machine) {
    return RequireTarg(machine).GetCarrier();
}
