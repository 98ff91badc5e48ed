#include "display/entity_image.h"

#include <algorithm>

#include "display/camera_world.h"
#include "display/main_camera.h"
#include "foundation/debug_aids.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
#include "foundation/picture_formats.h"
#include "images/bytes.h"
#include "images/image_codecs.h"
#include "images/shared_gallery.h"
#include "images/sprite_formats.h"
#include "platform/durable_file.h"

namespace {

constexpr std::uint8_t Jump = 255;

}  // namespace

EntityImage::EntityImage() = default;

EntityImage::EntityImage(const FilePath& gallery, std::uint32_t imageCount, std::int32_t plane,
                         std::int32_t x, std::int32_t y, std::uint32_t firstImage,
                         std::uint32_t extraImage)
    : galleryFile(gallery),
      position{KeepInWorld(x), KeepInWorld(y)},
      plane(plane),
      baseImage(firstImage),
      currentImage(firstImage),
      initialImage(firstImage),
      imageCount(imageCount) {
    galleryFile.LowerCaseName();
    if (gallery.GetName().empty()) return;
    if (!ChangeGallery(gallery, firstImage, 0, true)) {
        throw EntityImageException(
            ErrorMessageHandler::Format("display_engine", 1, "EntityImage::EntityImage",
                                        galleryFile.GetLocation()),
            __LINE__);
    }
    Place(plane, x, y, firstImage, extraImage, imageCount);
}

EntityImage::~EntityImage() {
    if (MainCamera* camera = MainCamera::Current()) camera->RemoveEntityImage(this, true);
}

void EntityImage::Place(std::int32_t newPlane, std::int32_t x, std::int32_t y,
                        std::uint32_t newFirstImage, std::uint32_t newExtraImage,
                        std::uint32_t newImageCount) {
    const std::uint32_t count = GetGalleryCount();
    imageCount = newImageCount;
    if (imageCount == 0 && count > newFirstImage) imageCount = count - newFirstImage;
    animationLength = 0;
    plane = newPlane;
    firstImage = baseImage = currentImage = newFirstImage;
    extraImage = newExtraImage;
    position = {KeepInWorld(x), KeepInWorld(y)};
    if (ToleratesMissingImages() && sprite.gallery && !sprite.gallery->singlePicture &&
        newFirstImage >= count) {
        currentImage = baseImage = 0;
    }
    UpdateSpriteImage();
    if (usesSharedGallery) ShowInMainCamera(false);
}

// ---- Place --------------------------------------------------------------------------------------

void EntityImage::PlaceSprite() {
    sprite.UpdateBounds({position.x, position.y, position.x + width, position.y + height});
}

void EntityImage::SetPosition(std::int32_t x, std::int32_t y) {
    position = {KeepInWorld(x), KeepInWorld(y)};
    PlaceSprite();
}

void EntityImage::MoveBy(std::int32_t dx, std::int32_t dy) {
    position = {KeepInWorld(position.x + KeepInWorld(dx)),
                KeepInWorld(position.y + KeepInWorld(dy))};
}

void EntityImage::SetPlane(std::int32_t newPlane) {
    plane = sprite.plane = newPlane;
    if (!inMainCamera) return;
    MainCamera& camera = MainCamera::Instance();
    camera.ReinsertEntityImage(this);
    for (const auto& line : lines) {
        line->plane = newPlane;
        camera.RemoveDrawable(line.get());
        camera.AddDrawable(line.get());
    }
}

void EntityImage::SetDrawKind(ScreenLayer kind) {
    drawKind = kind;
    sprite.SetScreenLayer(kind);
}

// ---- Being seen ---------------------------------------------------------------------------------

void EntityImage::ShowInMainCamera(bool force) {
    if (!force && !usesSharedGallery) return;
    MainCamera::Instance().AddEntityImage(this);
    inMainCamera = true;
}

void EntityImage::HideFromMainCamera() {
    MainCamera::Instance().RemoveEntityImage(this, true);
    inMainCamera = false;
}

void EntityImage::SetCameraShy(bool shy) {
    cameraShy = sprite.cameraShy = shy;
}

// ---- Gallery ------------------------------------------------------------------------------------

Gallery* EntityImage::LoadSharedGallery(const std::string& path) {
    try {
        return SharedGallery::GetGallery(path);
    } catch (const BasicException& error) {
        FlightRecorder::Log(FlightRecorder::Fatal, "%s", error.what());
        return nullptr;
    }
}

