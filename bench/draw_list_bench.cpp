#include "display/draw_list.h"

#include <SDL3/SDL.h>
#include <benchmark/benchmark.h>

#include <memory>
#include <random>
#include <vector>

#include "bench_window.h"
#include "display/background.h"
#include "display/sprite.h"
#include "images/bitmap.h"

namespace {

constexpr int spriteSide = 40;

std::unique_ptr<Bitmap> MakeBitmap(std::uint16_t colour) {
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
    Crowd(int count, int width, int height) : random(1) {
        for (std::uint16_t i = 0; i < 50; ++i) {
            bitmaps.push_back(MakeBitmap(static_cast<std::uint16_t>(0x1234 + i * 977)));
        }
        for (int i = 0; i < count; ++i) {
            auto sprite = std::make_unique<Sprite>();
            sprite->plane = static_cast<int>(random() % 9000);
            sprite->layers[0].plain = bitmaps[random() % bitmaps.size()].get();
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
            Sprite& sprite = *sprites[next++ % sprites.size()];
            const Rect& at = sprite.Bounds();
            const int x = at.left + static_cast<int>(random() % 9) - 4, y = at.top;
            sprite.UpdateBounds({x, y, x + spriteSide, y + spriteSide});
        }
    }

    std::mt19937 random;
    std::vector<std::unique_ptr<Bitmap>> bitmaps;
    std::vector<std::unique_ptr<Sprite>> sprites;
    std::size_t next = 0;
};

// Updating, searching, sorting and culling, with an engine that draws nothing.
void UpdateDrawList(benchmark::State& state) {
    DisplayEngine::Replace(nullptr);
    Crowd crowd(20000, 16000, 8000);
    const Sprite none;
    Background background;
    DrawableObjectHandler view(none, background);
    view.viewRect = {8000, 4000, 8800, 4600};
    for (auto _ : state) {
        crowd.Move(static_cast<int>(state.range(0)));
        DrawList::RenderPass(view);
    }
}
BENCHMARK(UpdateDrawList)->ArgName("moving")->Arg(0)->Arg(2000)->Unit(benchmark::kMicrosecond);

void DrawVisibleSprites(benchmark::State& state) {
    const BenchWindow window;
    if (!window.isOpen) return state.SkipWithError("no window");
    Crowd crowd(5000, 1560, 1160);
    MainCamera& camera = BenchWindow::OpenCamera();
    for (auto _ : state) {
        camera.Render(16, false, true);
    }
}
BENCHMARK(DrawVisibleSprites)->Unit(benchmark::kMillisecond)->UseRealTime();

// The same pictures in the same order by a program that does nothing else.
void DrawSameTexturesByHand(benchmark::State& state) {
    const BenchWindow window;
    if (!window.isOpen) return state.SkipWithError("no window");
    SDL_Renderer* renderer = SDL_GetRenderer(DisplayEngine::Instance().GetWindow());
    std::mt19937 random(1);
    std::vector<SDL_Texture*> textures;
    for (std::uint16_t i = 0; i < 50; ++i) {
        const std::vector<std::uint32_t> pixels(spriteSide * spriteSide, 0xFF000000 | (i * 77777u));
        SDL_Texture* texture = SDL_CreateTexture(renderer, SDL_PIXELFORMAT_RGBA32,
                                                 SDL_TEXTUREACCESS_STATIC, spriteSide, spriteSide);
        SDL_UpdateTexture(texture, nullptr, pixels.data(), spriteSide * 4);
        SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_BLEND);
        SDL_SetTextureScaleMode(texture, SDL_SCALEMODE_NEAREST);
        textures.push_back(texture);
    }
    struct Item {
        SDL_Texture* texture;
        SDL_FRect area;
    };
    std::vector<Item> items;
    for (int i = 0; i < 5000; ++i) {
        items.push_back({textures[random() % textures.size()],
                         {static_cast<float>(random() % 1560), static_cast<float>(random() % 1160),
                          spriteSide, spriteSide}});
    }
    for (auto _ : state) {
        SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255);
        SDL_RenderClear(renderer);
        for (const Item& item : items) {
            SDL_RenderTexture(renderer, item.texture, nullptr, &item.area);
        }
        SDL_RenderPresent(renderer);
    }
}
BENCHMARK(DrawSameTexturesByHand)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
