/*
 * Times the draw list by itself, then whole camera frames of 5000 sprites, then 5000 quads of the
 * same size sent straight to SDL. The last two belong together: their difference shows what the
 * engine costs beyond plain drawing. Both need a window and skip themselves without one, while the
 * first does with no window at all.
 */
#include "display/draw_list.h"

#include <SDL3/SDL.h>
#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "bench_window.h"
#include "crowd.h"
#include "display/background.h"

namespace {

// Updating, searching, sorting and culling, with an engine that draws nothing.
void UpdateDrawList(benchmark::State& state) {
    DisplayEngine::Replace(nullptr);
    Crowd crowd(20000, 16000, 8000);
    const Sprite none;
    Background background;
    DrawableObjectHandler view(none, background);
    // The view is 800 by 600 in a world of 16000 by 8000, so only some 80 of the 20000 sprites
    // touch it and culling drops the rest.
    view.viewRect = {8000, 4000, 8800, 4600};
    for (auto _ : state) {
        // With an argument of 0 nothing moves and the pass alone is timed; 2000 moves a tenth of
        // the crowd before each pass.
        crowd.Move(static_cast<int>(state.range(0)));
        DrawList::RenderPass(view);
    }
}
BENCHMARK(UpdateDrawList)->ArgName("moving")->Arg(0)->Arg(2000)->Unit(benchmark::kMicrosecond);

void DrawVisibleSprites(benchmark::State& state) {
    const BenchWindow window;
    if (!window.isOpen) return state.SkipWithError("no window");
    // Corners below 1560 and 1160 keep the 40-pixel sprites within 1600 by 1200.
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
        // The largest product, 49 * 77777 = 3811073, fits in 24 bits, so the top byte stays 0xFF
        // and the pixels are opaque on a little-endian machine.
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
        // Chosen before the clock runs. Neighbours share one of the 50 textures only about once in
        // 50 times, so SDL has to change texture at nearly every quad.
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
