#include "script/handlers/pending/pending.h"

PENDING_COMMAND(
    CreatureHandlers, Command_CHEM,
    "Adjusts chemical (0 to 255) by concentration -1.0 to +1.0 in the target creature's "
    "bloodstream.")
PENDING_COMMAND(CreatureHandlers, Command_INJR,
                "Injures an organ, -1 to randomly choose the organ, 0 for the body organ.")
PENDING_COMMAND(CreatureHandlers, Command_SAYN, "")
PENDING_COMMAND(CreatureHandlers, Command_DRIV, "")
PENDING_COMMAND(CreatureHandlers, Command_SPNL, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_INSHash, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_BRAT, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_BRDC, "")
PENDING_FLOAT(CreatureHandlers, FloatRV_CHEM,
              "Returns concentration (0.0 to 1.0) of chemical (1 to 255) in the target creature's "
              "bloodstream.")
