#include "script/handlers/pending/pending.h"

PENDING_COMMAND(CreatureHandlers, Command_SAYN, "")
PENDING_COMMAND(CreatureHandlers, Command_DRIV, "")
PENDING_COMMAND(CreatureHandlers, Command_SPNL, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_INSHash, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_BRAT, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_BRDC, "")
