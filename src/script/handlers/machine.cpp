#include "script/handlers/handlers.h"
#include "script/vexo_machine.h"

HELP(MachineHandlers, Command_TARG) =
    "Makes the agent @#TARG@, on which most agent commands act.  It may be @#NULL@.";
void MachineHandlers::Command_TARG(VEXOMachine& machine) {
    machine.SetTarg(machine.FetchAgent());
}

HELP(MachineHandlers, AgentRV_TARG) =
    "Returns the target agent, on which most agent commands act.  A script starts with @#OWNR@ as "
    "its target.  @#NULL@ when there is none, or when it has been killed.";
AgentHandle MachineHandlers::AgentRV_TARG(VEXOMachine& machine) {
    return machine.GetTarg();
}

HELP(MachineHandlers, AgentRV_OWNR) =
    "Returns the agent whose script is running.  @#NULL@ for injected scripts without an owner.";
AgentHandle MachineHandlers::AgentRV_OWNR(VEXOMachine& machine) {
    return machine.GetOwner();
}

HELP(MachineHandlers, AgentRV_IT) =
    "Returns the agent on which the creature @#OWNR@ had its attention when the script started, "
    "which may differ from where it is now.  @#NULL@ in scripts of other agents.";
AgentHandle MachineHandlers::AgentRV_IT(VEXOMachine& machine) {
    return machine.GetIt();
}

HELP(MachineHandlers, Variable_FROM) =
    "If we're processing a message, this is the @#OWNR@ who sent the message.  @#NULL@ if the "
    "message was sent from an injected script or an install script.  If the message was sent "
    "over the network using @#NET: WRIT@, then this contains the user id of the sender, as a "
    "string.";
VEXOVar& MachineHandlers::Variable_FROM(VEXOMachine& machine) {
    return machine.GetFrom();
}

VEXOVar& MachineHandlers::Variable_VA(VEXOMachine& machine) {
    return machine.GetLocal(machine.GetVariableNumber());
}

HELP(MachineHandlers, Variable_P1) =
    "The first parameter sent to the script, for example with @#MESG WRT+@ or @#CALL@.  0 when the "
    "event has none.";
VEXOVar& MachineHandlers::Variable_P1(VEXOMachine& machine) {
    return machine.GetP1();
}

HELP(MachineHandlers, Variable_P2) =
    "The second parameter sent to the script, for example with @#MESG WRT+@ or @#CALL@.  0 when "
    "the event has none.";
VEXOVar& MachineHandlers::Variable_P2(VEXOMachine& machine) {
    return machine.GetP2();
}

HELP(MachineHandlers, Command_LOCK) =
    "Keeps other events from interrupting this script, until it ends or comes to @#UNLK@.  Events "
    "that arrive meanwhile are lost.";
void MachineHandlers::Command_LOCK(VEXOMachine& machine) {
    machine.SetLock(true);
}

HELP(MachineHandlers,
     Command_UNLK) = "Ends the effect of @#LOCK@: other events may interrupt this script again.";
void MachineHandlers::Command_UNLK(VEXOMachine& machine) {
    machine.SetLock(false);
}
