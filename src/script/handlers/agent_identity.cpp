#include "agents/agent_manager.h"
#include "agents/pointer_agent.h"
#include "creature/creature.h"
#include "creature/creature_faculty_interface.h"
#include "creature/linguistic_faculty.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

namespace {

std::int32_t TypeOfAgent(const AgentHandle& handle) {
    if (!handle.IsLive()) return -1;
    const HandledAgent& agent = *handle.GetIdentity();
    if (agent.HasType(creatureAgentBit)) return 7;
    if (agent.HasType(vehicleBit)) return 6;
    if (agent.HasType(compoundAgentBit)) return 5;
    if (agent.HasType(pointerAgentBit)) return 4;
    if (agent.HasType(simpleAgentBit)) return 3;
    return -2;
}

}  // namespace

HELP(AgentHandlers, IntegerRV_TYPE) =
    "Determines the type of a variable. The type is one of the following:<br>0 - integer<br>1 - "
    "floating-point<br>2 - string<br>3 - simple agent<br>4 - pointer agent<br>5 - compound "
    "agent<br>6 - vehicle<br>7 - creature<br>8 - list<br>9 - blob (a serialised agent from "
    "@#TOBL@)<br>ERROR codes for agents:<br>-1 - NULL agent handle<br>-2 - Unknown agent - you "
    "should <i>never</i> get this";
std::int32_t AgentHandlers::IntegerRV_TYPE(VEXOMachine& machine) {
    VEXOVar value;
    machine.FetchVariable(value);
    switch (value.GetKind()) {
        case VEXOVar::Kind::Float:
            return 1;
        case VEXOVar::Kind::String:
            return 2;
        case VEXOVar::Kind::Agent:
            return TypeOfAgent(value.GetAgentHandle());
        case VEXOVar::Kind::List:
            return 8;
        case VEXOVar::Kind::Blob:
            return 9;
        default:
            return 0;
    }
}

HELP(AgentHandlers, Variable_NAME) =
    "This is a named variable, similar to a @#GAME@ variable, only local to the target agent.  "
    "See also @#MAME@. The \"name\" of the variable is not limited to strings, but can be "
    "anything stored in a variable. i.e. integer, float, string, an agent, even a list.";
VEXOVar& AgentHandlers::Variable_NAME(VEXOMachine& machine) {
    VEXOVar name;
    machine.FetchVariable(name);
    Agent& agent = RequireTarg(machine);
    machine.MarkNamedVariable();
    return agent.GetNamedVariable(name);
}

HELP(AgentHandlers,
     Variable_MAME) = "This is a named variable of @#OWNR@: what @#NAME@ is for @#TARG@.";
VEXOVar& AgentHandlers::Variable_MAME(VEXOMachine& machine) {
    VEXOVar name;
    machine.FetchVariable(name);
    Agent& agent = RequireOwner(machine);
    machine.MarkNamedVariable();
    return agent.GetNamedVariable(name);
}

HELP(AgentHandlers, Variable_AVAR) =
    "This is a variable of any agent by its number, 0 to 99: AVAR @#TARG@ 5 is OV05.";
VEXOVar& AgentHandlers::Variable_AVAR(VEXOMachine& machine) {
    const AgentHandle agent = machine.FetchAgent();
    const std::int32_t index = machine.FetchInteger();
    if (!agent.IsLive()) VEXOMachine::ThrowInvalidAgentHandle(RunError::NoAgent);
    auto& variables = agent.GetAgentReference().objectVariables;
    if (index < 0 || static_cast<std::size_t>(index) >= variables.size()) {
        VEXOMachine::ThrowRunError(RunError::OutOfRange);
    }
    machine.MarkPlainVariable();  // whatever the operands were
    return variables[static_cast<std::size_t>(index)];
}

HELP(AgentHandlers, Command_DELN) =
    "Deletes a @#NAME@ variable of @#TARG@.  Nothing happens if there is none of that name.";
void AgentHandlers::Command_DELN(VEXOMachine& machine) {
    VEXOVar name;
    machine.FetchVariable(name);
    RequireTarg(machine).namedVariables.erase(name);
}

HELP(AgentHandlers, Command_NAMN) =
    "Steps a variable to the next name that @#TARG@ has a @#NAME@ variable for.  Begin with an "
    "empty string; after the last name it is empty again.";
void AgentHandlers::Command_NAMN(VEXOMachine& machine) {
    VEXOVar& name = machine.FetchVariableReference();
    RequireTarg(machine).NextNamedVariable(name);
}

HELP(AgentHandlers, StringRV_HAND) =
    "Returns what creatures call the hand (@#PNTR@).  The @#HAND@ command sets it.";
void AgentHandlers::StringRV_HAND(VEXOMachine&, std::string& result) {
    result = PointerAgentHandle.GetPointerAgentReference().handName;
}

HELP(AgentHandlers, Command_HAND) =
    "Names the hand (@#PNTR@).  Creatures that call it by its old name take up the new one.";
void AgentHandlers::Command_HAND(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    std::string& current = PointerAgentHandle.GetPointerAgentReference().handName;
    if (name == current) return;
    for (const AgentHandle& creature : AgentManager::Instance().GetCreatures()) {
        if (creature.IsLive())
            creature.GetCreatureReference().GetLinguisticFaculty().RenameHand(current, name);
    }
    current = name;
}
