#pragma once

// X ends a program with the first error that it reports. There are harmless ones: SDL asks about a
// window of the desktop that has gone in the same moment. Call this when SDL has started its video.
// When the screen itself goes, as it does when the player logs out, the function may save what
// there is to save, without drawing anything. Then the process ends.
void SurviveWindowErrors(void (*onScreenLost)());
