#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cstdio>
#include <utility>

#include "display/background.h"
#include "display/console.h"
#include "display/draw_list.h"
#include "display/window_display_engine.h"
#include "images/image_codecs.h"

// --- The world ---

void WindowDisplayEngine::RenderView(Background& background, const DrawableObjectHandler& view,
                                     bool doNotFinish, RenderTarget* target) {
    if (IsProgressShown() || !started || !HasRenderer() || (!target && !CanRender())) return;
    shownBitmaps.clear();
    // A picture of another place is drawn in the middle of drawing this one.
    const Rect previousView = viewRect;
    if (target) {
        if (!BindTarget(*target)) return;
        viewRect = {0, 0, target->width, target->height};
        ++statistics.targetViews;
    } else {
        BeginFrame(view, doNotFinish);
    }
    Clear();
    DrawBackground(background);
    DrawList::RenderPass(view);
    const Point covered = background.GetViewSize();
    FillOutsideRect(covered.x, covered.y);
    EndView(target, doNotFinish);
    if (target) viewRect = previousView;
    if (!doNotFinish) RenderFrame(target ? nullptr : &view);
    if (!target) EvictIdleTextures();
}

void WindowDisplayEngine::BeginFrame(const DrawableObjectHandler& view, bool doNotFinish) {
    frameTime = SDL_GetTicks();
    frameStart = SDL_GetTicksNS();
    backgroundTiles = visibleObjects = drawnObjects = 0;
    currentView = &view;
    worldSeen = {view.viewRect.Width(), view.viewRect.Height()};
    viewRect = {0, 0, worldViewSize.x, worldViewSize.y};
    snapshotInUse = WantsSnapshot(doNotFinish) && BindSnapshot();
    if (!snapshotInUse) BindWindow(zoom);
}

bool WindowDisplayEngine::WantsSnapshot(bool doNotFinish) const {
    int width = 0, height = 0;
    return doNotFinish || settings.crt.on || IsFading() || zoom != 1 ||
           !SDL_GetWindowSizeInPixels(window, &width, &height) ||
           Point{width, height} != logicalSize;
}

void WindowDisplayEngine::DrawBackground(Background& background) {
    background.Render();
}

void WindowDisplayEngine::ClearWindow() {
    if (!HasRenderer()) return;
    BindWindow(1);
    Clear();
}

// --- What lies over it ---

void WindowDisplayEngine::RenderFrame(const DrawableObjectHandler* view) {
    if (!started || !HasRenderer()) return;
    BindWindow(1);
    if (snapshotInUse && IsFading()) {
        ShowRoundWorld(static_cast<int>(roundWorld.progress));
        AdvanceRoundWorld();
    } else if (snapshotInUse) {
        ShowSnapshot();
    }
    if (view) {
        DrawList::RenderSprites(*view);
        ResetRenderScale();
    }
    DrawEffects();

    const std::uint64_t presentStart = SDL_GetTicksNS();
    Present(std::exchange(snapshotPath, {}));
    statistics.presentMs += static_cast<double>(SDL_GetTicksNS() - presentStart) / 1e6;
    if (!presentingTransition) CountFrame();
}

// A second from one shape to the other, in steps of a quarter at most.
void WindowDisplayEngine::AdvanceRoundWorld() {
    if (roundWorld.lastFrame != 0) {
        const double passed =
            static_cast<double>(std::min<std::uint64_t>(frameTime - roundWorld.lastFrame, 250)) *
            0.1;
        roundWorld.progress =
            std::clamp(roundWorld.progress + (roundWorld.wanted ? passed : -passed), 0.0, 100.0);
    }
    roundWorld.lastFrame = std::max<std::uint64_t>(frameTime, 1);
    roundWorld.visible = roundWorld.wanted || roundWorld.progress > 0;
    if (!roundWorld.visible) roundWorld.lastFrame = 0;
}

void WindowDisplayEngine::WriteSnapshot(const std::string& path,
                                        const std::vector<std::uint32_t>& picture, int width,
                                        int height) {
    if (!WritePNGFile32(path, picture.data(), width, height)) {
        PrintError("Window snapshot write failed: ", path);
    }
}

void WindowDisplayEngine::CountFrame() {
    if (!IsRenderStatsEnabled()) return;
    constexpr int period = 60;
    statistics.frameMs += static_cast<double>(SDL_GetTicksNS() - frameStart) / 1e6;
    statistics.tiles += backgroundTiles;
    statistics.visible += visibleObjects;
    statistics.drawn += drawnObjects;
    if (++statistics.frames < period) return;
    const auto average = [](double total) { return total / period; };
    const double frameMs = average(statistics.frameMs);
    std::fprintf(stderr,
                 "[render-stats] render/s=%.1f frame=%.2fms present=%.2fms | bg-tiles=%.0f "
                 "obj-vis=%.0f obj-drawn=%.0f remote-cams=%.2f | %s\n",
                 frameMs > 0 ? 1000 / frameMs : 0, frameMs, average(statistics.presentMs),
                 average(statistics.tiles), average(statistics.visible), average(statistics.drawn),
                 average(statistics.targetViews), TakeStatistics(period).c_str());
    std::fflush(stderr);
    statistics = {};
}
