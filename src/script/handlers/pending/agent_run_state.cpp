#include "script/handlers/pending/pending.h"

PENDING_COMMAND(AgentHandlers, Command_PAUS, "")
PENDING_COMMAND(AgentHandlers, Command_STPT, "")
PENDING_COMMAND(AgentHandlers, Command_FREL, "")
PENDING_COMMAND(AgentHandlers, Command_NEWC, "")
PENDING_COMMAND(AgentHandlers, Command_CABW, "")
PENDING_COMMAND(AgentHandlers, Command_CABV, "")
PENDING_COMMAND(AgentHandlers, Command_DROP, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_PAUS, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_CABV, "")
PENDING_AGENT(AgentHandlers, AgentRV_FREL, "")
