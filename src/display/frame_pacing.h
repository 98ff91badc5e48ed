#pragma once

#include <array>
#include <cstdint>

// Counts the frames that were shown, and finds out whether vsync really holds them back: some
// drivers accept it and then don't.
class FramePacing {
public:
    void OnPresented(std::uint64_t nowNs);
    std::uint64_t GetPresentedCount() const { return presented; }
    // Frames in the last second.
    float MeasureFPS(std::uint64_t nowNs) const;

    void SetVSync(bool isOn);
    bool IsVSyncOn() const { return vsync; }
    bool IsVSyncTrusted() const { return trusted; }
    // After every frame. True once: when vsync was found to do nothing.
    bool CheckVSync(std::uint64_t elapsedNs, std::uint64_t refreshNs);

private:
    std::array<std::uint64_t, 256> times{};
    std::uint64_t presented = 0;
    bool vsync = false;
    bool trusted = true;
    int strikes = 0;
};
