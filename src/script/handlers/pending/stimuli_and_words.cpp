#include "script/handlers/pending/pending.h"

PENDING_COMMAND(CreatureHandlers, Command_VOCB, "")
PENDING_COMMAND(
    CreatureHandlers, Command_STIM_SHOU,
    "Shout a stimulus to all vivarions who can hear @#OWNR@.  The strength is a multiplier for "
    "the stimulus.  Set to 1 for a default stimulation, 2 for a stronger stimulation and so on.  "
    "It is important you use this, rather than send several stims, as it affects learning.  Set "
    "strength to 0 to prevent learning altogether, and send a strength 1 chemical change.  See "
    "the table of @#Stimulus Numbers@.")
PENDING_COMMAND(CreatureHandlers, Command_STIM_SIGN, "")
PENDING_COMMAND(CreatureHandlers, Command_STIM_TACT, "")
PENDING_COMMAND(CreatureHandlers, Command_STIM_WRIT, "")
PENDING_COMMAND(CreatureHandlers, Command_URGE_SHOU, "")
PENDING_COMMAND(CreatureHandlers, Command_URGE_SIGN, "")
PENDING_COMMAND(CreatureHandlers, Command_URGE_TACT, "")
PENDING_COMMAND(CreatureHandlers, Command_URGE_WRIT, "")
PENDING_COMMAND(CreatureHandlers, Command_SWAY_SHOU, "")
PENDING_COMMAND(CreatureHandlers, Command_SWAY_SIGN, "")
PENDING_COMMAND(CreatureHandlers, Command_SWAY_TACT, "")
PENDING_COMMAND(CreatureHandlers, Command_SWAY_WRIT, "")
PENDING_COMMAND(CreatureHandlers, Command_ORDR_SHOU, "")
PENDING_COMMAND(CreatureHandlers, Command_ORDR_SIGN, "")
PENDING_COMMAND(CreatureHandlers, Command_ORDR_TACT, "")
PENDING_COMMAND(CreatureHandlers, Command_ORDR_WRIT, "")
