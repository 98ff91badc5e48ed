/*
 * Draws one view of the world and brings it to the window, or draws it into a given target.
 * RenderView measures the window, binds a snapshot or the window itself, and draws the world
 * there. RenderFrame then lays the snapshot, the sprites, the mask and the tint over each other
 * and presents the result. The steps share snapshotInUse, viewRect, currentView and the frame
 * times, so BeginFrame must run before a window view is drawn. The progress screen and the
 * transitions reuse the snapshot that is left behind.
 */
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <utility>

#include "display/background.h"
#include "display/console.h"
#include "display/draw_list.h"
#include "display/window_display_engine.h"
#include "images/bitmap.h"
#include "images/image_codecs.h"
#include "images/pixel.h"

void WindowDisplayEngine::RenderView(Background& background, const DrawableObjectHandler& view,
                                     bool doNotFinish, RenderTarget* target) {
    if (IsProgressShown() || !started || !HasRenderer() || (!target && !CanRender())) return;
    // Bitmaps from ShowBitmapNow last only until the next view is drawn.
    shownBitmaps.clear();
    if (target) {
        // A picture of another place is drawn in the middle of drawing this one.
        const Rect previousView =
            std::exchange(viewRect, Rect{0, 0, target->width, target->height});
        const bool drawn = DrawInto(*target, [&] { DrawWorld(background, view); });
        // The outer view gets its rectangle back even when the drawing failed, because its own
        // drawing goes on afterwards.
        viewRect = previousView;
        if (!drawn) return;
        ++stats.targetViews;
    } else {
        BeginFrame(view);
        // BindSnapshot is tried last, so it runs only when a snapshot is wanted and the world has
        // at least two pixels each way. If it fails, the world goes straight into the window at
        // its zoom.
        snapshotInUse = WantsSnapshot(doNotFinish) && worldViewSize.x >= 2 &&
                        worldViewSize.y >= 2 && BindSnapshot();
        if (!snapshotInUse) BindWindow(GetZoom());
        DrawWorld(background, view);
    }
    if (!doNotFinish) RenderFrame(target ? nullptr : &view);
    if (!target) EvictIdleTextures();
}

void WindowDisplayEngine::BeginFrame(const DrawableObjectHandler& view) {
    MeasureWindow();
    frameTime = SDL_GetTicks();
    frameStart = SDL_GetTicksNS();
    backgroundTiles = visibleObjects = drawnObjects = 0;
    // Only the address is kept. The view must live until the last transition step, which hands it
    // to RenderFrame again.
    currentView = &view;
    worldSeen = {view.viewRect.Width(), view.viewRect.Height()};
    viewRect = {0, 0, worldViewSize.x, worldViewSize.y};
}

void WindowDisplayEngine::DrawWorld(Background& background, const DrawableObjectHandler& view) {
    Clear();
    DrawBackground(background);
    DrawList::RenderPass(view);
    const Point covered = background.GetViewSize();
    FillOutsideRect(covered.x, covered.y);
}

void WindowDisplayEngine::DrawBackground(Background& background) {
    background.Render();
}

// Blackens a strip on the right and one at the bottom. With a view of 800 by 600 and 700 by 500
// covered, they are 100 by 600 at x 700 and 800 by 100 at y 500; they share the corner.
void WindowDisplayEngine::FillOutsideRect(int width, int height) {
    if (!HasRenderer()) return;
    const auto right = static_cast<float>(viewRect.right);
    const auto bottom = static_cast<float>(viewRect.bottom);
    const auto x = static_cast<float>(width), y = static_cast<float>(height);
    FillBlack({{x, 0, right - x, bottom}, {0, y, right, bottom - y}});
}

bool WindowDisplayEngine::WantsSnapshot(bool doNotFinish) const {
    // A fade and a transition both need the world as a picture, and so does a world that is not
    // shown at its own size.
    return doNotFinish || settings.crt.on || IsFading() || GetZoom() != 1 ||
           GetOutputSize() != logicalSize;
}

