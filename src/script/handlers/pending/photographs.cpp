#include "script/handlers/pending/pending.h"

PENDING_COMMAND(DisplayHandlers, Command_LINE, "")
PENDING_COMMAND(DisplayHandlers, Command_SNAP, "")
PENDING_COMMAND(DisplayHandlers, Command_SNAW, "")
PENDING_COMMAND(DisplayHandlers, Command_SN32, "")
PENDING_COMMAND(DisplayHandlers, Command_PRNT, "")
PENDING_COMMAND(
    DisplayHandlers, Command_BMPS,
    "Saves an image from the @#TARG@ agent's sprite file as a bitmap (.bmp). The pose is taken "
    "from the current base image, and for compound agents the current @#PART@ selects which part "
    "is saved. The file is written to the world's Journal directory under the given name (a .bmp "
    "extension is added if missing).")
PENDING_COMMAND(DisplayHandlers, Command_PNGS, "")
PENDING_INTEGER(DisplayHandlers, IntegerRV_LOFT, "")
PENDING_INTEGER(DisplayHandlers, IntegerRV_SNAX, "")
