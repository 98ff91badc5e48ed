#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "foundation/numbers.h"

// How one image is to be drawn. Every sprite keeps a record, and the display engines read it.
struct DrawOptions {
    float Scale = 1.0f;
    std::int32_t Width = 0;  // overrides Scale
    std::int32_t Height = 0;
    std::int32_t Transparency = 0;  // 0 solid to 256 invisible
    std::int32_t ShadowTransparency = 0;
    // Subtracted: the shadow of (-3, -3) lies below and to the right.
    std::int32_t ShadowOffsetX = 0;
    std::int32_t ShadowOffsetY = 0;
    std::int32_t GlowRadius = 1;  // "glow" is the outline all around the image, which doesn't fade
    std::uint16_t Rotation = 0;   // degrees clockwise
    float PivotX = 0.0f;          // in pixels of the image
    float PivotY = 0.0f;
    bool KeepPivotInPlace = false;
    bool FlipHorizontal = false;
    bool FlipVertical = false;
    bool UseScale = false;
    bool UseSize = false;
    bool UseTransparency = false;
    bool UseShadow = false;
    bool UseGlow = false;
    std::uint8_t GlowRed = 0;
    std::uint8_t GlowGreen = 0;
    std::uint8_t GlowBlue = 0;

    // Whether the image is drawn otherwise than pixel for pixel. Its box is then not its size.
    bool HasEffects() const { return Rotation != 0 || UseScale || UseSize || UseShadow || UseGlow; }

    // A number that changes with the effects.
    std::uint64_t GetLook() const {
        std::uint64_t look = Rotation | std::uint64_t{GlowRed} << 16 |
                             std::uint64_t{GlowGreen} << 24 | std::uint64_t{GlowBlue} << 32;
        for (const bool on : {KeepPivotInPlace, UseScale, UseSize, UseShadow, UseGlow})
            look = look << 1 | on;
        for (const float number : {Scale, PivotX, PivotY})
            look = MixIn(look, std::bit_cast<std::uint32_t>(number));
        for (const std::int32_t number :
             {Width, Height, ShadowTransparency, ShadowOffsetX, ShadowOffsetY, GlowRadius})
            look = MixIn(look, static_cast<std::uint32_t>(number));
        return look;
    }

    // Scripts and archives give any numbers. Within these limits, which are far larger than any
    // screen, whole pixels can be calculated without overflow.
    void KeepInRange() {
        constexpr std::int32_t length = 1 << 20;
        const auto limit = [](float value, float most) {
            return value >= -most ? std::min(value, most) : -most;  // also when it is no number
        };
        Scale = limit(Scale, 1000);
        PivotX = limit(PivotX, 100000);
        PivotY = limit(PivotY, 100000);
        for (std::int32_t* number : {&Width, &Height, &ShadowOffsetX, &ShadowOffsetY}) {
            *number = std::clamp(*number, -length, length);
        }
    }
};

// The colour transform of a tint: what the script gave, and the weights derived from it.
// MakeTintParams fills it and TintColour applies it, both in images/pixel.h.
struct TintParams {
    std::int32_t redOffset = 0;
    std::int32_t greenOffset = 0;
    std::int32_t blueOffset = 0;
    std::uint16_t rotationAmount = 0;
    std::uint16_t rotationRest = 127;
    std::uint16_t swapAmount = 0;
    std::uint16_t swapRest = 127;
    std::int16_t red = 128;
    std::int16_t green = 128;
    std::int16_t blue = 128;
    std::uint8_t rotation = 128;
    std::uint8_t swap = 128;

    bool IsNeutral() const {
        return red == 128 && green == 128 && blue == 128 && rotation == 128 && swap == 128;
    }
    bool operator==(const TintParams&) const = default;
};
