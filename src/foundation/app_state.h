#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/virtual_keys.h"

// The family of games that is played. Each has written its worlds, and uses a few words of the
// language, in its own way.
enum class Dialect : std::int32_t { Standard, Village, DirectDisplay };

// Values that the whole program shares: what it runs, how fast, and what scripts or the window ask
// of the next tick. All of it is read and written on the main thread. The members hold their values
// from before `main` starts; user.cfg, machine.cfg and scripts change them later.
struct AppState {
    AppState() { ReadPlayerSettings(); }

    // Game
    std::string gameName;
    std::string languageVersion;  // of the engine and its modules, for pages about the language
    Dialect dialect = Dialect::Standard;
    bool autoKill = false;  // an agent whose script fails is killed instead of reported
    bool screenSaverMode = false;
    bool screenSaverPreview = false;
    bool screenSaverConfiguration = false;

    // Time
    std::int32_t tickLength = 50;        // BUZZ: milliseconds between two ticks at normal speed
    std::int32_t worldSpeed = 50;        // WSPD: 50 is normal, smaller is faster
    std::uint32_t tickCount = 0;         // ticks since the program started
    std::uint32_t tickStart = 0;         // when the current tick began, in SDL's milliseconds
    std::int32_t lastTickInterval = -1;  // milliseconds between the starts of the last two ticks
    std::uint64_t runTime = 0;           // milliseconds of unpaused world time
    std::array<std::int32_t, 10> tickDurations = {45, 45, 45, 45, 45, 45, 45, 45, 45, 45};
    std::uint32_t nextTickDuration = 0;  // the slot of tickDurations that the next tick fills

    // Main loop
    bool running = true;           // false while paused for debugging
    bool singleStep = false;       // run one tick although paused
    bool quit = false;             // leave the main loop
    bool displayRendering = true;  // WOLF: draw frames
    bool fastTicks = false;        // WOLF: a tick in every round, without pacing
    bool refreshOnce = false;      // WOLF: draw one frame even when frames are off
    bool occluded = false;         // nobody can see the window
    bool toggleFullScreen = false;
    std::uint64_t resizeTime = 0;  // when the window last changed its size; 0: that is dealt with
    std::int32_t newWidth = 0;
    std::int32_t newHeight = 0;

    // Requests. App::UpdateApp carries them out at the start of the next tick, in its own order.
    bool displaySettingsError = false;
    bool windowMoved = false;
    bool refreshView = false;   // the view changed its size or mode
    bool refreshTitle = false;  // the window's title shows the zoom and the interface's scale
    bool saveRequested = false;
    bool quitRequested = false;
    bool scriptsMayQuit = true;    // also when the player has done nothing for it
    std::string pendingWorldName;  // the world to switch to; empty: stay
    bool worldFailed = false;      // neither the wanted world nor its backup could be loaded
    // Image files that have the wrong pixel format and couldn't be changed; shown and emptied.
    std::vector<std::string> imageConversionFailures;

    // How long the last ten ticks took on average, as a share of the time that one may take.
    float GetPace() const;

    // Profiler of agents: ticks, and the sum of their paces
    std::int32_t profiledTicks = 0;
    double profiledPace = 0;

    // Choices of the player that others go by: the defaults, until user.cfg has been read
    void ReadPlayerSettings();
    std::int32_t maxFramesPerSecond;    // 0: no cap
    bool screenTransitions;             // rooms change with an effect
    std::int32_t screenTransitionTime;  // milliseconds for each phase of it
    bool windowedEdgeScrolling;         // not only in full screen
    bool itOverrideScripts;             // creatures act on an agent by its own scripts
    float offScreenSounds;              // how loud agents outside the view are
    std::int32_t zoomSounds;            // 0 to 2: what zooming out does to sounds
    bool resumeSounds;

    // Scrolling
    bool typing = false;  // a text part wants the letters, so they don't scroll
    std::array<std::uint8_t, 4> scrollKeys = {Key::left, Key::right, Key::up, Key::down};
    std::int32_t scrollMask = 15;  // 1 window edges, 2 keyboard, 4 middle button, 8 wheel
    std::vector<std::uint8_t> scrollSpeedsUp = {1, 2, 4, 8, 16, 32, 64};
    std::vector<std::uint8_t> scrollSpeedsDown = {0, 1, 2, 4, 8, 16, 32};

    // Copies of GAME variables, made after a world is loaded and when scripts ask for it
    float wireWarnDistance = 600;  // how long a wire can get before it turns red, and breaks
    float wireSnapDistance = 800;
    bool soundsAtMaximumLevel = false;
    bool midiMusic = false;  // in place of generated music

    // Debugging aids of the keyboard
    bool skeletonDoubleSpeed = false;
    bool attentionHighlight = false;  // frames what creatures have in mind
    std::int32_t permissionHighlight = 0;
    std::int32_t mapLinePlane = 9998;
};

extern AppState appState;
