/*
 * Takes the program down after the main loop has ended: the save is finished first, then settings
 * are written, then sound, world, camera and galleries go, and the modules come last. Run stops
 * the request interface before this and quits SDL after it.
 */
#include "app/app.h"
#include "display/display_engine.h"
#include "display/main_camera.h"
#include "display/progress_indicator.h"
#include "foundation/configurator.h"
#include "foundation/log.h"
#include "foundation/this_game.h"
#include "images/creature_gallery.h"
#include "images/shared_gallery.h"
#include "world/modules.h"
#include "world/world.h"

void App::ShutDown() {
    FlightRecorder::Log(FlightRecorder::Shutdown, "App Shutting down...");
    // The player can still be told when it fails.
    if (World* const world = World::Current()) world->FinishSave();
    MainCamera& camera = MainCamera::Instance();
    camera.disabled = true;
    Configurator& user = Configurator::User();
    // Must come before the display engine shuts down, while it can still tell its mode, and before
    // Write. A screen saver leaves the player's own choice alone.
    if (!thisGame.screenSaverMode)
        user.Set("FullScreen", DisplayEngine::Instance().IsFullscreen() ? "1" : "0");
    DisplayEngine::Instance().Shutdown();
    user.Write();

    CloseSound();
    CloseWorld();
    ProgressIndicator::Unload();
    MainCamera::Destroy();
    SharedGallery::DestroyAll();
    CreatureGallery::DeleteCacheFiles();
    DisplayEngine::Replace(nullptr);
    for (ModuleInterface* module : ModuleRegistry::Instance().GetModules())
        module->ShutDown();
    FlightRecorder::Log(FlightRecorder::Shutdown, "TheApp has shutdown...\n");
}
