#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

#include "display/line_pixels.h"
#include "display/sdl/sdl_display_engine.h"
#include "display/sprite_placement.h"
#include "images/bitmap.h"

// Where an image goes on the screen, and how it is turned there.
struct SDLDisplayEngine::Placed {
    // It turns about its top-left corner: the software renderer takes only whole pixels for the
    // point, which the centre often isn't.
    SDL_FRect area;
    Vector2 box;  // what it covers then
    double degrees;
    SDL_FlipMode flip;
};

namespace {

SDL_FRect RectAt(float x, float y, float width, float height) {
    return {x, y, width, height};
}

// A piece of a stretched picture along one of its axes, and the texels that fill it.
struct Piece {
    float from, to;
    float firstTexel, lastTexel;
};

// Cuts a length to what shows of it, from low to high. Only the texels at the ends are cut through,
// so they are pieces of their own. The pieces meet at whole pixels of the screen.
std::vector<Piece> CutLength(float length, float texels, float low, float high, bool mirrored,
                             float origin) {
    const float texel = length / texels;
    low = std::max(low, 0.0f);
    high = std::min(high, length);
    if (low >= high) return {};
    const float first = std::floor(low / texel);
    const float last = std::min(std::ceil(high / texel), texels);
    const std::array<float, 4> edges = {first, std::min(first + 1, last),
                                        std::max(last - 1, std::min(first + 1, last)), last};
    const auto place = [&](float edge) {
        return std::round(origin + std::clamp(edge * texel, low, high)) - origin;
    };
    std::vector<Piece> pieces;
    for (std::size_t i = 1; i < edges.size(); ++i) {
        const float a = edges[i - 1], b = edges[i];
        if (place(a) >= place(b)) continue;
        pieces.push_back(
            {place(a), place(b), mirrored ? texels - b : a, mirrored ? texels - a : b});
    }
    return pieces;
}

SDL_BlendMode AddedUp(SDL_BlendFactor sourceColour, SDL_BlendFactor targetColour,
                      SDL_BlendFactor sourceAlpha, SDL_BlendFactor targetAlpha,
                      SDL_BlendOperation operation) {
    return SDL_ComposeCustomBlendMode(sourceColour, targetColour, operation, sourceAlpha,
                                      targetAlpha, operation);
}

// Keeps the colour that is there and takes the alpha of what is drawn.
SDL_BlendMode SilhouetteMode() {
    return AddedUp(SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE,
                   SDL_BLENDFACTOR_ZERO, SDL_BLENDOPERATION_ADD);
}

SDL_BlendMode MaximumMode() {
    return AddedUp(SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE,
                   SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_MAXIMUM);
}

// WidenOutline for pixels of a single colour, whose alpha is the highest byte.
void Widen(std::vector<std::uint32_t>& picture, std::size_t columns, std::size_t distance) {
    const std::size_t all = picture.size();
    for (const auto& [line, stride] :
         {std::pair{columns, std::size_t{1}}, std::pair{all, columns}}) {
        for (std::size_t reach = 0, step; reach < distance; reach += step) {
            step = std::min(reach + 1, distance - reach);
            for (std::size_t start = 0; start < all; start += line) {
                for (std::size_t i = start + line; i-- > start + step * stride;) {
                    picture[i] = std::max(picture[i], picture[i - step * stride]);
                }
            }
        }
    }
}

}  // namespace

void SDLDisplayEngine::DrawBitmap(Point position, Bitmap& bitmap) {
    SDL_Texture* texture = GetTexture(bitmap);
    if (!texture) return;
    const SDL_FRect area =
        RectAt(static_cast<float>(position.x), static_cast<float>(position.y),
               static_cast<float>(bitmap.width), static_cast<float>(bitmap.height));
    SDL_RenderTexture(renderer, texture, nullptr, &area);
}

