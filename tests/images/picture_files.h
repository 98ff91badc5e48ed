/*
 * Turns drawings in memory into the bytes of sprite, background and bitmap files. A Drawing holds
 * its pixels row by row; the Make functions bring them to the form their format needs and hand
 * them to the encoders, except for BLK files, whose header, table and tiles are put together here.
 * The result is a string that owns its bytes, so a test can write it to a file, compare it or
 * change it.
 */
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "images/bytes.h"
#include "images/image_codecs.h"
#include "images/pixel.h"
#include "images/sprite_formats.h"

// Pictures and the files that hold them. Whoever needs a picture file of any format makes it here,
// from pixels that he draws or from a PNG.

struct Drawing {
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::vector<std::uint32_t> pixels;  // RGBA

    // Colour 0 is fully transparent, since alpha is the highest byte; red is the lowest, so
    // 0xFF0000FF is opaque red.
    Drawing(std::int32_t width, std::int32_t height, std::uint32_t colour = 0)
        : width(width), height(height), pixels(static_cast<std::size_t>(width * height), colour) {}
    // The range isn't checked: x equal to the width gives the first pixel of the next row.
    std::uint32_t& At(std::int32_t x, std::int32_t y) {
        return pixels[static_cast<std::size_t>(y * width + x)];
    }

    // Tries each pixel of the drawing, so a circle may reach over the edges. The rim belongs to
    // it: with radius 5 the offset (3, 4) gives 25 and is filled, while (4, 4) gives 32 and is
    // not. Colour 0 cuts a hole.
    void FillCircle(std::int32_t cx, std::int32_t cy, std::int32_t radius, std::uint32_t colour) {
        for (std::int32_t y = 0; y < height; ++y) {
            for (std::int32_t x = 0; x < width; ++x) {
                const std::int32_t dx = x - cx, dy = y - cy;
                if (dx * dx + dy * dy <= radius * radius) At(x, y) = colour;
            }
        }
    }
};

inline std::vector<std::uint16_t> To565(const Drawing& picture) {
    std::vector<std::uint16_t> pixels;
    for (const std::uint32_t pixel : picture.pixels)
        pixels.push_back(RGBATo565(pixel));
    return pixels;
}

inline std::string AsString(const std::vector<std::uint8_t>& bytes) {
    return std::string(AsText(bytes));
}

inline std::string MakeS16(const std::vector<Drawing>& pictures, bool runs = false) {
    // This list owns the bitmaps and the other only points to them for the encoder, so it must
    // last until the file is made.
    std::vector<std::unique_ptr<Bitmap>> images;
    std::vector<Bitmap*> pointers;
    for (const Drawing& picture : pictures) {
        auto image = std::make_unique<Bitmap>();
        CutFrame(To565(picture).data(), picture.width, picture.height, {0, 0}, picture.width,
                 picture.height, *image);
        if (runs) {
            auto packed = std::make_unique<CompressedBitmap>();
            // The runs are made from the plain image, so that one may be replaced only afterwards.
            EncodeC16(*image, *packed);
            image = std::move(packed);
        }
        images.push_back(std::move(image));
        pointers.push_back(images.back().get());
    }
    // In the flags 1 stands for 565 pixels and 2 for runs, which makes 3 for a C16 file.
    return AsString(EncodeSpriteFile(runs ? 3 : 1, pointers));
}

inline std::string MakeC16(const std::vector<Drawing>& pictures) {
    return MakeS16(pictures, true);
}

inline std::string MakeS32(const std::vector<Drawing>& pictures) {
    std::vector<S32Image> images;
    for (const Drawing& p : pictures)
        images.push_back({p.pixels.data(), p.width, p.height});
    return AsString(EncodeS32File(images));
}

// A background of 128 x 128 tiles, column by column. The picture's sides are multiples of 128.
inline std::string MakeBLK(const Drawing& picture, bool asPNG = false) {
    const std::int32_t columns = picture.width / TileSize, rows = picture.height / TileSize;
    const auto tiles = static_cast<std::size_t>(columns * rows);
    // The table stands before the tiles but says where they begin, so the two parts grow
    // separately and are joined at the end.
    std::vector<std::uint8_t> file, data;
    AppendNumber<std::uint32_t>(file, asPNG ? ImagesArePNG : PixelsAre565);
    for (const std::int32_t number : {columns, rows, columns * rows}) {
        AppendNumber(file, static_cast<std::uint16_t>(number));
    }
    for (std::int32_t i = 0; i < columns * rows; ++i) {
        Drawing tile(TileSize, TileSize);
        for (std::int32_t y = 0; y < TileSize; ++y) {
            for (std::int32_t x = 0; x < TileSize; ++x) {
                // Tile i lies in column i / rows and row i % rows: with 2 columns and 3 rows, tile
                // 4 starts at x = 128, y = 128.
                tile.At(x, y) = picture.pixels[static_cast<std::size_t>(
                    (i % rows * TileSize + y) * picture.width + i / rows * TileSize + x)];
            }
        }
        // Offsets count from the start of the file and allow for the whole table. A single tile
        // begins at 10 + 8 = 18; of two 565 tiles the second begins at 26 + 32768 = 32794.
        AppendNumber(file, static_cast<std::uint32_t>(BackgroundHeaderSize +
                                                      tiles * ImageHeaderSize + data.size()));
        AppendNumber<std::uint16_t>(file, TileSize);
        AppendNumber<std::uint16_t>(file, TileSize);
        if (asPNG) {
            const auto stream = EncodePNG(tile.pixels.data(), TileSize, TileSize);
            data.insert(data.end(), stream.begin(), stream.end());
        } else {
            for (const std::uint16_t pixel : To565(tile))
                AppendNumber(data, pixel);
        }
    }
    file.insert(file.end(), data.begin(), data.end());
    return AsString(file);
}

// 24 bits a pixel; transparent pixels are black.
inline std::string MakeBMP(const Drawing& picture) {
    return AsString(EncodeBMP(picture.pixels.data(), picture.width, picture.height));
}