void EntityImage::InstallGallery(Gallery* gallery) {
    sprite.tintOn = false;
    sprite.RebindGallery(sprite.gallery);
    SharedGallery::Release(sprite.gallery);
    sprite.gallery = gallery;
}

bool EntityImage::ChangeGallery(const FilePath& path, std::uint32_t newFirstImage,
                                std::uint32_t newImageCount, bool reset) {
    const std::string file = path.GetLocation();
    Gallery* gallery = sprite.gallery;
    if (!gallery || gallery->name != file) gallery = LoadSharedGallery(file);
    if (!gallery) return false;
    // A file has several names, and this one has led to the gallery that is held already.
    if (gallery == sprite.gallery && gallery->name != file) SharedGallery::Release(gallery);
    // An image that isn't there is refused before anything changes: the old picture stays.
    if (reset && !gallery->singlePicture) {
        try {
            gallery->GetBitmap(newFirstImage);
        } catch (...) {
            if (gallery != sprite.gallery) SharedGallery::Release(gallery);
            throw;
        }
    }
    if (gallery != sprite.gallery) InstallGallery(gallery);
    ClearTint();
    firstImage = newFirstImage;
    galleryFile = path;
    galleryFile.LowerCaseName();
    AdoptFrameSize();
    const std::uint32_t count = GetGalleryCount();
    if (newImageCount != 0) {
        imageCount = newImageCount;
    } else if (reset && count > firstImage) {
        imageCount = count - firstImage;
    }
    if (reset) currentImage = firstImage;
    if (ToleratesMissingImages() && !sprite.gallery->singlePicture && count != 0) {
        const std::uint32_t instead = firstImage < count ? firstImage : 0;
        if (currentImage >= count) currentImage = instead;
        if (baseImage >= count) baseImage = instead;
    }
    UpdateSpriteImage();
    sprite.cameraShy = cameraShy;
    SetDrawKind(drawKind);
    return true;
}

bool EntityImage::ChangeGalleryAndBase(const FilePath& path, std::uint32_t newFirstImage,
                                       std::uint32_t newImageCount) {
    if (!ChangeGallery(path, newFirstImage, newImageCount, true)) return false;
    baseImage = currentImage;
    return true;
}

// Cuts the gallery as was asked for, or takes over how it was cut.
void EntityImage::AdoptFrameSize() {
    Gallery& gallery = *sprite.gallery;
    if (defaultWidth != 0 && defaultHeight != 0) {
        const auto frameWidth = static_cast<std::int32_t>(defaultWidth);
        const auto frameHeight = static_cast<std::int32_t>(defaultHeight);
        if (!gallery.CanBeCut(frameWidth, frameHeight)) return;
        // Others show the same gallery. They let go of its picture first, and then find the frames.
        CameraWorld::Instance().LetGoOfPictures(gallery);
        sprite.RebindGallery(&gallery);
        gallery.CutSinglePicture(frameWidth, frameHeight);
        CameraWorld::Instance().FindPicturesAgain(gallery);
    } else if (gallery.isBMP && gallery.frameWidth != 0 && gallery.frameHeight != 0) {
        defaultWidth = static_cast<std::uint32_t>(gallery.frameWidth);
        defaultHeight = static_cast<std::uint32_t>(gallery.frameHeight);
    }
}

std::string EntityImage::GetGalleryName() const {
    return sprite.gallery ? sprite.gallery->name : std::string();
}

void EntityImage::UseWholeGallery() {
    if (const std::uint32_t count = GetGalleryCount(); count > firstImage)
        imageCount = count - firstImage;
}

std::uint32_t EntityImage::GetGalleryCount() const {
    return sprite.gallery ? sprite.gallery->GetCount() : 0;
}

bool EntityImage::IsGallery32Bit() const {
    return sprite.gallery && sprite.gallery->flags & ImagesArePNG;
}

void EntityImage::SetDefaultSize(std::int32_t frameWidth, std::int32_t frameHeight) {
    if (frameWidth < 1 || frameHeight < 1) return;
    defaultWidth = static_cast<std::uint32_t>(frameWidth);
    defaultHeight = static_cast<std::uint32_t>(frameHeight);
    if (!sprite.gallery) return;
    AdoptFrameSize();
    UpdateSpriteImage();
}