void SDLDisplayEngine::DrawImageWithOptions(Point position, Bitmap& bitmap,
                                            const DrawOptions& options) {
    SDL_Texture* texture = GetTexture(bitmap);
    if (!texture) return;
    SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_BLEND);  // opaque ones may be drawn faintly
    const auto width = static_cast<float>(bitmap.width), height = static_cast<float>(bitmap.height);
    const SpritePlacement placement(options, width, height);
    const Vector2 corner = placement.TurnedCorner(width, height);
    int flip = SDL_FLIP_NONE;
    if (options.FlipHorizontal) flip |= SDL_FLIP_HORIZONTAL;
    if (options.FlipVertical) flip |= SDL_FLIP_VERTICAL;
    const Placed at = {
        RectAt(static_cast<float>(position.x) + corner.x, static_cast<float>(position.y) + corner.y,
               placement.size.x, placement.size.y),
        placement.box, static_cast<double>(placement.degrees), static_cast<SDL_FlipMode>(flip)};

    if (options.UseShadow) {
        SDL_SetTextureColorMod(texture, 0, 0, 0);
        SDL_SetTextureAlphaMod(texture, AlphaFor(options.ShadowTransparency));
        DrawPlaced(texture, at, static_cast<float>(-options.ShadowOffsetX),
                   static_cast<float>(-options.ShadowOffsetY));
        SDL_SetTextureColorMod(texture, 255, 255, 255);
        SDL_SetTextureAlphaMod(texture, 255);
        ++stats.effects;
    }
    if (options.UseGlow) DrawOutline(texture, bitmap, position, at, options);

    const std::uint8_t alpha = options.UseTransparency ? AlphaFor(options.Transparency) : 255;
    if (alpha == 0) return;
    texture = KeepStretched(texture, at.area);
    if (alpha < 255) SDL_SetTextureAlphaMod(texture, alpha);
    DrawPlaced(texture, at);
    if (highlight > 0) {
        const float added = std::clamp(static_cast<float>(alpha) * highlight, 0.0f, 255.0f);
        SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_ADD);
        SDL_SetTextureAlphaMod(texture, static_cast<std::uint8_t>(added));
        DrawPlaced(texture, at);
        SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_BLEND);
        ++stats.effects;
    }
    if (alpha < 255 || highlight > 0) SDL_SetTextureAlphaMod(texture, 255);
}

// The software renderer stretches a picture anew each time. When it fills the window, that takes
// longer than all the rest of a frame: so the last such picture is kept as it is there.
SDL_Texture* SDLDisplayEngine::KeepStretched(SDL_Texture* texture, const SDL_FRect& area) {
    float scale = 1;
    SDL_GetRenderScale(renderer, &scale, nullptr);
    const Vector2 window = {static_cast<float>(logicalSize.x), static_cast<float>(logicalSize.y)};
    if (Vector2{area.w * scale, area.h * scale} != window || SDL_GetRenderTarget(renderer) ||
        !IsSoftware()) {
        return texture;
    }
    Point size;
    SDL_GetCurrentRenderOutputSize(renderer, &size.x, &size.y);
    if (stretchedFrom != texture || stretched.width != size.x || stretched.height != size.y) {
        if (!Fit(stretched, size.x, size.y) ||
            !SDL_SetRenderTarget(renderer, stretched.texture.get())) {
            return texture;
        }
        SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_NONE);
        SDL_RenderTexture(renderer, texture, nullptr, nullptr);
        SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_BLEND);
        SDL_SetRenderTarget(renderer, nullptr);
        stretchedFrom = texture;
    }
    return stretched.texture.get();
}

