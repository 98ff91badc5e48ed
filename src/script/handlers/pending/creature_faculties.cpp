#include "script/handlers/pending/pending.h"

PENDING_COMMAND(
    CreatureHandlers, Command_CALG,
    "Choose how a creature (TARG) decides which particular object in a category to look at.  "
    "PICK_NEAREST_IN_X_DIRECTION=0, PICK_A_RANDOM_ONE=1, PICK_NEAREST_IN_CURRENT_ROOM=2, "
    "PICK_NEAREST_TO_GROUND=3, PICK_RANDOM_NEAREST_IN_X_DIRECTION=4.")
PENDING_COMMAND(CreatureHandlers, Command_DSEE, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_CALG, "")
PENDING_AGENT(CreatureHandlers, AgentRV_SEEN, "")
PENDING_COMMAND(AgentHandlers, Command_HAND, "")
