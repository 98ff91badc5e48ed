#include "script/handlers/pending/pending.h"

PENDING_COMMAND(SoundHandlers, Command_RMSC, "")
PENDING_COMMAND(SoundHandlers, Command_RCLR, "")
PENDING_COMMAND(SoundHandlers, Command_MIDI, "")
PENDING_COMMAND(SoundHandlers, Command_MCLR, "")
PENDING_COMMAND(SoundHandlers, Command_MMSC, "")
PENDING_COMMAND(
    SoundHandlers, Command_VOLM,
    "Set overall the volume of the sound effects (channel 0), the MIDI (channel 1) or the "
    "generated music (channel 2).  Values range from -10000 (silent) to 0 (loudest).")
PENDING_INTEGER(SoundHandlers, IntegerRV_VOLM, "")
PENDING_STRING(SoundHandlers, StringRV_RMSC, "")
PENDING_STRING(SoundHandlers, StringRV_MMSC, "")
PENDING_COMMAND(SoundHandlers, Command_CD_INIT, "")
PENDING_COMMAND(SoundHandlers, Command_CD_PLAY, "")
PENDING_COMMAND(SoundHandlers, Command_CD_STOP, "")
PENDING_COMMAND(SoundHandlers, Command_CD_PAWS, "")
PENDING_COMMAND(SoundHandlers, Command_CD_EJCT, "")
PENDING_COMMAND(SoundHandlers, Command_CD_SHUT, "")
PENDING_INTEGER(SoundHandlers, IntegerRV_CD_FRQL, "")
PENDING_INTEGER(SoundHandlers, IntegerRV_CD_FRQM, "")
PENDING_INTEGER(SoundHandlers, IntegerRV_CD_FRQH, "")