void SDLDisplayEngine::DrawPlaced(SDL_Texture* texture, const Placed& at, float shiftX,
                                  float shiftY) {
    SDL_FRect area = at.area;
    area.x += shiftX;
    area.y += shiftY;
    constexpr float largestWhole = 4096;
    if (area.w > largestWhole || area.h > largestWhole) {
        DrawVisiblePart(texture, area, at.degrees, at.flip);
        return;
    }
    if (at.degrees == 0 && at.flip == SDL_FLIP_NONE) {
        SDL_RenderTexture(renderer, texture, nullptr, &area);
        return;
    }
    constexpr SDL_FPoint topLeft = {0, 0};
    SDL_RenderTextureRotated(renderer, texture, nullptr, &area, at.degrees, &topLeft, at.flip);
}

// Of what the renderer now draws into, in the coordinates of the drawing.
Vector2 SDLDisplayEngine::GetTargetSize() const {
    int width = 0, height = 0;
    float scaleX = 1, scaleY = 1;
    SDL_GetCurrentRenderOutputSize(renderer, &width, &height);
    SDL_GetRenderScale(renderer, &scaleX, &scaleY);
    return {static_cast<float>(width) / scaleX, static_cast<float>(height) / scaleY};
}

// The software renderer makes a whole stretched picture before it clips it, and takes gigabytes for
// a large one.
void SDLDisplayEngine::DrawVisiblePart(SDL_Texture* texture, const SDL_FRect& area, double degrees,
                                       SDL_FlipMode flip) {
    float columns = 0, rows = 0;
    if (!SDL_GetTextureSize(texture, &columns, &rows) || columns < 1 || rows < 1) return;
    const Vector2 target = GetTargetSize();
    // What the picture's own axes have in view, which run askew when it is turned.
    const double angle = degrees * std::numbers::pi / 180;
    const auto cosine = static_cast<float>(std::cos(angle));
    const auto sine = static_cast<float>(std::sin(angle));
    float left = area.w, top = area.h, right = 0, bottom = 0;
    for (const float x : {0.0f, target.x}) {
        for (const float y : {0.0f, target.y}) {
            const float along = cosine * (x - area.x) + sine * (y - area.y);
            const float down = cosine * (y - area.y) - sine * (x - area.x);
            left = std::min(left, along);
            right = std::max(right, along);
            top = std::min(top, down);
            bottom = std::max(bottom, down);
        }
    }
    constexpr SDL_FPoint topLeft = {0, 0};
    for (const Piece& row :
         CutLength(area.h, rows, top, bottom, (flip & SDL_FLIP_VERTICAL) != 0, area.y)) {
        for (const Piece& column :
             CutLength(area.w, columns, left, right, (flip & SDL_FLIP_HORIZONTAL) != 0, area.x)) {
            const SDL_FRect source =
                RectAt(column.firstTexel, row.firstTexel, column.lastTexel - column.firstTexel,
                       row.lastTexel - row.firstTexel);
            const SDL_FRect piece = RectAt(area.x + cosine * column.from - sine * row.from,
                                           area.y + sine * column.from + cosine * row.from,
                                           column.to - column.from, row.to - row.from);
            SDL_RenderTextureRotated(renderer, texture, &source, &piece, degrees, &topLeft, flip);
        }
    }
}

// --- Outlines: the image's silhouette in their colour, drawn all around it ---

void SDLDisplayEngine::DrawOutline(SDL_Texture* texture, const Bitmap& bitmap, Point position,
                                   const Placed& at, const DrawOptions& options) {
    if (!MakeSilhouette(texture, bitmap, options)) return;
    const int radius = std::clamp(options.GlowRadius, 1, 16);
    const Vector2 target = GetTargetSize();
    const Rect area = FindOutlineArea(
        position, at.box, radius,
        {0, 0, static_cast<int>(std::ceil(target.x)), static_cast<int>(std::ceil(target.y))});
    if (area.IsEmpty()) return;
    // Copies that are drawn one for each pixel of the radius cost more than pictures in between as
    // soon as they cover half of the window.
    const auto copies = static_cast<float>(4 * radius * radius - 7);
    const float covered = copies * std::max(7300.0f, static_cast<float>(area.Width()) *
                                                         static_cast<float>(area.Height()));
    const float window =
        static_cast<float>(GetLogicalWidth()) * static_cast<float>(GetLogicalHeight());
    if (copies > 0 && covered > 0.45f * window && DrawWideOutline(area, at, radius, options))
        return;
    for (int dy = -radius; dy <= radius; ++dy) {
        for (int dx = -radius; dx <= radius; ++dx) {
            if (dx == 0 && dy == 0) continue;
            DrawPlaced(silhouette.texture.get(), at, static_cast<float>(dx),
                       static_cast<float>(dy));
            ++stats.effects;
        }
    }
}

