#include "script/handlers/pending/pending.h"

PENDING_COMMAND(CreatureHandlers, Command_PLMD, "")
PENDING_COMMAND(CreatureHandlers, Command_PLMU, "")
PENDING_COMMAND(
    CreatureHandlers, Command_CALG,
    "Choose how a creature (TARG) decides which particular object in a category to look at.  "
    "PICK_NEAREST_IN_X_DIRECTION=0, PICK_A_RANDOM_ONE=1, PICK_NEAREST_IN_CURRENT_ROOM=2, "
    "PICK_NEAREST_TO_GROUND=3, PICK_RANDOM_NEAREST_IN_X_DIRECTION=4.")
PENDING_COMMAND(CreatureHandlers, Command_DOIN, "")
PENDING_COMMAND(CreatureHandlers, Command_ADIN, "")
PENDING_COMMAND(CreatureHandlers, Command_MIND, "")
PENDING_COMMAND(CreatureHandlers, Command_MOTR, "")
PENDING_COMMAND(CreatureHandlers, Command_DSEE, "")
PENDING_COMMAND(
    CreatureHandlers, Command_SOUL,
    "Enable (1) or disable (0) the update on the creature's faculty as given by type id as "
    "follows: Sensory Faculty (0), Brain (1), Motor Faculty (2), Linguistic Faculty (3), "
    "Biochemistry (4), Reproductive Faculty (5), Expressive Faculty (6), Music Faculty (7), Life "
    "Faculty (8)")
PENDING_COMMAND(CreatureHandlers, Command_STEP, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_CALG, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_MIND, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_MOTR, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_SOUL, "")
PENDING_AGENT(CreatureHandlers, AgentRV_SEEN, "")
PENDING_COMMAND(AgentHandlers, Command_HAND, "")
