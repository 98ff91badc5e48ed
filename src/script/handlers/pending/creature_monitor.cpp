#include "script/handlers/pending/pending.h"

PENDING_COMMAND(MonitorHandlers, Command_MON_INSQ, "")
PENDING_COMMAND(MonitorHandlers, Command_MON_KNOW, "")
