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

void SDLDisplayEngine::DrawTransitionStep(const TransitionStep& step) {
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
}

void SDLDisplayEngine::DrawColumns(Bitmap& bitmap, int columns) {
    SDL_Texture* texture = GetTexture(bitmap);
    if (!texture) return;
    const SDL_FRect from = {0, 0, static_cast<float>(columns), static_cast<float>(bitmap.height)};
    const SDL_FRect to = {static_cast<float>(bitmap.position.x),
                          static_cast<float>(bitmap.position.y), from.w, from.h};
    SDL_RenderTexture(renderer, texture, &from, &to);
}
