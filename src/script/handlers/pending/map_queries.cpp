#include "script/handlers/pending/pending.h"

PENDING_INTEGER(MapHandlers, IntegerRV_GRID, "")
PENDING_INTEGER(MapHandlers, IntegerRV_ROOM, "")
PENDING_INTEGER(MapHandlers, IntegerRV_GRAP, "")
PENDING_INTEGER(MapHandlers, IntegerRV_GMAP, "")
PENDING_FLOAT(MapHandlers, FloatRV_TORX, "")
PENDING_FLOAT(MapHandlers, FloatRV_TORY, "")
PENDING_FLOAT(
    MapHandlers, FloatRV_SLPE,
    "Returns the screen-coordinate slope of the specified room's floor.  Direction 0 returns "
    "(right_floor_y - left_floor_y) / (right_x - left_x); direction 1 returns the opposite.  "
    "Returns 0 for a room of zero width.")
PENDING_FLOAT(MapHandlers, FloatRV_OBSP, "")
PENDING_FLOAT(MapHandlers, FloatRV_OBRY, "")
PENDING_STRING(MapHandlers, StringRV_EMID, "")
PENDING_STRING(
    MapHandlers, StringRV_ERID,
    "Returns a string containing all the room ids in the specified metaroom separated by "
    "spaces.  Returns all rooms in the world if metaroom_id is -1.")
PENDING_STRING(
    MapHandlers, StringRV_RLOC,
    "Returns the location of the specified room as a string formated as follows: xLeft xRight "
    "yLeftCeiling yRightCeiling yLeftFloor yRightFloor.")
PENDING_STRING(
    MapHandlers, StringRV_MLOC,
    "Returns the location of the specified metaroom as a string formated as follows: x y width "
    "height.")
