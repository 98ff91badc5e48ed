#include "script/handlers/pending/pending.h"

PENDING_COMMAND(CreatureHandlers, Command_BRN_SETN, "")
PENDING_COMMAND(CreatureHandlers, Command_BRN_SETD, "")
PENDING_COMMAND(CreatureHandlers, Command_BRN_SETL, "")
PENDING_COMMAND(CreatureHandlers, Command_BRN_SETT, "")
PENDING_COMMAND(CreatureHandlers, Command_BRN_DMPB, "")
PENDING_COMMAND(CreatureHandlers, Command_BRN_DMPL, "")
PENDING_COMMAND(CreatureHandlers, Command_BRN_DMPT, "")
PENDING_COMMAND(CreatureHandlers, Command_BRN_DMPN, "")
PENDING_COMMAND(CreatureHandlers, Command_BRN_DMPD, "")
