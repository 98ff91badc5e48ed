#pragma once

#include <SDL3/SDL.h>

#include <memory>
#include <utility>

#include "display/display_engine.h"
#include "display/main_camera.h"

// A window of 1600 x 1200 pixels to draw in. SDL_VIDEO_DRIVER chooses where it is.
class BenchWindow {
public:
    explicit BenchWindow(std::unique_ptr<DisplayEngine> wanted = nullptr) {
        SDL_Init(SDL_INIT_VIDEO);
        DisplayEngine::Replace(std::move(wanted));
        DisplayEngine& engine = DisplayEngine::Instance();
        isOpen = engine.Start("", false);
        if (!isOpen) return;
        SDL_SetWindowSize(engine.GetWindow(), 1600, 1200);
        SDL_SyncWindow(engine.GetWindow());
        engine.OnWindowResized(1600, 1200);
        SDL_SetRenderVSync(SDL_GetRenderer(engine.GetWindow()), 0);
    }
    ~BenchWindow() {
        MainCamera::Destroy();
        DisplayEngine::Replace(nullptr);
        SDL_Quit();
    }
    // The window's own view of the world.
    static MainCamera& OpenCamera() {
        MainCamera& camera = MainCamera::Instance();
        camera.Create(-1, -1, "");
        camera.disabled = camera.suspended = false;
        return camera;
    }

    bool isOpen = false;
};
