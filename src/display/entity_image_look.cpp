#include <algorithm>
#include <cmath>

#include "display/display_engine.h"
#include "display/entity_image.h"
#include "display/shader_pack.h"
#include "images/gallery.h"

namespace {

constexpr int MostShaderMargin = 4096;

}

// ---- Tint ---------------------------------------------------------------------------------------

void EntityImage::SetTint(const TintParams& tint) {
    tinted = true;
    sprite.tint = tint;
    ApplyTint();
}

void EntityImage::ClearTint() {
    tinted = false;
    sprite.tint = {};
    sprite.tintOn = false;
}

void EntityImage::ApplyTint() {
    sprite.tintOn = tinted && !sprite.tint.IsNeutral();
}

// ---- Shader -------------------------------------------------------------------------------------

void EntityImage::SetShader(const std::string& name, const ShaderParams* params) {
    Sprite::Shader& shader = sprite.EditShader();
    shader.name = name;
    shader.params.reset();
    if (params && !name.empty()) shader.params = *params;
    ApplyShader();
}

void EntityImage::SetShaderExtent(const ShaderMargins& extent) {
    const auto limit = [](int margin) { return std::clamp(margin, -1, MostShaderMargin); };
    sprite.EditShader().requestedMargins = {limit(extent.left), limit(extent.top),
                                            limit(extent.right), limit(extent.bottom)};
    ApplyShader();
}

void EntityImage::ApplyShader() {
    Sprite::Shader& shader = sprite.EditShader();
    shader.margins = {};
    if (shader.name.empty()) return;
    const ShaderPack* pack =
        ShaderPack::UserShadersEnabled() ? ShaderPack::Load(shader.name) : nullptr;
    const ShaderMargins bleed = pack ? pack->bleed : ShaderMargins{};
    const auto choose = [](int wanted, int usual) { return wanted >= 0 ? wanted : usual; };
    const ShaderMargins& wanted = shader.requestedMargins;
    shader.margins = {choose(wanted.left, bleed.left), choose(wanted.top, bleed.top),
                      choose(wanted.right, bleed.right), choose(wanted.bottom, bleed.bottom)};
    if (DisplayEngine* engine = DisplayEngine::Current()) engine->PreloadShaderPack(shader.name);
}

// ---- Drawing effects ----------------------------------------------------------------------------

void EntityImage::SetScale(float scale, bool on) {
    DrawOptions& options = sprite.EditOptions();
    options.Scale = scale;
    options.UseScale = scaleOn = on && scale > 0;
    options.KeepInRange();
    PlaceSprite();
}

void EntityImage::SetShadow(std::int32_t transparency, std::int32_t dx, std::int32_t dy, bool on) {
    DrawOptions& options = sprite.EditOptions();
    options.UseShadow = on;
    options.ShadowTransparency = transparency;
    options.ShadowOffsetX = dx;
    options.ShadowOffsetY = dy;
    options.KeepInRange();
}

void EntityImage::SetStretch(std::int32_t newWidth, std::int32_t newHeight, bool on) {
    if (on && newWidth == 0) newWidth = width;
    if (on && newHeight == 0) newHeight = height;
    DrawOptions& options = sprite.EditOptions();
    options.UseSize = on && newWidth > 0 && newHeight > 0;
    options.Width = newWidth;
    options.Height = newHeight;
    options.KeepInRange();
    PlaceSprite();
}

void EntityImage::SetRotation(std::int32_t degrees) {
    sprite.EditOptions().Rotation =
        static_cast<std::uint16_t>(static_cast<std::uint16_t>(degrees) % 360);
    PlaceSprite();
}

void EntityImage::SetPivot(float x, float y) {
    DrawOptions& options = sprite.EditOptions();
    options.KeepPivotInPlace = true;
    options.PivotX = x;
    options.PivotY = y;
    options.KeepInRange();
    PlaceSprite();
}

void EntityImage::ClearPivot() {
    SetPivot(0, 0);
    sprite.EditOptions().KeepPivotInPlace = false;
    PlaceSprite();
}

void EntityImage::SetOutline(std::uint8_t red, std::uint8_t green, std::uint8_t blue,
                             std::int32_t radius) {
    DrawOptions& options = sprite.EditOptions();
    options.UseGlow = true;
    options.GlowRed = red;
    options.GlowGreen = green;
    options.GlowBlue = blue;
    options.GlowRadius = radius;
}

void EntityImage::ClearOutline() {
    SetOutline(0, 0, 0, 1);
    sprite.EditOptions().UseGlow = false;
}

void EntityImage::SetMirrored(bool on) {
    sprite.mirrorAll = on;
    for (Sprite::Layer& layer : sprite.layers)
        layer.mirror = on;
}

void EntityImage::SetFlipped(bool on) {
    sprite.flipAll = on;
    for (Sprite::Layer& layer : sprite.layers)
        layer.flip = on;
}

