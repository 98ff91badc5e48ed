#include "display/cloned_entity_image.h"

#include <algorithm>
#include <vector>

#include "display/main_camera.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
#include "foundation/this_game.h"
#include "images/pixel.h"
#include "images/shared_gallery.h"
#include "images/sprite_formats.h"

REGISTER_PERSISTENT_CLASS(ClonedEntityImage)

ClonedEntityImage::ClonedEntityImage() {
    usesSharedGallery = false;
}

ClonedEntityImage::ClonedEntityImage(const FilePath& gallery, std::int32_t plane, std::int32_t x,
                                     std::int32_t y, std::uint32_t firstImage,
                                     std::uint32_t imageCount) {
    usesSharedGallery = false;
    if (!ClonedEntityImage::ChangeGallery(gallery, firstImage, imageCount, true)) {
        throw EntityImageException(
            ErrorMessageHandler::Format("display_engine", 1, "ClonedEntityImage::ClonedEntityImage",
                                        gallery.GetLocation()),
            __LINE__);
    }
    Place(plane, x, y, 0, 0, imageCount);
}

bool ClonedEntityImage::ChangeGallery(const FilePath& path, std::uint32_t newFirstImage,
                                      std::uint32_t newImageCount, bool) {
    Gallery* gallery = nullptr;
    try {
        gallery =
            SharedGallery::CreatePrivateGallery(path.GetLocation(), newFirstImage, newImageCount);
    } catch (const BasicException& error) {
        FlightRecorder::Log(FlightRecorder::Fatal, "%s", error.what());
    }
    if (!gallery) return false;
    InstallGallery(gallery);
    ClearTint();
    sprite.privateGallery = true;
    firstImage = currentImage = baseImage = extraImage = 0;
    galleryFile = path;
    galleryFile.LowerCaseName();
    AdoptFrameSize();
    imageCount = GetGalleryCount();
    UpdateSpriteImage();
    return true;
}

std::uint32_t ClonedEntityImage::GetAbsoluteBase() const {
    return sprite.gallery && sprite.gallery->wholeFile ? sprite.gallery->firstImage : 0;
}

std::uint32_t ClonedEntityImage::GetOriginalBase() const {
    return GetAbsoluteBase() - std::min(extraImage, GetAbsoluteBase());
}

void ClonedEntityImage::SetOriginalBase(std::uint32_t base) {
    extraImage = GetAbsoluteBase() - std::min(base, GetAbsoluteBase());
}

bool ClonedEntityImage::HoldsImages(const VivarionsArchive& archive) {
    return archive.GetVersion() >= ArchiveVersion::WideImages ||
           thisGame.dialect != Dialect::DirectDisplay;
}

bool ClonedEntityImage::Write(VivarionsArchive& archive) {
    EntityImage::Write(archive);
    if (HoldsImages(archive)) WriteImages(archive);
    return true;
}

void ClonedEntityImage::WriteImages(VivarionsArchive& archive) const {
    const bool wide = archive.GetVersion() >= ArchiveVersion::WideImages;
    const Gallery* gallery = sprite.gallery;
    const std::uint32_t count = gallery && gallery->HasImages() ? gallery->GetCount() : 0;
    const std::uint32_t flags = gallery ? gallery->flags : 0;
    galleryFile.Write(archive);
    archive.WriteInt(static_cast<std::int32_t>(GetAbsoluteBase()));
    archive.WriteInt(
        static_cast<std::int32_t>(wide ? flags : flags & ~std::uint32_t{ImagesArePNG}));
    archive.WriteInt(static_cast<std::int32_t>(count));
    for (std::uint32_t i = 0; i < count; ++i) {
        Bitmap& image = *gallery->GetBitmap(i);
        const std::size_t area =
            static_cast<std::size_t>(image.width) * static_cast<std::size_t>(image.height);
        for (const std::int32_t number :
             {image.width, image.height, static_cast<std::int32_t>(image.offset), image.position.x,
              image.position.y}) {
            archive.WriteInt(number);
        }
        if (wide) archive.WriteInt(image.Is32Bit());
        if (area == 0) continue;
        const std::uint32_t* decoded = image.GetDecodedPixels();
        if (wide && image.Is32Bit()) {
            // An image whose stream is bad is saved as the empty one that it shows.
            const std::vector<std::uint32_t> clear(decoded ? 0 : area);
            archive.WriteBytes(decoded ? decoded : clear.data(), area * 4);
            continue;
        }
        std::vector<std::uint16_t> pixels(area);
        for (std::size_t p = 0; p < area; ++p) {
            pixels[p] = decoded             ? RGBATo565(decoded[p])
                        : image.GetPixels() ? image.GetPixels()[p]
                                            : std::uint16_t{0};
        }
        archive.WriteBytes(pixels.data(), area * 2);
    }
}

bool ClonedEntityImage::Read(VivarionsArchive& archive) {
    if (!EntityImage::Read(archive)) return false;
    if (archive.GetVersion() < ArchiveVersion::GalleryFiles) {
        ReadOldGallery(archive);
    } else if (HoldsImages(archive)) {
        ReadImages(archive);
    } else {
        const std::uint32_t shown = currentImage;
        ChangeGallery(FilePath(galleryFile), firstImage, 0, false);
        currentImage = shown;
    }
    ShowStoredImage();
    if (inMainCamera) ShowInMainCamera(true);
    return true;
}

void ClonedEntityImage::ReadImages(VivarionsArchive& archive) {
    auto gallery = std::make_unique<Gallery>();
    galleryFile.Read(archive);
    gallery->name = galleryFile.GetLocation();
    gallery->firstImage = static_cast<std::uint32_t>(archive.ReadInt());
    gallery->flags = static_cast<std::uint32_t>(archive.ReadInt());
    gallery->wholeFile = true;
    gallery->MakeImages(static_cast<std::uint32_t>(archive.ReadCount(MostImagesInFile)));
    for (std::uint32_t i = 0; i < gallery->GetCount(); ++i) {
        Bitmap& image = *gallery->GetBitmap(i);
        image.ReadSize(archive);
        image.offset = static_cast<std::uint32_t>(archive.ReadInt());
        image.position.x = archive.ReadInt();
        image.position.y = archive.ReadInt();
        const bool is32Bit =
            archive.GetVersion() >= ArchiveVersion::WideImages && archive.ReadInt() != 0;
        image.ReadPixels(archive, is32Bit);
    }
    SharedGallery::RegisterAnonymous(gallery.get());
    InstallGallery(gallery.release());
    sprite.privateGallery = true;
}

// The oldest worlds hold the gallery as an object beside the picture.
void ClonedEntityImage::ReadOldGallery(VivarionsArchive& archive) {
    Gallery* gallery = archive.ReadObject<Gallery>();
    if (!gallery) return;
    if (!SharedGallery::RegisterAnonymous(gallery)) {
        throw VivarionsArchive::Exception("Two pictures in the archive share a private gallery");
    }
    InstallGallery(gallery);
    sprite.privateGallery = true;
}
