#include "script/handlers/pending/pending.h"

PENDING_COMMAND(CompoundHandlers, Command_PTXT, "")
PENDING_COMMAND(CompoundHandlers, Command_SCAM, "")
PENDING_COMMAND(CompoundHandlers, Command_FCUS, "")
PENDING_COMMAND(CompoundHandlers, Command_GRPL, "")
PENDING_COMMAND(CompoundHandlers, Command_GRPV, "")
PENDING_COMMAND(CompoundHandlers, Command_FRMT, "")
PENDING_COMMAND(CompoundHandlers, Command_PAGE, "")
PENDING_INTEGER(CompoundHandlers, IntegerRV_PAGE, "")
PENDING_INTEGER(CompoundHandlers, IntegerRV_NPGS, "")
PENDING_INTEGER(CompoundHandlers, IntegerRV_PART, "")
PENDING_STRING(CompoundHandlers, StringRV_PTXT, "")
