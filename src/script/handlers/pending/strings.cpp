#include "script/handlers/pending/pending.h"

PENDING_COMMAND(GeneralHandlers, Command_OUTS, "")
PENDING_COMMAND(GeneralHandlers, Command_OUTX, "")
PENDING_COMMAND(GeneralHandlers, Command_OUTV, "")
PENDING_COMMAND(GeneralHandlers, Command_OUTM, "")
PENDING_COMMAND(GeneralHandlers, Command_CHAR,
                "Sets a character in a string.  String indices begin at 1.")
PENDING_INTEGER(GeneralHandlers, IntegerRV_DOWN, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_STRL, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_CHAR,
                "Returns a character from a string.  String indicies begin at 1.")
PENDING_INTEGER(GeneralHandlers, IntegerRV_REAN, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_REAQ, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_INNI, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_INOK, "")
PENDING_FLOAT(GeneralHandlers, FloatRV_INNF, "")
PENDING_STRING(GeneralHandlers, StringRV_VTOS, "")
PENDING_STRING(GeneralHandlers, StringRV_TRAN, "")
PENDING_STRING(GeneralHandlers, StringRV_LANG, "")
PENDING_STRING(GeneralHandlers, StringRV_CHAR, "")
PENDING_STRING(GeneralHandlers, StringRV_READ, "")
PENDING_STRING(
    GeneralHandlers, StringRV_SUBS,
    "Slices up a string, returning the substring starting at position start, with length count.  "
    "String indices begin at 1.")
PENDING_STRING(GeneralHandlers, StringRV_BUTY, "X")
PENDING_STRING(GeneralHandlers, StringRV_WILD, "")
PENDING_STRING(GeneralHandlers, StringRV_WILC, "")
PENDING_STRING(GeneralHandlers, StringRV_INNL, "")
