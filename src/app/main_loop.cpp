#include "app/main_loop.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <iostream>
#include <utility>

#include "app/app.h"
#include "app/input_events.h"
#include "app/request_interface.h"
#include "display/display_engine.h"
#include "display/input_event_queue.h"
#include "display/main_camera.h"
#include "foundation/app_requests.h"
#include "foundation/game_time.h"
#include "foundation/player_choices.h"
#include "foundation/this_game.h"
#include "platform/dialogs.h"
#include "platform/virtual_keys.h"
#include "script/debug_state.h"
#include "world/world.h"

namespace {

constexpr std::uint64_t millisecond = 1'000'000;

std::atomic<std::uint32_t> wakeEvent = 0;
std::atomic<int> endRequests = 0;
bool isWorldAtRest = false;

FramePacer::Display GetDisplay() {
    const DisplayEngine* const engine = DisplayEngine::Current();
    if (!engine) return {};
    return {engine->IsVSyncOn(), engine->IsVSyncPacingTrusted(), engine->GetRefreshIntervalNs()};
}

Point GetLogicalSize() {
    const DisplayEngine& engine = DisplayEngine::Instance();
    return {engine.GetLogicalWidth(), engine.GetLogicalHeight()};
}

// A program without a window is as one whose window is covered.
bool IsOccluded() {
    const DisplayEngine* const engine = DisplayEngine::Current();
    SDL_Window* const window = engine ? engine->GetWindow() : nullptr;
    constexpr SDL_WindowFlags covered =
        SDL_WINDOW_OCCLUDED | SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED;
    return !window || (SDL_GetWindowFlags(window) & covered) != 0;
}

// In a paused world hardly anything but the hand moves, and that only with the mouse.
bool IsPictureAtRest() {
    const World* const world = World::Current();
    return world && world->paused && !MainCamera::Instance().HasNewLook();
}

// While a debugger holds the game before an instruction, the window still answers, and so do
// requests. The Pause key ends the stepping, and so does closing the window.
void HandleEventsOfHeldGame() {
    SDL_Event event;
    const int patience = RequestInterface::Instance().IsRequestPending() ? 0 : 50;
    for (bool found = SDL_WaitEventTimeout(&event, patience); found;
         found = SDL_PollEvent(&event)) {
        if (event.type == wakeEvent) continue;
        HandleSDLEvent(event);
        const bool isPause =
            event.type == SDL_EVENT_KEY_DOWN && ToVirtualKey(event.key.key) == Key::pause;
        if (isPause || event.type == SDL_EVENT_QUIT) {
            debugState.holding = false;
            debugState.tackedAgent = nullptr;
        }
    }
    RequestInterface::Instance().HandleIncoming();
    if (endRequests > 0) {
        debugState.holding = false;
        debugState.tackedAgent = nullptr;
    }
}

}  // namespace

MainLoop::MainLoop()
    : roundStart(SDL_GetTicksNS()), framePacer(roundStart), lastPresent(roundStart) {
    if (wakeEvent == 0) wakeEvent = SDL_RegisterEvents(1);
    debugState.handleEvents = HandleEventsOfHeldGame;
}

void MainLoop::Wake() {
    SDL_Event event{};
    event.type = wakeEvent;
    if (event.type != 0) SDL_PushEvent(&event);
}

void MainLoop::RequestEnd() {
    ++endRequests;
}

bool MainLoop::IsWorldAtRest() {
    return isWorldAtRest;
}

void MainLoop::Run() {
    while (!appRequests.quit && !MustEnd())
        Round();
    isWorldAtRest = false;
}

// Whoever logs out or presses Ctrl+C wants to find the world as it was. So the scripts of the game
// learn of it as if the window was closed, and have a moment to save, and a few ticks in a world
// where one takes longer. When they do nothing about it, the world is saved without them; so is one
// that is paused for debugging, whose scripts learn of nothing. A second request ends that, but not
// a save that they have asked for.
bool MainLoop::MustEnd() {
    constexpr std::uint64_t patience = 1000 * millisecond;
    constexpr std::uint32_t fewestTicks = 5;
    if (endRequests == 0) return false;
    const std::uint64_t now = SDL_GetTicksNS();
    if (endTime == 0) {
        endTime = now + patience;
        endTick = gameTime.tickCount + fewestTicks;
        SDL_Event event{};
        event.type = SDL_EVENT_QUIT;
        if (gameTime.running) HandleEvent(event);  // which would end the pause
    }
    // A system that logs its user out may ask in several ways at once.
    constexpr std::uint64_t atOnce = 300 * millisecond;
    if (now < endTime - patience + atOnce) endRequests = 1;
    const bool isOver = !gameTime.running || (now >= endTime && gameTime.tickCount >= endTick);
    if (endRequests == 1 && !isOver && !appRequests.worldFailed) return false;
    if (appRequests.saveRequested || (isOver && App::IsWorldToStay())) App::SaveWorld();
    return true;
}

