#include "script/handlers/pending/pending.h"

PENDING_COMMAND(PrayHandlers, Command_PRAY_REFR, "")
PENDING_COMMAND(
    PrayHandlers, Command_PRAY_GARB,
    "This command clears the manager's cached resource data. Execute this after a lot of "
    "resource accesses (E.g. installing an agent) to clean up the memory used during the "
    "process. If you don't do this, excess memory can be held for a while, If the parameter is "
    "zero (the most usual) then the manager will only forget resources which are not in use at "
    "the moment. If force is non-zero, then the manager will forget all the previously loaded "
    "resources. As the resources currently in use go out of scope, they are automatically "
    "garbage collected.")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_COUN, "")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_AGTI, "")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_DEPS, "")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_FILE, "")
PENDING_INTEGER(
    PrayHandlers, IntegerRV_PRAY_TEST,
    "This checks for the existence of a chunk, returning zero if it is not found, and a value "
    "from 1-3 indicating the cost to load if it is.<br>Return values are currently defined "
    "as:<br>0 - Chunk not available at this time<br>1 - Chunk Available, Cached and ready for "
    "use<br>2 - Chunk available, on disk uncompressed and fine for loading<br>3 - Chunk "
    "available, on disk compressed and ready for loading. <p>Thus the return value could be "
    "thought of as the cost of loading, where 1 is no cost, and 3 is high cost.")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_INJT, "")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_EXPO, "")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_IMPO, "")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_MAKE, "")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_KILL, "")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_SIZE, "")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_EXPV, "")
PENDING_STRING(PrayHandlers, StringRV_PRAY_PREV, "")
PENDING_STRING(PrayHandlers, StringRV_PRAY_NEXT, "")
PENDING_STRING(PrayHandlers, StringRV_PRAY_AGTS, "")
PENDING_STRING(PrayHandlers, StringRV_PRAY_BACK, "")
PENDING_STRING(PrayHandlers, StringRV_PRAY_FORE, "")
