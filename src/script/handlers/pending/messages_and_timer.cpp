#include "script/handlers/pending/pending.h"

PENDING_COMMAND(AgentHandlers, Command_KILL, "")
PENDING_COMMAND(AgentHandlers, Command_TICK, "")
PENDING_COMMAND(AgentHandlers, Command_CALL, "")
PENDING_COMMAND(AgentHandlers, Command_MESG_WRIT, "")
PENDING_COMMAND(
    AgentHandlers, Command_MESG_WRTPlus,
    "Send a message with parameters to another agent.  Waits delay ticks before sending the "
    "message.  The message_id is from the table of @#Message Numbers@.")
