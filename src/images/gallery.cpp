#include "images/gallery.h"

#include <algorithm>

#include "foundation/error_message.h"
#include "foundation/log.h"
#include "foundation/picture_formats.h"
#include "foundation/record.h"
#include "foundation/this_game.h"
#include "images/pixel.h"
#include "images/shared_gallery.h"
#include "images/sprite_formats.h"

namespace {

[[noreturn]] void ThrowUnreadable(const std::string& name, int line) {
    throw Gallery::GalleryException(
        ErrorMessageHandler::Format("display_engine", 1, "Gallery::Gallery", name), line);
}

Gallery::Kind KindOfFile(const std::string& path, bool asBackground) {
    if (path.empty()) {
        throw Gallery::GalleryException(
            ErrorMessageHandler::Format("display_engine", 7, "DisplayEngine::CreateGallery"),
            __LINE__);
    }
    const PictureFormat* const format = FindPictureFormat(path);
    if (!format) {
        throw Gallery::GalleryException(
            ErrorMessageHandler::Format("display_engine", 12, "SharedGallery::ConvertGallery",
                                        path),
            __LINE__);
    }
    if (format->use == PictureFormat::Backgrounds ||
        (format->use == PictureFormat::Both && asBackground)) {
        return Gallery::Background;
    }
    return format->codec == PictureCodec::Runs ? Gallery::CompressedSprites : Gallery::Sprites;
}

}  // namespace

bool ToleratesMissingImages() {
    return thisGame.dialect == Dialect::Village || thisGame.dialect == Dialect::DirectDisplay;
}

Gallery::Gallery() = default;

Gallery::Gallery(const std::string& path, std::uint32_t firstImage, std::uint32_t imageCount,
                 bool wholeFile, bool asBackground)
    : name(path),
      kind(KindOfFile(path, asBackground)),
      firstImage(firstImage),
      wholeFile(wholeFile),
      isBMP(HasPictureCodec(path, PictureCodec::BMP)),
      count(imageCount) {
    if (!Load()) ThrowUnreadable(name, __LINE__);
}

Gallery::Gallery(const std::string& name, std::span<const std::uint8_t> file)
    : name(name), data(file) {
    if (!Load()) ThrowUnreadable(name, __LINE__);
}

Gallery::~Gallery() {
    StopDecoding();
}

Bitmap* Gallery::GetBitmap(std::uint32_t index) const {
    if (index >= count) {
        if (!ToleratesMissingImages()) {
            throw GalleryException(Catalogue::Instance().Get("gallery_error", 0), __LINE__);
        }
        if (count == 0) return nullptr;
        index = 0;
    }
    if (filler) filler->Fill(index);
    if (images) return &images[index];
    return compressedImages ? &compressedImages[index] : nullptr;
}

bool Gallery::Contains(const Bitmap* bitmap) const {
    // The images stand in one array, whichever it is.
    const auto among = [&](const auto& array) {
        return array && bitmap >= array.get() && bitmap < array.get() + count;
    };
    return bitmap && (among(images) || among(compressedImages));
}

void Gallery::ApplyTint(const TintManager& tint) {
    for (std::uint32_t i = 0; i < count && HasImages(); ++i) {
        GetBitmap(i)->ApplyTint(tint);
    }
}

void Gallery::CutSheet(const std::uint16_t* pixels, std::int32_t sheetWidth,
                       std::int32_t sheetHeight, std::int32_t newFrameWidth,
                       std::int32_t newFrameHeight, std::uint32_t firstFrame,
                       std::uint32_t frameCount) {
    StopDecoding();
    const auto columns = static_cast<std::uint32_t>(sheetWidth / newFrameWidth);
    auto frames = std::make_unique<Bitmap[]>(frameCount);
    for (std::uint32_t i = 0; i < frameCount; ++i) {
        const std::uint32_t frame = firstFrame + i;
        const Point corner{static_cast<std::int32_t>(frame % columns) * newFrameWidth,
                           static_cast<std::int32_t>(frame / columns) * newFrameHeight};
        CutFrame(pixels, sheetWidth, sheetHeight, corner, newFrameWidth, newFrameHeight, frames[i]);
    }
    // Only now may the old images go: the sheet can be one of them.
    compressedImages.reset();
    images = std::move(frames);
    count = frameCount;
    frameWidth = newFrameWidth;
    frameHeight = newFrameHeight;
}

