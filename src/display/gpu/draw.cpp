/*
 * Turns drawing requests into quads that go to the batcher; nothing here talks to the graphics
 * card except the fitting of scratch pictures. Bitmaps are looked up in the textures first, and
 * DrawRegion then adds shadow, outline, sprite and highlight in that order, so that the later ones
 * cover the earlier ones. An outline is either many moved copies of the silhouette or, when that
 * would cost too much, a picture widened in two scratch textures. That second way binds other
 * targets in the middle of a frame, so it saves the drawing state and restores it. Lines and areas
 * are stretched pieces of the white texture.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "display/gpu/gpu_display_engine.h"
#include "display/line_pixels.h"
#include "display/sprite_placement.h"
#include "images/bitmap.h"
#include "images/pixel.h"

namespace {

std::uint32_t White(int alpha) {
    return PackRGBA({255, 255, 255}, static_cast<std::uint32_t>(alpha));
}

FloatRect Moved(FloatRect area, float x, float y) {
    area.x += x;
    area.y += y;
    return area;
}

}  // namespace

void GPUDisplayEngine::DrawBitmap(Point position, Bitmap& bitmap) {
    Quad quad;
    quad.region = textures.Find(bitmap);
    quad.to = {static_cast<float>(position.x), static_cast<float>(position.y),
               static_cast<float>(bitmap.width), static_cast<float>(bitmap.height)};
    quad.filter = filter;
    batcher.Add(quad);
}

void GPUDisplayEngine::DrawImageWithOptions(Point position, Bitmap& bitmap,
                                            const DrawOptions& options) {
    DrawRegion(textures.Find(bitmap), {bitmap.width, bitmap.height}, position, options);
}

void GPUDisplayEngine::DrawRegion(const TextureRegion& region, Point size, Point position,
                                  const DrawOptions& options) {
    constexpr float largest = 16384;
    const auto width = static_cast<float>(size.x), height = static_cast<float>(size.y);
    const SpritePlacement placement(options, width, height);
    // Written as a negated "not larger than" so that a size that is not a number is refused as
    // well, since each comparison with it is false.
    if (!region.texture || !(placement.size.x <= largest && placement.size.y <= largest)) return;

    const Vector2 corner = placement.ImageCorner(width, height);
    Quad quad;
    quad.region = region;
    quad.to = {static_cast<float>(position.x) + corner.x, static_cast<float>(position.y) + corner.y,
               placement.size.x, placement.size.y};
    // Only a sprite that is neither turned nor resized keeps the filter of the current target. Any
    // other one no longer matches the pixel grid and takes the scaling method from the settings.
    const bool isItsOwnSize = placement.degrees == 0 && placement.size == Vector2{width, height};
    quad.filter = isItsOwnSize ? filter : settings.scaleMethod;
    quad.flipHorizontal = options.FlipHorizontal;
    quad.flipVertical = options.FlipVertical;
    quad.cosine = placement.cosine;
    quad.sine = placement.sine;

    if (options.UseShadow) {
        Quad shadow = quad;
        // The offsets are subtracted: a ShadowOffsetX of 3 puts the shadow 3 to the left of the
        // sprite, and a negative one puts it to the right.
        shadow.to = Moved(quad.to, static_cast<float>(-options.ShadowOffsetX),
                          static_cast<float>(-options.ShadowOffsetY));
        shadow.colour = PackRGBA({}, AlphaFor(options.ShadowTransparency));
        batcher.Add(shadow);
        ++stats.effects;
    }
    if (options.UseGlow) DrawOutline(quad, placement, position, options);

    const int alpha = options.UseTransparency ? AlphaFor(options.Transparency) : 255;
    // Shadow and outline are already added here, so a sprite that is itself fully transparent
    // still shows them.
    if (alpha == 0) return;
    quad.colour = White(alpha);
    if (spriteShader.pack != 0) {
        // Set only now, so that the shadow and the outline are drawn without the shader. The view
        // position counts only while the world is drawn; elsewhere the shader gets zero.
        GPUBatcher::UserShader shader = spriteShader;
        shader.view = isInView ? viewPosition : Vector2{};
        shader.zoom = GetZoom();
        batcher.SetShader(shader);
        // Margins come in pixels of the image and become fractions of it: 8 pixels on a width of
        // 32 are 0.25. The batcher widens both the quad and its texture coordinates by that
        // fraction, so they fit at every scale.
        quad.marginLeft = static_cast<float>(spriteMargins.left) / width;
        quad.marginRight = static_cast<float>(spriteMargins.right) / width;
        quad.marginTop = static_cast<float>(spriteMargins.top) / height;
        quad.marginBottom = static_cast<float>(spriteMargins.bottom) / height;
    }
    batcher.Add(quad);
    // The highlight is the same quad once more, added to the first. With a highlight of 0.5 and an
    // alpha of 200 it gets an alpha of 100; the cap keeps larger products within a byte. It still
    // runs through the sprite's shader, and is left out for shaders that read the scene.
    if (highlight > 0 && !pipelines.ReadsScene(spriteShader.pack)) {
        quad.colour = White(std::min(static_cast<int>(highlight * static_cast<float>(alpha)), 255));
        quad.blend = BlendMode::Add;
        batcher.Add(quad);
        ++stats.effects;
    }
    if (spriteShader.pack != 0) batcher.SetShader({});
}

// --- Outlines: the image's silhouette in their colour, drawn all around it ---

void GPUDisplayEngine::DrawOutline(const Quad& sprite, const SpritePlacement& placement,
                                   Point position, const DrawOptions& options) {
    Quad silhouette = sprite;
    silhouette.silhouette = true;
    silhouette.colour = PackRGBA({options.GlowRed, options.GlowGreen, options.GlowBlue});
    // The limit also bounds the loops below: a radius of 16 already means 33 * 33 - 1 = 1088
    // copies.
    const int radius = std::clamp(options.GlowRadius, 1, 16);
    const Rect area = FindOutlineArea(position, placement.box, radius, GetTargetArea());
    if (area.IsEmpty()) return;
    // Copies that are drawn one for each pixel of the radius cost more than pictures in between as
    // soon as they cover the window.
    const auto copies = static_cast<float>(4 * radius * radius - 7);
    // Small outlines count as at least 7300 pixels. With a window of 640 x 480, which is 307200
    // pixels, a small sprite with radius 2 gives 9 * 7300 = 65700 and is drawn as copies, while
    // radius 4 gives 57 * 7300 = 416100 and takes the wide way. For radius 1 the number of copies
    // is negative, so that is always drawn directly.
    const float covered = copies * std::max(7300.0f, static_cast<float>(area.Width()) *
                                                         static_cast<float>(area.Height()));
    const float window = static_cast<float>(logicalSize.x) * static_cast<float>(logicalSize.y);
    // A false result comes before anything was drawn or bound, so the loops below can still draw
    // the outline.
    if (copies > 0 && covered > window && DrawWideOutline(silhouette, area, radius)) return;
    const FloatRect place = silhouette.to;
    for (int dy = -radius; dy <= radius; ++dy) {
        for (int dx = -radius; dx <= radius; ++dx) {
            if (dx == 0 && dy == 0) continue;
            silhouette.to = Moved(place, static_cast<float>(dx), static_cast<float>(dy));
            batcher.Add(silhouette);
            ++stats.effects;
        }
    }
}

// What the target shows, in the coordinates of the drawing.
Rect GPUDisplayEngine::GetTargetArea() const {
    const DrawPlace& place = batcher.GetPlace();
    const Point size = place.target ? place.size : outputSize;
    // Undoes the place's scale and offset. Rounding goes outwards, so that pixels that are only
    // partly visible count: a length of 651 with offset 10 and scale 2 reaches from -5 to 321.
    const auto low = [](float offset, float scale) {
        return static_cast<int>(std::floor(-offset / scale));
    };
    const auto high = [](int length, float offset, float scale) {
        return static_cast<int>(std::ceil((static_cast<float>(length) - offset) / scale));
    };
    return {low(place.offset.x, place.scale.x), low(place.offset.y, place.scale.y),
            high(size.x, place.offset.x, place.scale.x),
            high(size.y, place.offset.y, place.scale.y)};
}

// Widens the silhouette first along the rows, then along the columns. Each step lays a picture over
// itself, moved by as much as it has become wider, so that a few are enough.
bool GPUDisplayEngine::DrawWideOutline(const Quad& silhouette, const Rect& area, int radius) {
    const Point size = {area.Width(), area.Height()};
    const RenderTexture* narrow = GetScratch(0, size);
    const RenderTexture* wide = GetScratch(1, size);
    if (!narrow || !wide) return false;
    const DrawState previous = GetState();
    const TintParams* const tint = batcher.GetTint();
    batcher.SetTint(nullptr);

    // The silhouette is put a radius too far to the left and top, because the widening only goes
    // right and down, by twice the radius. With area.left 100 and radius 4, a pixel at 110 lands
    // on 6, grows to 6 through 14, and comes back as 106 through 114.
    BindPicture(*narrow,
                {static_cast<float>(-area.left - radius), static_cast<float>(-area.top - radius)});
    batcher.Clear(0);
    Quad quad = silhouette;
    quad.blend = BlendMode::Opaque;
    batcher.Add(quad);

    quad = {};
    const FloatRect whole = {0, 0, static_cast<float>(size.x), static_cast<float>(size.y)};
    for (const bool alongRows : {true, false}) {
        for (int reach = 0, step; reach < 2 * radius; reach += step) {
            // A silhouette moved by more than its reach plus one would leave a gap. For radius 4
            // the steps are 1, 2, 4 and 1, which add up to the 8 that are needed.
            step = std::min(reach + 1, 2 * radius - reach);
            const auto moved = static_cast<float>(step);
            // A picture can't be read while it is drawn into, so each step goes from one to the
            // other. The opaque quad replaces what an earlier step left there.
            BindPicture(*wide);
            quad.region = narrow->GetRegion(size);
            quad.to = whole;
            quad.blend = BlendMode::Opaque;
            batcher.Add(quad);
            quad.to = alongRows ? Moved(whole, moved, 0) : Moved(whole, 0, moved);
            quad.blend = BlendMode::Max;
            batcher.Add(quad);
            // From here on narrow is the newest result, whatever the number of steps, which is why
            // the final quad reads it.
            std::swap(narrow, wide);
            stats.effects += 2;
        }
    }

    SetState(previous);
    // Again as a silhouette: smooth drawing would mix in the black of the transparent pixels.
    quad = silhouette;
    quad.region = narrow->GetRegion(size);
    quad.to = Moved(whole, static_cast<float>(area.left), static_cast<float>(area.top));
    // The picture already holds the flipped and turned silhouette; doing it again would spoil it.
    quad.flipHorizontal = quad.flipVertical = false;
    quad.cosine = 1;
    quad.sine = 0;
    batcher.Add(quad);
    batcher.SetTint(tint);
    return true;
}

RenderTexture* GPUDisplayEngine::GetScratch(std::size_t number, Point size) {
    // An enormous sprite must not take all the memory that the graphics card has.
    const auto isAffordable = [this](Point wanted) {
        constexpr std::int64_t mostWindows = 4, mostViews = 2, smallestWindow = 512 * 512;
        const std::int64_t window = std::int64_t{outputSize.x} * outputSize.y;
        const std::int64_t view = std::int64_t{worldViewSize.x} * worldViewSize.y;
        // The product is taken in 64 bits, as two large sides would overflow an int. A window of
        // 1920 x 1080 allows at least 8294400 pixels, and a tiny one still 4 * 512 * 512.
        return std::max(wanted.x, wanted.y) <= GetMaxTextureSize() &&
               std::int64_t{wanted.x} * wanted.y <=
                   std::max(mostWindows * std::max(window, smallestWindow), mostViews * view);
    };
    if (!isAffordable(size)) return nullptr;
    RenderTexture& picture = scratch[number];
    // Only grows, or sprites of different sizes would have a new one made in every frame.
    const Point larger = {std::max(size.x, picture.size.x), std::max(size.y, picture.size.y)};
    // Growing in both directions can be too much where the request is not: 4000 x 100 after 100 x
    // 4000 would need 4000 x 4000. Then the picture is made in just the wanted size.
    return device.Fit(picture, isAffordable(larger) ? larger : size) ? &picture : nullptr;
}

// --- Lines and areas ---

void GPUDisplayEngine::DrawLine(int x1, int y1, int x2, int y2, std::uint8_t red,
                                std::uint8_t green, std::uint8_t blue, std::uint8_t dashOn,
                                std::uint8_t dashOff, std::uint32_t phase) {
    Point from = {x1, y1}, to = {x2, y2};
    if (!device || !GetViewRect().ClipLine(from, to)) return;
    const std::uint32_t period = std::uint32_t{dashOn} + dashOff;
    const std::uint32_t line = PackRGBA(LineColour(red, green, blue)), gap = PackRGBA({});

    // Pixels that lie side by side become one area.
    Point first = from, last = from;
    // Zero means that no run has begun, so the first pixel starts one and nothing is filled before
    // it.
    std::uint32_t colour = 0;
    const auto fillRun = [&] {
        const auto left = static_cast<float>(std::min(first.x, last.x));
        const auto top = static_cast<float>(std::min(first.y, last.y));
        Fill({left, top, static_cast<float>(std::abs(last.x - first.x) + 1),
              static_cast<float>(std::abs(last.y - first.y) + 1)},
             colour);
    };
    ForEachLinePixel(from, to, [&](Point p) {
        // Gaps are painted black, not left out. With dashOn 3, dashOff 2 and phase 4, the first
        // pixel is a gap and the next three are line. A period of zero means a solid line and is
        // tested first, since the remainder would divide by it.
        const std::uint32_t wanted = period == 0 || phase++ % period < dashOn ? line : gap;
        const bool continues = wanted == colour && (p.x == first.x || p.y == first.y);
        if (!continues) {
            if (colour != 0) fillRun();
            first = p;
            colour = wanted;
        }
        last = p;
    });
    // No pixel follows that would close the last run.
    fillRun();
}

void GPUDisplayEngine::Fill(const FloatRect& area, std::uint32_t colour, BlendMode blend) {
    Quad quad;
    quad.region = textures.GetWhite();
    quad.to = area;
    quad.colour = colour;
    quad.blend = blend;
    batcher.Add(quad);
}

void GPUDisplayEngine::FillBlack(const std::vector<FloatRect>& areas) {
    for (const FloatRect& area : areas) {
        if (area.width > 0 && area.height > 0) Fill(area, PackRGBA({}));
    }
}
