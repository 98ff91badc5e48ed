#include "script/handlers/pending/pending.h"

PENDING_COMMAND(CreatureHandlers, Command_BORN, "")
PENDING_COMMAND(CreatureHandlers, Command_FORF, "")
PENDING_COMMAND(CreatureHandlers, Command_LIKE, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_METS, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_TAGE, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_ORGN, "")
PENDING_INTEGER(CreatureHandlers, IntegerRV_ORGI, "")
PENDING_FLOAT(CreatureHandlers, FloatRV_ORGF, "")
PENDING_AGENT(CreatureHandlers, AgentRV_MTOC, "")
PENDING_AGENT(CreatureHandlers, AgentRV_MTOA, "")
PENDING_COMMAND(
    CreatureHandlers, Command_GENE_CROS,
    "Crosses two genomes with mutation, and fills in a child geneme slot.  Mutation variables "
    "may be in the range of 0 to 255.")
PENDING_COMMAND(CreatureHandlers, Command_GENE_MOVE, "")
PENDING_COMMAND(CreatureHandlers, Command_GENE_KILL, "")
PENDING_COMMAND(CreatureHandlers, Command_GENE_LOAD, "")
PENDING_COMMAND(CreatureHandlers, Command_GENE_CLON, "")
