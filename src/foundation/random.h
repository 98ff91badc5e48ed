#pragma once

#include <algorithm>
#include <cstdint>

// The program's one source of chance, a linear congruential generator. Scripts and creatures see
// its order, so it is drawn from only where the engine's rules say so, and on the main thread.
class RandomGenerator {
public:
    static void Seed(std::uint32_t value) { state = value; }
    static std::uint32_t GetState() { return state; }

    static std::uint32_t Next() { return state = state * 1664525u + 1013904223u; }

    // From 0 to n - 1.
    static std::int32_t Below(std::int32_t n) {
        return static_cast<std::int32_t>((std::int64_t{Next() >> 17} * n) >> 15);
    }

    // From the lower to the higher bound, both included, in whatever order they are given. More
    // than 32,768 values are reached only in steps.
    static std::int32_t InRange(std::int32_t a, std::int32_t b) {
        const std::int64_t low = std::min(a, b);
        const std::int64_t span = std::max(a, b) - low + 1;
        return static_cast<std::int32_t>(low + span * std::int64_t{Next() >> 17} / 32768);
    }

    // From 0 to nearly 1.
    static float Part() { return static_cast<float>((Next() >> 16) & ~1u) / 65535.0f; }

    static float FloatInRange(float a, float b) {
        const float part = Part();
        const float low = std::min(a, b);
        return (std::max(a, b) - low) * part + low;
    }

private:
    inline static std::uint32_t state = 0;
};
