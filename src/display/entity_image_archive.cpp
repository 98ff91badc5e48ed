#include <algorithm>
#include <array>
#include <typeinfo>

#include "display/cloned_entity_image.h"
#include "display/entity_image.h"
#include "display/main_camera.h"
#include "foundation/error_message.h"
#include "foundation/this_game.h"
#include "images/gallery.h"
#include "images/pixel.h"
#include "images/tint_manager.h"

namespace {

constexpr std::int32_t LongestSide = 65535;

// Dialects whose worlds have their own ideas of a few fields.
bool IsVillage() {
    return thisGame.dialect == Dialect::Village;
}
bool IsDirectDisplay() {
    return thisGame.dialect == Dialect::DirectDisplay;
}

}  // namespace

template <class Record>
void EntityImage::Describe(Record& r) {
    const ArchiveVersion version = r.Version();
    r.Int(plane);
    r.Int(position.x);
    r.Int(position.y);
    r.Int(cameraShy);
    r.Value(galleryFile);
    if (Record::Reading() && galleryFile.GetName().empty() && !MayLackGallery()) {
        throw EntityImageException(
            ErrorMessageHandler::Format("display_engine", 15, "EntityImage::Read"), __LINE__);
    }
    r.Int(firstImage);
    r.Int(currentImage);
    r.Int(baseImage);
    r.Int(imageCount);
    r.Int(initialImage);
    r.Int(extraImage);
    r.Int(usesSharedGallery);
    r.Since(ArchiveVersion::DefaultSizes).Int(defaultWidth);
    r.Since(ArchiveVersion::DefaultSizes).Int(defaultHeight);
    if constexpr (Record::Reading()) LoadStoredGallery();
    DescribeOverlays(r);
    r.Int(overlayImage);
    for (std::uint8_t& frame : animationFrames)
        r.Int(frame);
    r.Int(animationLength);
    r.Int(animationPosition);
    r.Int(frameRate);
    r.Int(frameCounter);
    r.Int(width);
    r.Int(height);
    r.Int(inMainCamera);
    if (version >= ArchiveVersion::Transparency || IsVillage()) {
        r.Int(sprite.useTransparency);
        r.Int(sprite.transparency);
    }
    if constexpr (Record::Reading()) {
        RepairNumbers();
        if (version < ArchiveVersion::TrueTransparency && !IsVillage()) SetTransparency(0, false);
    }
    if (version >= ArchiveVersion::Tints) DescribeTint(r);
    if (version >= ArchiveVersion::Effects) {
        DescribeEffects(r);
    } else if (version >= ArchiveVersion::OldEffects && IsDirectDisplay()) {
        DescribeOldEffects(r);
    }
    if (version >= ArchiveVersion::Shaders) DescribeShader(r);
    if constexpr (Record::Reading()) {
        sprite.plane = plane;
        sprite.cameraShy = cameraShy;
        PlaceSprite();
        // A subclass with a gallery of its own shows itself when that is there.
        if (inMainCamera) {
            ShowInMainCamera(false);
        } else {
            MainCamera::Instance().RemoveEntityImage(this, false);
        }
    }
}
PERSISTENT_RECORD(EntityImage)

void EntityImage::LoadStoredGallery() {
    if (!usesSharedGallery || galleryFile.GetName().empty()) return;
    try {
        ChangeGallery(FilePath(galleryFile), firstImage, 0, false);
    } catch (const Gallery::GalleryException&) {
        // The file has fewer images than it had. That is no reason to lose the world.
    }
}

void EntityImage::ShowStoredImage() {
    try {
        UpdateSpriteImage();
    } catch (const Gallery::GalleryException&) {
        // As above.
    }
}

// These come from a file, index the frames and are calculated with.
void EntityImage::RepairNumbers() {
    position = {KeepInWorld(position.x), KeepInWorld(position.y)};
    width = std::clamp(width, 0, LongestSide);
    height = std::clamp(height, 0, LongestSide);
    const auto most = static_cast<std::int32_t>(animationFrames.size());
    if (animationLength < 0 || animationLength > most) animationLength = 0;
    const std::int32_t last = animationLength != 0 ? animationLength - 1 : most;
    if (animationPosition < 0 || animationPosition > last) animationPosition = 0;
    if (frameRate < 1) frameRate = 1;
    frameCounter = std::max(frameCounter, 0) % frameRate;
}

