#include "script/handlers/pending/pending.h"

PENDING_COMMAND(DebugHandlers, Command_DBG_METL, "")
