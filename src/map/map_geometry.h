#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

#include "foundation/geometry.h"

// Arithmetic of the map that needs no map.

// Movers stop this far from the line of a barrier.
constexpr float barrierMargin = 0.1f;

struct SweepContact {
    Vector2 stop;     // where the moving point must stop
    Vector2 contact;  // the point of the segment that it heads for
};

// A point at p moves by v; a segment runs from s along d. None when they don't meet, or are
// parallel.
inline std::optional<SweepContact> SweepPointAgainstSegment(Vector2 p, Vector2 v, Vector2 s,
                                                            Vector2 d) {
    const float speed2 = v.SquaredLength();
    const float length2 = d.SquaredLength();
    const float cross = v.Cross(d);
    if (speed2 == 0 || length2 == 0 || cross == 0) return std::nullopt;
    const Vector2 r = p - s;
    const float u = v.Cross(r) / cross;
    if (!(u >= 0 && u <= 1)) return std::nullopt;
    const float t = d.Cross(r) / cross;
    if (!(t >= 0)) return std::nullopt;
    const float speed = std::sqrt(speed2);
    const float cosine = v.Dot(d) / (speed * std::sqrt(length2));
    const float sine = std::sqrt(std::max(0.0f, 1 - cosine * cosine));
    const float margin = (sine != 0 ? barrierMargin / sine : barrierMargin) / speed;
    if (t > 1 + margin) return std::nullopt;
    const float travelled = std::max(0.0f, std::min(1.0f, t) - margin);
    return SweepContact{p + v * travelled, s + d * u};
}

// Whether the segment from p along m and the one from s along d cross. Touching counts, lying
// along each other doesn't.
inline bool SegmentsCross(Vector2 p, Vector2 m, Vector2 s, Vector2 d) {
    const float cross = m.Cross(d);
    if (cross == 0) return false;
    const Vector2 r = p - s;
    const float u = m.Cross(r) / cross;
    if (!(u >= 0 && u <= 1)) return false;
    const float t = d.Cross(r) / cross;
    return t >= 0 && t <= 1;
}

inline bool IsPeriod(float width) {
    return std::isfinite(width) && width > 0;
}

// x moved by whole periods to where the metaroom lies.
inline float FoldPosition(float x, float left, float period) {
    if (!std::isfinite(x) || !std::isfinite(left) || !IsPeriod(period)) return x;
    double r = std::fmod(static_cast<double>(x) - left, static_cast<double>(period));
    if (r < 0) r += period;
    if (r >= period) r = 0;
    return static_cast<float>(left + r);
}

// The shortest of all distances that differ by whole periods. Half a period keeps its sign.
inline float FoldDistance(float from, float to, float period) {
    if (!std::isfinite(from) || !std::isfinite(to) || !IsPeriod(period)) return to - from;
    double d = std::fmod(static_cast<double>(to) - from, static_cast<double>(period));
    if (d > period / 2.0) d -= period;
    if (d < -period / 2.0) d += period;
    return static_cast<float>(d);
}
