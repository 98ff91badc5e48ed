#pragma once

#include <cstdint>

// Decides when the world ticks. Real time is collected in every round of the main loop and spent in
// periods; what a slow machine can't spend is dropped, so that the world never races to catch up.
class TickPacer {
public:
    // A round begins, so many milliseconds after the one before.
    void BeginRound(double elapsed, int tickLength, int worldSpeed);
    bool IsTickDue() const { return collected >= period && ticks < mostTicks; }
    void OnTick();
    // Returns whether the world has ticked in this round.
    bool EndRound();
    void Forget() { collected = 0; }

private:
    double collected = 0;
    double period = 50;
    int mostTicks = 1;
    int ticks = 0;
    bool isNew = true;
};

// Decides when the next frame is due, in nanoseconds.
class FramePacer {
public:
    struct Display {
        bool vsync = false;         // switched on
        bool vsyncLimits = false;   // and seen to hold frames back
        std::uint64_t refresh = 0;  // time between two pictures of the screen
    };

    explicit FramePacer(std::uint64_t now) : frameTime(now) {}

    // The milliseconds that pass in the frame drawn now. Frames that the screen holds back are one
    // refresh apart, however unevenly this program wakes.
    float BeginFrame(std::uint64_t now, const Display& display);
    void EndFrame(bool presented, const Display& display);

    // How long a round of the main loop takes at least.
    static std::uint64_t Interval(bool presented, int maxFramesPerSecond, const Display& display);

private:
    std::uint64_t frameTime;
    bool pacedByScreen = false;
};
