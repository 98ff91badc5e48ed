#pragma once

#include <SDL3/SDL_render.h>

#include <memory>

struct SDLTextureDeleter {
    void operator()(SDL_Texture* texture) const { SDL_DestroyTexture(texture); }
};

// Must go before its renderer does.
using SDLTexture = std::unique_ptr<SDL_Texture, SDLTextureDeleter>;

// A picture that is drawn into, and its size; made anew when another size is wanted.
struct SDLCanvas {
    SDLTexture texture;
    int width = 0;
    int height = 0;
};
