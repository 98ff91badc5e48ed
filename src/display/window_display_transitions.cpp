/*
 * Plays the change from an old view to a new one in timed phases. CaptureTransitionFrame keeps the
 * old snapshot and its size; once the new view has been drawn into the snapshot, OpenTransition
 * keeps that one too and returns the size, or an empty size when no transition can be played. Each
 * transition describes its steps as picture pieces and black areas, and PlayPhase presents them by
 * the clock. ReleaseTransitionFrame gives the kept pictures up.
 */
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <utility>

#include "display/window_display_engine.h"
#include "foundation/exception.h"
#include "foundation/player_choices.h"
#include "foundation/random.h"
#include "images/gallery.h"
#include "images/shared_gallery.h"

namespace {

using Piece = TransitionStep::Piece;

FloatRect MakeRect(int x, int y, int width, int height) {
    return {static_cast<float>(x), static_cast<float>(y), static_cast<float>(width),
            static_cast<float>(height)};
}

Piece InPlace(Piece::Picture picture, const FloatRect& area) {
    return {picture, area, area};
}

// The order in which columns vanish: the numbers below the count with their bits reversed, so that
// each column falls into the widest gap.
std::vector<int> ScatteredOrder(int count) {
    // A count of 5 needs 3 bits. The numbers 0 to 7 reversed are 0, 4, 2, 6, 1, 5, 3, 7, and those
    // below 5 leave 0, 4, 2, 1, 3. Each column comes exactly once, so the dissolve can end fully
    // black.
    int bits = 1;
    while (1 << bits < count) {
        ++bits;
    }
    std::vector<int> order;
    for (int i = 0; i < 1 << bits; ++i) {
        int reversed = 0;
        for (int bit = 0; bit < bits; ++bit) {
            reversed |= (i >> bit & 1) << (bits - 1 - bit);
        }
        if (reversed < count) order.push_back(reversed);
    }
    return order;
}

}  // namespace

void WindowDisplayEngine::CaptureTransitionFrame() {
    const bool kept = started && HasRenderer() && snapshotInUse && KeepSnapshot(Piece::OldView);
    // An empty size tells OpenTransition that there is no old view to start from.
    transitionSize = kept ? GetSnapshotSize() : Point{};
}

void WindowDisplayEngine::ReleaseTransitionFrame() {
    transitionSize = {};
    // A progress bar stands on the last view.
    const bool wanted = !HasRenderer() || IsProgressShown() || WantsSnapshot(false);
    ForgetSnapshots(wanted);
    // From here on nothing may show the snapshot as if it were current. Without a renderer the
    // flag stays as it was.
    if (!wanted) snapshotInUse = false;
}

Point WindowDisplayEngine::OpenTransition() {
    // One picture serves one transition, and only while the view keeps its size.
    const Point size = std::exchange(transitionSize, {});
    // KeepSnapshot comes last so that the new view is kept only when the other conditions hold. A
    // size that changed since the capture would make the pieces of the two views disagree.
    const bool ready = started && HasRenderer() && snapshotInUse && size == GetSnapshotSize() &&
                       KeepSnapshot(Piece::NewView);
    return ready ? size : Point{};
}

void WindowDisplayEngine::PresentTransitionStep(const TransitionStep& step) {
    // The step has to be drawn before RenderFrame, which binds the window and shows the snapshot
    // with the sprites, mask and tint over it.
    DrawTransitionStep(step);
    presentingTransition = true;
    RenderFrame(currentView);
    presentingTransition = false;
}

