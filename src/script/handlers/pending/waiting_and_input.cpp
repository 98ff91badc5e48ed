#include "script/handlers/pending/pending.h"

PENDING_COMMAND(GeneralHandlers, Command_WAIT, "")
PENDING_INTEGER(
    GeneralHandlers, IntegerRV_RAND,
    "Returns a random integer between value1 and value2 inclusive of both values.  You can use "
    "negative values, and have them either way round.")
PENDING_INTEGER(GeneralHandlers, IntegerRV_KEYD, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_MOPX, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_MOPY, "")
PENDING_FLOAT(GeneralHandlers, FloatRV_RNDF, "")
PENDING_FLOAT(GeneralHandlers, FloatRV_MOVX, "")
PENDING_FLOAT(GeneralHandlers, FloatRV_MOVY, "")
