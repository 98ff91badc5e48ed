#include "script/handlers/pending/pending.h"

PENDING_COMMAND(AgentHandlers, Command_STAR, "")
PENDING_COMMAND(AgentHandlers, Command_RTAR, "")
PENDING_COMMAND(AgentHandlers, Command_TTAR, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_TOTL, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_TOUC, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_SEEE, "")
PENDING_AGENT(AgentHandlers, AgentRV_PNTR, "")
PENDING_AGENT(AgentHandlers, AgentRV_MIRL, "")
PENDING_AGENT(AgentHandlers, AgentRV_HELD, "")
PENDING_AGENT(AgentHandlers, AgentRV_CARR, "")
