#include <SDL3/SDL_video.h>

#include <cstdio>

#include "app/app.h"
#include "display/display_engine.h"
#include "display/main_camera.h"
#include "foundation/app_requests.h"
#include "foundation/catalogue.h"
#include "foundation/debug_aids.h"
#include "foundation/game_time.h"
#include "foundation/this_game.h"
#include "platform/system_text.h"

std::string App::GetEditionVersion() {
    return "7.16";
}

std::string App::GetVersionText() {
    return "2.296 (QV " + GetEditionVersion() + ")";
}

std::string App::GetWindowTitle() {
    const Catalogue& catalogue = Catalogue::Instance();
    std::string title;
    if (!thisGame.name.empty()) title = thisGame.name + " - ";
    title += catalogue.Get("system_title", 1) + " " + GetVersionText();

    if (catalogue.FindTag("build_number")) {
        const std::string& build = catalogue.Get("build_number", 0);
        const bool isNumber = build.find_first_not_of("0123456789") == std::string::npos;
        if (!build.empty()) title += (isNumber ? " B" : "") + build;
    }
    if (catalogue.FindTag("port_number")) title += " P" + catalogue.Get("port_number", 0);
    if (debugAids.autoKill) title += " - " + catalogue.Get("system_title", 2);

    const auto percent = [](float scale) { return std::to_string(int(scale * 100 + 0.5)) + "%"; };
    if (const DisplayEngine* const engine = DisplayEngine::Current()) {
        const float zoom = engine->GetZoom();
        const float interfaceScale = engine->GetInterfaceScale();
        if (zoom != 1) title += " - " + percent(zoom);
        if (interfaceScale != 1) title += " - UI " + percent(interfaceScale);
    }
    if (gameTime.worldSpeed != 50) {
        char factor[32];
        std::snprintf(factor, sizeof factor, "%.2f", 50.0 / gameTime.worldSpeed);
        std::string speed = factor;
        speed.erase(speed.find_last_not_of('0') + 1);
        if (speed.back() == '.') speed.pop_back();
        title += " - Speed " + speed + "x";
    }
    return ToUtf8(title);
}

void App::UpdateWindowTitle() {
    appRequests.refreshTitle = false;
    const DisplayEngine* const engine = DisplayEngine::Current();
    SDL_Window* const window = engine ? engine->GetWindow() : nullptr;
    if (window) SDL_SetWindowTitle(window, GetWindowTitle().c_str());
}

void App::ToggleFullScreen() {
    if (DisplayEngine::Instance().ToggleFullscreen()) {
        appRequests.refreshView = true;
    } else {
        appRequests.displaySettingsError = true;
    }
}

void App::NextDisplayResolution() {
    DisplayEngine::Instance().NextFullscreenMode();
    MainCamera::Instance().UpdateInterfaceSize();
    MainCamera::Instance().UpdateView(true);
    TellWindowResized();
}