bool EntityImage::GalleryChanged(const Gallery* gallery) {
    if (!gallery || gallery != sprite.gallery) return false;
    if ((defaultWidth == 0 || defaultHeight == 0) && gallery->isBMP && gallery->frameWidth != 0 &&
        gallery->frameHeight != 0) {
        defaultWidth = static_cast<std::uint32_t>(gallery->frameWidth);
        defaultHeight = static_cast<std::uint32_t>(gallery->frameHeight);
    }
    if (const std::uint32_t count = gallery->GetCount(); count != 0) {
        if (firstImage >= count) firstImage = 0;
        imageCount = count - firstImage;
        for (std::uint32_t* image : {&baseImage, &currentImage, &initialImage, &extraImage}) {
            if (*image >= count) *image = firstImage;
        }
    }
    UpdateSpriteImage();
    return true;
}

bool EntityImage::SaveImagesToFile(const std::string& path) {
    const Gallery* gallery = sprite.gallery;
    if (!gallery || !gallery->HasImages()) return false;
    std::vector<Bitmap*> images;
    for (std::uint32_t i = 0; i < gallery->GetCount(); ++i) {
        images.push_back(gallery->GetBitmap(i));
    }
    if (IsGallery32Bit()) {
        std::vector<S32Image> pictures;
        for (Bitmap* image : images) {
            pictures.push_back({image->GetDecodedPixels(), image->width, image->height});
        }
        return WriteS32File(path, pictures);
    }
    // Readers go by the name's ending, so what it promises has to be in the file.
    const bool runs = gallery->IsCompressed() || HasPictureCodec(path, PictureCodec::Runs);
    const std::uint32_t flags = (gallery->flags & PixelsAre565) | (runs ? ImagesAreRuns : 0u);
    const std::vector<std::uint8_t> content = EncodeSpriteFile(flags, images);
    return !content.empty() && ReplaceFile(path, AsText(content));
}

// ---- Pose ---------------------------------------------------------------------------------------

void EntityImage::UpdateSpriteImage() {
    if (const Gallery* gallery = sprite.gallery) {
        const bool uncut = gallery->singlePicture && currentImage >= gallery->GetCount();
        if (Bitmap* bitmap = gallery->GetBitmap(uncut ? 0 : currentImage)) {
            sprite.layers[0].bitmap = bitmap;
        }
        if (const Bitmap* shown = sprite.GetBitmap()) {
            width = shown->width;
            height = shown->height;
        }
    }
    sprite.plane = plane;
    PlaceSprite();
}

bool EntityImage::IsUsable(std::int64_t image) const {
    return image >= 0 && image < GetGalleryCount() && image < std::int64_t{firstImage} + imageCount;
}

std::int64_t EntityImage::GetPlaceInFile(std::uint32_t image) const {
    return std::int64_t{image} - firstImage + GetAbsoluteBase();
}

std::uint32_t EntityImage::GetShownImage() const {
    const std::uint32_t shown = currentImage < GetGalleryCount() ? currentImage : 0;
    return static_cast<std::uint32_t>(GetPlaceInFile(shown));
}

bool EntityImage::SetPose(std::int32_t pose) {
    if (!ToleratesMissingImages() && (pose < 0 || !IsUsable(std::int64_t{baseImage} + pose))) {
        return false;
    }
    animationLength = animationPosition = 0;
    currentImage = baseImage + static_cast<std::uint32_t>(pose);
    UpdateSpriteImage();
    return true;
}

bool EntityImage::SetBase(std::uint32_t base) {
    const bool usable = base < imageCount && IsUsable(std::int64_t{firstImage} + base);
    if (!usable && !ToleratesMissingImages()) return false;
    const std::uint32_t old = baseImage;
    baseImage = firstImage + base;
    if (animationLength != 0 && !CheckAnimation(GetAnimation())) {
        baseImage = old;
        return false;
    }
    return true;
}

// ---- Animation ----------------------------------------------------------------------------------

bool EntityImage::IsAnimation(std::span<const std::uint8_t> frames) const {
    return !frames.empty() && frames.size() <= animationFrames.size() && frames[0] != Jump;
}

bool EntityImage::CheckAnimation(std::span<const std::uint8_t> frames) const {
    if (!IsAnimation(frames)) return true;  // it only ends the running one
    for (std::size_t i = 0; i < frames.size(); ++i) {
        if (frames[i] == Jump) return i + 1 == frames.size() || frames[i + 1] < i;
        if (!ToleratesMissingImages() && !IsUsable(std::int64_t{baseImage} + frames[i]))
            return false;
    }
    return true;
}

void EntityImage::SetAnimation(std::span<const std::uint8_t> frames) {
    animationLength = animationPosition = 0;
    if (!IsAnimation(frames)) return;
    std::copy(frames.begin(), frames.end(), animationFrames.begin());
    animationLength = static_cast<std::int32_t>(frames.size());
}

