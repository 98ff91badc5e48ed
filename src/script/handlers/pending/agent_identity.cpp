#include "script/handlers/pending/pending.h"

PENDING_COMMAND(AgentHandlers, Command_DELN, "")
PENDING_COMMAND(AgentHandlers, Command_HAND, "")
PENDING_COMMAND(AgentHandlers, Command_NAMN, "")
PENDING_INTEGER(
    AgentHandlers, IntegerRV_TYPE,
    "Determines the type of a variable. The type is one of the following:<br>0 - integer<br>1 - "
    "floating-point<br>2 - string<br>3 - simple agent<br>4 - pointer agent<br>5 - compound "
    "agent<br>6 - vehicle<br>7 - creature<br>8 - list<br>9 - blob (a serialised agent from "
    "@#TOBL@)<br>ERROR codes for agents:<br>-1 - NULL agent handle<br>-2 - Unknown agent - you "
    "should <i>never</i> get this")
PENDING_INTEGER(AgentHandlers, IntegerRV_MOWS,
                "Returns whether the lawn was cut last Sunday or not.")
PENDING_VARIABLE(
    AgentHandlers, Variable_NAME,
    "This is a named variable, similar to a @#GAME@ variable, only local to the target agent.  "
    "See also @#MAME@. The \"name\" of the variable is not limited to strings, but can be "
    "anything stored in a variable. i.e. integer, float, string, an agent, even a list.")
PENDING_VARIABLE(AgentHandlers, Variable_MAME, "")
PENDING_STRING(AgentHandlers, StringRV_HAND, "")
PENDING_AGENT(AgentHandlers, AgentRV_NCLS, "")
PENDING_AGENT(AgentHandlers, AgentRV_PCLS, "")
