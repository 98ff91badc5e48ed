#include <algorithm>
#include <utility>

#include "display/console.h"
#include "display/screen_overlays.h"
#include "display/sdl/sdl_display_engine.h"

namespace {

// Lets something be drawn on the window's own pixels, past the logical ones.
class WindowPixels {
public:
    explicit WindowPixels(SDL_Renderer* renderer) : renderer(renderer) {
        SDL_SetRenderTarget(renderer, nullptr);
        SDL_GetRenderLogicalPresentation(renderer, &logicalWidth, &logicalHeight, &mode);
        SDL_GetRenderOutputSize(renderer, &output.width, &output.height);
        output.picture = {0, 0, static_cast<float>(output.width),
                          static_cast<float>(output.height)};
        SDL_FRect shown;
        if (SDL_GetRenderLogicalPresentationRect(renderer, &shown) && shown.w >= 1 &&
            shown.h >= 1) {
            output.picture = {shown.x, shown.y, shown.w, shown.h};
        }
        SDL_SetRenderLogicalPresentation(renderer, 0, 0, SDL_LOGICAL_PRESENTATION_DISABLED);
        SDL_SetRenderViewport(renderer, nullptr);
        SDL_SetRenderScale(renderer, 1, 1);
        SDL_SetRenderClipRect(renderer, nullptr);
    }
    ~WindowPixels() {
        SDL_SetRenderLogicalPresentation(renderer, logicalWidth, logicalHeight, mode);
    }
    WindowPixels(const WindowPixels&) = delete;
    WindowPixels& operator=(const WindowPixels&) = delete;

    OutputGeometry output;

private:
    SDL_Renderer* renderer;
    int logicalWidth = 0;
    int logicalHeight = 0;
    SDL_RendererLogicalPresentation mode{};
};

}  // namespace

// Draws the overlay, which is computed again only when what it depends on has changed.
template <class Make>
bool SDLDisplayEngine::DrawOverlay(Overlay& overlay, const OverlayKey& key, SDL_BlendMode blend,
                                   Make make) {
    if (!overlay.texture || overlay.madeFor != key) {
        const int width = static_cast<int>(key[0]), height = static_cast<int>(key[1]);
        overlay.texture = CreateTexture(SDL_TEXTUREACCESS_STATIC, width, height);
        if (!overlay.texture) return false;
        const std::vector<std::uint32_t> picture = make();
        if (!SDL_UpdateTexture(overlay.texture.get(), nullptr, picture.data(),
                               width * static_cast<int>(sizeof(std::uint32_t)))) {
            overlay.texture.reset();
            return true;
        }
        SDL_SetTextureScaleMode(overlay.texture.get(), SDL_SCALEMODE_NEAREST);
        SDL_SetTextureBlendMode(overlay.texture.get(), blend);
        overlay.madeFor = key;
    }
    SDL_RenderTexture(renderer, overlay.texture.get(), nullptr, nullptr);
    return true;
}

// Brings back the brightness that the mask takes.
void SDLDisplayEngine::ApplyCRTGain() {
    if (!settings.crt.on || settings.crt.gain <= 0) return;
    SDL_Texture* const scene = snapshot.texture.get();
    SDL_SetTextureBlendMode(scene, SDL_BLENDMODE_ADD);
    SDL_SetTextureAlphaMod(scene, static_cast<std::uint8_t>(settings.crt.gain * 255));
    SDL_RenderTexture(renderer, scene, nullptr, nullptr);
    SDL_SetTextureAlphaMod(scene, 255);
    SDL_SetTextureBlendMode(scene, SDL_BLENDMODE_NONE);
}

void SDLDisplayEngine::ApplyCRTMask() {
    if (!settings.crt.on) return;
    const WindowPixels window(renderer);
    const OutputGeometry& output = window.output;
    if (output.width < 2 || output.height < 2) return;
    const FloatRect& p = output.picture;
    float rowHeight = p.height / static_cast<float>(std::max(snapshot.height, 1));
    if (snapshot.height < 1 || rowHeight < 1.5f) rowHeight = 2;
    const OverlayKey key = {static_cast<float>(output.width),
                            static_cast<float>(output.height),
                            p.x,
                            p.y,
                            p.width,
                            p.height,
                            rowHeight};
    if (!DrawOverlay(tubeMask, key, SDL_BLENDMODE_MOD,
                     [&] { return MakeTubeMask(output, rowHeight, settings); })) {
        PrintError("CRT mask texture creation failed: ", SDL_GetError(),
                   " - CRT emulation disabled");
        settings.crt.on = false;
    }
}

void SDLDisplayEngine::DrawScreenTint() {
    if (!screenTint.on) return;
    const WindowPixels window(renderer);
    const OutputGeometry& output = window.output;
    // White light changes nothing, but would take a third of a frame where the processor draws.
    if (screenTint.red != 255 || screenTint.green != 255 || screenTint.blue != 255) {
        SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_MOD);
        SDL_SetRenderDrawColor(renderer, screenTint.red, screenTint.green, screenTint.blue,
                               SDL_ALPHA_OPAQUE);
        SDL_RenderFillRect(renderer, nullptr);
        SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_NONE);
    }
    if (!screenTint.stripes || output.width < 2 || output.height < 2) return;

    const FloatRect& p = output.picture;
    const auto [width, height] = GetWorldPart({p.width, p.height});
    const OverlayKey key = {static_cast<float>(output.width),
                            static_cast<float>(output.height),
                            p.x,
                            p.y,
                            width,
                            height,
                            0};
    if (!DrawOverlay(strands, key, SDL_BLENDMODE_BLEND,
                     [&, w = width, h = height] { return MakeStrands(output, w, h); }) &&
        !std::exchange(strandsReported, true)) {
        PrintError("Quorrel stripe texture creation failed: ", SDL_GetError());
    }
}
