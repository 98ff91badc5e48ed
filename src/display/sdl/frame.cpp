#include <algorithm>
#include <cmath>
#include <utility>

#include "display/console.h"
#include "display/sdl/sdl_display_engine.h"

bool SDLDisplayEngine::BindSnapshot() {
    if (Fit(snapshot, worldViewSize.x, worldViewSize.y)) {
        return SDL_SetRenderTarget(renderer, snapshot.texture.get());
    }
    static bool reported = false;
    if (!std::exchange(reported, true)) {
        PrintError("Frame snapshot texture creation failed: ", SDL_GetError(),
                   " - falling back to direct-to-window rendering");
    }
    return false;
}

void SDLDisplayEngine::BindWindow(float scale) {
    SDL_SetRenderTarget(renderer, nullptr);
    SDL_SetRenderScale(renderer, scale, scale);
    SDL_SetRenderClipRect(renderer, nullptr);
}

void SDLDisplayEngine::ShowSnapshot() {
    // Beside a picture that keeps its shape there may still be the last one.
    Clear();
    SDL_SetTextureBlendMode(snapshot.texture.get(), SDL_BLENDMODE_NONE);
    SDL_RenderTexture(renderer, snapshot.texture.get(), nullptr, nullptr);
    ApplyCRTGain();
}

void SDLDisplayEngine::ShowRoundWorld(int squeezed) {
    Clear();
    SDL_Texture* const scene = snapshot.texture.get();
    SDL_SetTextureBlendMode(scene, SDL_BLENDMODE_NONE);
    const int width = GetLogicalWidth(), height = GetLogicalHeight();
    const std::int64_t radius = std::min(width, height) / 2;
    for (int row = 0; row < height; ++row) {
        const std::int64_t fromMiddle = row - height / 2;
        const double inCircle = std::sqrt(static_cast<double>(
            std::max<std::int64_t>(radius * radius - fromMiddle * fromMiddle, 0)));
        const int chord = static_cast<int>(inCircle);
        const int half = chord + (100 - squeezed) * (width / 2 - chord) / 100;
        const SDL_FRect from = {0, static_cast<float>(std::int64_t{snapshot.height} * row / height),
                                static_cast<float>(snapshot.width), 1};
        const SDL_FRect to = {static_cast<float>(width / 2 - half), static_cast<float>(row),
                              static_cast<float>(2 * half), 1};
        if (half > 0) SDL_RenderTexture(renderer, scene, &from, &to);
    }
}

void SDLDisplayEngine::Present(const std::string& pictureFile) {
    std::vector<std::uint32_t> picture;
    int width = 0, height = 0;
    if (!pictureFile.empty() && ReadPixels(picture, width, height)) {
        WritePicture(pictureFile, picture, {width, height});
    }
    OnPresent(SDL_RenderPresent(renderer), "SDL_RenderPresent failed: ");
}
