#include "script/handlers/pending/pending.h"

PENDING_COMMAND(GeneralHandlers, Command_SAVE, "")
PENDING_COMMAND(GeneralHandlers, Command_LOAD, "")
PENDING_COMMAND(GeneralHandlers, Command_DELW, "")
PENDING_COMMAND(GeneralHandlers, Command_QUIT, "")
PENDING_COMMAND(GeneralHandlers, Command_WRLD, "")
PENDING_COMMAND(GeneralHandlers, Command_PSWD, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_NWLD, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_WNTI, "")
PENDING_STRING(GeneralHandlers, StringRV_WRLD, "")
PENDING_STRING(GeneralHandlers, StringRV_PSWD, "")
PENDING_STRING(GeneralHandlers, StringRV_FVWM, "")