bool SDLDisplayEngine::MakeSilhouette(SDL_Texture* texture, const Bitmap& bitmap,
                                      const DrawOptions& options) {
    if (!Fit(silhouette, bitmap.width, bitmap.height)) return false;
    SDL_Texture* const previous = SDL_GetRenderTarget(renderer);
    if (!SDL_SetRenderTarget(renderer, silhouette.texture.get())) return false;
    if (SDL_SetTextureBlendMode(texture, SilhouetteMode())) {
        SDL_SetRenderDrawColor(renderer, options.GlowRed, options.GlowGreen, options.GlowBlue,
                               SDL_ALPHA_OPAQUE);
        SDL_RenderClear(renderer);
        SDL_RenderTexture(renderer, texture, nullptr, nullptr);
    } else {
        SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_NONE);
        SDL_RenderTexture(renderer, texture, nullptr, nullptr);
        SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_MOD);
        SDL_SetRenderDrawColor(renderer, 0, 0, 0, SDL_ALPHA_OPAQUE);
        SDL_RenderFillRect(renderer, nullptr);
        SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_ADD);
        SDL_SetRenderDrawColor(renderer, options.GlowRed, options.GlowGreen, options.GlowBlue,
                               SDL_ALPHA_OPAQUE);
        SDL_RenderFillRect(renderer, nullptr);
        SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_NONE);
    }
    SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_BLEND);
    SDL_SetRenderTarget(renderer, previous);
    return true;
}

// Widens the silhouette in a picture of its own.
bool SDLDisplayEngine::DrawWideOutline(const Rect& area, const Placed& at, int radius,
                                       const DrawOptions& options) {
    const int largest = std::max(GetMaxTextureSize(), 4096);
    if (std::max(area.Width(), area.Height()) > largest) return false;
    for (SDLCanvas& canvas : blur) {
        if (!Fit(canvas, area.Width(), area.Height())) return false;
    }
    SDL_Texture* const previous = SDL_GetRenderTarget(renderer);
    SDL_SetRenderTarget(renderer, blur[0].texture.get());
    // Transparent, but in the outline's colour: blending doesn't darken it then.
    SDL_SetRenderDrawColor(renderer, options.GlowRed, options.GlowGreen, options.GlowBlue,
                           SDL_ALPHA_TRANSPARENT);
    SDL_RenderClear(renderer);
    SDL_SetTextureBlendMode(silhouette.texture.get(), SDL_BLENDMODE_NONE);
    DrawPlaced(silhouette.texture.get(), at, static_cast<float>(-area.left - radius),
               static_cast<float>(-area.top - radius));
    SDL_SetTextureBlendMode(silhouette.texture.get(), SDL_BLENDMODE_BLEND);

    WidenOutline(2 * radius);
    SDL_SetRenderTarget(renderer, previous);
    SDL_SetTextureBlendMode(blur[0].texture.get(), SDL_BLENDMODE_BLEND);
    const SDL_FRect to =
        RectAt(static_cast<float>(area.left), static_cast<float>(area.top),
               static_cast<float>(area.Width()), static_cast<float>(area.Height()));
    SDL_RenderTexture(renderer, blur[0].texture.get(), nullptr, &to);
    return true;
}

