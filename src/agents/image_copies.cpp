#include "agents/image_copies.h"

#include <algorithm>

#include "display/cloned_entity_image.h"
#include "images/gallery.h"
#include "images/tint_manager.h"
#include "world/world.h"

namespace {

void TakeOver(EntityImage& image, const EntityImage& old) {
    const Point frame = old.GetDefaultSize();
    if (frame.x > 0 && frame.y > 0) image.SetDefaultSize(frame.x, frame.y);
    image.TakeEffectsOf(old);
    if (!old.GetShaderName().empty()) {
        const ShaderParams params = old.GetSprite().GetShader().params.value_or(ShaderParams{});
        image.SetShader(old.GetShaderName(), &params);
        image.SetShaderExtent(old.GetShaderExtent());
    }
    image.SetDrawKind(old.GetDrawKind());
    image.ContinueAnimationOf(old);
    if (old.IsInMainCamera()) {
        image.ShowInMainCamera(true);
    } else {
        image.HideFromMainCamera();
    }
}

}  // namespace

void TintAsDrawn(EntityImage& image, const TintManager* tint) {
    image.UseWholeGallery();
    if (tint) {
        image.SetTint(tint->GetParams());
    } else {
        image.ClearTint();
    }
}

void TintOwnImages(EntityImage& image, const TintManager& tint) {
    if (Gallery* gallery = image.GetGallery()) gallery->ApplyTint(tint);
    image.SetTint(tint.GetParams());
}

std::unique_ptr<EntityImage> MakeOwnImages(const EntityImage& old, bool onlyCurrentFrame) {
    const Point place = old.GetPosition();
    auto copy = std::make_unique<ClonedEntityImage>(
        old.GetGalleryFile(), old.GetPlane(), place.x, place.y,
        onlyCurrentFrame ? old.GetShownImage() : old.GetOriginalBase(), onlyCurrentFrame ? 1 : 0);
    copy->SetOriginalBase(old.GetOriginalBase());
    TakeOver(*copy, old);
    if (onlyCurrentFrame) copy->SetAnimation({});
    // The images come from the file, as they were before any tint.
    if (old.IsTinted()) {
        const TintParams& tint = old.GetTint();
        TintManager table;
        table.BuildTintTable(tint.red, tint.green, tint.blue, tint.rotation, tint.swap);
        TintOwnImages(*copy, table);
    }
    return copy;
}

std::unique_ptr<EntityImage> MakeSharedImages(const EntityImage& old) {
    const Point place = old.GetPosition();
    auto image = std::make_unique<EntityImage>(old.GetGalleryFile(), 0, old.GetPlane(), place.x,
                                               place.y, old.GetOriginalBase());
    TakeOver(*image, old);
    image->SetAnimation({});
    return image;
}

void ApplyOldTint(EntityImage& image, const OldTint& tint) {
    const auto [number, red, green, blue, rotation, swap] = tint;
    if (number != -1) return TintAsDrawn(image, &World::Current()->GetTint(number));
    if (std::ranges::count(tint, -1) > 1) return;
    TintManager own;
    own.BuildTintTable(static_cast<std::int16_t>(red), static_cast<std::int16_t>(green),
                       static_cast<std::int16_t>(blue), static_cast<std::uint8_t>(rotation),
                       static_cast<std::uint8_t>(swap));
    TintAsDrawn(image, &own);
}