bool Gallery::CanBeCut(std::int32_t newFrameWidth, std::int32_t newFrameHeight) const {
    if (!singlePicture || !images || count != 1 || newFrameWidth < 1 || newFrameHeight < 1) {
        return false;
    }
    const std::int64_t frames = std::int64_t{images[0].width / newFrameWidth} *
                                std::int64_t{images[0].height / newFrameHeight};
    return frames >= 1 && frames <= MostImagesInFile && images[0].GetPixels();
}

bool Gallery::CutSinglePicture(std::int32_t newFrameWidth, std::int32_t newFrameHeight) {
    if (!CanBeCut(newFrameWidth, newFrameHeight)) return false;
    const Bitmap& sheet = images[0];
    const std::int32_t frames = (sheet.width / newFrameWidth) * (sheet.height / newFrameHeight);
    CutSheet(sheet.GetPixels(), sheet.width, sheet.height, newFrameWidth, newFrameHeight, 0,
             static_cast<std::uint32_t>(frames));
    singlePicture = false;
    return true;
}

void Gallery::MakeImages(std::uint32_t newCount) {
    StopDecoding();
    compressedImages.reset();
    images = std::make_unique<Bitmap[]>(newCount);
    count = newCount;
}

void Gallery::StartDecoding() {
    StopDecoding();
    stopDecoding = false;
    try {
        decoder = std::thread([this] {
            for (std::uint32_t i = 0; i < count && !stopDecoding; ++i) {
                std::this_thread::yield();
                images[i].GetDecodedPixels();
            }
        });
    } catch (const std::system_error&) {
        // Tiles are then decoded when they are first drawn.
        stopDecoding = true;
    }
}

void Gallery::StopDecoding() {
    stopDecoding = true;
    if (decoder.joinable()) decoder.join();
}

void Gallery::Close() {
    if (wholeFile) return;
    StopDecoding();
    data = {};
    file = {};
}

bool Gallery::Reopen() {
    if (wholeFile) return false;
    const std::int32_t oldFrameWidth = frameWidth, oldFrameHeight = frameHeight;
    Close();
    MakeImages(0);
    singlePicture = false;
    try {
        if (Load()) {
            CutSinglePicture(oldFrameWidth, oldFrameHeight);
            return true;
        }
    } catch (const BasicException& error) {
        FlightRecorder::Log(FlightRecorder::Fatal, "%s", error.what());
    }
    MakeImages(0);
    return false;
}

bool Gallery::Read(VivarionsArchive& archive) {
    const ArchiveVersion version = archive.GetVersion();
    if (version < ArchiveVersion::Oldest) return false;
    const auto readImages = [&] {
        for (std::uint32_t i = 0; i < count; ++i) {
            images[i].Read(archive);
        }
    };
    if (version < ArchiveVersion::GalleryFiles) {
        MakeImages(static_cast<std::uint32_t>(archive.ReadCount(MostImagesInFile)));
        readImages();
        refCount = archive.ReadInt();
        archive.ReadInt();
        name = archive.ReadString();
        archive.ReadInt();
        builderValue = archive.ReadInt();
        flags = static_cast<std::uint32_t>(archive.ReadInt());
        wholeFile = true;
    } else {
        name = archive.ReadString();
        firstImage = static_cast<std::uint32_t>(archive.ReadInt());
        flags = static_cast<std::uint32_t>(archive.ReadInt());
        const std::int32_t storedKind = archive.ReadInt();
        wholeFile = archive.ReadInt() != 0;
        const auto storedCount = static_cast<std::uint32_t>(archive.ReadCount(MostImagesInFile));
        refCount = archive.ReadInt();
        builderValue = archive.ReadInt();
        MakeImages(storedCount);
        if (storedKind == Sprites && wholeFile) readImages();
        // Only a gallery that was read to its end gets an owner of its own.
        SharedGallery::RegisterAnonymous(this);
        if (!wholeFile) return true;
    }
    const std::int32_t wanted = displayPixelFormat;
    const std::int32_t stored = flags & PixelsAre565 ? RGB565 : RGB555;
    for (std::uint32_t i = 0; i < count; ++i) {
        images[i].ConvertPixelFormat(stored, wanted);
    }
    SetPixelFlag(wanted);
    return true;
}

bool ClonedGallery::Read(VivarionsArchive& archive) {
    if (!Gallery::Read(archive)) return false;
    if (archive.GetVersion() < ArchiveVersion::GalleryFiles)
        firstImage = static_cast<std::uint32_t>(archive.ReadInt());
    return true;
}
REGISTER_PERSISTENT_CLASS(ClonedGallery)
