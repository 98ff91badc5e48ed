#pragma once

// A screen saver that comes while somebody reaches for the mouse goes again at once. After the
// first ticks the scripts of the game see to that, as they see the mouse and the keys.
class ScreenSaverWatch {
public:
    // Remembers where the mouse is.
    static void Start();
    // Once for every tick. Ends the process when the mouse has moved.
    static void Check();
};