template <class Record>
void EntityImage::DescribeOverlays(Record& r) {
    const auto restore = [&](const FilePath& path, std::int32_t id) {
        if (path.GetName().empty()) return;
        overlayGalleryFiles[id] = path;
        if (usesSharedGallery) SetOverlayGallery(path, id);
    };
    if (r.Version() >= ArchiveVersion::OverlayGalleries) {
        auto count = static_cast<std::int32_t>(overlayGalleryFiles.size());
        r.Int(count);
        if constexpr (Record::Reading()) {
            for (; count > 0; --count) {
                std::int32_t id = 0;
                FilePath path;
                r.Int(id);
                r.Value(path);
                restore(path, id);
            }
        } else {
            for (auto& [id, path] : overlayGalleryFiles) {
                r.Int(id);
                r.Value(path);
            }
        }
        return;
    }
    // Older worlds hold the one overlay gallery of id 0.
    FilePath path;
    if (!Record::Reading() && !sprite.overlayGalleries.empty()) {
        const auto first = overlayGalleryFiles.find(0);
        if (first != overlayGalleryFiles.end()) path = first->second;
    }
    r.Value(path);
    if (Record::Reading()) restore(path, 0);
    FilePath unused;
    if (IsVillage()) r.Value(unused);
}

template <class Record>
void EntityImage::DescribeTint(Record& r) {
    const TintParams& t = sprite.tint;
    std::array<std::int16_t, 5> values{t.red, t.green, t.blue, t.rotation, t.swap};
    if (!tinted) values.fill(-1);
    r.Int(tinted);
    for (std::int16_t& value : values)
        r.Short(value);
    if (!Record::Reading() || !tinted) return;
    SetTint(MakeTintParams(values[0], values[1], values[2], static_cast<std::uint8_t>(values[3]),
                           static_cast<std::uint8_t>(values[4])));
}

template <class Record>
void EntityImage::DescribeEffects(Record& r) {
    DrawOptions o;
    if (!Record::Reading()) o = sprite.Options();
    auto rotation = static_cast<std::int16_t>(o.Rotation);
    r.Short(rotation);
    r.Int(scaleOn);
    r.Float(o.Scale);
    r.Int(o.UseSize);
    r.Int(o.Width);
    r.Int(o.Height);
    r.Int(o.UseShadow);
    r.Int(o.ShadowTransparency);
    r.Int(o.ShadowOffsetX);
    r.Int(o.ShadowOffsetY);
    r.Int(o.UseGlow);
    r.Byte(o.GlowRed);
    r.Byte(o.GlowGreen);
    r.Byte(o.GlowBlue);
    r.Since(ArchiveVersion::GlowRadius).Int(o.GlowRadius);
    if (r.Version() >= ArchiveVersion::Pivots) {
        r.Int(o.KeepPivotInPlace);
        r.Float(o.PivotX);
        r.Float(o.PivotY);
    }
    if constexpr (Record::Reading()) {
        o.Rotation = static_cast<std::uint16_t>(static_cast<std::uint16_t>(rotation) % 360);
        o.UseScale = scaleOn && o.Scale > 0;
        o.UseSize = o.UseSize && o.Width > 0 && o.Height > 0;
        if (!o.KeepPivotInPlace) o.PivotX = o.PivotY = 0;
        o.KeepInRange();
        sprite.EditOptions() = o;
    }
}

