#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>

// The copies of a span, in a world that repeats after a period, that meet a view: the ones shifted
// by first to last times the period. None when last is below first.
struct WrapCopies {
    std::int64_t first = 0;
    std::int64_t last = -1;

    // Nothing when there are too many copies to draw or a number is not finite.
    static std::optional<WrapCopies> Find(float from, float to, float viewFrom, float viewTo,
                                          float period) {
        constexpr double limit = 1099511627776.0;
        constexpr double mostCopies = 4096;
        const double first = std::ceil(
            static_cast<double>(std::min(viewFrom, viewTo) - std::max(from, to)) / period);
        const double last = std::floor(
            static_cast<double>(std::max(viewFrom, viewTo) - std::min(from, to)) / period);
        if (!std::isfinite(first) || !std::isfinite(last)) return {};
        if (first > last) return WrapCopies{};
        if (first < -limit || last > limit || last - first >= mostCopies) return {};
        return WrapCopies{static_cast<std::int64_t>(first), static_cast<std::int64_t>(last)};
    }
};

// What to add to a place so that it becomes the copy nearest to the centre.
inline double ShiftToNearestCopy(double place, double centre, double period) {
    const double distance = place - centre;
    double nearest = std::fmod(distance, period);
    if (nearest > period / 2) nearest -= period;
    if (nearest < -period / 2) nearest += period;
    return nearest - distance;
}
