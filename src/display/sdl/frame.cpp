#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>

#include "display/background.h"
#include "display/console.h"
#include "display/draw_list.h"
#include "display/sdl/sdl_display_engine.h"
#include "images/bitmap.h"
#include "images/image_codecs.h"

void SDLDisplayEngine::RenderView(Background& background, const DrawableObjectHandler& view,
                                  bool doNotFinish, RenderTarget* target) {
    if (IsProgressShown() || !started || !renderer || (!target && !CanRender())) return;
    shownBitmaps.clear();
    // A picture of another place is drawn in the middle of drawing this one.
    SDL_Texture* const previousTarget = SDL_GetRenderTarget(renderer);
    const Rect previousView = viewRect;
    if (target) {
        if (!BindTarget(*target)) return;
        viewRect = {0, 0, target->width, target->height};
        ++stats.targetViews;
    } else {
        BeginFrame(view, doNotFinish);
    }
    Clear();
    background.Render();
    DrawList::RenderPass(view);
    const Point covered = background.GetViewSize();
    FillOutsideRect(covered.x, covered.y);
    if (target) {
        SDL_SetRenderTarget(renderer, previousTarget);
        viewRect = previousView;
    } else {
        SDL_SetRenderScale(renderer, 1, 1);
    }
    if (!doNotFinish) RenderFrame(target ? nullptr : &view);
    if (!target) EvictIdleTextures();
}

void SDLDisplayEngine::BeginFrame(const DrawableObjectHandler& view, bool doNotFinish) {
    frameTime = SDL_GetTicks();
    frameStart = SDL_GetTicksNS();
    backgroundTiles = visibleObjects = drawnObjects = 0;
    currentView = &view;
    worldSeen = {view.viewRect.Width(), view.viewRect.Height()};
    viewRect = {0, 0, worldViewSize.x, worldViewSize.y};
    snapshotInUse = WantsSnapshot(doNotFinish) && BindSnapshot();
    if (snapshotInUse) return;
    SDL_SetRenderTarget(renderer, nullptr);
    SDL_SetRenderScale(renderer, GetZoom(), GetZoom());
}

bool SDLDisplayEngine::WantsSnapshot(bool doNotFinish) const {
    int width = 0, height = 0;
    return doNotFinish || settings.crt.on || IsFading() || GetZoom() != 1 ||
           !SDL_GetRenderOutputSize(renderer, &width, &height) ||
           Point{width, height} != logicalSize;
}

bool SDLDisplayEngine::BindSnapshot() {
    if (worldViewSize.x < 2 || worldViewSize.y < 2) return false;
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

void SDLDisplayEngine::RenderFrame(const DrawableObjectHandler* view) {
    if (!started || !renderer) return;
    SDL_SetRenderTarget(renderer, nullptr);
    if (snapshotInUse) {
        if (IsFading()) {
            ShowRoundWorld();
        } else {
            ShowSnapshot();
        }
    }
    if (view) {
        DrawList::RenderSprites(*view);
        SDL_SetRenderScale(renderer, 1, 1);
        SDL_SetRenderClipRect(renderer, nullptr);
    }
    ApplyCRTMask();
    DrawScreenTint();
    WriteWindowSnapshot();

    const uint64_t presentStart = SDL_GetTicksNS();
    OnPresent(SDL_RenderPresent(renderer), "SDL_RenderPresent failed: ");
    stats.presentMs += static_cast<double>(SDL_GetTicksNS() - presentStart) / 1e6;
    if (!presentingTransition) CountFrame();
}

void SDLDisplayEngine::ShowSnapshot() {
    // Beside a picture that keeps its shape there may still be the last one.
    Clear();
    SDL_SetTextureBlendMode(snapshot.texture.get(), SDL_BLENDMODE_NONE);
    SDL_RenderTexture(renderer, snapshot.texture.get(), nullptr, nullptr);
    ApplyCRTGain();
}

// Every row of the picture is squeezed between the edges of the window and those of a circle.
void SDLDisplayEngine::ShowRoundWorld() {
    Clear();
    SDL_Texture* const scene = snapshot.texture.get();
    SDL_SetTextureBlendMode(scene, SDL_BLENDMODE_NONE);
    const int width = GetLogicalWidth(), height = GetLogicalHeight();
    const int squeezed = static_cast<int>(roundWorld.progress);
    const int64_t radius = std::min(width, height) / 2;
    for (int row = 0; row < height; ++row) {
        const int64_t fromMiddle = row - height / 2;
        const double inCircle = std::sqrt(
            static_cast<double>(std::max<int64_t>(radius * radius - fromMiddle * fromMiddle, 0)));
        const int chord = static_cast<int>(inCircle);
        const int half = chord + (100 - squeezed) * (width / 2 - chord) / 100;
        const SDL_FRect from = {0, static_cast<float>(int64_t{snapshot.height} * row / height),
                                static_cast<float>(snapshot.width), 1};
        const SDL_FRect to = {static_cast<float>(width / 2 - half), static_cast<float>(row),
                              static_cast<float>(2 * half), 1};
        if (half > 0) SDL_RenderTexture(renderer, scene, &from, &to);
    }

    // A second from one shape to the other, in steps of a quarter at most.
    if (roundWorld.lastFrame != 0) {
        const double passed =
            static_cast<double>(std::min<uint64_t>(frameTime - roundWorld.lastFrame, 250)) * 0.1;
        roundWorld.progress =
            std::clamp(roundWorld.progress + (roundWorld.wanted ? passed : -passed), 0.0, 100.0);
    }
    roundWorld.lastFrame = std::max<uint64_t>(frameTime, 1);
    roundWorld.visible = roundWorld.wanted || roundWorld.progress > 0;
    if (!roundWorld.visible) roundWorld.lastFrame = 0;
}

void SDLDisplayEngine::WriteWindowSnapshot() {
    const std::string path = std::exchange(snapshotPath, {});
    std::vector<uint32_t> picture;
    int width = 0, height = 0;
    if (path.empty() || !ReadPixels(picture, width, height)) return;
    if (!WritePNGFile32(path, picture.data(), width, height)) {
        PrintError("Window snapshot write failed: ", path);
    }
}

void SDLDisplayEngine::CountFrame() {
    if (!IsRenderStatsEnabled()) return;
    constexpr double period = 60;
    stats.frameMs += static_cast<double>(SDL_GetTicksNS() - frameStart) / 1e6;
    stats.tiles += backgroundTiles;
    stats.visible += visibleObjects;
    stats.drawn += drawnObjects;
    if (++stats.frames < period) return;
    const auto average = [this](double total) { return total / stats.frames; };
    const double frameMs = average(stats.frameMs);
    std::fprintf(stderr,
                 "[render-stats] render/s=%.1f frame=%.2fms present=%.2fms | bg-tiles=%.0f "
                 "obj-vis=%.0f obj-drawn=%.0f remote-cams=%.2f | tex-create=%.2f tex-reupload=%.1f "
                 "tex-upload=%.0fKB | tex-prep=%.2fms tex-up=%.2fms | fx-extra=%.1f\n",
                 frameMs > 0 ? 1000 / frameMs : 0, frameMs, average(stats.presentMs),
                 average(stats.tiles), average(stats.visible), average(stats.drawn),
                 average(stats.targetViews), average(stats.created), average(stats.uploaded),
                 average(stats.uploadedBytes) / 1024, average(stats.prepareMs),
                 average(stats.uploadMs), average(stats.effects));
    std::fflush(stderr);
    stats = {};
}
