#include "script/handlers/pending/pending.h"

PENDING_COMMAND(AgentHandlers, Command_TOBL, "")
PENDING_AGENT(AgentHandlers, AgentRV_TWIN, "")
PENDING_AGENT(AgentHandlers, AgentRV_FRBL, "")
