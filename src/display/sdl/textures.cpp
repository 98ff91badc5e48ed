#include <SDL3/SDL_timer.h>
#include <SDL3/SDL_version.h>

#include <algorithm>
#include <cstring>
#include <utility>

#include "display/sdl/sdl_display_engine.h"
#include "images/bitmap.h"
#include "images/pixel.h"

// The pixels of one bitmap as they were last uploaded, for one tint. Textures of the same bitmap in
// other tints hang behind each other.
struct SDLDisplayEngine::Texture : BitmapTexture {
    explicit Texture(Bitmap& bitmap) : owner(bitmap) {}

    Bitmap& owner;
    SDLTexture texture;
    int width = 0;
    int height = 0;
    int version = 0;
    std::uint64_t tint = 0;
    std::uint64_t lastUse = 0;  // milliseconds
    Texture* next = nullptr;
};

struct SDLDisplayEngine::Target : RenderTarget {
    SDLTexture texture;  // goes with a lost device, and comes back when something is drawn
};

namespace {

constexpr SDL_PixelFormat textureFormat = SDL_PIXELFORMAT_RGBA32;
constexpr int mostTints = 8;

SDL_ScaleMode ToScaleMode(ScaleMethod method) {
    switch (method) {
        case ScaleMethod::Linear:
            return SDL_SCALEMODE_LINEAR;
#if SDL_VERSION_ATLEAST(3, 4, 0)
        case ScaleMethod::PixelArt:
            return SDL_SCALEMODE_PIXELART;
#endif
        default:
            return SDL_SCALEMODE_NEAREST;
    }
}

double MillisecondsSince(std::uint64_t startNs) {
    return static_cast<double>(SDL_GetTicksNS() - startNs) / 1e6;
}

}  // namespace

SDLTexture SDLDisplayEngine::CreateTexture(SDL_TextureAccess access, int width, int height) {
    SDLTexture texture(SDL_CreateTexture(renderer, textureFormat, access, width, height));
    if (texture) {
        SDL_SetTextureScaleMode(texture.get(), ToScaleMode(settings.scaleMethod));
        SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
    }
    return texture;
}

bool SDLDisplayEngine::Fit(SDLCanvas& canvas, int width, int height) {
    if (canvas.texture && canvas.width == width && canvas.height == height) return true;
    canvas = {};
    canvas.texture = CreateTexture(SDL_TEXTUREACCESS_TARGET, width, height);
    if (!canvas.texture) return false;
    canvas.width = width;
    canvas.height = height;
    return true;
}

// --- Bitmaps ---

SDL_Texture* SDLDisplayEngine::GetTexture(Bitmap& bitmap) {
    const std::uint64_t key = TintKey(currentTint);
    BitmapTexture*& slot = currentTint ? bitmap.tintedTextures : bitmap.texture;
    // All textures are this engine's: it clears the slots when it goes.
    Texture* found = static_cast<Texture*>(slot);
    if (currentTint) {
        Texture* idlest = found;
        int count = 0;
        for (; found && found->tint != key; found = found->next) {
            if (found->lastUse < idlest->lastUse) idlest = found;
            ++count;
        }
        if (!found && count >= mostTints) found = idlest;
    }
    if (!found) {
        found = new Texture(bitmap);
        found->next = static_cast<Texture*>(slot);
        slot = found;
        textures.insert(found);
    }
    found->lastUse = frameTime;
    const bool fresh = found->texture && found->version == bitmap.changeCount &&
                       found->width == bitmap.width && found->height == bitmap.height &&
                       found->tint == key;
    if (!fresh && !Upload(*found)) return nullptr;
    return found->texture.get();
}

bool SDLDisplayEngine::Upload(Texture& to) {
    Bitmap& bitmap = to.owner;
    const std::uint64_t start = SDL_GetTicksNS();
    const std::uint32_t* source = renderer ? pixels.Prepare(bitmap, currentTint) : nullptr;
    stats.prepareMs += MillisecondsSince(start);
    if (!source) {
        to.texture.reset();
        return false;
    }
    const std::uint64_t uploadStart = SDL_GetTicksNS();
    if (!to.texture || to.width != bitmap.width || to.height != bitmap.height) {
        to.texture = CreateTexture(SDL_TEXTUREACCESS_STATIC, bitmap.width, bitmap.height);
        ++stats.created;
    } else {
        ++stats.uploaded;
    }
    const int pitch = bitmap.width * static_cast<int>(sizeof(std::uint32_t));
    if (!to.texture || !SDL_UpdateTexture(to.texture.get(), nullptr, source, pitch)) {
        to.texture.reset();
        return false;
    }
    if (to.texture.get() == stretchedFrom) stretchedFrom = nullptr;
    // The software renderer copies a picture in a fraction of the time that it takes to blend it.
    const bool isOpaque = std::all_of(source, source + std::ptrdiff_t{bitmap.width} * bitmap.height,
                                      [](std::uint32_t pixel) { return pixel >> 24 == 0xFF; });
    SDL_SetTextureBlendMode(to.texture.get(), isOpaque ? SDL_BLENDMODE_NONE : SDL_BLENDMODE_BLEND);
    to.width = bitmap.width;
    to.height = bitmap.height;
    to.version = bitmap.changeCount;
    to.tint = TintKey(currentTint);
    stats.uploadedBytes += static_cast<double>(pitch) * bitmap.height;
    stats.uploadMs += MillisecondsSince(uploadStart);
    return true;
}

