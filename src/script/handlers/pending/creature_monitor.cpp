#include "script/handlers/pending/pending.h"

PENDING_COMMAND(MonitorHandlers, Command_MON_OPEN, "")
PENDING_COMMAND(MonitorHandlers, Command_MON_SHUT, "")
PENDING_COMMAND(MonitorHandlers, Command_MON_EVNT, "")
PENDING_COMMAND(MonitorHandlers, Command_MON_CHEM, "")
PENDING_COMMAND(MonitorHandlers, Command_MON_INSQ, "")
PENDING_COMMAND(MonitorHandlers, Command_MON_KNOW, "")
PENDING_INTEGER(
    MonitorHandlers, IntegerRV_MON_SESN,
    "Returns the target creature's monitor session number, or 0 if monitoring is off. Use "
    "<tt>OUTV MON: SESN</tt> to print it. If the session number changes, start the next @#MON: "
    "EVNT@ read with a cursor of 0.")
