#include "display/frame_pacing.h"

#include <algorithm>

void FramePacing::OnPresented(std::uint64_t nowNs) {
    times[presented % times.size()] = nowNs;
    ++presented;
}

float FramePacing::MeasureFPS(std::uint64_t nowNs) const {
    constexpr std::uint64_t second = 1'000'000'000;
    const std::uint64_t since = nowNs > second ? nowNs - second : 0;
    std::size_t count = 0;
    std::uint64_t oldest = nowNs;
    for (const std::uint64_t time : times) {
        if (time == 0 || time < since) continue;
        ++count;
        oldest = std::min(oldest, time);
    }
    if (count == times.size() && oldest < nowNs) {
        return static_cast<float>(static_cast<double>(count * second) /
                                  static_cast<double>(nowNs - oldest));
    }
    return static_cast<float>(count);
}

void FramePacing::SetVSync(bool isOn) {
    vsync = isOn;
    if (!isOn) return;
    trusted = true;
    strikes = 0;
}

bool FramePacing::CheckVSync(std::uint64_t elapsedNs, std::uint64_t refreshNs) {
    if (!vsync || !trusted || refreshNs == 0) return false;
    if (elapsedNs * 2 >= refreshNs) {
        strikes = std::max(strikes - 1, 0);
        return false;
    }
    constexpr int mostStrikes = 120;
    trusted = ++strikes < mostStrikes;
    return !trusted;
}
