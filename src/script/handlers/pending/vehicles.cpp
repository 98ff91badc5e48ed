#include "script/handlers/pending/pending.h"

PENDING_COMMAND(AgentHandlers, Command_EPAS, "")
PENDING_COMMAND(AgentHandlers, Command_CABN, "")
PENDING_COMMAND(AgentHandlers, Command_DPAS, "")
PENDING_COMMAND(AgentHandlers, Command_GPAS, "")
PENDING_COMMAND(AgentHandlers, Command_SPAS, "")
PENDING_COMMAND(AgentHandlers, Command_RPAS, "")
PENDING_COMMAND(AgentHandlers, Command_CABP, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_CABL, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_CABR, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_CABB, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_CABT, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_CABP, "")
