#include "script/handlers/pending/pending.h"

PENDING_COMMAND(MapHandlers, Command_RTYP, "")
PENDING_COMMAND(
    MapHandlers, Command_PROP,
    "Sets the level of a CA (cellular automata) in a particular room.  There are 256 CAs, and "
    "their meaning depends on the game.  The level is between 0 and 1.")
PENDING_COMMAND(MapHandlers, Command_RATE, "")
PENDING_COMMAND(MapHandlers, Command_EMIT, "")
PENDING_COMMAND(MapHandlers, Command_CACL, "")
PENDING_COMMAND(MapHandlers, Command_ALTR, "")
PENDING_COMMAND(MapHandlers, Command_DOCA, "")
PENDING_COMMAND(MapHandlers, Command_CALC, "")
PENDING_INTEGER(MapHandlers, IntegerRV_RTYP, "")
PENDING_INTEGER(MapHandlers, IntegerRV_HIRP, "")
PENDING_INTEGER(MapHandlers, IntegerRV_LORP, "")
PENDING_FLOAT(MapHandlers, FloatRV_PROP, "")
PENDING_STRING(MapHandlers, StringRV_RATE, "")
