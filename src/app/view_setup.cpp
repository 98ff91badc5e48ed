#include "app/app.h"
#include "display/display_engine.h"
#include "display/main_camera.h"
#include "display/map_image.h"
#include "display/sdl/sdl_display_engine.h"
#include "foundation/app_state.h"
#include "foundation/configurator.h"
#include "foundation/error_message.h"
#include "foundation/file_path.h"
#include "foundation/log.h"
#include "platform/dialogs.h"

namespace {

void ReportRenderer(const DisplayEngine& engine) {
    FlightRecorder::Log(FlightRecorder::Startup, "Renderer: %s, %s", engine.GetBackendName(),
                        engine.GetRendererDescription().c_str());
}

bool StartEngine(bool fullScreen) {
    const std::string transitionSprite = FilePath("trans.s16", DirectoryKind::Images).GetLocation();
    DisplayEngine::Replace(std::make_unique<SDLDisplayEngine>());
    if (DisplayEngine::Instance().Start(transitionSprite, fullScreen)) {
        ReportRenderer(DisplayEngine::Instance());
        return true;
    }
    DisplayEngine::Replace(nullptr);
    ErrorMessageHandler::NonLocalisable(
        "No compatible graphics device was found.\n\nThe game could not create a GPU renderer "
        "(Direct3D 12, Vulkan or Metal) nor the SDL_Render fallback.",
        "Graphics");
    return false;
}

}  // namespace

bool App::InitialiseMainView() {
    const Configurator& user = Configurator::User();
    std::int32_t fullScreen = 1;
    user.GetInteger("FullScreen", fullScreen);
    const bool isFullScreen =
        fullScreen != 0 || appState.screenSaverMode || appState.screenSaverPreview;
    std::string background = "GreatOutdoors";
    user.Get("Default Background", background);

    WriteSettingsReport();
    if (!StartEngine(isFullScreen)) return false;
    SetDialogHooks([] { DisplayEngine::Instance().SuspendFullscreen(); },
                   [] { DisplayEngine::Instance().ResumeFullscreen(); });

    MainCamera& camera = MainCamera::Instance();
    camera.fullScreen = isFullScreen;
    camera.Create(-1, -1, background);
    camera.UpdateInterfaceSize();
    camera.disabled = false;
    if (!camera.mapImage) camera.mapImage = std::make_unique<MapImage>();
    camera.showDebugMap = false;
    camera.suspended = false;
    camera.UpdateView(true);
    return true;
}
