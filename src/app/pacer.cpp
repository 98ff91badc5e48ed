/*
 * Turns uneven real time into world ticks and frame steps. A round calls BeginRound, then OnTick
 * while IsTickDue holds, then EndRound, which drops whole periods left unspent. FramePacer
 * advances by refreshes after a frame held back by vsync, and otherwise follows the clock.
 */
#include "app/pacer.h"

#include <algorithm>
#include <cmath>
#include <utility>

void TickPacer::BeginRound(double elapsed, int tickLength, int worldSpeed) {
    period = double(worldSpeed) * tickLength / 50;
    collected += elapsed;
    if (std::exchange(isNew, false)) collected += period;  // the first tick comes at once
    // Ticks in a round cover about 4 tick lengths: with tickLength 50 and worldSpeed 25 the period
    // is 25, so up to 8 ticks.
    mostTicks = std::max(1, int(std::ceil(4.0 * tickLength / period)));
    ticks = 0;
}

void TickPacer::OnTick() {
    collected -= period;
    ++ticks;
}

bool TickPacer::EndRound() {
    if (collected >= period) collected = std::fmod(collected, period);
    return ticks > 0;
}

float FramePacer::BeginFrame(std::uint64_t now, const Display& display) {
    std::uint64_t next = now;
    if (pacedByScreen)
        next = std::clamp(frameTime + display.refresh, now, now + 3 * display.refresh);
    // A paced frame can be dated ahead of the clock; without this, the unsigned subtraction below
    // would wrap.
    next = std::max(next, frameTime);
    const double step = double(next - frameTime) / 1e6;
    frameTime = next;
    return float(std::min(step, 100.0));
}

void FramePacer::EndFrame(bool presented, const Display& display) {
    pacedByScreen = presented && display.vsync && display.vsyncLimits;
}

std::uint64_t FramePacer::Interval(bool presented, int maxFramesPerSecond, const Display& display) {
    const std::uint64_t cap = maxFramesPerSecond > 0 ? 1'000'000'000u / maxFramesPerSecond : 0;
    if (presented && display.vsync)
        return display.vsyncLimits || display.refresh <= cap ? cap : display.refresh;
    return std::max(cap, display.refresh);
}
