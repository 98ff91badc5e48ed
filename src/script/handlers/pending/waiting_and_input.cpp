#include "script/handlers/pending/pending.h"

PENDING_INTEGER(GeneralHandlers, IntegerRV_KEYD, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_MOPX, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_MOPY, "")
PENDING_FLOAT(GeneralHandlers, FloatRV_MOVX, "")
PENDING_FLOAT(GeneralHandlers, FloatRV_MOVY, "")
