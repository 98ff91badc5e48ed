#include "app/screen_saver.h"

#include <SDL3/SDL.h>

#include "display/input_event_queue.h"
#include "foundation/game_time.h"
#include "foundation/rect.h"
#include "foundation/this_game.h"
#include "platform/process.h"

void CheckScreenSaver() {
    constexpr std::uint32_t watchedTicks = 10;
    if (!thisGame.screenSaverMode || gameTime.tickCount >= watchedTicks) return;
    float x = 0, y = 0;
    SDL_GetGlobalMouseState(&x, &y);
    const Point place = {int(x), int(y)};
    // The window has moved the mouse when it took the screen, and the game may do so as well.
    static Point restingPlace;
    static int knownWarps = 0;
    if (gameTime.tickCount == 0 || inputEventQueue.warps != knownWarps) restingPlace = place;
    knownWarps = inputEventQueue.warps;
    if (place == restingPlace) return;
    SDL_Quit();  // brings the screen's own resolution back
    EndProcess(255);
}
