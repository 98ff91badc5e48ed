#include "agents/agent_manager.h"
#include "agents/script_event.h"
#include "foundation/numbers.h"
#include "foundation/this_game.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"
#include "script/scriptorium.h"

namespace {

// The event that a creature's permission to do something with an agent promises.
constexpr struct {
    std::int32_t permission;
    std::int32_t event;
} promisedEvents[] = {{Permission::activate1, ScriptEvent::activate1},
                      {Permission::activate2, ScriptEvent::activate2},
                      {Permission::deactivate, ScriptEvent::deactivate},
                      {Permission::hit, ScriptEvent::hit},
                      {Permission::eat, ScriptEvent::eat}};

bool HasPromisedScripts(const Agent& agent, std::int32_t permissions) {
    for (const auto& promise : promisedEvents) {
        Classifier script = agent.GetClassifier();
        script.event = static_cast<std::uint32_t>(promise.event);
        if ((permissions & promise.permission) && !Scriptorium::Current()->FindScript(script)) {
            return false;
        }
    }
    return true;
}

void SetImagePoint(VEXOMachine& machine, std::vector<Vector2> Agent::*points) {
    const Target target(machine);
    const std::int32_t pose = machine.FetchInteger();
    const std::int32_t x = machine.FetchInteger();
    const std::int32_t y = machine.FetchInteger();
    std::vector<Vector2>& all = (*target).*points;
    const Vector2 point{static_cast<float>(x), static_cast<float>(y)};
    if (pose == -1) {
        all.assign(all.size(), point);
    } else if (pose >= 0 && static_cast<std::size_t>(pose) < all.size()) {
        all[static_cast<std::size_t>(pose)] = point;
    } else {
        VEXOMachine::ThrowRunError(RunError::NoPickupPose);
    }
}

std::int32_t ChooseCoordinate(Vector2 point, std::int32_t xOrY) {
    return TruncToInt32(xOrY == 1 ? point.x : point.y);
}

}  // namespace

HELP(AgentHandlers, Command_ATTR) =
    "Sets the attributes of @#TARG@: the sum of these values, which the table @#Attribute Flags@ "
    "explains.<br>1 - Carryable<br>2 - Mouseable<br>4 - Activateable<br>8 - Greedy Cabin<br>16 - "
    "Invisible<br>32 - Floatable<br>64 - Suffer Collisions<br>128 - Suffer Physics<br>256 - Camera "
    "Shy<br>512 - Open Air Cabin<br>1024 - Rotatable<br>2048 - Presence<br>4096 - Restricted "
    "Cabin<br>8192 - Click Through<br>It is an error to give 64 to an agent that lies outside the "
    "rooms or in a wall; it has the attributes all the same.";
void AgentHandlers::Command_ATTR(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t attributes = machine.FetchInteger();
    Agent& agent = *target;
    if (!agent.SetAttributes(attributes)) {
        const Vector2 place = agent.GetPosition();
        VEXOMachine::ThrowRunError(RunError::OutsideRooms, double{place.x}, double{place.y});
    }
}

HELP(AgentHandlers,
     IntegerRV_ATTR) = "Returns the attributes of @#TARG@, as the @#ATTR@ command sets them.";
std::int32_t AgentHandlers::IntegerRV_ATTR(VEXOMachine& machine) {
    return RequireTarg(machine).attributes;
}

HELP(AgentHandlers, Command_IMSK) =
    "Sets which raw input events @#TARG@ gets, wherever the mouse is: the sum of the values of the "
    "scripts that are to run.<br>1 - @#Raw Key Down@<br>2 - @#Raw Key Up@<br>4 - @#Raw Mouse "
    "Move@<br>8 - @#Raw Mouse Down@<br>16 - @#Raw Mouse Up@<br>32 - @#Raw Mouse Wheel@<br>64 - "
    "@#Raw Translated Char@";
void AgentHandlers::Command_IMSK(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t mask = machine.FetchInteger();
    (*target).inputMask = mask;
}

HELP(AgentHandlers, IntegerRV_IMSK) =
    "Returns which raw input events @#TARG@ gets, as the @#IMSK@ command sets them.";
std::int32_t AgentHandlers::IntegerRV_IMSK(VEXOMachine& machine) {
    return RequireTarg(machine).inputMask;
}