void WindowDisplayEngine::RenderFrame(const DrawableObjectHandler* view) {
    if (!started || !HasRenderer()) return;
    BindWindow(1);
    if (snapshotInUse) {
        if (IsFading()) {
            ShowRoundWorld(static_cast<int>(roundWorld.progress));
            AdvanceRoundWorld();
        } else {
            ShowSnapshot();
        }
    }
    if (view) {
        DrawList::RenderSprites(*view);
        BindWindow(1);
    }
    ApplyCRTMask();
    DrawScreenTint();

    const std::uint64_t presentStart = SDL_GetTicksNS();
    // The path is emptied as it is handed over, so one request reaches a single Present.
    Present(std::exchange(snapshotPath, {}));
    stats.presentMs += static_cast<double>(SDL_GetTicksNS() - presentStart) / 1e6;
    // Transition steps share the frameStart of their view, so counting them would add the same
    // time again and again.
    if (!presentingTransition) CountFrame();
}

// A second from one shape to the other, in steps of a quarter at most.
void WindowDisplayEngine::AdvanceRoundWorld() {
    // Zero stands for no earlier frame, so the first frame of a change moves nothing.
    if (roundWorld.lastFrame != 0) {
        // A frame 16 ms after the last one moves the progress by 1.6 out of 100, and one after a
        // stall of two seconds by 25.
        const double passed =
            static_cast<double>(std::min<std::uint64_t>(frameTime - roundWorld.lastFrame, 250)) *
            0.1;
        roundWorld.progress =
            std::clamp(roundWorld.progress + (roundWorld.wanted ? passed : -passed), 0.0, 100.0);
    }
    // At least 1, because a frame at tick zero would otherwise look like no earlier frame.
    roundWorld.lastFrame = std::max<std::uint64_t>(frameTime, 1);
    roundWorld.visible = roundWorld.wanted || roundWorld.progress > 0;
    if (!roundWorld.visible) roundWorld.lastFrame = 0;
}

void WindowDisplayEngine::CountFrame() {
    if (!IsRenderStatsEnabled()) return;
    stats.frameMs += static_cast<double>(SDL_GetTicksNS() - frameStart) / 1e6;
    stats.tiles += backgroundTiles;
    stats.visible += visibleObjects;
    stats.drawn += drawnObjects;
    ++stats.frames;
    stats.PrintWhenDue();
}

void WindowDisplayEngine::WritePicture(const std::string& path,
                                       const std::vector<std::uint32_t>& pixels, Point size) {
    if (!WritePNGFile32(path, pixels.data(), size.x, size.y)) {
        PrintError("Window snapshot write failed: ", path);
    }
}

Vector2 WindowDisplayEngine::GetWorldPart(Vector2 picture) const {
    const auto fill = [this](float length, int world, int logical) {
        // A world 400 wide at zoom 1 on a logical width of 800 fills half, so a picture 200 wide
        // gives 100. When less than one pixel is seen there is no share to work out, and the whole
        // length counts.
        const float seen = static_cast<float>(world) * GetZoom();
        if (seen < 1) return length;
        return std::min(seen / static_cast<float>(logical), 1.0f) * length;
    };
    return {fill(picture.x, worldSeen.x, logicalSize.x),
            fill(picture.y, worldSeen.y, logicalSize.y)};
}

bool WindowDisplayEngine::ReadRenderTarget16(RenderTarget* target, std::vector<std::uint16_t>& out,
                                             int& width, int& height) {
    std::vector<std::uint32_t> wide;
    if (!ReadRenderTarget32(target, wide, width, height)) return false;
    out.resize(wide.size());
    // The top byte is set in each pixel first, so that its old value cannot reach the conversion.
    std::transform(wide.begin(), wide.end(), out.begin(),
                   [](std::uint32_t pixel) { return RGBATo565(pixel | 0xFF000000); });
    return true;
}
