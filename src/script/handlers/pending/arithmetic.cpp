#include "script/handlers/pending/pending.h"

PENDING_COMMAND(GeneralHandlers, Command_ADDV, "")
PENDING_COMMAND(GeneralHandlers, Command_SUBV, "")
PENDING_COMMAND(GeneralHandlers, Command_MULV, "")
PENDING_COMMAND(
    GeneralHandlers, Command_DIVV,
    "Divides a variable by an integer or float, so var = var / div.  Uses integer division if "
    "both numbers are integers, or floating point division otherwise.")
PENDING_COMMAND(GeneralHandlers, Command_MODV, "")
PENDING_COMMAND(GeneralHandlers, Command_NEGV, "")
PENDING_COMMAND(GeneralHandlers, Command_ANDV, "")
PENDING_COMMAND(GeneralHandlers, Command_ORRV, "")
PENDING_COMMAND(GeneralHandlers, Command_SETV, "")
PENDING_COMMAND(GeneralHandlers, Command_ABSV, "")
PENDING_COMMAND(GeneralHandlers, Command_SETS, "")
PENDING_COMMAND(GeneralHandlers, Command_ADDS, "")
PENDING_COMMAND(GeneralHandlers, Command_SETA, "")
PENDING_COMMAND(GeneralHandlers, Command_NOTV, "")
