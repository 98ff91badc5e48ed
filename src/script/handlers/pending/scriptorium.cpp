#include "script/handlers/pending/pending.h"

PENDING_COMMAND(GeneralHandlers, Command_SCRX, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_SORQ, "")
PENDING_STRING(GeneralHandlers, StringRV_SORC, "")
PENDING_COMMAND(GeneralHandlers, Command_GIDS_ROOT, "")
PENDING_COMMAND(GeneralHandlers, Command_GIDS_FMLY, "")
PENDING_COMMAND(GeneralHandlers, Command_GIDS_GNUS, "")
PENDING_COMMAND(GeneralHandlers, Command_GIDS_SPCS, "")
PENDING_COMMAND(GeneralHandlers, Command_GIDS_DUMP, "")
