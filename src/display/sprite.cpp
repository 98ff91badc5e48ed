#include "display/sprite.h"

#include <algorithm>
#include <cmath>

#include "display/display_engine.h"
#include "display/sprite_placement.h"
#include "display/texture_pixels.h"
#include "foundation/numbers.h"
#include "images/bitmap.h"
#include "images/gallery.h"
#include "images/shared_gallery.h"

namespace {

// Ends the tint and the shader of a sprite also when drawing it fails.
class SpriteLook {
public:
    SpriteLook(DisplayEngine& engine, const Sprite& sprite)
        : engine(engine), tinted(sprite.tintOn), shaded(!sprite.GetShader().name.empty()) {
        if (tinted) engine.UseTint(sprite.tint);
        const Sprite::Shader& shader = sprite.GetShader();
        if (shaded) {
            engine.SetUserShader(shader.name, shader.params ? &*shader.params : nullptr,
                                 shader.margins);
        }
    }
    ~SpriteLook() {
        if (shaded) engine.ClearUserShader();
        if (tinted) engine.ClearTint();
    }
    SpriteLook(const SpriteLook&) = delete;
    SpriteLook& operator=(const SpriteLook&) = delete;

private:
    DisplayEngine& engine;
    bool tinted;
    bool shaded;
};

// How far a shader's margin reaches when an image of one length is drawn at another.
int ScaledMargin(int margin, int drawn, int length) {
    if (length <= 0) return margin;
    return static_cast<int>((static_cast<std::int64_t>(margin) * drawn + length - 1) / length);
}

}  // namespace

Sprite::~Sprite() {
    SharedGallery::Release(gallery);
    for (const auto& [id, overlay] : overlayGalleries) {
        SharedGallery::Release(overlay);
    }
}

void Sprite::RebindGallery(const Gallery* oldGallery) {
    if (!oldGallery) return;
    for (Layer& layer : layers) {
        if (oldGallery->Contains(layer.bitmap)) layer.bitmap = nullptr;
    }
}

void Sprite::ClearCanvas() {
    if (Bitmap* canvas = GetBitmap(); canvas && privateGallery) canvas->Clear();
}

void Sprite::ShowLayer(int layer) {
    layers.at(layer).shown = true;
    if (layer == 0) {
        for (int other = 1; other < 4; ++other) {
            layers[other].shown = false;
        }
    }
}

void Sprite::Draw() {
    DisplayEngine& engine = DisplayEngine::Instance();
    if (!shader.name.empty()) {
        // A shader has to see an object of several layers as one picture.
        int count = 0, width = 0, height = 0;
        for (const Layer& layer : layers) {
            if (!layer.shown || !layer.bitmap) continue;
            ++count;
            width = std::max(width, layer.bitmap->width);
            height = std::max(height, layer.bitmap->height);
        }
        if (count >= 2 &&
            engine.BeginShaderCapture(screenPosition, width, height, shader.name,
                                      shader.params ? &*shader.params : nullptr, shader.margins,
                                      options.HasEffects() ? &options : nullptr)) {
            DrawLayers();
            if (tintOn) engine.UseTint(tint);
            engine.EndShaderCapture();
            if (tintOn) engine.ClearTint();
            return;
        }
    }

    const SpriteLook look(engine, *this);
    if (!options.HasEffects()) {
        DrawLayers();
        return;
    }
    for (const Layer& layer : layers) {
        if (!layer.shown || !layer.bitmap) continue;
        DrawOptions layerOptions = options;
        layerOptions.FlipHorizontal = layer.mirror;
        layerOptions.FlipVertical = flipAll || layer.flip;
        layerOptions.UseTransparency = useTransparency && transparency != 0;
        layerOptions.Transparency = transparency;
        engine.DrawImageWithOptions(screenPosition, *layer.bitmap, layerOptions);
    }
}