void EntityImage::SetTransparency(std::int32_t value, bool on) {
    sprite.useTransparency = on;
    sprite.transparency = value;
}

void EntityImage::TakeEffectsOf(const EntityImage& other) {
    const Sprite& theirs = other.GetSprite();
    sprite.EditOptions() = theirs.Options();
    scaleOn = other.scaleOn;
    SetTransparency(theirs.transparency, theirs.useTransparency);
    SetMirrored(theirs.mirrorAll);
    SetFlipped(theirs.flipAll);
    PlaceSprite();
}

bool EntityImage::UsesExtendedFeatures() const {
    const bool furtherOverlays =
        !overlayGalleryFiles.empty() &&
        (overlayGalleryFiles.size() > 1 || overlayGalleryFiles.begin()->first != 0);
    return furtherOverlays || GetShaderExtent() != ShaderMargins{-1, -1, -1, -1} || tinted ||
           !GetShaderName().empty() || scaleOn || sprite.Options().HasEffects() ||
           sprite.Options().KeepPivotInPlace;
}

// ---- Clicking -----------------------------------------------------------------------------------

namespace {

// Takes a point, seen from where the sprite is drawn, back to the pixel of the image that is drawn
// there. False when it lies outside.
bool UndoEffects(const DrawOptions& options, float width, float height, std::int32_t& x,
                 std::int32_t& y) {
    float drawnWidth = width, drawnHeight = height;
    if (options.UseSize && options.Width > 0 && options.Height > 0) {
        drawnWidth = static_cast<float>(options.Width);
        drawnHeight = static_cast<float>(options.Height);
    } else if (options.UseScale && options.Scale > 0) {
        drawnWidth *= options.Scale;
        drawnHeight *= options.Scale;
    }
    const int degrees = options.Rotation % 360;
    const double angle = degrees * 0.017453292519943295;
    const auto c = static_cast<float>(std::cos(angle)), s = static_cast<float>(std::sin(angle));
    float fromX = static_cast<float>(x), fromY = static_cast<float>(y);
    if (degrees != 0 && options.KeepPivotInPlace) {
        const float pivotX = options.PivotX * drawnWidth / width - drawnWidth / 2;
        const float pivotY = options.PivotY * drawnHeight / height - drawnHeight / 2;
        fromX -= width / 2 + (1 - c) * pivotX + s * pivotY;
        fromY -= height / 2 + (1 - c) * pivotY - s * pivotX;
    } else {
        fromX -= (std::abs(c) * drawnWidth + std::abs(s) * drawnHeight) / 2;
        fromY -= (std::abs(c) * drawnHeight + std::abs(s) * drawnWidth) / 2;
    }
    const float turnedX = c * fromX + s * fromY, turnedY = c * fromY - s * fromX;
    const float imageX = turnedX * width / drawnWidth + width / 2;
    const float imageY = turnedY * height / drawnHeight + height / 2;
    if (!(imageX >= 0 && imageX < width && imageY >= 0 && imageY < height)) return false;
    x = static_cast<std::int32_t>(imageX);
    y = static_cast<std::int32_t>(imageY);
    return true;
}

}  // namespace

Box EntityImage::GetHitBox(const Box& plain) const {
    if (!sprite.Options().HasEffects()) return plain;
    const Rect& bounds = sprite.Bounds();
    return {static_cast<float>(bounds.left), static_cast<float>(bounds.top),
            static_cast<float>(bounds.right - 1), static_cast<float>(bounds.bottom - 1)};
}

bool EntityImage::HitTest(std::int32_t x, std::int32_t y) const {
    x = KeepInWorld(x);
    y = KeepInWorld(y);
    const Gallery* gallery = sprite.gallery;
    if (!gallery || !gallery->HasImages() || gallery->GetCount() == 0) return true;
    const bool missing = currentImage >= gallery->GetCount();
    Bitmap& image = *gallery->GetBitmap(missing ? 0 : currentImage);
    const DrawOptions& options = sprite.Options();
    const bool aboutPivot = options.Rotation % 360 != 0 && options.KeepPivotInPlace;
    const bool boxed = options.HasEffects() && !aboutPivot;
    x -= boxed ? sprite.Bounds().left : position.x;
    y -= boxed ? sprite.Bounds().top : position.y;
    if (options.HasEffects() && image.width > 0 && image.height > 0 &&
        !UndoEffects(options, static_cast<float>(image.width), static_cast<float>(image.height), x,
                     y)) {
        return true;
    }
    if (sprite.mirrorAll && image.width > 0) x = image.width - 1 - x;
    if (sprite.flipAll && image.height > 0) y = image.height - 1 - y;
    // The standard dialect takes a missing image for a solid one.
    if (missing && !ToleratesMissingImages()) return false;
    return image.IsTransparentAt(x, y);
}
