#pragma once

#include <cstdint>
#include <vector>

#include "display/texture_filter.h"
#include "images/draw_options.h"

class Bitmap;

// Turns bitmaps of every kind into the 32-bit pixels of textures, repaired and tinted.
class TexturePixels {
public:
    // Width x height pixels, good until the next call. Null when the bitmap has none.
    const std::uint32_t* Prepare(Bitmap& bitmap, const TintParams* tint);

    bool undither = false;
    bool defringe = false;

private:
    void Repair(Bitmap& bitmap);

    std::vector<std::uint32_t> pixels;
    TextureFilter filter;
};

// Tints with the same key look the same. 0 is no tint.
std::uint64_t TintKey(const TintParams* tint);