std::uint64_t Sprite::GetLook() const {
    std::uint64_t look = MixIn(shaderEdits, tintOn ? TintKey(&tint) : 0);
    look = MixIn(look, static_cast<std::uint32_t>(useTransparency ? transparency : 0));
    for (const Layer& layer : layers) {
        if (!layer.shown || !layer.bitmap) continue;
        look = MixIn(look, layer.bitmap->GetLook());
        look = MixIn(look, mirrorAll | flipAll << 1 | layer.mirror << 2 | layer.flip << 3);
    }
    return options.HasEffects() ? MixIn(look, options.GetLook()) : look;
}

void Sprite::DrawLayers() {
    for (const Layer& layer : layers) {
        if (!layer.shown || !layer.bitmap) continue;
        DrawOptions look;
        if (mirrorAll || flipAll) {
            // Opaque whatever its transparency: game content counts on it.
            look.FlipHorizontal = layer.mirror && mirrorAll;
            look.FlipVertical = flipAll;
        } else if (useTransparency && transparency != 0) {
            look.UseTransparency = true;
            look.Transparency = transparency;
        } else {
            look.FlipHorizontal = layer.mirror;
            look.FlipVertical = layer.flip;
        }
        DisplayEngine::Instance().DrawImageWithOptions(screenPosition, *layer.bitmap, look);
    }
}

void Sprite::UpdateBounds(const Rect& wanted) {
    BoundsChanged();
    const Rect box = {KeepInWorld(wanted.left), KeepInWorld(wanted.top), KeepInWorld(wanted.right),
                      KeepInWorld(wanted.bottom)};
    if (!options.HasEffects()) {
        bounds = {box.left, box.top, box.right + 1, box.bottom + 1};
        return;
    }
    const Point size = {box.Width(), box.Height()};
    Point drawn = size;
    Point corner = {(box.left + box.right) / 2, (box.top + box.bottom) / 2};
    if (size.x > 0 && size.y > 0) {
        const auto width = static_cast<float>(size.x), height = static_cast<float>(size.y);
        const SpritePlacement placement(options, width, height);
        drawn = {static_cast<int>(std::ceil(placement.box.x)),
                 static_cast<int>(std::ceil(placement.box.y))};
        if (placement.keepsPivot) {
            const Vector2 offset = placement.BoxCorner(width, height);
            corner = {box.left + static_cast<int>(offset.x) + drawn.x / 2,
                      box.top + static_cast<int>(offset.y) + drawn.y / 2};
        }
    }
    bounds.left = corner.x - drawn.x / 2;
    bounds.top = corner.y - drawn.y / 2;
    bounds.right = bounds.left + drawn.x + 1;
    bounds.bottom = bounds.top + drawn.y + 1;
}

Rect Sprite::GetBounds() const {
    Rect grown = bounds;
    const int glow = options.UseGlow ? std::clamp(options.GlowRadius, 1, 16) : 0;
    const int shadowX = options.UseShadow ? options.ShadowOffsetX : 0;
    const int shadowY = options.UseShadow ? options.ShadowOffsetY : 0;
    grown.left -= glow + std::max(shadowX, 0);
    grown.top -= glow + std::max(shadowY, 0);
    grown.right += glow + std::max(-shadowX, 0);
    grown.bottom += glow + std::max(-shadowY, 0);

    const ShaderMargins& margins = shader.margins;
    const int widest = std::max({margins.left, margins.top, margins.right, margins.bottom});
    const Bitmap* bitmap = GetBitmap();
    if (widest <= 0 || !bitmap) return grown;
    const int width = bounds.Width(), height = bounds.Height();
    if (options.Rotation % 360 != 0) {
        const int margin = std::max(ScaledMargin(widest, width, bitmap->width),
                                    ScaledMargin(widest, height, bitmap->height));
        grown.left -= margin;
        grown.top -= margin;
        grown.right += margin;
        grown.bottom += margin;
    } else {
        grown.left -= ScaledMargin(margins.left, width, bitmap->width);
        grown.right += ScaledMargin(margins.right, width, bitmap->width);
        grown.top -= ScaledMargin(margins.top, height, bitmap->height);
        grown.bottom += ScaledMargin(margins.bottom, height, bitmap->height);
    }
    return grown;
}
