#include "script/handlers/pending/pending.h"

PENDING_COMMAND(CreatureHandlers, Command_FORF, "")
PENDING_COMMAND(CreatureHandlers, Command_LIKE, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_METS, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_ORGN, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_ORGI, "")
PENDING_FLOAT(CreatureHandlers, FloatRV_ORGF, "")
