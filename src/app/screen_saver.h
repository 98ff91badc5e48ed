#pragma once

// Once for every tick. A screen saver that comes while somebody reaches for the mouse goes again at
// once: this ends the process when the mouse moves in its first ticks. Later the scripts of the
// game see to that, as they see the mouse and the keys.
void CheckScreenSaver();
