#include "script/handlers/pending/pending.h"

PENDING_COMMAND(
    GeneralHandlers, Command_ENUM,
    "Iterate through each agent which conforms to the given classification, setting @#TARG@ to "
    "point to each valid agent in turn. family, genus and/or species can be zero to act as "
    "wildcards.  @#NEXT@ terminates the block of code which is executed with each TARG.  After "
    "an ENUM, TARG is set to @#OWNR@.")
PENDING_COMMAND(GeneralHandlers, Command_ESEE, "")
PENDING_COMMAND(GeneralHandlers, Command_ETCH, "")
