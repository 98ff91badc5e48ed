#include "display/sdl/sdl_display_engine.h"
#include "images/bitmap.h"

namespace {

SDL_FRect ToSDL(const FloatRect& r) {
    return {r.x, r.y, r.width, r.height};
}

}  // namespace

bool SDLDisplayEngine::KeepSnapshot(TransitionStep::Piece::Picture as) {
    SDLCanvas& copy = as == TransitionStep::Piece::OldView ? oldFrame : newFrame;
    if (!Fit(copy, snapshot.width, snapshot.height)) return false;
    SDL_Texture* const previous = SDL_GetRenderTarget(renderer);
    if (!SDL_SetRenderTarget(renderer, copy.texture.get())) return false;
    SDL_SetTextureBlendMode(snapshot.texture.get(), SDL_BLENDMODE_NONE);
    const bool done = SDL_RenderTexture(renderer, snapshot.texture.get(), nullptr, nullptr);
    SDL_SetTextureBlendMode(copy.texture.get(), SDL_BLENDMODE_NONE);
    SDL_SetRenderTarget(renderer, previous);
    return done;
}

void SDLDisplayEngine::ForgetSnapshots(bool butTheSnapshot) {
    if (!butTheSnapshot) snapshot = {};
    oldFrame = {};
    newFrame = {};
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
    FillBlack(step.black);
}

void SDLDisplayEngine::DrawColumns(Bitmap& bitmap, int columns) {
    SDL_Texture* texture = GetTexture(bitmap);
    if (!texture) return;
    const SDL_FRect from = {0, 0, static_cast<float>(columns), static_cast<float>(bitmap.height)};
    const SDL_FRect to = {static_cast<float>(bitmap.position.x),
                          static_cast<float>(bitmap.position.y), from.w, from.h};
    SDL_RenderTexture(renderer, texture, &from, &to);
}
