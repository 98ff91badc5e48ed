#include "script/handlers/pending/pending.h"

PENDING_COMMAND(GeneralHandlers, Command_PSWD, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_NWLD, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_WNTI, "")
PENDING_STRING(GeneralHandlers, StringRV_WRLD, "")
PENDING_STRING(GeneralHandlers, StringRV_PSWD, "")
