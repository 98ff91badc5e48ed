#include "script/handlers/pending/pending.h"

PENDING_COMMAND(
    MapHandlers, Command_WRAP,
    "Enables or disables horizontal wrapping for one metaroom. The metaroom must be at least 128 "
    "pixels wide, and the background pixel width must equal the metaroom width. Rooms join "
    "across the seam only where one is flush with the metaroom's left edge and another with "
    "left+width - a room stopping a pixel short leaves a solid wall there. Disabling is rejected "
    "while an agent intersects the seam.")
PENDING_COMMAND(MapHandlers, Command_META, "")
PENDING_COMMAND(MapHandlers, Command_BKGD, "")
PENDING_INTEGER(MapHandlers, IntegerRV_WRAP, "")
PENDING_INTEGER(MapHandlers, IntegerRV_META, "")
PENDING_FLOAT(
    MapHandlers, FloatRV_WDEL,
    "Returns the shortest signed horizontal displacement in a metaroom. At exactly half a period "
    "the original direction is retained.")
PENDING_STRING(MapHandlers, StringRV_BKGD, "")
PENDING_STRING(MapHandlers, StringRV_BKDS, "")
