#include "script/handlers/pending/pending.h"

PENDING_STRING(GeneralHandlers, StringRV_LANG, "")
