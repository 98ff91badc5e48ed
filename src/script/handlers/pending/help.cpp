#include "script/handlers/pending/pending.h"

PENDING_COMMAND(DebugHandlers, Command_MANN,
                "Outputs help on the given command to the output stream.")
PENDING_COMMAND(DebugHandlers, Command_HELP, "")
PENDING_COMMAND(DebugHandlers, Command_APRO,
                "Lists all command names whose help contains the text.")
PENDING_COMMAND(DebugHandlers, Command_MEMX, "")
