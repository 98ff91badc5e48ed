#include "script/handlers/pending/pending.h"

PENDING_INTEGER(DebugHandlers, IntegerRV_PAWS, "")
PENDING_INTEGER(DebugHandlers, IntegerRV_CODF, "")
PENDING_INTEGER(DebugHandlers, IntegerRV_CODG, "")
PENDING_INTEGER(DebugHandlers, IntegerRV_CODS, "")
PENDING_INTEGER(DebugHandlers, IntegerRV_CODE, "")
PENDING_INTEGER(DebugHandlers, IntegerRV_CODP, "")
PENDING_INTEGER(DebugHandlers, IntegerRV_HEAP, "")
PENDING_STRING(DebugHandlers, StringRV_DBGHash, "")
PENDING_STRING(DebugHandlers, StringRV_DBGA, "")
PENDING_AGENT(DebugHandlers, AgentRV_TACK, "")
PENDING_COMMAND(DebugHandlers, Command_DBG_PAWS, "")
PENDING_COMMAND(DebugHandlers, Command_DBG_PLAY, "")
PENDING_COMMAND(DebugHandlers, Command_DBG_TOCK, "")
PENDING_COMMAND(DebugHandlers, Command_DBG_FLSH, "")
PENDING_COMMAND(DebugHandlers, Command_DBG_POLL, "")
PENDING_COMMAND(DebugHandlers, Command_DBG_OUTV, "")
PENDING_COMMAND(DebugHandlers, Command_DBG_OUTS, "")
PENDING_COMMAND(
    DebugHandlers, Command_DBG_ASRT,
    "Confirms that a condition is true.  If it isn't, it displays a runtime error dialog.  "
    "Conditions are evaluated the same as for @#DOIF@.")
PENDING_COMMAND(DebugHandlers, Command_DBG_WTIK, "")
PENDING_COMMAND(DebugHandlers, Command_DBG_TACK, "")
PENDING_COMMAND(DebugHandlers, Command_DBG_CTAG, "")
PENDING_COMMAND(DebugHandlers, Command_DBG_OUTM, "")
PENDING_COMMAND(DebugHandlers, Command_DBG_METL, "")
PENDING_COMMAND(DebugHandlers, Command_DBG_SHDR, "")
