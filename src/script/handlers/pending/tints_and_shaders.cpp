#include "script/handlers/pending/pending.h"

PENDING_COMMAND(DisplayHandlers, Command_TNTC, "")
