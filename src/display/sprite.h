#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>

#include "display/drawable.h"
#include "images/draw_options.h"
#include "images/shader_params.h"

class Bitmap;
class Gallery;

// What an entity image shows: up to four layers of bitmaps from its galleries, drawn one over the
// other at the same place. The image fills it in; the sprite only draws.
class Sprite : public DrawableObject {
public:
    struct Layer {
        Bitmap* bitmap = nullptr;
        bool shown = true;
        bool mirror = false;
        bool flip = false;
    };

    // The shader's name is empty when there is none.
    struct Shader {
        std::string name;
        std::optional<ShaderParams> params;
        ShaderMargins margins;
        // What the image asks for; -1 leaves it to the shader's pack.
        ShaderMargins requestedMargins{-1, -1, -1, -1};
    };

    Sprite() = default;
    ~Sprite() override;

    void Draw() override;
    std::uint64_t GetLook() const override;
    // The box is the image's place and size: right and bottom are x + width and y + height.
    void UpdateBounds(const Rect& box) override;
    Rect GetBounds() const override;

    // The bitmap of the lowest layer, or null.
    Bitmap* GetBitmap() const { return layers[0].bitmap; }
    // Showing the lowest layer hides the others.
    void ShowLayer(int layer);
    // Forgets the bitmaps of a gallery that is about to be released or to change its images.
    void RebindGallery(const Gallery* oldGallery);
    // Empties what text and graphs have drawn into the bitmap of a private gallery.
    void ClearCanvas();

    // --- How it looks ---

    std::array<Layer, 4> layers;
    bool mirrorAll = false;
    bool flipAll = false;
    bool useTransparency = false;
    int transparency = 0;
    bool tintOn = false;
    TintParams tint;

    // Size, rotation, shadow and outline. Its own transparency and flips are not used.
    const DrawOptions& Options() const { return options; }
    DrawOptions& EditOptions() {
        BoundsChanged();
        return options;
    }
    const Shader& GetShader() const { return shader; }
    Shader& EditShader() {
        BoundsChanged();
        ++shaderEdits;
        return shader;
    }

    // --- Galleries: one counted reference each, released with the sprite ---

    Gallery* gallery = nullptr;
    std::map<int, Gallery*> overlayGalleries;
    bool privateGallery = false;

private:
    void DrawLayers();

    DrawOptions options;
    Shader shader;
    std::uint32_t shaderEdits = 0;
};
