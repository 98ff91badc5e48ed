#include "script/handlers/pending/pending.h"

PENDING_COMMAND(GeneralHandlers, Command_TOLT, "")
PENDING_COMMAND(GeneralHandlers, Command_STOL, "")
PENDING_STRING(GeneralHandlers, StringRV_LTOS, "")
