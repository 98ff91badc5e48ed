#include "display/texture_pixels.h"

#include <algorithm>

#include "images/bitmap.h"
#include "images/pixel.h"

std::uint64_t TintKey(const TintParams* tint) {
    if (!tint) return 0;
    // Values beyond these make every channel 0 or 255.
    const auto field = [](int value) {
        return static_cast<std::uint64_t>(std::clamp(value, -127, 383) + 127);
    };
    return field(tint->red) | field(tint->green) << 9 | field(tint->blue) << 18 |
           std::uint64_t{tint->rotation} << 27 | std::uint64_t{tint->swap} << 35 |
           std::uint64_t{1} << 43;
}

const std::uint32_t* TexturePixels::Prepare(Bitmap& bitmap, const TintParams* tint) {
    if (bitmap.width <= 0 || bitmap.height <= 0) return nullptr;
    const bool wide = bitmap.Is32Bit();
    pixels.assign(static_cast<std::size_t>(bitmap.width) * static_cast<std::size_t>(bitmap.height),
                  0);
    if (!bitmap.GetRGBA(pixels.data(), wide ? tint : nullptr)) return nullptr;
    if (!wide) {
        // The repairs go by the colours that the artist drew, so the tint comes after them.
        if (!bitmap.noFilter) Repair(bitmap);
        if (tint) {
            for (std::uint32_t& pixel : pixels) {
                pixel = TintRGBA(*tint, pixel);
            }
        }
    }
    filter.SpreadColours(pixels, bitmap.width, bitmap.height);
    return pixels.data();
}

void TexturePixels::Repair(Bitmap& bitmap) {
    if (undither) {
        // Looking for dithering takes longer than anything else: each bitmap remembers the answer.
        auto& known = bitmap.undither;
        if (known.pixels != bitmap.GetPixels() || known.width != bitmap.width ||
            known.height != bitmap.height) {
            known = {bitmap.GetPixels(), bitmap.width, bitmap.height, -1};
        }
        if (known.verdict != 0) {
            const auto dithering = known.verdict == 1 ? TextureFilter::Dithering::Found
                                                      : TextureFilter::Dithering::Unknown;
            known.verdict = filter.Undither(pixels, bitmap.width, bitmap.height, dithering);
        }
    }
    if (defringe) filter.Defringe(pixels, bitmap.width, bitmap.height);
}
