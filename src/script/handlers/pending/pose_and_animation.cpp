#include "script/handlers/pending/pending.h"

PENDING_COMMAND(
    AgentHandlers, Command_ANIM,
    "Specify a list of @#POSE@s such as [1 2 3] to animate the current agent/part.  Put 255 at "
    "the end to continually loop.  The first number after the 255 is an index into the animation "
    "string where the looping restarts from - this defaults to 0 if not specified.  e.g. [0 1 2 "
    "10 11 12 255 3] would loop just the 10, 11, 12 section.")
PENDING_COMMAND(AgentHandlers, Command_OVER, "")
PENDING_COMMAND(AgentHandlers, Command_POSE, "")
PENDING_COMMAND(AgentHandlers, Command_BASE, "")
PENDING_COMMAND(AgentHandlers, Command_PART, "")
PENDING_COMMAND(AgentHandlers, Command_ANMS, "")
PENDING_COMMAND(AgentHandlers, Command_ANMR, "")
PENDING_COMMAND(AgentHandlers, Command_FRAT, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_BASE, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_ABBA, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_PNXT, "")
