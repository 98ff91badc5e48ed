#include "script/handlers/pending/pending.h"

PENDING_COMMAND(MachineHandlers, Command_TARG, "")
PENDING_COMMAND(MachineHandlers, Command_LOCK, "")
PENDING_COMMAND(MachineHandlers, Command_UNLK, "")
PENDING_NUMBERED(MachineHandlers, Variable_VA)
PENDING_VARIABLE(MachineHandlers, Variable_P1, "")
PENDING_VARIABLE(MachineHandlers, Variable_P2, "")
PENDING_VARIABLE(
    MachineHandlers, Variable_FROM,
    "If we're processing a message, this is the @#OWNR@ who sent the message.  @#NULL@ if the "
    "message was sent from an injected script or an install script.  If the message was sent "
    "over the network using @#NET: WRIT@, then this contains the user id of the sender, as a "
    "string.")
PENDING_AGENT(MachineHandlers, AgentRV_TARG, "")
PENDING_AGENT(MachineHandlers, AgentRV_OWNR, "")
PENDING_AGENT(MachineHandlers, AgentRV_IT, "")
