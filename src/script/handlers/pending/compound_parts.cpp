#include "script/handlers/pending/pending.h"

PENDING_COMMAND(CompoundHandlers, Command_PAT_DULL, "")
PENDING_COMMAND(CompoundHandlers, Command_PAT_BUTT, "")
PENDING_COMMAND(
    CompoundHandlers, Command_PAT_TEXT,
    "Creates a text entry part.  Gains the focus when you click on it, or with the @#FCUS@ "
    "command.  Sends the message_id when return is pressed - a good place to use @#PTXT@ to get "
    "the text out, and to set the focus elsewhere.  Set message_id to 0 to not call any script, "
    "or to -1 to not send any message and instead insert a carriage return.")
PENDING_COMMAND(CompoundHandlers, Command_PAT_FIXD, "")
PENDING_COMMAND(CompoundHandlers, Command_PAT_CMRA, "")
PENDING_COMMAND(CompoundHandlers, Command_PAT_GRPH, "")
PENDING_COMMAND(CompoundHandlers, Command_PAT_KILL,
                "Destroys the specified part of a compound agent.  You can't destroy part 0.")
PENDING_COMMAND(CompoundHandlers, Command_PAT_MOVE, "")
PENDING_COMMAND(CompoundHandlers, Command_PAT_TXTC, "")
PENDING_COMMAND(CompoundHandlers, Command_PAT_FXDC, "")
PENDING_COMMAND(CompoundHandlers, Command_PAT_CHAR, "")
PENDING_COMMAND(CompoundHandlers, Command_PAT_MIRA, "")
PENDING_COMMAND(CompoundHandlers, Command_PAT_FLIP, "")
PENDING_INTEGER(CompoundHandlers, IntegerRV_PAT_MIRA, "")
PENDING_INTEGER(CompoundHandlers, IntegerRV_PAT_FLIP, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_PNXT, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_HOTP, "")
PENDING_INTEGER(AgentHandlers, IntegerRV_HOTA, "")
PENDING_COMMAND(AgentHandlers, Command_NEW_COMP, "")
