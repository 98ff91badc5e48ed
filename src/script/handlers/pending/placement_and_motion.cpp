#include "script/handlers/pending/pending.h"

PENDING_COMMAND(AgentHandlers, Command_MVTO, "")
PENDING_COMMAND(AgentHandlers, Command_MVSF, "")
PENDING_COMMAND(AgentHandlers, Command_MVBY, "")
PENDING_COMMAND(AgentHandlers, Command_PERM, "")
PENDING_COMMAND(AgentHandlers, Command_FLTO, "")
PENDING_COMMAND(AgentHandlers, Command_CORE, "")
PENDING_COMMAND(AgentHandlers, Command_DCOR, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_TCOR, "")
PENDING_STRING(
    AgentHandlers, StringRV_CORE,
    "Returns the physical core bounding box of the object TARG as a space-separated string in "
    "the order: topY bottomY leftX rightX.  See also the @#CORE@ command.")