void WindowDisplayEngine::PlayPhase(const std::function<TransitionStep(float part)>& makeStep) {
    // The setting is in milliseconds and the clock in nanoseconds. At least 1 ms keeps the
    // division below from dividing by zero.
    const double duration = std::max(playerChoices.screenTransitionTime, 1) * 1e6;
    std::uint64_t pause = 0;
    if (playerChoices.maxFramesPerSecond >= 1) {
        // A limit of 60 frames gives a pause of 16'666'666 ns.
        pause = 1'000'000'000 / static_cast<std::uint64_t>(playerChoices.maxFramesPerSecond);
    }
    // When vertical sync cannot be relied on to hold the loop back, the refresh interval does it,
    // unless the player's limit is slower still.
    if (!IsVSyncOn() || !IsVSyncPacingTrusted()) pause = std::max(pause, GetRefreshIntervalNs());

    const std::uint64_t start = SDL_GetTicksNS();
    // The part comes from the time passed, not from a count of steps, so a slow machine shows
    // fewer steps in the same time. At 75 ms of 300 it is 0.25. The cap at 1 makes the last step
    // exactly complete, and that step also ends the loop.
    for (float part = 0; part < 1;) {
        const std::uint64_t frameStart = SDL_GetTicksNS();
        part =
            static_cast<float>(std::min(static_cast<double>(frameStart - start) / duration, 1.0));
        PresentTransitionStep(makeStep(part));
        const std::uint64_t taken = SDL_GetTicksNS() - frameStart;
        // Only what the drawing left of the pause is waited for.
        if (taken < pause) SDL_DelayPrecise(pause - taken);
    }
}

// Black closes in from two edges over the old view, then opens on the new one.
bool WindowDisplayEngine::PlayCurtain(bool alongWidth) {
    const Point size = OpenTransition();
    if (size == Point{}) return false;
    const int length = alongWidth ? size.x : size.y;
    const int half = length / 2;
    // A strip over the whole other side of the view.
    const auto strip = [&](int from, int thickness) {
        return alongWidth ? MakeRect(from, 0, thickness, size.y)
                          : MakeRect(0, from, size.x, thickness);
    };
    const FloatRect all = MakeRect(0, 0, size.x, size.y);
    PlayPhase([&](float part) {
        // With a length of 800 and a part of 0.25, black covers 0 to 100 and 700 to 800.
        const int closed = static_cast<int>(part * static_cast<float>(half));
        return TransitionStep{{InPlace(Piece::OldView, all)},
                              {strip(0, closed), strip(length - closed, closed)}};
    });
    PlayPhase([&](float part) {
        // The same part now opens 300 to 500 for the new view and leaves black on both sides of
        // it.
        const int open = static_cast<int>(part * static_cast<float>(half));
        return TransitionStep{
            {InPlace(Piece::OldView, all), InPlace(Piece::NewView, strip(half - open, 2 * open))},
            {strip(0, half - open), strip(half + open, length - half - open)}};
    });
    return true;
}

bool WindowDisplayEngine::PlayCurtainTransitionH() {
    return PlayCurtain(true);
}

void WindowDisplayEngine::PlayCurtainTransitionV() {
    PlayCurtain(false);
}

bool WindowDisplayEngine::PlayWipeTransition() {
    const Point size = OpenTransition();
    if (size == Point{}) return false;
    PlayPhase([&](float part) {
        // The new view is laid over the old from the left: half way through a width of 800 it
        // covers 400 columns.
        const int shown = static_cast<int>(part * static_cast<float>(size.x));
        return TransitionStep{{InPlace(Piece::OldView, MakeRect(0, 0, size.x, size.y)),
                               InPlace(Piece::NewView, MakeRect(0, 0, shown, size.y))}};
    });
    return true;
}

