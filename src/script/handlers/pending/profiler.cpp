#include "script/handlers/pending/pending.h"

PENDING_COMMAND(DebugHandlers, Command_DBG_PROF, "")
PENDING_COMMAND(DebugHandlers, Command_DBG_CPRO, "")
PENDING_COMMAND(DebugHandlers, Command_DBG_SPRO, "")
