#include "script/handlers/pending/pending.h"

PENDING_COMMAND(PortHandlers, Command_ECON, "")
PENDING_COMMAND(
    PortHandlers, Command_PRT_INEW,
    "Create a new input port on target. You should number input port ids starting at 0.  The "
    "message_num is the message that will be sent to the agent when a signal comes in through "
    "the input port. _P1_ of that message will contain the data value of the signal. The "
    "position of the port, relative to the agent, is given by x, y.")
PENDING_COMMAND(PortHandlers, Command_PRT_IZAP, "")
PENDING_COMMAND(PortHandlers, Command_PRT_ONEW, "")
PENDING_COMMAND(PortHandlers, Command_PRT_OZAP, "")
PENDING_COMMAND(
    PortHandlers, Command_PRT_JOIN,
    "Connect an output port on the source agent to an input port on the destination. An input "
    "may only be connected to one output at at time, but an output may feed any number of inputs.")
PENDING_COMMAND(PortHandlers, Command_PRT_SEND, "")
PENDING_COMMAND(PortHandlers, Command_PRT_BANG, "")
PENDING_COMMAND(
    PortHandlers, Command_PRT_KRAK,
    "Breaks a specific connection on a machine. If in_or_out is zero, it is an input port whose "
    "connection is broken, if it is an output port, then all inputs are disconnected.")
PENDING_INTEGER(PortHandlers, IntegerRV_PRT_ITOT, "")
PENDING_INTEGER(PortHandlers, IntegerRV_PRT_OTOT, "")
PENDING_INTEGER(
    PortHandlers, IntegerRV_PRT_FROM,
    "Returns the output port index on the source agent, feeding that input port on the @#TARG@ "
    "agent.<br>Return values are -ve for error.")
PENDING_STRING(PortHandlers, StringRV_PRT_NAME, "")
PENDING_AGENT(PortHandlers, AgentRV_PRT_FRMA, "")
