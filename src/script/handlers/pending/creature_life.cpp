#include "script/handlers/pending/pending.h"

PENDING_COMMAND(CreatureHandlers, Command_SAYN, "")
PENDING_COMMAND(CreatureHandlers, Command_DRIV, "")
