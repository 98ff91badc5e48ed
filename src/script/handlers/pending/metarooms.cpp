#include "script/handlers/pending/pending.h"

PENDING_COMMAND(MapHandlers, Command_META, "")
PENDING_COMMAND(MapHandlers, Command_BKGD, "")
PENDING_INTEGER(MapHandlers, IntegerRV_META, "")
PENDING_STRING(MapHandlers, StringRV_BKGD, "")
