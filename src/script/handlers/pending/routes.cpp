#include "script/handlers/pending/pending.h"

PENDING_COMMAND(MapHandlers, Command_RUTE, "")
PENDING_INTEGER(
    MapHandlers, IntegerRV_PATH,
    "Returns the room ID of the next room on the optimal path from src_room to dest_room, "
    "considering only doors with permeability >= perm. avoid_types is a list of room types to "
    "skip (e.g. {8 9}); pass {} to avoid nothing. Returns src_room itself when src and dest are "
    "the same (you are already there), or -1 if no path exists.")
PENDING_INTEGER(MapHandlers, IntegerRV_PATL, "")
PENDING_AGENT(MapHandlers, AgentRV_PNEA, "")
