#pragma once

#include <algorithm>
#include <cstdint>

#include "images/draw_options.h"

// Pixels are either 16 bits wide, where 0 is transparent and all else opaque, or 32 bits wide with
// red in the lowest byte and alpha in the highest. What turns one kind into another stands here
// and nowhere else.

enum PixelFormat : std::int32_t { RGB555 = 1, RGB565 = 2 };
// The format of 16-bit pixels in memory, which both display engines draw.
constexpr PixelFormat displayPixelFormat = RGB565;

// What an opaque pixel becomes whose colour would pack to the transparent value.
constexpr std::uint16_t OpaqueBlack565 = 0x0821;
constexpr std::uint16_t OpaqueBlack555 = 0x0421;

struct Colour {
    std::int32_t red, green, blue;  // 0 to 255
};

constexpr std::uint16_t PackRGB565(std::int32_t red, std::int32_t green, std::int32_t blue) {
    return static_cast<std::uint16_t>((red & 0xF8) << 8 | (green & 0xFC) << 3 | blue >> 3);
}

constexpr std::uint32_t PackRGBA(Colour c, std::uint32_t alpha = 255) {
    return static_cast<std::uint32_t>(c.red) | static_cast<std::uint32_t>(c.green) << 8 |
           static_cast<std::uint32_t>(c.blue) << 16 | alpha << 24;
}

constexpr Colour UnpackRGBA(std::uint32_t pixel) {
    return {static_cast<std::int32_t>(pixel & 0xFF), static_cast<std::int32_t>(pixel >> 8 & 0xFF),
            static_cast<std::int32_t>(pixel >> 16 & 0xFF)};
}

constexpr std::int32_t Widen5(std::int32_t c) {
    return c << 3 | c >> 2;
}
constexpr std::int32_t Widen6(std::int32_t c) {
    return c << 2 | c >> 4;
}

constexpr Colour Unpack565(std::uint16_t p) {
    return {Widen5(p >> 11), Widen6(p >> 5 & 0x3F), Widen5(p & 0x1F)};
}

constexpr std::uint16_t Convert565To555(std::uint16_t p) {
    const std::uint16_t q = static_cast<std::uint16_t>((p >> 1 & 0x7FE0) | (p & 0x1F));
    return q == 0 && p != 0 ? OpaqueBlack555 : q;
}

// The green channel gains a bit: its top bit, repeated into the lowest.
constexpr std::uint16_t Convert555To565(std::uint16_t p) {
    return static_cast<std::uint16_t>((p & 0x7FE0) << 1 | (p >> 4 & 0x20) | (p & 0x1F));
}

// The 16-bit form of a 32-bit pixel. Half-transparent pixels fall on one side or the other.
constexpr std::uint16_t RGBATo565(std::uint32_t pixel) {
    if (pixel >> 24 < 128) return 0;
    const Colour c = UnpackRGBA(pixel);
    const std::uint16_t packed = PackRGB565(c.red, c.green, c.blue);
    return packed == 0 ? OpaqueBlack565 : packed;
}

// Derives a tint's weights from the values that scripts and genes give: 128 leaves a colour as it
// is. A rotation or swap of 0 acts as 1, for its weight would leave less than nothing of the rest.
constexpr TintParams MakeTintParams(std::int16_t red, std::int16_t green, std::int16_t blue,
                                    std::uint8_t rotation, std::uint8_t swap) {
    const auto amount = [](std::uint8_t value) {
        return static_cast<std::uint16_t>(value >= 128 ? value - 128 : std::min(128 - value, 127));
    };
    TintParams t;
    t.redOffset = red - 128;
    t.greenOffset = green - 128;
    t.blueOffset = blue - 128;
    t.rotationAmount = amount(rotation);
    t.rotationRest = static_cast<std::uint16_t>(127 - t.rotationAmount);
    t.swapAmount = amount(swap);
    t.swapRest = static_cast<std::uint16_t>(127 - t.swapAmount);
    t.red = red;
    t.green = green;
    t.blue = blue;
    t.rotation = rotation;
    t.swap = swap;
    return t;
}

// The second half of the transform below: blends the channels, which are 0 to 255, with each other.
// The weights add up to 127, not 128, so that a turned colour is never brighter than 253. All of it
// fits 16 bits, and stays there so that many colours can be turned at once.
template <bool Forwards>
constexpr Colour TurnColour(const TintParams& t, std::uint16_t red, std::uint16_t green,
                            std::uint16_t blue) {
    const auto blend = [](std::uint16_t a, std::uint16_t b, std::uint16_t rest,
                          std::uint16_t amount) {
        return static_cast<std::uint16_t>(static_cast<std::uint16_t>(a * rest + b * amount) >> 7);
    };
    const std::uint16_t a = t.rotationAmount, k = t.rotationRest;
    const std::uint16_t turnedRed = blend(red, Forwards ? green : blue, k, a);
    const std::uint16_t turnedGreen = blend(green, Forwards ? blue : red, k, a);
    const std::uint16_t turnedBlue = blend(blue, Forwards ? red : green, k, a);
    return {blend(turnedRed, turnedBlue, t.swapRest, t.swapAmount), turnedGreen,
            blend(turnedBlue, turnedRed, t.swapRest, t.swapAmount)};
}

constexpr std::uint16_t ShiftChannel(std::int32_t channel, std::int32_t offset) {
    return static_cast<std::uint16_t>(std::clamp(channel + offset, 0, 255));
}

// The colour transform of every tint, whether it goes through a table or pixel by pixel.
constexpr Colour TintColour(const TintParams& t, Colour c) {
    const std::uint16_t red = ShiftChannel(c.red, t.redOffset);
    const std::uint16_t green = ShiftChannel(c.green, t.greenOffset);
    const std::uint16_t blue = ShiftChannel(c.blue, t.blueOffset);
    return t.rotation >= 128 ? TurnColour<true>(t, red, green, blue)
                             : TurnColour<false>(t, red, green, blue);
}

// Of an opaque pixel, which stays one.
constexpr std::uint16_t TintPixel565(const TintParams& t, std::uint16_t pixel) {
    const Colour c = TintColour(t, Unpack565(pixel));
    return std::max<std::uint16_t>(PackRGB565(c.red, c.green, c.blue), 1);
}

// A fully transparent pixel keeps its value.
constexpr std::uint32_t TintRGBA(const TintParams& t, std::uint32_t pixel) {
    return pixel >> 24 == 0 ? pixel : PackRGBA(TintColour(t, UnpackRGBA(pixel)), pixel >> 24);
}
