#include "script/handlers/pending/pending.h"

PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_DEPS, "")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_FILE, "")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_INJT, "")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_EXPO, "")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_IMPO, "")
PENDING_INTEGER(PrayHandlers, IntegerRV_PRAY_EXPV, "")
