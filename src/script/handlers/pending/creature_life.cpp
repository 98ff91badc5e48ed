#include "script/handlers/pending/pending.h"

PENDING_COMMAND(CreatureHandlers, Command_SAYN, "")
PENDING_COMMAND(CreatureHandlers, Command_DRIV, "")
PENDING_COMMAND(CreatureHandlers, Command_SPNL, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_INSHash, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_BRAT, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_BRDC, "")
PENDING_COMMAND(AgentHandlers, Command_NEWC, "")
PENDING_COMMAND(
    AgentHandlers, Command_NEW_CREA,
    "Makes a creature using the genome from the given gene slot in another agent.  You'll want "
    "to use @#GENE CROS@ or @#GENE LOAD@ to fill that slot in first.  The gene slot is cleared, "
    "as control of that genome is moved to the special slot 0 of the new creature, where it is "
    "expressed.  Sex is 1 for male, 2 for female or 0 for random.  The variant can also be 0 for "
    "a random value between 1 and 8.  See also @#NEWC@.")