std::span<const std::uint8_t> EntityImage::GetAnimation() const {
    return std::span(animationFrames).first(static_cast<std::size_t>(animationLength));
}

bool EntityImage::IsLastAnimation(std::span<const std::uint8_t> frames) const {
    // After its end, the position tells how many frames it had.
    const std::int32_t length = animationLength != 0 ? animationLength : animationPosition;
    return std::ranges::equal(frames,
                              std::span(animationFrames).first(static_cast<std::size_t>(length)));
}

void EntityImage::SetFrameRate(std::uint8_t ticks) {
    if (ticks == 0) return;
    frameRate = ticks;
    frameCounter = 0;
}

void EntityImage::ContinueAnimationOf(const EntityImage& other) {
    animationFrames = other.animationFrames;
    animationLength = other.animationLength;
    animationPosition = other.animationPosition;
    frameRate = other.frameRate;
    frameCounter = other.frameCounter;
    const auto take = [&](std::uint32_t theirs, std::uint32_t& ours) {
        const std::int64_t image = other.GetPlaceInFile(theirs) - GetPlaceInFile(0);
        if (IsUsable(image)) ours = static_cast<std::uint32_t>(image);
    };
    // Poses of a copy of one image count from that one, not from where they counted before.
    if (other.GetOriginalBase() == other.GetAbsoluteBase()) take(other.baseImage, baseImage);
    take(other.currentImage, currentImage);
    UpdateSpriteImage();
}

bool EntityImage::StepAnimation() {
    if (animationLength == 0 || ++frameCounter < frameRate) return false;
    frameCounter = 0;
    const std::span<const std::uint8_t> frames = GetAnimation();
    auto place = static_cast<std::size_t>(animationPosition);
    if (frames[place] == Jump) {
        place = place + 1 < frames.size() ? frames[place + 1] : 0;
        if (place >= frames.size()) place = 0;
    }
    const std::uint32_t image = baseImage + frames[place];
    const bool isThere =
        ToleratesMissingImages() ? image < firstImage + imageCount : IsUsable(image);
    currentImage = isThere ? image : firstImage;
    animationPosition = static_cast<std::int32_t>(place) + 1;
    if (animationPosition == animationLength) animationLength = 0;
    UpdateSpriteImage();
    return true;
}

// ---- Overlays -----------------------------------------------------------------------------------

void EntityImage::SetOverlayGallery(const FilePath& path, std::int32_t id) {
    overlayGalleryFiles[id] = path;
    const std::string file = path.GetLocation();
    const auto shown = sprite.overlayGalleries.find(id);
    if (shown != sprite.overlayGalleries.end() && shown->second->name == file) return;
    Gallery* gallery = LoadSharedGallery(file);
    if (!gallery) return;
    if (shown != sprite.overlayGalleries.end()) {
        sprite.RebindGallery(shown->second);
        SharedGallery::Release(shown->second);
    }
    sprite.overlayGalleries[id] = gallery;
}

bool EntityImage::SetOverlayImage(std::uint32_t image, std::int32_t layer, std::int32_t id) {
    if (image == NoImage) {
        overlayImage = -1;
        sprite.ShowLayer(0);
        return false;
    }
    const auto found = sprite.overlayGalleries.find(id);
    if (found == sprite.overlayGalleries.end() || layer < 0 || layer > 3) return false;
    const Gallery& gallery = *found->second;
    const bool missing = image >= gallery.GetCount();
    if (missing && !gallery.singlePicture && !ToleratesMissingImages()) return false;
    Bitmap* bitmap = gallery.GetBitmap(missing ? 0 : image);
    if (!bitmap) return false;
    sprite.layers[static_cast<std::size_t>(layer)].bitmap = bitmap;
    overlayImage = static_cast<std::int32_t>(image);
    sprite.ShowLayer(layer);
    if (const Bitmap* lowest = sprite.GetBitmap()) {
        width = lowest->width;
        height = lowest->height;
    }
    sprite.plane = plane;
    PlaceSprite();
    return true;
}

// ---- Lines --------------------------------------------------------------------------------------

void EntityImage::AddLine(std::int32_t x1, std::int32_t y1, std::int32_t x2, std::int32_t y2,
                          const LineStyle& style) {
    if (auto line = Line::Create(KeepInWorld(x1), KeepInWorld(y1), KeepInWorld(x2), KeepInWorld(y2),
                                 style, debugAids.mapLinePlane)) {
        lines.push_back(std::move(line));
    }
}

void EntityImage::RemoveLines() {
    lines.clear();
}
