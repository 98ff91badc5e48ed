#include "script/handlers/pending/pending.h"

PENDING_COMMAND(GeneralHandlers, Command_FILE_OOPE, "")
PENDING_COMMAND(GeneralHandlers, Command_FILE_OCLO, "")
PENDING_COMMAND(GeneralHandlers, Command_FILE_OFLU, "")
PENDING_COMMAND(GeneralHandlers, Command_FILE_IOPE, "")
PENDING_COMMAND(GeneralHandlers, Command_FILE_ICLO, "")
PENDING_COMMAND(GeneralHandlers, Command_FILE_JDEL, "")
PENDING_COMMAND(GeneralHandlers, Command_FILE_GLOB, "")
PENDING_COMMAND(GeneralHandlers, Command_FILE_EXEC, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_FILE_EXST, "")
