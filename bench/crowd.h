/*
 * Builds a repeatable scene of sprites for drawing benchmarks and shifts some of them on request.
 * The constructor makes the bitmaps, then sprites that borrow them through plain pointers, and
 * hands each sprite to the draw list. The generator starts from a fixed seed, so equal arguments
 * give an equal scene.
 */
#pragma once

#include <algorithm>
#include <memory>
#include <random>
#include <vector>

#include "display/draw_list.h"
#include "display/sprite.h"
#include "images/bitmap.h"

constexpr int spriteSide = 40;

inline std::unique_ptr<Bitmap> MakeBitmap(std::uint16_t colour) {
    constexpr std::size_t area = spriteSide * spriteSide;
    auto pixels = std::make_unique<std::uint16_t[]>(area);
    std::fill_n(pixels.get(), area, colour);
    auto bitmap = std::make_unique<Bitmap>();
    bitmap->width = bitmap->height = spriteSide;
    bitmap->SetPixels(std::move(pixels));
    return bitmap;
}

// A world of so many sprites, spread over its width and height.
struct Crowd {
    Crowd(int count, int width, int height, int bitmapCount = 50) : random(1) {
        for (int i = 0; i < bitmapCount; ++i) {
            // 977 is odd, so the colours stay distinct when the cast wraps: i = 63 gives 66211,
            // stored as 675.
            bitmaps.push_back(MakeBitmap(static_cast<std::uint16_t>(0x1234 + i * 977)));
        }
        for (int i = 0; i < count; ++i) {
            auto sprite = std::make_unique<Sprite>();
            sprite->plane = static_cast<int>(random() % 9000);
            sprite->layers[0].bitmap = bitmaps[random() % bitmaps.size()].get();
            const int x = static_cast<int>(random() % static_cast<unsigned>(width));
            const int y = static_cast<int>(random() % static_cast<unsigned>(height));
            sprite->UpdateBounds({x, y, x + spriteSide, y + spriteSide});
            DrawList::Add(*sprite);
            sprites.push_back(std::move(sprite));
        }
    }

    // As agents do in a tick: a few pixels each.
    void Move(int count) {
        for (int i = 0; i < count; ++i) {
            // Carries on where the last call stopped and wraps at the end, so repeated calls reach
            // the sprites in turn.
            Sprite& sprite = *sprites[next++ % sprites.size()];
            const Rect& at = sprite.Bounds();
            // 0 to 8 less 4 is a step of -4 to 4 pixels, sideways only.
            const int x = at.left + static_cast<int>(random() % 9) - 4, y = at.top;
            sprite.UpdateBounds({x, y, x + spriteSide, y + spriteSide});
        }
    }

    std::mt19937 random;
    // Stands before the sprites and so is destroyed after them, since they point into it.
    std::vector<std::unique_ptr<Bitmap>> bitmaps;
    std::vector<std::unique_ptr<Sprite>> sprites;
    std::size_t next = 0;
};
