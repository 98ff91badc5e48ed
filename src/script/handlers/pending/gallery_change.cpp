#include "script/handlers/pending/pending.h"

PENDING_COMMAND(AgentHandlers, Command_GALL, "")
PENDING_COMMAND(AgentHandlers, Command_GALT, "")
PENDING_STRING(AgentHandlers, StringRV_GALL, "")