void WindowDisplayEngine::PlayShrinkTransition(int x, int y) {
    const Point size = OpenTransition();
    if (size == Point{}) return;
    const FloatRect all = MakeRect(0, 0, size.x, size.y);
    // Turns a logical coordinate into one of the snapshot: 320 of 640 becomes 640 in a view 1280
    // wide. A point outside is moved to the edge, so the shrinking picture stays inside the view.
    const auto toView = [](int point, int viewLength, int logicalLength) {
        const float place = static_cast<float>(point) * static_cast<float>(viewLength) /
                            static_cast<float>(std::max(logicalLength, 1));
        return std::clamp(place, 0.0f, static_cast<float>(viewLength));
    };
    const float towardsX = toView(x, size.x, GetLogicalWidth());
    const float towardsY = toView(y, size.y, GetLogicalHeight());
    PlayPhase([&](float part) {
        TransitionStep step{{InPlace(Piece::NewView, all)}};
        // Half way towards the point 200, 100 a view of 800 by 600 is drawn 400 by 300 at 100, 50.
        const FloatRect left = {part * towardsX, part * towardsY, (1 - part) * all.width,
                                (1 - part) * all.height};
        // Near the end less than half a pixel is left, and at part 1 nothing, so the old view is
        // dropped.
        if (left.width > 0.5f && left.height > 0.5f) {
            step.pieces.push_back({Piece::OldView, all, left});
        }
        return step;
    });
}

// A picture from the transition gallery grows until it covers the old view.
bool WindowDisplayEngine::PlayGalleryTransition() {
    const Point size = OpenTransition();
    if (size == Point{}) return false;
    if (!transitionGallery && !transitionSprite.empty()) {
        try {
            transitionGallery = SharedGallery::GetGallery(transitionSprite);
        } catch (const BasicException&) {
            // A game without such a file has no such transition.
        }
        // Without its name the gallery is not looked for again at each transition.
        if (!transitionGallery) transitionSprite.clear();
    }
    if (!transitionGallery || transitionGallery->GetCount() < 2) return false;
    // Picture 0 is never chosen, which is why the gallery needs at least two.
    const int choice =
        1 + RandomGenerator::Below(static_cast<int>(transitionGallery->GetCount()) - 1);
    Bitmap* image = transitionGallery->GetBitmap(static_cast<std::uint32_t>(choice));
    if (!image || image->width <= 0 || image->height <= 0) return false;

    const FloatRect all = MakeRect(0, 0, size.x, size.y);
    const FloatRect picture = MakeRect(0, 0, image->width, image->height);
    // The larger ratio covers both directions. A picture of 200 by 200 on a view of 800 by 600
    // grows four times and ends 800 by 800, centred, with 100 rows beyond the top and the bottom.
    // A picture that covers the view already has no room to grow.
    const float covering = std::max(all.width / picture.width, all.height / picture.height);
    if (covering <= 1) return false;
    PlayPhase([&](float part) {
        const float scale = 1 + part * (covering - 1);
        const float width = scale * picture.width, height = scale * picture.height;
        const FloatRect place = {(all.width - width) / 2, (all.height - height) / 2, width, height};
        return TransitionStep{
            {InPlace(Piece::OldView, all), {Piece::Image, picture, place}}, {}, image};
    });
    return false;
}

void WindowDisplayEngine::PlayDissolveTransition() {
    constexpr int columnWidth = 4;
    const Point size = OpenTransition();
    // Rounded up so that a narrow rest gets a column too: 801 pixels give 201 columns. An empty
    // size gives none and ends here.
    const int count = (size.x + columnWidth - 1) / columnWidth;
    if (count <= 1) return;
    const std::vector<int> order = ScatteredOrder(count);
    // The first phase blackens the old view and the second uncovers the new one.
    for (const Piece::Picture picture : {Piece::OldView, Piece::NewView}) {
        PlayPhase([&](float part) {
            const float black = picture == Piece::OldView ? part : 1 - part;
            TransitionStep step{{InPlace(picture, MakeRect(0, 0, size.x, size.y))}};
            // The black columns are taken from the front of the order, so in the second phase
            // those that turned black last are the first to open.
            const auto columns = static_cast<std::size_t>(black * static_cast<float>(count));
            for (std::size_t i = 0; i < columns; ++i) {
                step.black.push_back(MakeRect(order[i] * columnWidth, 0, columnWidth, size.y));
            }
            return step;
        });
    }
}