// First along the rows, then along the columns. Each step lays a picture over itself, moved by as
// much as it has become wider, so that a few are enough.
void SDLDisplayEngine::WidenOutline(int distance) {
    if (!SDL_SetTextureBlendMode(blur[0].texture.get(), MaximumMode())) {
        // The software renderer can't keep the larger alpha, but its pictures are at hand.
        std::vector<std::uint32_t> picture;
        int width = 0, height = 0;
        if (!ReadPixels(picture, width, height)) return;
        Widen(picture, static_cast<std::size_t>(width), static_cast<std::size_t>(distance));
        SDL_UpdateTexture(blur[0].texture.get(), nullptr, picture.data(),
                          width * static_cast<int>(sizeof(std::uint32_t)));
        return;
    }
    const auto width = static_cast<float>(blur[0].width);
    const auto height = static_cast<float>(blur[0].height);
    for (const bool alongRows : {true, false}) {
        for (int reach = 0, step; reach < distance; reach += step) {
            step = std::min(reach + 1, distance - reach);
            SDL_Texture* const narrow = blur[0].texture.get();
            SDL_SetRenderTarget(renderer, blur[1].texture.get());
            SDL_SetTextureBlendMode(narrow, SDL_BLENDMODE_NONE);
            SDL_RenderTexture(renderer, narrow, nullptr, nullptr);
            SDL_SetTextureBlendMode(narrow, MaximumMode());
            const auto moved = static_cast<float>(step);
            const SDL_FRect to =
                alongRows ? RectAt(moved, 0, width, height) : RectAt(0, moved, width, height);
            SDL_RenderTexture(renderer, narrow, nullptr, &to);
            std::swap(blur[0], blur[1]);
            stats.effects += 2;
        }
    }
}

// --- Lines ---

void SDLDisplayEngine::DrawLine(int x1, int y1, int x2, int y2, std::uint8_t red,
                                std::uint8_t green, std::uint8_t blue, std::uint8_t dashOn,
                                std::uint8_t dashOff, std::uint32_t phase) {
    Point from = {x1, y1}, to = {x2, y2};
    if (!renderer || !GetViewRect().ClipLine(from, to)) return;
    const std::uint32_t period = std::uint32_t{dashOn} + dashOff;
    std::vector<SDL_FRect> coloured, black;
    ForEachLinePixel(from, to, [&](Point p) {
        const bool on = period == 0 || phase++ % period < dashOn;
        (on ? coloured : black)
            .push_back(RectAt(static_cast<float>(p.x), static_cast<float>(p.y), 1, 1));
    });
    const Colour colour = LineColour(red, green, blue);
    SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_NONE);
    SDL_SetRenderDrawColor(renderer, static_cast<std::uint8_t>(colour.red),
                           static_cast<std::uint8_t>(colour.green),
                           static_cast<std::uint8_t>(colour.blue), SDL_ALPHA_OPAQUE);
    SDL_RenderFillRects(renderer, coloured.data(), static_cast<int>(coloured.size()));
    if (black.empty()) return;
    SDL_SetRenderDrawColor(renderer, 0, 0, 0, SDL_ALPHA_OPAQUE);
    SDL_RenderFillRects(renderer, black.data(), static_cast<int>(black.size()));
}

void SDLDisplayEngine::FillBlack(const std::vector<FloatRect>& areas) {
    std::vector<SDL_FRect> black;
    for (const FloatRect& area : areas) {
        if (area.width > 0 && area.height > 0) {
            black.push_back(RectAt(area.x, area.y, area.width, area.height));
        }
    }
    // To SDL, no areas at all are an error, which a crash report would show.
    if (black.empty()) return;
    SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_NONE);
    SDL_SetRenderDrawColor(renderer, 0, 0, 0, SDL_ALPHA_OPAQUE);
    SDL_RenderFillRects(renderer, black.data(), static_cast<int>(black.size()));
}
