#include "app/app.h"

#include <iostream>
#include <memory>
#include <string>
#include <utility>

#include "display/display_engine.h"
#include "display/gpu/gpu_display_engine.h"
#include "display/main_camera.h"
#include "display/map_image.h"
#include "display/sdl/sdl_display_engine.h"
#include "foundation/configurator.h"
#include "foundation/error_message.h"
#include "foundation/file_path.h"
#include "foundation/player_settings.h"
#include "foundation/strings.h"
#include "foundation/this_game.h"
#include "images/picture_names.h"
#include "platform/dialogs.h"

namespace {

void ShowGraphicsMessage(const char* text) {
    ErrorMessageHandler::NonLocalisable(text, "Graphics");
}

// Chooses what draws the game: the graphics card or SDL's own renderer.
class EngineStarter {
public:
    explicit EngineStarter(bool fullScreen) : fullScreen(fullScreen) {}

    bool Start() {
        const std::string wanted = LowerCased(Configurator::User().GetString("Renderer"));
        const bool onlyGPU = wanted == "gpu";
        const bool onlySDL = wanted == "sdl" || wanted == "sdl_render" || wanted == "software";
        const bool done = onlySDL ? StartPlain("") : onlyGPU ? StartGPU("") : StartBest();
        if (done) return true;
        ShowGraphicsMessage(
            "No compatible graphics device was found.\n\nThe game could not create a GPU renderer "
            "(Direct3D 12, Vulkan or Metal) nor the SDL_Render fallback.");
        return false;
    }

private:
    template <class Engine>
    Engine* Make() {
        auto engine = std::make_unique<Engine>();
        Engine* made = engine.get();
        DisplayEngine::Replace(std::move(engine));
        return made;
    }

    template <class Engine>
    Engine* Try() {
        Engine* const tried = Make<Engine>();
        if (tried->Start(transitionSprite, fullScreen)) return tried;
        DisplayEngine::Replace(nullptr);
        return nullptr;
    }

    bool StartPlain(const char* remark) {
        const auto* engine = Try<SDLDisplayEngine>();
        if (engine) engine->LogRendererInfo(remark);
        return engine != nullptr;
    }

    bool StartGPU(const char* remark) {
        const auto* engine = Try<GPUDisplayEngine>();
        if (!engine) return false;
        engine->LogRendererInfo(remark);
        engine->WarnIfSoftware();
        return true;
    }

    bool StartBest() {
        auto* const gpu = Make<GPUDisplayEngine>();
        if (gpu->StartWithCard(transitionSprite, fullScreen)) {
            gpu->LogRendererInfo();
            return true;
        }
        // SDL's renderer may know a graphics card, and is much faster where there is none.
        if (gpu->IsSoftware()) {
            return StartPlain(" (GPU device was software)") || StartGPU(" (software)");
        }
        std::cerr << "GPU renderer unavailable; falling back to SDL_Render" << std::endl;
        if (!StartPlain(" (fell back from GPU)")) return false;
        if (ReadIntegerSetting("WarnSoftwareRendering") != 0) {
            ShowGraphicsMessage(
                "The game could not create a GPU renderer (Direct3D 12, Vulkan or Metal), so it "
                "has fallen back to the older SDL_Render display path.  It will still run, but may "
                "be slower.");
        }
        return true;
    }

    const std::string transitionSprite = MakeSpriteFilePath("trans").GetLocation();
    const bool fullScreen;
};

}  // namespace

bool App::InitialiseMainView() {
    const bool isFullScreen = ReadIntegerSetting("FullScreen") != 0 || thisGame.screenSaverMode;

    WriteSettingsReport();
    if (!EngineStarter(isFullScreen).Start()) return false;
    SetDialogHooks([] { DisplayEngine::Instance().SuspendFullscreen(); },
                   [] { DisplayEngine::Instance().ResumeFullscreen(); });

    MainCamera& camera = MainCamera::Instance();
    camera.Create(-1, -1, Camera::GetDefaultBackground());
    camera.UpdateInterfaceSize();
    camera.disabled = false;
    if (!camera.mapImage) camera.mapImage = std::make_unique<MapImage>();
    camera.showDebugMap = false;
    camera.suspended = false;
    camera.UpdateView(true);
    return true;
}
