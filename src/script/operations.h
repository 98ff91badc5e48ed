#pragma once

#include <cstdint>
#include <functional>

// What scripts can do with two numbers. Integers wrap at 32 bits.

template <class Operation>
struct Wrapping {
    std::int32_t operator()(std::int32_t a, std::int32_t b) const {
        return static_cast<std::int32_t>(
            Operation()(static_cast<std::uint32_t>(a), static_cast<std::uint32_t>(b)));
    }
    float operator()(float a, float b) const { return Operation()(a, b); }
};
using Adding = Wrapping<std::plus<>>;
using Subtracting = Wrapping<std::minus<>>;
using Multiplying = Wrapping<std::multiplies<>>;

// The smallest integer has no opposite, so that the processor refuses to divide it by -1.
inline std::int32_t Divide(std::int32_t a, std::int32_t b) {
    return b == -1 ? Subtracting()(0, a) : a / b;
}
inline std::int32_t Remainder(std::int32_t a, std::int32_t b) {
    return b == -1 ? 0 : a % b;
}

enum Comparison { Equal = 1, NotEqual, Greater, Less, GreaterOrEqual, LessOrEqual };
enum Connective { End, And, Or };

// Any comparison with NaN is false but NotEqual. Scripts compare numbers all the time, so there are
// no branches: one bit for each way in which two numbers can lie to each other.
inline bool Compare(float left, float right, int comparison) {
    enum { unordered = 1 << 0, less = 1 << 1, greater = 1 << 2, equal = 1 << 3 };
    static constexpr std::uint8_t accepted[] = {
        0, equal, unordered | less | greater, greater, less, greater | equal, less | equal};
    const int relation = (left <= right) | (left >= right) << 1;
    return comparison <= LessOrEqual && (accepted[comparison] >> relation & 1);
}
