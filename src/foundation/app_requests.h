#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What scripts, the window and the player ask of the program, which does it when it comes round to
// it. Only the main thread uses it.
struct AppRequests {
    // Of the main loop
    bool quit = false;             // leave it
    bool displayRendering = true;  // WOLF: draw frames
    bool refreshOnce = false;      // WOLF: draw one frame even when frames are off
    bool occluded = false;         // nobody can see the window
    bool toggleFullScreen = false;
    std::uint64_t resizeTime = 0;  // when the window last changed its size; 0: that is dealt with
    std::int32_t newWidth = 0;
    std::int32_t newHeight = 0;

    // Of App::UpdateApp, at the start of the next tick and in its own order
    bool displaySettingsError = false;
    bool windowMoved = false;
    bool refreshView = false;   // the view changed its size or mode
    bool refreshTitle = false;  // the window's title shows the zoom and the interface's scale
    bool saveRequested = false;
    bool quitRequested = false;
    // The script that the player doesn't let end the game. Nor may others then, unless he acts.
    std::string unwantedQuit;
    std::string pendingWorldName;  // the world to switch to; empty: stay
    bool worldFailed = false;      // neither the wanted world nor its backup could be loaded
    // Image files that have the wrong pixel format and couldn't be changed; shown and emptied.
    std::vector<std::string> imageConversionFailures;
};

inline AppRequests appRequests;
