#pragma once

#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>
#include <string_view>
#include <utility>

// Conversions that have a result for every input, where plain C++ has none. Halves go to the even
// neighbour: 0.5 gives 0, 1.5 and 2.5 give 2.

inline float RoundEven(float value) {
    return std::nearbyint(value);
}
inline double RoundEven(double value) {
    return std::nearbyint(value);
}

// What scripts see: a value outside the 32-bit range, or no number at all, gives -2147483648.
inline std::int32_t TruncToInt32(double value) {
    if (!(value > -2147483649.0 && value < 2147483648.0)) {
        return std::numeric_limits<std::int32_t>::min();
    }
    return static_cast<std::int32_t>(value);
}
inline std::int32_t RoundToInt32(double value) {
    return TruncToInt32(RoundEven(value));
}

// What coordinates and sizes want: the nearest value that fits. No number at all gives 0.
template <std::integral T>
std::int32_t ToInt32(T value) {
    using Limits = std::numeric_limits<std::int32_t>;
    if (std::cmp_less(value, Limits::min())) return Limits::min();
    return std::cmp_greater(value, Limits::max()) ? Limits::max()
                                                  : static_cast<std::int32_t>(value);
}
inline std::int32_t ToInt32(double value) {
    if (std::isnan(value)) return 0;
    if (value >= 2147483647.0) return std::numeric_limits<std::int32_t>::max();
    return TruncToInt32(value);
}

// One number for many, to tell whether any of them has changed.
inline std::uint64_t MixIn(std::uint64_t mixed, std::uint64_t number) {
    mixed = (mixed ^ number) * 0x9E3779B97F4A7C15;
    return mixed ^ mixed >> 32;
}

// The number that a text begins with, white space before it skipped; 0 when there is none.
// Integers saturate at 32 bits. A decimal point is always ".".
std::int32_t ToInt32(std::string_view text);
double ToDouble(std::string_view text);
inline float ToFloat(std::string_view text) {
    return static_cast<float>(ToDouble(text));
}
