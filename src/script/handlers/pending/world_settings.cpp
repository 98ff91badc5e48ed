#include "script/handlers/pending/pending.h"

PENDING_COMMAND(GeneralHandlers, Command_WPAU, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_WPAU, "")
PENDING_STRING(GeneralHandlers, StringRV_WNAM, "")
PENDING_STRING(GeneralHandlers, StringRV_WUID, "")
