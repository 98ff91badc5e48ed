#include "script/handlers/pending/pending.h"

PENDING_COMMAND(AgentHandlers, Command_FRIC, "")
PENDING_COMMAND(AgentHandlers, Command_ACCG, "")
PENDING_COMMAND(AgentHandlers, Command_ELAS, "")
PENDING_COMMAND(AgentHandlers, Command_AERO, "")
PENDING_COMMAND(AgentHandlers, Command_RNGE, "")
PENDING_COMMAND(AgentHandlers, Command_VELO, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_FALL, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_TMVT, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_TMVB, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_TMVF, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_MOVS, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_FRIC, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_WALL, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_PERM, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_AERO, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_ELAS, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_LEFT, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_RGHT, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_UP, "")
PENDING_VARIABLE(
    AgentHandlers, Variable_VELX,
    "Horizontal velocity in pixels per tick.  When read, the value is rounded to the nearest "
    "whole number.  See also @#FVLX@ for a version that returns a float.")
PENDING_VARIABLE(AgentHandlers, Variable_VELY, "")
PENDING_VARIABLE(AgentHandlers, Variable_AVAR, "")
PENDING_FLOAT(AgentHandlers, FloatRV_ACCG, "")
PENDING_FLOAT(AgentHandlers, FloatRV_RNGE, "")
PENDING_FLOAT(AgentHandlers, FloatRV_OBST, "")
PENDING_FLOAT(AgentHandlers, FloatRV_FLTX, "")
PENDING_FLOAT(AgentHandlers, FloatRV_FLTY, "")
PENDING_FLOAT(
    AgentHandlers, FloatRV_FVLX,
    "Returns the exact horizontal velocity in pixels per tick, as a floating point value.  The "
    "@#VELX@ variable rounds this to a whole number when read.")
PENDING_FLOAT(AgentHandlers, FloatRV_FVLY, "")
