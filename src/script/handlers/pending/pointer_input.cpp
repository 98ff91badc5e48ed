#include "script/handlers/pending/pending.h"

PENDING_COMMAND(AgentHandlers, Command_MOUS, "")
PENDING_COMMAND(AgentHandlers, Command_PURE, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_PURE, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_HOTP, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_HOTA, "")
PENDING_AGENT(AgentHandlers, AgentRV_HOTS, "")
PENDING_AGENT(
    AgentHandlers, AgentRV_HOTR,
    "As @#HOTS@, but also finds agents with the click through attribute (8192), which the "
    "pointer itself passes over.  Use it in tools that must still reach such agents.")