// Ticks that are far apart must not hold up the end: the last ones come at once.
bool MainLoop::IsOverdue() const {
    return endTime != 0 && SDL_GetTicksNS() >= endTime;
}

void MainLoop::Round() {
    const std::uint64_t start = SDL_GetTicksNS();
    const double elapsed = double(start - roundStart) / millisecond;
    roundStart = start;

    HandleEvents();
    if (askTime != 0 && start >= askTime && !appRequests.quitRequested) AskWhetherToEnd();
    UpdateDisplay();
    isWorldAtRest = false;
    const bool ticked = RunTicks(elapsed);
    RunMusic(elapsed);
    if (RequestInterface::Instance().HandleIncoming()) answeredRequest = true;
    isWorldAtRest = !appRequests.worldFailed;
    const bool isFrameForced =
        answeredRequest &&
        SDL_GetTicksNS() - lastPresent >= std::uint64_t(gameTime.tickLength) * millisecond;
    const std::uint64_t renderStart = SDL_GetTicksNS();
    const bool isTickSeen = ticked && !IsPictureAtRest();
    const bool presented = Render(isTickSeen || hadEvent || isFrameForced);
    hadEvent = false;
    ReportStall(renderStart, presented);
    CountSkippedFrames();

    if (!gameTime.fastTicks && !IsOverdue()) {
        const FramePacer::Display display = GetDisplay();
        const std::uint64_t interval =
            appRequests.occluded
                ? std::uint64_t(gameTime.tickLength) * millisecond
                : FramePacer::Interval(presented, playerChoices.maxFramesPerSecond, display);
        const std::uint64_t taken = SDL_GetTicksNS() - roundStart;
        if (taken < interval) {
            Sleep(interval);
        } else if (presentedBefore) {
            // Rounds that nothing else holds back show whether the screen does.
            DisplayEngine::Instance().CheckVSyncPacing(presented, taken, display.refresh);
        }
    }
    presentedBefore = presented;
}

// For those who look for the reason of a jerk.
void MainLoop::ReportStall(std::uint64_t renderStart, bool presented) const {
    static const bool isWanted = SDL_getenv("K7Q_LOOP_STALL") != nullptr;
    const std::uint64_t now = SDL_GetTicksNS();
    if (!isWanted || now - roundStart <= 50 * millisecond) return;
    std::cerr << "[loopstall] iter=" << double(now - roundStart) / millisecond
              << "ms present=" << double(now - renderStart) / millisecond
              << "ms occluded=" << appRequests.occluded << " presented=" << presented
              << " fastticks=" << gameTime.fastTicks << std::endl;
}

void MainLoop::CountSkippedFrames() {
    if (!DisplayEngine::Instance().IsRenderStatsEnabled()) return;
    if (appRequests.occluded) {
        if (skippedFrames++ % 60 == 0) {
            std::cerr << "[render-stats] RENDER DISABLED: window occluded (no frames drawn; "
                      << skippedFrames << " consecutive skipped)" << std::endl;
        }
    } else if (skippedFrames != 0) {
        std::cerr << "[render-stats] RENDER RESUMED: window visible (after " << skippedFrames
                  << " skipped)" << std::endl;
        skippedFrames = 0;
    }
}

void MainLoop::HandleEvents() {
    SDL_Event event;
    while (SDL_PollEvent(&event))
        HandleEvent(event);
}

void MainLoop::HandleEvent(const SDL_Event& event) {
    if (event.type == wakeEvent) return;
    hadEvent = true;
    HandleSDLEvent(event);
    if (event.type == SDL_EVENT_QUIT && endTime == 0) NoteClosing();
}

// The scripts of the game decide what closing the window means, but a joke or a slip may have taken
// away the one that listens. Who closes it again, after they had time to act, is asked: not at
// once, since the first time may only have closed a board that lay over the game.
void MainLoop::NoteClosing() {
    constexpr std::uint64_t patience = 1000 * millisecond, memory = 30 * patience;
    const std::uint64_t now = SDL_GetTicksNS();
    if (closeTime == 0 || now - closeTime > memory) closeTime = now;
    if (now - closeTime >= patience && askTime == 0) askTime = now + patience;
}

void MainLoop::AskWhetherToEnd() {
    enum { save, leave, goOn };
    const int answer = ShowDialog({.title = thisGame.name,
                                   .text = "The game doesn't end by itself. End it?",
                                   .buttons = {"Save and end", "End without saving", "Play on"},
                                   .defaultButton = goOn,
                                   .answerUnseen = goOn});
    closeTime = askTime = 0;
    if (answer == save && App::IsWorldToStay()) {
        // Who can't keep his world doesn't want to leave it.
        World& world = *World::Current();
        if (!world.BeginSave() || !world.FinishSave()) return;
    }
    if (answer != goOn) appRequests.quit = true;
}

