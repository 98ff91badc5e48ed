#include "script/handlers/pending/pending.h"

PENDING_COMMAND(AgentHandlers, Command_VOIS, "")
PENDING_COMMAND(AgentHandlers, Command_VOIC, "")
PENDING_COMMAND(AgentHandlers, Command_SEZZ, "")
PENDING_STRING(AgentHandlers, StringRV_VOIS, "")
