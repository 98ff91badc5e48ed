#include "script/handlers/pending/pending.h"

PENDING_COMMAND(GeneralHandlers, Command_DELG, "")
PENDING_COMMAND(GeneralHandlers, Command_DELE, "")
PENDING_COMMAND(GeneralHandlers, Command_RGAM, "")
PENDING_COMMAND(GeneralHandlers, Command_STRK, "")
PENDING_INTEGER(
    GeneralHandlers, IntegerRV_SEAN,
    "Returns the current season.  This can be<br>0 - spring<br>1 - summer<br>2 - autumn<br>3 - "
    "winter<p>The @#GAME@ variable engine_LengthOfSeasonInDays sets the season length.  See also "
    "@#HIST SEAN@.")
PENDING_INTEGER(GeneralHandlers, IntegerRV_TIME, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_YEAR, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_WTIK, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_ETIK, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_DATE, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_MUTE, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_WOLF, "")
PENDING_VARIABLE(GeneralHandlers, Variable_GAME, "")
PENDING_VARIABLE(GeneralHandlers, Variable_ZIDA, "")
PENDING_STRING(GeneralHandlers, StringRV_GAMN, "")
PENDING_STRING(GeneralHandlers, StringRV_EAMN, "")
