#include "script/handlers/pending/pending.h"

PENDING_COMMAND(GeneralHandlers, Command_STRK, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_MUTE, "")