void SDLDisplayEngine::ReleaseTexture(BitmapTexture*& texture) {
    for (Texture* next = static_cast<Texture*>(std::exchange(texture, nullptr)); next;) {
        Texture* gone = std::exchange(next, next->next);
        textures.erase(gone);
        delete gone;
    }
}

void SDLDisplayEngine::EvictIdleTextures() {
    constexpr std::uint64_t pause = 1000;
    if (settings.evictionTimeout == 0 || !renderer || frameTime - lastEviction < pause) return;
    lastEviction = frameTime;
    for (Texture* texture : textures) {
        if (frameTime - texture->lastUse >= settings.evictionTimeout) texture->texture.reset();
    }
}

void SDLDisplayEngine::DropTextures() {
    for (Texture* texture : textures) {
        texture->texture.reset();
    }
    for (Target* target : targets) {
        target->texture.reset();
    }
    for (SDLCanvas* canvas :
         {&snapshot, &oldFrame, &newFrame, &silhouette, &blur[0], &blur[1], &stretched}) {
        *canvas = {};
    }
    tubeMask = {};
    strands = {};
    snapshotInUse = false;
}

void SDLDisplayEngine::ForgetBitmaps() {
    for (Texture* texture : textures) {
        texture->owner.texture = nullptr;
        texture->owner.tintedTextures = nullptr;
        delete texture;
    }
    textures.clear();
}

// --- Off-screen targets ---

RenderTarget* SDLDisplayEngine::CreateRenderTarget(int width, int height) {
    if (width <= 0 || height <= 0) return nullptr;
    // Without a window there is nothing to see, but whoever needs a target can go on.
    SDLTexture texture;
    if (renderer) {
        texture = CreateTexture(SDL_TEXTUREACCESS_TARGET, width, height);
        if (!texture) return nullptr;
    }
    auto* target = new Target;
    target->width = width;
    target->height = height;
    target->texture = std::move(texture);
    targets.insert(target);
    return target;
}

void SDLDisplayEngine::DestroyRenderTarget(RenderTarget*& target) {
    Target* gone = static_cast<Target*>(std::exchange(target, nullptr));
    targets.erase(gone);
    delete gone;
}

bool SDLDisplayEngine::DrawInto(RenderTarget& target, const std::function<void()>& draw) {
    SDLTexture& texture = static_cast<Target&>(target).texture;
    if (!texture) texture = CreateTexture(SDL_TEXTUREACCESS_TARGET, target.width, target.height);
    SDL_Texture* const previous = SDL_GetRenderTarget(renderer);
    if (!texture || !SDL_SetRenderTarget(renderer, texture.get())) return false;
    draw();
    SDL_SetRenderTarget(renderer, previous);
    return true;
}

bool SDLDisplayEngine::DrawRenderTarget(const Rect& destination, RenderTarget* target,
                                        const Rect& source, TargetBlend blend) {
    if (!target || !renderer || destination.IsEmpty() || source.IsEmpty()) return false;
    SDL_Texture* texture = static_cast<Target*>(target)->texture.get();
    if (!texture) return false;
    const auto toFloat = [](const Rect& r) {
        return SDL_FRect{static_cast<float>(r.left), static_cast<float>(r.top),
                         static_cast<float>(r.Width()), static_cast<float>(r.Height())};
    };
    const SDL_FRect from = toFloat(source), to = toFloat(destination);
    SDL_SetTextureBlendMode(texture, static_cast<SDL_BlendMode>(blend));
    return SDL_RenderTexture(renderer, texture, &from, &to);
}

bool SDLDisplayEngine::ReadRenderTarget32(RenderTarget* target, std::vector<std::uint32_t>& out,
                                          int& width, int& height) {
    if (!target || !renderer || !static_cast<Target*>(target)->texture) return false;
    SDL_Texture* const previous = SDL_GetRenderTarget(renderer);
    const bool done = SDL_SetRenderTarget(renderer, static_cast<Target*>(target)->texture.get()) &&
                      ReadPixels(out, width, height);
    SDL_SetRenderTarget(renderer, previous);
    return done;
}

// What the renderer now draws into.
bool SDLDisplayEngine::ReadPixels(std::vector<std::uint32_t>& out, int& width, int& height) {
    SDL_Surface* read = SDL_RenderReadPixels(renderer, nullptr);
    SDL_Surface* converted = read ? SDL_ConvertSurface(read, textureFormat) : nullptr;
    SDL_DestroySurface(read);
    if (!converted) return false;
    width = converted->w;
    height = converted->h;
    out.resize(static_cast<std::size_t>(width) * static_cast<std::size_t>(height));
    const auto* row = static_cast<const std::uint8_t*>(converted->pixels);
    for (std::size_t y = 0; y < static_cast<std::size_t>(height); ++y, row += converted->pitch) {
        std::memcpy(&out[y * static_cast<std::size_t>(width)], row,
                    static_cast<std::size_t>(width) * sizeof(std::uint32_t));
    }
    SDL_DestroySurface(converted);
    return true;
}
