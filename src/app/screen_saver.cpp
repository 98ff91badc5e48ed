#include "app/screen_saver.h"

#include <SDL3/SDL.h>

#include "foundation/app_state.h"
#include "foundation/rect.h"
#include "platform/process.h"

namespace {

constexpr std::uint32_t watchedTicks = 10;

Point restingPlace;

Point GetMousePlace() {
    float x = 0, y = 0;
    SDL_GetGlobalMouseState(&x, &y);
    return {int(x), int(y)};
}

}  // namespace

void ScreenSaverWatch::Start() {
    restingPlace = GetMousePlace();
}

void ScreenSaverWatch::Check() {
    if (!appState.screenSaverMode || appState.tickCount >= watchedTicks) return;
    const Point place = GetMousePlace();
    // Games put the mouse here themselves when they begin.
    constexpr Point startingPlace = {400, 300};
    if (place == startingPlace) restingPlace = place;
    if (place == restingPlace) return;
    SDL_Quit();  // brings the screen's own resolution back
    EndProcess(255);
}
