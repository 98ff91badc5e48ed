#include <SDL3/SDL.h>

#include <iostream>
#include <utility>

#include "agents/agent_manager.h"
#include "agents/script_event.h"
#include "app/app.h"
#include "app/debug_keys.h"
#include "app/screen_saver.h"
#include "display/display_engine.h"
#include "display/input_event_queue.h"
#include "display/main_camera.h"
#include "display/map_image.h"
#include "display/remote_camera.h"
#include "display/translated_char_target.h"
#include "foundation/app_requests.h"
#include "foundation/error_message.h"
#include "foundation/game_time.h"
#include "foundation/log.h"
#include "foundation/numbers.h"
#include "foundation/player_choices.h"
#include "sound/sound_manager.h"
#include "world/modules.h"
#include "world/world.h"

namespace {

using Queue = InputEventQueue;

void ReportImageFailures() {
    if (appRequests.imageConversionFailures.empty()) return;
    std::string text =
        "The following image files could not be converted to the current pixel format.\n"
        "They may not display correctly.\n\n";
    for (const std::string& file : std::exchange(appRequests.imageConversionFailures, {}))
        text += file + "\n";
    ErrorMessageHandler::NonLocalisable(text, "DisplayEngine::SafeImageConvert");
}

// What scripts and the window have left to do since the last tick.
void CarryOutDisplayRequests() {
    MainCamera& camera = MainCamera::Instance();
    if (std::exchange(appRequests.displaySettingsError, false))
        std::cerr << "myDisplaySettingsErrorNextTick" << std::flush;
    if (std::exchange(appRequests.windowMoved, false) && !camera.disabled)
        DisplayEngine::Instance().PersistWindowGeometry();
    const bool isLeaving = !appRequests.pendingWorldName.empty();
    camera.UpdateInterfaceSize();  // asks for the rest when it has changed
    if (!isLeaving && std::exchange(appRequests.refreshView, false)) {
        // Unless nothing is drawn otherwise, the next frame shows it, when scripts have followed.
        camera.UpdateView(!appRequests.displayRendering);
        App::TellWindowResized();
    }
}

// Letters that scroll the view are not for a text that lets them.
bool IsScrollKey(const TranslatedCharTarget& target, std::int32_t character) {
    if (character >= 'a' && character <= 'z') character += 'A' - 'a';
    if (character < 'A' || character > 'Z' || !target.AllowsScrollKeys()) return false;
    for (const std::int32_t key : playerChoices.scrollKeys) {
        if (key == character) return true;
    }
    return false;
}

void HandleKeys() {
    // What a key does may add to the queue: a text that is pasted, or the window.
    for (std::size_t i = 0; i < inputEventQueue.GetEvents().size(); ++i) {
        const Queue::Event event = inputEventQueue.GetEvents()[i];
        TranslatedCharTarget* const focus = TranslatedCharTarget::focus;
        if (event.kind == Queue::character && focus && !IsScrollKey(*focus, event.x)) {
            focus->HandleChar(event.x);
        } else if (event.kind == Queue::keyDown && !event.isPunctuation) {
            if (focus) focus->HandleKeyDown(event);
            HandleDebugKey(event.x, event.withShift);
        }
    }
}

// Nobody leaves a world before its save is on the disk: it may fail, and keep him here.
void FollowSave() {
    World* const world = World::Current();
    const bool isLeaving = appRequests.quitRequested || !appRequests.pendingWorldName.empty();
    if (world && (isLeaving || !world->IsSaving())) world->FinishSave();
}

void Profile() {
    if (!AgentManager::Instance().profiling) return;
    ++gameTime.profiledTicks;
    gameTime.profiledPace += gameTime.GetPace();
}

// Dragging with the middle button, and the wheel.
void ScrollByMouse(MainCamera& camera) {
    constexpr std::int32_t byDragging = 4, byWheel = 8;
    int distance = 0;
    for (const Queue::Event& event : inputEventQueue.GetEvents()) {
        const bool isMiddle = event.button == Queue::middle;
        if (event.kind == Queue::buttonDown && isMiddle &&
            (playerChoices.scrollMask & byDragging)) {
            const Vector2 mouse = inputEventQueue.GetMousePosition();
            camera.dragging = true;
            camera.dragAnchor = {ToInt32(mouse.x), ToInt32(mouse.y)};
            SDL_CaptureMouse(true);
        } else if (event.kind == Queue::buttonUp && isMiddle) {
            camera.dragging = false;
            SDL_CaptureMouse(false);
        } else if (event.kind == Queue::wheel && (playerChoices.scrollMask & byWheel)) {
            distance -= event.button;
        }
    }
    if (distance != 0) camera.MoveBy(0, distance);
}

void UpdateCameras() {
    MainCamera& camera = MainCamera::Instance();
    if (camera.disabled) return;
    if (camera.scrollingEnabled) {
        ScrollByMouse(camera);
    } else if (std::exchange(camera.dragging, false)) {
        // Nobody would see the button go up.
        SDL_CaptureMouse(false);
    }
    if (camera.mapImage) camera.mapImage->Update();
    AgentManager::Instance().UpdateFloatingLayers();
    camera.Tick();
    const std::vector<RemoteCamera*> remoteCameras = camera.remoteCameras;
    for (RemoteCamera* remote : remoteCameras)
        remote->Tick();
}

}  // namespace

void App::TellWindowResized() {
    const VEXOVar& zero = VEXOVar::NoParameter;
    AgentManager::Instance().ExecuteScriptOnAllAgents(ScriptEvent::windowResized, zero, zero, zero);
}

void App::UpdateApp() {
    if (appRequests.worldFailed) return;
    CheckScreenSaver();
    const std::uint32_t now = std::uint32_t(SDL_GetTicks());
    gameTime.lastTickInterval = std::int32_t(now - gameTime.tickStart);
    gameTime.tickStart = now;

    ReportImageFailures();
    CarryOutDisplayRequests();
    if (std::exchange(appRequests.saveRequested, false)) SaveWorld();
    FollowSave();
    if (std::exchange(appRequests.quitRequested, false)) {
        FlightRecorder::Log(FlightRecorder::Shutdown, "Signalling termination...\n");
        appRequests.quit = true;
    }
    const std::string nextWorld = std::exchange(appRequests.pendingWorldName, {});
    if (!nextWorld.empty() && !DoLoadWorld(nextWorld)) return;
    HandleKeys();
    ++gameTime.tickCount;
    for (ModuleInterface* module : ModuleRegistry::Instance().GetModules())
        module->Update(gameTime.tickCount);
    AgentManager::Instance().Update();
    Profile();
    if (World* const world = World::Current()) {
        world->DeliverMessages();
        if (gameTime.tickCount % 20 == 19) world->UpdateMusic(false);
        world->AdvanceTime();
        if (NetworkInterface* const network = ModuleRegistry::Instance().GetNetwork())
            network->UploadHistory(world->GetHistories());
        if (SoundManager::effects && !world->paused) SoundManager::effects->Update();
    }
    UpdateCameras();

    gameTime.nextTickDuration = (gameTime.nextTickDuration + 1) % gameTime.tickDurations.size();
    gameTime.tickDurations[gameTime.nextTickDuration] =
        std::int32_t(std::uint32_t(SDL_GetTicks()) - gameTime.tickStart);
}