HELP(AgentHandlers, Command_BHVR) =
    "Sets what creatures may do to @#TARG@: the sum of these values, which are also in the table "
    "@#Creature Permissions@.<br>1 - activate 1<br>2 - "
    "activate 2<br>4 - deactivate<br>8 - hit<br>16 - eat<br>32 - pick up<br>It is an error when "
    "the agent has no script for something that it permits, other than to be picked up.";
void AgentHandlers::Command_BHVR(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t permissions = machine.FetchInteger();
    Agent& agent = *target;
    if (thisGame.dialect != Dialect::Village && !HasPromisedScripts(agent, permissions)) {
        VEXOMachine::ThrowRunError(RunError::NoScriptToPermit, permissions);
    }
    agent.permissions = permissions;
}

HELP(AgentHandlers,
     IntegerRV_BHVR) = "Returns what creatures may do to @#TARG@, as the @#BHVR@ command sets it.";
std::int32_t AgentHandlers::IntegerRV_BHVR(VEXOMachine& machine) {
    return RequireTarg(machine).permissions;
}

HELP(AgentHandlers, Command_CLAC) =
    "Sets the message that @#TARG@ gets when it is clicked (see @#Message Numbers@); -1 for none.  "
    "New agents have 0, activate 1.  @#CLIK@ gives several messages in turn instead.  Only "
    "agents that are @#Activateable@ (@#ATTR@ 4) are clicked.";
void AgentHandlers::Command_CLAC(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t message = machine.FetchInteger();
    Agent& agent = *target;
    agent.clickAction = message;
    agent.clickStep = -1;
}

HELP(AgentHandlers, IntegerRV_CLAC) =
    "Returns the message that @#TARG@ gets when it is clicked, as the @#CLAC@ command sets it.  -2 "
    "when @#CLIK@ has set several.";
std::int32_t AgentHandlers::IntegerRV_CLAC(VEXOMachine& machine) {
    const Agent& agent = RequireTarg(machine);
    return agent.clickStep == -1 ? agent.clickAction : -2;
}

HELP(AgentHandlers, Command_CLIK) =
    "Sets three messages that @#TARG@ gets in turn when it is clicked (see @#Message Numbers@).  "
    "-1 leaves one out; three times -1 makes clicks do nothing.  See also @#CLAC@.";
void AgentHandlers::Command_CLIK(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t first = machine.FetchInteger();
    const std::int32_t second = machine.FetchInteger();
    const std::int32_t third = machine.FetchInteger();
    Agent& agent = *target;
    if (first == -1 && second == -1 && third == -1) {
        agent.clickAction = -1;
        agent.clickStep = -1;
    } else {
        agent.clickStep = 0;
        agent.clickMessages = {first, second, third};
    }
}

HELP(AgentHandlers, IntegerRV_CLIK) =
    "Returns what @#CLIK@ has set for @#TARG@: 1 to 3 for which_value give the three messages, 0 "
    "gives the number of the one that the next click sends.  -2 when @#CLAC@ was used instead.";
std::int32_t AgentHandlers::IntegerRV_CLIK(VEXOMachine& machine) {
    const std::int32_t which = machine.FetchInteger();
    const Agent& agent = RequireTarg(machine);
    if (which < 0 || which > 3) VEXOMachine::ThrowRunError(RunError::NoClickAction);
    if (agent.clickStep == -1) return which == 0 && agent.clickAction == -2 ? -1 : -2;
    return which == 0 ? agent.clickStep + 1
                      : agent.clickMessages[static_cast<std::size_t>(which - 1)];
}

HELP(AgentHandlers, IntegerRV_TICK) =
    "Returns how many ticks pass between two timer events of @#TARG@, as the @#TICK@ command sets "
    "it.  0 when its timer is off.";
std::int32_t AgentHandlers::IntegerRV_TICK(VEXOMachine& machine) {
    return RequireTarg(machine).timerRate;
}

HELP(AgentHandlers, IntegerRV_UNID) =
    "Returns the unique id of @#TARG@.  @#AGNT@ finds the agent by it.  To remember an agent, keep "
    "the agent itself in a variable: ids are for tools, and change when an agent is exported.";
