#include "script/handlers/pending/pending.h"

PENDING_COMMAND(CreatureHandlers, Command_FORF, "")
PENDING_COMMAND(CreatureHandlers, Command_LIKE, "")
