#pragma once

#include <chrono>
#include <functional>
#include <thread>

// Waits until something holds. False after minutes: however busy a machine is, it comes by then, or
// never.
inline bool Await(const std::function<bool()>& condition,
                  std::chrono::milliseconds pause = std::chrono::milliseconds(10)) {
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now() + std::chrono::minutes(3);
    while (!condition()) {
        if (Clock::now() > end) return false;
        std::this_thread::sleep_for(pause);
    }
    return true;
}
