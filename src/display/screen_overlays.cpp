#include "display/screen_overlays.h"

#include <algorithm>
#include <cmath>

#include "images/pixel.h"

namespace {

float Square(float x) {
    return x * x;
}

// A random number from 0 to 1 for each seed.
float Chance(std::uint32_t seed) {
    seed ^= seed >> 16;
    seed *= 0x7FEB352D;
    seed ^= seed >> 15;
    seed *= 0x846CA68B;
    seed ^= seed >> 16;
    return static_cast<float>(seed & 0xFFFFFF) * (1.0f / 0x1000000);
}

struct Strand {
    float length;
    float frequency;
    float phase;
    float thickness;
    float amplitude;
    float centre;

    // From 0 to 1: how much of a pixel it covers, at a part of its length.
    float Coverage(float along, float y) const {
        const float half = std::sqrt(std::max(1 - along, 0.0f)) * thickness;
        const float line = std::sin(frequency * along + phase) * amplitude + centre;
        const float strength = along <= 0.6f ? 0.5f : (1 - (along - 0.6f) / 0.4f) * 0.5f;
        return std::clamp(half - std::abs(y - line) + 0.5f, 0.0f, 1.0f) * strength;
    }
};

void AddCoverage(std::uint32_t& pixel, float coverage) {
    if (coverage <= 0) return;
    const float before = static_cast<float>(pixel >> 24) / 255;
    const float alpha = std::clamp((coverage * (1 - before) + before) * 255 + 0.5f, 0.0f, 255.0f);
    pixel = PackRGBA({10, 3, 16}, static_cast<std::uint32_t>(alpha));
}

}  // namespace

std::vector<std::uint32_t> MakeTubeMask(const OutputGeometry& output, float rowHeight,
                                        const DisplaySettings& settings) {
    std::vector<std::uint32_t> mask;
    mask.reserve(static_cast<std::size_t>(output.width) * static_cast<std::size_t>(output.height));
    const auto& [left, top, width, height] = output.picture;
    const float dimmed = 1 - settings.crt.mask;
    const auto channel = [](float light) {
        return light > 1 ? 255 : static_cast<std::int32_t>(std::max(light, 0.0f) * 255 + 0.5f);
    };
    for (int y = 0; y < output.height; ++y) {
        const float row = (static_cast<float>(y) - top) / rowHeight;
        const float inRow = row - std::floor(row);
        const float scan = 1 - settings.crt.scanlines * Square(2 * std::abs(inRow - 0.5f));
        const float fromMiddleY = Square(2 * (static_cast<float>(y) - top) / height - 1);
        for (int x = 0; x < output.width; ++x) {
            const float fromMiddleX = Square(2 * (static_cast<float>(x) - left) / width - 1);
            const float corner = std::min((fromMiddleX + fromMiddleY) / 2, 1.0f);
            const float shade = (1 - settings.crt.vignette * Square(corner)) * scan;
            const int stripe = x % 3;
            mask.push_back(PackRGBA({channel(stripe == 0 ? shade : dimmed * shade),
                                     channel(stripe == 1 ? shade : dimmed * shade),
                                     channel(stripe == 2 ? shade : dimmed * shade)}));
        }
    }
    return mask;
}

std::vector<std::uint32_t> MakeStrands(const OutputGeometry& output, float worldWidth,
                                       float worldHeight) {
    std::vector<std::uint32_t> picture(static_cast<std::size_t>(output.width) *
                                       static_cast<std::size_t>(output.height));
    const bool known = worldWidth > 1 && worldHeight > 1;
    const float width = known ? worldWidth : static_cast<float>(output.width);
    const float height = known ? worldHeight : static_cast<float>(output.height);
    const float left = known ? output.picture.x : 0;
    const float top = known ? output.picture.y : 0;
    const float right = left + width;

    for (const bool fromLeft : {true, false}) {
        const std::uint32_t seed = fromLeft ? 0x01234567 : 0x9F5ABF20;
        const int count = static_cast<int>(Chance(seed) * 4) + 3;
        const float spacing = height / static_cast<float>(count);
        for (int k = 0; k < count; ++k) {
            const auto number = static_cast<std::uint32_t>(k);
            const std::uint32_t s = (number + 1) * 0x9E37 ^ (seed + number * 0x9E3779B1);
            const float r = Chance(s), q = Chance(s ^ 0x9E3779B9);
            Strand strand;
            strand.length = (r * 0.55f + 0.45f) * 0.18f * width;
            if (Chance(s * 5 + 11) < 0.12f) strand.length *= 0.4f;
            if (strand.length < 4) continue;
            strand.frequency = r * 6 + 4;
            strand.phase = Chance(s * 3 + 7) * 6.2831855f;
            strand.thickness = (q * 0.008f + 0.01f) * height;
            strand.amplitude = (q * 0.05f + 0.02f) * height;
            strand.centre =
                (static_cast<float>(k) + 0.15f + Chance(s * 7 + 13) * 0.7f) * spacing + top;

            const float from = fromLeft ? left : right - strand.length;
            const float to = fromLeft ? left + strand.length : right;
            const float reach = strand.thickness + strand.amplitude + 2;
            const int firstRow = std::max(static_cast<int>(strand.centre - reach), 0);
            const int lastRow = std::min(static_cast<int>(strand.centre + reach), output.height);
            for (int x = std::max(static_cast<int>(from), 0);
                 x < std::min(static_cast<int>(to), output.width); ++x) {
                const float fromEdge =
                    fromLeft ? static_cast<float>(x) - left : right - static_cast<float>(x);
                const float along = fromEdge / strand.length;
                if (along < 0 || along > 1) continue;
                for (int y = firstRow; y < lastRow; ++y) {
                    const std::size_t at =
                        static_cast<std::size_t>(y) * static_cast<std::size_t>(output.width) +
                        static_cast<std::size_t>(x);
                    AddCoverage(picture[at], strand.Coverage(along, static_cast<float>(y)));
                }
            }
        }
    }
    return picture;
}