void MainLoop::UpdateDisplay() {
    appRequests.occluded = IsOccluded();
    DisplayEngine& engine = DisplayEngine::Instance();
    engine.PollDeviceRecovery();
    // While the player drags the window's edge, its size changes many times.
    constexpr std::uint64_t settled = 200;
    if (appRequests.resizeTime != 0 && SDL_GetTicks() - appRequests.resizeTime >= settled) {
        appRequests.resizeTime = 0;
        MainCamera& camera = MainCamera::Instance();
        if (!camera.disabled) {
            engine.OnWindowResized(appRequests.newWidth, appRequests.newHeight);
            camera.UpdateView(!gameTime.running || !appRequests.displayRendering);
        }
    }
    if (appRequests.toggleFullScreen) {
        appRequests.toggleFullScreen = false;
        App::ToggleFullScreen();
    }
    if (appRequests.refreshTitle) App::UpdateWindowTitle();
}

bool MainLoop::RunTicks(double elapsed) {
    if (gameTime.fastTicks || !gameTime.running || IsOverdue()) {
        if (gameTime.fastTicks || gameTime.singleStep) tickPacer.Forget();
        if (!gameTime.running && !gameTime.singleStep) return false;
        gameTime.singleStep = false;
        RunTick();
        return true;
    }
    // A tick may pause the game, end it or take long.
    constexpr std::uint64_t mostWork = 50 * millisecond;
    const std::uint64_t start = SDL_GetTicksNS();
    // In a window of a new size, what lies on the view has its old place until the next tick.
    if (GetLogicalSize() != laidOutSize) tickPacer = {};  // whose first tick comes at once
    tickPacer.BeginRound(elapsed, gameTime.tickLength, gameTime.worldSpeed);
    while (gameTime.running && !appRequests.quit && tickPacer.IsTickDue() &&
           SDL_GetTicksNS() - start < mostWork) {
        RunTick();
        tickPacer.OnTick();
    }
    return tickPacer.EndRound();
}

void MainLoop::RunTick() {
    const Point size = GetLogicalSize();
    App::UpdateApp();
    laidOutSize = size;
    inputEventQueue.EndTick();
}

// The music goes by real time, however fast the world runs.
void MainLoop::RunMusic(double elapsed) {
    constexpr double interval = 50;
    if (!gameTime.running) return;
    musicTime += elapsed;
    if (musicTime < interval) return;
    musicTime = std::fmod(musicTime, interval);
    if (!appRequests.worldFailed) App::UpdateMusicSystem();
}

// Returns whether a frame has reached the screen.
bool MainLoop::Render(bool changed) {
    DisplayEngine& engine = DisplayEngine::Instance();
    const std::uint64_t before = engine.GetPresentedFrameCount();
    const FramePacer::Display display = GetDisplay();
    const float elapsed = framePacer.BeginFrame(SDL_GetTicksNS(), display);
    if (!appRequests.worldFailed && !appRequests.occluded &&
        (appRequests.displayRendering || appRequests.refreshOnce)) {
        const bool isOnlyFrame = std::exchange(appRequests.refreshOnce, false);
        MainCamera::Instance().Render(elapsed, gameTime.running, changed || isOnlyFrame);
    }
    const bool presented = engine.GetPresentedFrameCount() != before;
    framePacer.EndFrame(presented, display);
    if (presented) {
        answeredRequest = false;
        lastPresent = SDL_GetTicksNS();
    }
    return presented;
}

// Input and requests end the sleep early.
void MainLoop::Sleep(std::uint64_t interval) {
    const std::uint64_t end = roundStart + interval;
    for (std::uint64_t now = SDL_GetTicksNS(); now + millisecond <= end; now = SDL_GetTicksNS()) {
        const bool isEndNew = endRequests > 0 && endTime == 0;
        if (RequestInterface::Instance().IsRequestPending() || isEndNew || IsOverdue()) return;
        // A request to end the program can't wake it.
        constexpr std::uint64_t longestWait = 50;
        SDL_Event event;
        if (!SDL_WaitEventTimeout(&event, int(std::min((end - now) / millisecond, longestWait))))
            continue;
        if (event.type == wakeEvent) return;
        HandleEvent(event);
    }
    const std::uint64_t now = SDL_GetTicksNS();
    if (now >= end) return;
    if (appRequests.occluded) {
        SDL_DelayNS(end - now);
    } else {
        SDL_DelayPrecise(end - now);
    }
}
