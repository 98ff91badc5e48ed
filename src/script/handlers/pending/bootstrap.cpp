#include "script/handlers/pending/pending.h"

PENDING_COMMAND(GeneralHandlers, Command_BOOT, "")
PENDING_COMMAND(
    GeneralHandlers, Command_JECT,
    "Injects a VXS file from the bootstrap directory.  The file is searched for (case "
    "insensitively) in all bootstrap subdirectories.  You must specify the file extension (it "
    "doesn't have to be .vxs).  Flags is a combination of what you want to inject:<p>1 - Remove "
    "sctipt<br>2 - Event scripts<br>4 - Install script<p>The scripts (if present) are injected "
    "in that order.  So, setting flags to 7 will fully uninstall and reinstall the vxs file.  "
    "Error messages and output are written to the current output stream.")
PENDING_INTEGER(
    GeneralHandlers, IntegerRV_FMCT,
    "Returns the number of frames in the named sprite file, counting from frame 0. So a file "
    "with frames 0 to 10 returns 11.  The sprite file is given without an extension, just like "
    "@#GALL@, and is looked for in the images folder; the best available format is used (.s32, "
    ".c16, .s16 or .bmp).  Returns 0 if no matching sprite file can be found.")
PENDING_STRING(GeneralHandlers, StringRV_LIMB, "")
