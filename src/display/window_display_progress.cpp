/*
 * Shows a loading bar and single bitmaps over the last view. SetProgressImage must come before
 * BeginProgress, which does nothing without an image. AdvanceProgress then counts steps and calls
 * PresentProgressScreen when the bar has grown and enough time has passed. EndProgress drops the
 * bar and its bitmaps and ends the pause of vertical sync.
 */
#include <SDL3/SDL_timer.h>

#include <algorithm>

#include "display/main_camera.h"
#include "display/window_display_engine.h"
#include "images/bitmap.h"

namespace {

// Null when the bitmap has no pixels.
std::unique_ptr<Bitmap> CopyOf(Bitmap& bitmap) {
    const bool hasPixels =
        bitmap.Is32Bit() ? bitmap.GetDecodedPixels() != nullptr : bitmap.GetPixels() != nullptr;
    if (!hasPixels || bitmap.width <= 0 || bitmap.height <= 0) return nullptr;
    auto copy = std::make_unique<Bitmap>();
    copy->CopyFrom(bitmap);
    copy->position = bitmap.position;
    copy->noFilter = true;
    return copy;
}

}  // namespace

bool WindowDisplayEngine::SetProgressImage(Bitmap& bitmap) {
    // The former image goes even when the new one has no pixels.
    progressImage = CopyOf(bitmap);
    return progressImage && HasRenderer();
}

bool WindowDisplayEngine::ShowBitmapNow(Bitmap& bitmap) {
    std::unique_ptr<Bitmap> copy = HasRenderer() ? CopyOf(bitmap) : nullptr;
    if (!copy) return false;
    // Kept in the list so that later progress screens draw it again.
    shownBitmaps.push_back(std::move(copy));
    PresentProgressScreen();
    return true;
}

void WindowDisplayEngine::BeginProgress(int totalSteps) {
    if (!progressImage || !started) return;
    progress = {};
    progress.shown = true;
    progress.total = totalSteps;
    // Loading must not wait for the display.
    vsyncPaused = true;
    UpdateVSync();
}

void WindowDisplayEngine::PresentProgressScreen() {
    if (!HasRenderer() || !CanRender()) return;
    MeasureWindow();
    BindWindow(1);
    if (snapshotInUse) {
        ShowSnapshot();
    } else {
        Clear();
    }
    for (const auto& bitmap : shownBitmaps) {
        DrawBitmap(bitmap->position, *bitmap);
    }
    const int columns = GetProgressColumns();
    if (columns > 0) DrawColumns(*progressImage, columns);
    ApplyCRTMask();
    DrawScreenTint();
    Present({});
}

int WindowDisplayEngine::GetProgressColumns() const {
    if (!progressImage || !progress.shown || progress.total <= 0) return 0;
    // With 30 of 120 steps done, an image 640 wide shows 160 columns. The product is taken in 64
    // bits because it may not fit in an int.
    const std::int64_t columns =
        std::int64_t{progress.current} * progressImage->width / progress.total;
    return static_cast<int>(std::clamp<std::int64_t>(columns, 0, progressImage->width));
}

void WindowDisplayEngine::AdvanceProgress(int steps) {
    if (!progressImage || !HasRenderer()) return;
    progress.current = static_cast<int>(
        std::min<std::int64_t>(std::int64_t{progress.current} + steps, progress.total));
    const int columns = GetProgressColumns();
    // A step too small to add a column costs no drawing.
    if (columns == progress.drawnColumns) return;

    // Drawing takes at most a twelfth of the time that loading has, but the full bar is always
    // seen.
    constexpr std::uint64_t shortestPause = 33'333'000;
    // An average cost of 5 ms gives a pause of 60 ms. Cheap drawing still waits for the longer of
    // a refresh and 33 ms.
    const std::uint64_t pause =
        std::max({12 * progress.averageCost, GetRefreshIntervalNs(), shortestPause});
    const bool complete = progress.total > 0 && progress.current == progress.total;
    const std::uint64_t now = SDL_GetTicksNS();
    if (!complete && progress.lastDraw != 0 && now - progress.lastDraw < pause) return;
    progress.lastDraw = now;
    progress.drawnColumns = columns;
    PresentProgressScreen();
    const std::uint64_t cost = SDL_GetTicksNS() - now;
    // The newest cost weighs a quarter: an average of 4 ms and a cost of 8 ms give 5 ms.
    progress.averageCost = progress.averageCost == 0 ? cost : (cost + 3 * progress.averageCost) / 4;
}

void WindowDisplayEngine::EndProgress() {
    vsyncPaused = false;
    UpdateVSync();
    progress = {};
    progressImage.reset();
    shownBitmaps.clear();
    // The progress screen is still in the window, so the next view must be drawn over it.
    MainCamera::Instance().needsRedraw = true;
}
