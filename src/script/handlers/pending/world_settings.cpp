#include "script/handlers/pending/pending.h"

PENDING_COMMAND(GeneralHandlers, Command_WPAU, "")
PENDING_COMMAND(GeneralHandlers, Command_REAF, "")
PENDING_COMMAND(GeneralHandlers, Command_BANG, "")
PENDING_COMMAND(GeneralHandlers, Command_BUZZ, "")
PENDING_COMMAND(GeneralHandlers, Command_WSPD, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_VMNR, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_VMJR, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_WPAU, "")
PENDING_INTEGER(
    GeneralHandlers, IntegerRV_RTIM,
    "Returns the current real world time.  This is measured in seconds since midnight, 1 January "
    "1970 in UTC. To display, use @#RTIF@.")
PENDING_INTEGER(GeneralHandlers, IntegerRV_DAYT, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_MONT, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_RACE, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_SCOL, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_MSEC, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_BUZZ, "")
PENDING_INTEGER(
    GeneralHandlers, IntegerRV_WSPD,
    "Returns the speed interval set by @#WSPD@.  50 is normal speed; the speed multiplier is 50 "
    "/ WSPD.  The target real-time interval between ticks is @#BUZZ@ multiplied by WSPD / 50 "
    "milliseconds.")
PENDING_FLOAT(GeneralHandlers, FloatRV_PACE, "")
PENDING_STRING(GeneralHandlers, StringRV_WNAM, "")
PENDING_STRING(GeneralHandlers, StringRV_GNAM, "")
PENDING_STRING(GeneralHandlers, StringRV_WUID, "")
PENDING_STRING(GeneralHandlers, StringRV_RTIF, "")
