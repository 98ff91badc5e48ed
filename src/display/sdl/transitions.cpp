#include <algorithm>
#include <utility>

#include "display/sdl/sdl_display_engine.h"
#include "images/bitmap.h"

namespace {

SDL_FRect ToSDL(const FloatRect& r) {
    return {r.x, r.y, r.width, r.height};
}

}  // namespace

bool SDLDisplayEngine::CopySnapshot(SDLCanvas& copy) {
    if (!Fit(copy, snapshot.width, snapshot.height)) return false;
    SDL_Texture* const previous = SDL_GetRenderTarget(renderer);
    if (!SDL_SetRenderTarget(renderer, copy.texture.get())) return false;
    SDL_SetTextureBlendMode(snapshot.texture.get(), SDL_BLENDMODE_NONE);
    const bool done = SDL_RenderTexture(renderer, snapshot.texture.get(), nullptr, nullptr);
    SDL_SetTextureBlendMode(copy.texture.get(), SDL_BLENDMODE_NONE);
    SDL_SetRenderTarget(renderer, previous);
    return done;
}

void SDLDisplayEngine::CaptureTransitionFrame() {
    transitionCaptured = started && renderer && snapshotInUse && CopySnapshot(oldFrame);
}

void SDLDisplayEngine::ReleaseTransitionFrame() {
    transitionCaptured = false;
    oldFrame = {};
    newFrame = {};
    if (!renderer || WantsSnapshot(false)) return;
    snapshot = {};
    snapshotInUse = false;
}

Point SDLDisplayEngine::OpenTransition() {
    // One picture serves one transition, and only while the view keeps its size.
    const bool ready = std::exchange(transitionCaptured, false) && started && renderer &&
                       snapshotInUse && oldFrame.width == snapshot.width &&
                       oldFrame.height == snapshot.height && CopySnapshot(newFrame);
    return ready ? Point{snapshot.width, snapshot.height} : Point{};
}

void SDLDisplayEngine::PresentTransitionStep(const TransitionStep& step) {
    SDL_SetRenderTarget(renderer, snapshot.texture.get());
    Clear();
    for (const TransitionStep::Piece& piece : step.pieces) {
        if (piece.to.width <= 0 || piece.to.height <= 0) continue;
        SDL_Texture* texture =
            piece.picture == TransitionStep::Piece::OldView   ? oldFrame.texture.get()
            : piece.picture == TransitionStep::Piece::NewView ? newFrame.texture.get()
                                                              : GetTexture(*step.image);
        const SDL_FRect from = ToSDL(piece.from), to = ToSDL(piece.to);
        if (texture) SDL_RenderTexture(renderer, texture, &from, &to);
    }
    std::vector<SDL_FRect> black;
    for (const FloatRect& bar : step.black) {
        if (bar.width > 0 && bar.height > 0) black.push_back(ToSDL(bar));
    }
    SDL_SetRenderDrawColor(renderer, 0, 0, 0, SDL_ALPHA_OPAQUE);
    SDL_RenderFillRects(renderer, black.data(), static_cast<int>(black.size()));

    presentingTransition = true;
    RenderFrame(currentView);
    presentingTransition = false;
}

void SDLDisplayEngine::PresentProgressScreen() {
    if (!renderer || !CanRender()) return;
    SDL_SetRenderTarget(renderer, nullptr);
    if (snapshotInUse) {
        ShowSnapshot();
    } else {
        Clear();
    }
    for (const auto& bitmap : shownBitmaps) {
        DrawBitmap(bitmap->position, *bitmap);
    }
    const int columns = GetProgressColumns();
    SDL_Texture* bar = columns > 0 ? GetTexture(*progressImage) : nullptr;
    if (bar) {
        const SDL_FRect from = {0, 0, static_cast<float>(columns),
                                static_cast<float>(progressImage->height)};
        const SDL_FRect to = {static_cast<float>(progressImage->position.x),
                              static_cast<float>(progressImage->position.y), from.w, from.h};
        SDL_RenderTexture(renderer, bar, &from, &to);
    }
    ApplyCRTMask();
    DrawScreenTint();
    OnPresent(SDL_RenderPresent(renderer), "SDL_RenderPresent failed: ");
}
