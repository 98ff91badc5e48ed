#pragma once

#include <array>
#include <cstdint>

// How fast the world goes, and how far it has come since the program started. The main loop counts;
// scripts and keys set the speed. Only the main thread uses it.
struct GameTime {
    std::int32_t tickLength = 50;        // BUZZ: milliseconds between two ticks at normal speed
    std::int32_t worldSpeed = 50;        // WSPD: 50 is normal, smaller is faster
    std::uint32_t tickCount = 0;         // ticks since the program started
    std::uint32_t tickStart = 0;         // when the current tick began, in SDL's milliseconds
    std::int32_t lastTickInterval = -1;  // milliseconds between the starts of the last two ticks
    std::uint64_t runTime = 0;           // milliseconds of unpaused world time
    std::array<std::int32_t, 10> tickDurations = {45, 45, 45, 45, 45, 45, 45, 45, 45, 45};
    std::uint32_t nextTickDuration = 0;  // the slot of tickDurations that the next tick fills

    bool running = true;      // false while paused for debugging
    bool singleStep = false;  // run one tick although paused
    bool fastTicks = false;   // WOLF: a tick in every round, without pacing

    // How long the last ten ticks took on average, as a share of the time that one may take.
    float GetPace() const;

    // Profiler of agents: ticks, and the sum of their paces
    std::int32_t profiledTicks = 0;
    double profiledPace = 0;
};

inline GameTime gameTime;