// The one effect that worlds of the direct display could hold before there were several.
template <class Record>
void EntityImage::DescribeOldEffects(Record& r) {
    enum Kind {
        None = 100,
        Transparent = 101,
        Scaled = 103,
        Shadowed = 104,
        Mirrored = 108,
        Flipped = 109,
        Stretched = 110
    };
    DrawOptions& o = sprite.EditOptions();
    std::int32_t present = 1;
    r.Int(present);
    if (present == 0) return;
    std::int32_t kind = o.UseSize ? Stretched : o.UseScale ? Scaled : o.UseShadow ? Shadowed : None;
    std::int32_t shown = static_cast<std::int32_t>(currentImage);
    float scale = o.Scale;
    std::uint16_t stored = 0, shadow = static_cast<std::uint16_t>(o.ShadowTransparency);
    Point offset{o.ShadowOffsetX, o.ShadowOffsetY};
    std::uint16_t newWidth = static_cast<std::uint16_t>(o.Width),
                  newHeight = static_cast<std::uint16_t>(o.Height);
    r.Int(kind);
    r.Int(shown);
    r.Int(scaleOn);
    r.Float(scale);
    r.Short(stored);
    r.Short(shadow);
    r.Int(offset.x);
    r.Int(offset.y);
    r.Short(newWidth);
    r.Short(newHeight);
    if (!Record::Reading()) return;
    // The first of these files counted the same kinds from 1.
    switch (kind < None ? kind + None : kind) {
        case Transparent:
        case Transparent + 1:
            SetTransparency(stored, true);
            break;
        case Scaled:
            o.UseScale = scale > 0;
            o.Scale = scale;
            break;
        case Shadowed:
        case Shadowed + 1:
            o.UseShadow = true;
            o.ShadowTransparency = shadow;
            o.ShadowOffsetX = offset.x;
            o.ShadowOffsetY = offset.y;
            break;
        case Mirrored:
            SetMirrored(true);
            break;
        case Flipped:
            SetFlipped(true);
            break;
        case Stretched:
            o.UseSize = newWidth != 0 && newHeight != 0;
            o.Width = newWidth;
            o.Height = newHeight;
            break;
        default:
            break;
    }
    o.KeepInRange();
}

template <class Record>
void EntityImage::DescribeShader(Record& r) {
    std::string name = GetShaderName();
    ShaderParams params = sprite.GetShader().params.value_or(ShaderParams{});
    ShaderMargins extent = GetShaderExtent();
    r.Text(name);
    const auto numbers = [&](std::size_t first, std::size_t end) {
        for (std::size_t i = first; i < end; ++i)
            r.Float(params[i]);
    };
    numbers(0, 8);
    if (r.Version() >= ArchiveVersion::MoreShaderParameters) numbers(8, 16);
    if (r.Version() >= ArchiveVersion::ShaderMargins) {
        r.Int(extent.left);
        r.Int(extent.top);
        r.Int(extent.right);
        r.Int(extent.bottom);
    }
    if (r.Version() >= ArchiveVersion::AllShaderParameters) numbers(16, params.size());
    if constexpr (Record::Reading()) {
        const bool any = std::any_of(params.begin(), params.end(), [](float p) { return p != 0; });
        SetShaderExtent(extent);
        SetShader(name, any ? &params : nullptr);
    }
}

std::unique_ptr<PersistentObject> EntityImage::GetSaveSubstitute(VivarionsArchive& archive) {
    const ArchiveVersion version = archive.GetVersion();
    if (version >= ArchiveVersion::Tints || !tinted || typeid(*this) != typeid(EntityImage) ||
        !sprite.gallery || (version < ArchiveVersion::Effects && IsDirectDisplay())) {
        return nullptr;
    }
    const TintParams& tint = sprite.tint;
    TintManager colours;
    colours.BuildTintTable(tint.red, tint.green, tint.blue, tint.rotation, tint.swap);
    const std::uint32_t first = std::min({firstImage, baseImage, currentImage});
    const std::uint32_t count = GetGalleryCount();
    if (colours.IsNeutral() || first >= count) return nullptr;
    try {
        auto clone = std::make_unique<ClonedEntityImage>(galleryFile, plane, position.x, position.y,
                                                         first, count - first);
        clone->SetDefaultSize(static_cast<std::int32_t>(defaultWidth),
                              static_cast<std::int32_t>(defaultHeight));
        clone->sprite.gallery->ApplyTint(colours);
        const auto moved = [&](std::uint32_t image) { return image < first ? 0 : image - first; };
        clone->cameraShy = cameraShy;
        clone->currentImage = moved(currentImage);
        clone->baseImage = moved(baseImage);
        clone->initialImage = moved(initialImage);
        clone->overlayImage = overlayImage;
        clone->animationFrames = animationFrames;
        clone->animationLength = animationLength;
        clone->animationPosition = animationPosition;
        clone->frameRate = frameRate;
        clone->frameCounter = frameCounter;
        clone->width = width;
        clone->height = height;
        clone->inMainCamera = inMainCamera;
        clone->SetTransparency(sprite.transparency, sprite.useTransparency);
        return clone;
    } catch (const BasicException&) {
        // The picture itself is then written, without its tint.
        return nullptr;
    }
}