std::int32_t AgentHandlers::IntegerRV_UNID(VEXOMachine& machine) {
    return RequireTarg(machine).GetUniqueId();
}

HELP(AgentHandlers, AgentRV_AGNT) =
    "Returns the agent with that unique id (@#UNID@), or @#NULL@ if there is none any more.";
AgentHandle AgentHandlers::AgentRV_AGNT(VEXOMachine& machine) {
    const std::int32_t id = machine.FetchInteger();
    return AgentManager::Instance().FindAgentByUniqueId(static_cast<std::uint32_t>(id));
}

HELP(AgentHandlers, IntegerRV_FMLY) =
    "Returns the family of @#TARG@, the first number of its class.  See also @#GNUS@ and @#SPCS@.";
std::int32_t AgentHandlers::IntegerRV_FMLY(VEXOMachine& machine) {
    return RequireTarg(machine).GetFamily();
}

HELP(AgentHandlers, IntegerRV_GNUS) =
    "Returns the genus of @#TARG@, the second number of its class.  See also @#FMLY@ and @#SPCS@.";
std::int32_t AgentHandlers::IntegerRV_GNUS(VEXOMachine& machine) {
    return RequireTarg(machine).GetGenus();
}

HELP(AgentHandlers, IntegerRV_SPCS) =
    "Returns the species of @#TARG@, the third number of its class.  See also @#FMLY@ and "
    "@#GNUS@.";
std::int32_t AgentHandlers::IntegerRV_SPCS(VEXOMachine& machine) {
    return static_cast<std::int32_t>(RequireTarg(machine).GetClassifier().species);
}

HELP(AgentHandlers, Command_PLNE) =
    "Sets the plane of @#TARG@: agents with a higher plane are in front.  All parts of a compound "
    "agent follow it; nothing happens while another @#PART@ than 0 is chosen.";
void AgentHandlers::Command_PLNE(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t plane = machine.FetchInteger();
    (*target).SetPlane(plane, machine.GetPart());
}

HELP(AgentHandlers, IntegerRV_PLNE) =
    "Returns the plane of @#TARG@, or that of its current @#PART@, which is relative to it.";
std::int32_t AgentHandlers::IntegerRV_PLNE(VEXOMachine& machine) {
    return RequireTarg(machine).GetPlane(machine.GetPart());
}

HELP(AgentHandlers, Command_PUPT) =
    "Sets the point of @#TARG@ at which it holds what it carries, in pixels from its top left "
    "corner, for one pose or with -1 for all.  The pose is counted from the first image that the "
    "agent was made with.  See also @#PUHL@.";
void AgentHandlers::Command_PUPT(VEXOMachine& machine) {
    SetImagePoint(machine, &Agent::pickupPoints);
}

HELP(AgentHandlers, Command_PUHL) =
    "Sets the point at which @#TARG@ is held when it is carried, in pixels from its top left "
    "corner, for one pose or with -1 for all.  The pose is counted from the first image that the "
    "agent was made with.  See also @#PUPT@.";
void AgentHandlers::Command_PUHL(VEXOMachine& machine) {
    SetImagePoint(machine, &Agent::handlePoints);
}

HELP(AgentHandlers, IntegerRV_PUPT) =
    "Returns x (1) or y (2) of the point at which @#TARG@ holds what it carries, for a pose, or "
    "with -1 for the current one.  0 where the @#PUPT@ command set none.";
std::int32_t AgentHandlers::IntegerRV_PUPT(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t pose = machine.FetchInteger();
    const std::int32_t xOrY = machine.FetchInteger();
    return ChooseCoordinate((*target).GetPickupPoint(pose, true), xOrY);
}

HELP(AgentHandlers, IntegerRV_PUHL) =
    "Returns x (1) or y (2) of the point at which @#TARG@ is held when it is carried, for a pose, "
    "or with -1 for the current one.  Where the @#PUHL@ command set none, that is in the middle "
    "and a quarter from the top.";
std::int32_t AgentHandlers::IntegerRV_PUHL(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t pose = machine.FetchInteger();
    const std::int32_t xOrY = machine.FetchInteger();
    return ChooseCoordinate((*target).GetHandlePoint(pose), xOrY);
}
