#include <algorithm>
#include <limits>

#include "foundation/error_message.h"
#include "foundation/file.h"
#include "images/bytes.h"
#include "images/gallery.h"
#include "images/image_codecs.h"
#include "images/pixel.h"
#include "images/shared_gallery.h"
#include "images/sprite_formats.h"
#include "images/tint_manager.h"
#include "platform/dialogs.h"

namespace {

// Reads the header of image i of a sprite file, and finds its PNG stream.
std::span<const std::uint8_t> FindImage(std::span<const std::uint8_t> file, std::uint32_t i,
                                        Bitmap& image) {
    const std::uint32_t imagesInFile = ReadNumber<std::uint16_t>(file, 4);
    const std::size_t header = SpriteHeaderSize + i * ImageHeaderSize;
    ReadImageHeader(file, header, image);
    const std::size_t end = i + 1 < imagesInFile
                                ? ReadNumber<std::uint32_t>(file, header + ImageHeaderSize)
                                : file.size();
    return FindPNGStream(file, image.offset, end);
}

// An image takes the size that its stream really has, whatever its header says.
void SetSize(Bitmap& image, std::uint32_t width, std::uint32_t height) {
    image.width = static_cast<std::int32_t>(width);
    image.height = static_cast<std::int32_t>(height);
}

bool DecodeImage(std::span<const std::uint8_t> file, std::uint32_t i, Bitmap& image) {
    std::uint32_t width = 0, height = 0;
    auto pixels = DecodePNG(FindImage(file, i, image), width, height);
    if (!pixels) return false;
    SetSize(image, width, height);
    image.SetDecodedPixels(std::move(pixels));
    return true;
}

// Leaves the decoding to whoever first looks at the image: most are never seen. The file must
// outlive it.
bool AttachImage(std::span<const std::uint8_t> file, std::uint32_t i, Bitmap& image) {
    const auto stream = FindImage(file, i, image);
    std::uint32_t width = 0, height = 0;
    if (!CheckPNG(stream, width, height)) return DecodeImage(file, i, image);
    SetSize(image, width, height);
    image.AttachPNG(stream);
    return true;
}

void CopyS16Pixels(std::span<const std::uint8_t> file, Bitmap& image) {
    const std::size_t area =
        static_cast<std::size_t>(image.width) * static_cast<std::size_t>(image.height);
    if (area > std::numeric_limits<std::int32_t>::max()) {
        throw File::FileException("Invalid S16 dimensions", __LINE__);
    }
    if (image.offset > file.size() || file.size() - image.offset < area * 2) {
        throw File::FileException("Truncated S16 pixels", __LINE__);
    }
    auto pixels = std::make_unique_for_overwrite<std::uint16_t[]>(area);
    std::memcpy(pixels.get(), file.data() + image.offset, area * 2);
    image.SetPixels(std::move(pixels));
}

}  // namespace

bool RefuseOldFormat(const std::string& path) {
    const std::string text = path +
                             "\n\nThis file is using the old compressed file format.\n"
                             "You need Ivo's sprite builder!";
    if (!GatheredErrors::Add(text)) {
        ShowDialog({.title = "CompressedGallery::InitBitmaps", .text = text, .buttons = {"OK"}});
    }
    return false;
}

std::uint32_t Gallery::ReadCount() const {
    return ReadNumber<std::uint16_t>(data, 4);
}

std::uint32_t Gallery::ChooseCount(std::uint32_t available) const {
    if (firstImage >= available) return 0;
    const std::uint32_t rest = available - firstImage;
    return count == 0 ? rest : std::min(count, rest);
}

void Gallery::SetPixelFlag(std::int32_t format) {
    flags = format == RGB555 ? flags & ~std::uint32_t{PixelsAre565} : flags | PixelsAre565;
}

bool Gallery::Load() {
    if (isBMP) return LoadBMP();
    if (wholeFile) return LoadWholeFile();
    if (data.empty()) {
        file = File(name).ReadAll();
        data = file;
    }
    if (data.size() < SpriteHeaderSize) return false;
    flags = ReadNumber<std::uint32_t>(data, 0);
    if (!AttachImages()) return false;
    // The file on the disk may be one that can't be converted.
    if (!file.empty() && (flags & (ImagesArePNG | PixelsAre565)) == 0) {
        ConvertSpriteFile(file, kind == Background);
        SetPixelFlag(displayPixelFormat);
    }
    return true;
}

bool Gallery::AttachImages() {
    if (kind == Background) return AttachTiles();
    if (flags & ImagesArePNG) return AttachPNGs();
    if (flags & ImagesAreRuns) {
        AttachC16Images();
        return true;
    }
    kind = Sprites;
    return AttachPixels(SpriteHeaderSize, ReadCount());
}

bool Gallery::AttachPixels(std::size_t headers, std::uint32_t imageCount) {
    std::size_t pixels = headers + imageCount * ImageHeaderSize;
    if (pixels > data.size()) return false;
    MakeImages(imageCount);
    for (std::uint32_t i = 0; i < count; ++i) {
        Bitmap& image = images[i];
        ReadImageHeader(data, headers + i * ImageHeaderSize, image);
        const std::size_t size =
            2 * static_cast<std::size_t>(image.width) * static_cast<std::size_t>(image.height);
        if (size > data.size() - pixels) return false;
        image.AttachPixels(reinterpret_cast<const std::uint16_t*>(data.data() + pixels));
        pixels += size;
    }
    return true;
}

void Gallery::AttachC16Images() {
    const std::uint32_t imageCount = ReadCount();
    auto loaded = std::make_unique<CompressedBitmap[]>(imageCount);
    std::size_t header = SpriteHeaderSize;
    PixelRoom room;
    for (std::uint32_t i = 0; i < imageCount; ++i) {
        header = ReadC16Header(data, header, loaded[i]);
        if (!room.Take(loaded[i])) throw File::FileException("C16 images are too large", __LINE__);
    }
    images.reset();
    compressedImages = std::move(loaded);
    count = imageCount;
    kind = CompressedSprites;
}

bool Gallery::AttachPNGs() {
    const std::uint32_t imageCount = ReadCount();
    if (imageCount == 0 || data.size() < SpriteHeaderSize + imageCount * ImageHeaderSize)
        return false;
    MakeImages(imageCount);
    PixelRoom room;
    for (std::uint32_t i = 0; i < count; ++i) {
        if (!AttachImage(data, i, images[i]) || !room.Take(images[i])) {
            MakeImages(0);
            return false;
        }
    }
    kind = Sprites;
    return true;
}

bool Gallery::AttachTiles() {
    if (data.size() < BackgroundHeaderSize) return false;
    widthInTiles = ReadNumber<std::uint16_t>(data, 4);
    heightInTiles = ReadNumber<std::uint16_t>(data, 6);
    const std::uint32_t tiles = ReadNumber<std::uint16_t>(data, 8);
    if (!(flags & ImagesArePNG)) return AttachPixels(BackgroundHeaderSize, tiles);
    if (data.size() < BackgroundHeaderSize + tiles * ImageHeaderSize) return false;
    MakeImages(tiles);
    std::size_t end = data.size();
    PixelRoom room;
    for (std::uint32_t i = tiles; i-- > 0;) {
        ReadImageHeader(data, BackgroundHeaderSize + i * ImageHeaderSize, images[i]);
        const auto stream = FindPNGStream(data, images[i].offset, end);
        if (stream.empty() || !room.Take(images[i])) return false;
        images[i].AttachPNG(stream);
        end = images[i].offset;
    }
    StartDecoding();
    return true;
}

bool Gallery::LoadWholeFile() {
    const std::vector<std::uint8_t> bytes = File(name).ReadAll();
    if (bytes.size() < SpriteHeaderSize) return false;
    flags = ReadNumber<std::uint32_t>(bytes, 0);
    const bool streams = flags & ImagesArePNG;
    const bool runs = !streams && (flags & ImagesAreRuns || kind == CompressedSprites);
    const std::uint32_t inFile = ReadNumber<std::uint16_t>(bytes, 4);
    const std::uint32_t wanted = ChooseCount(inFile);
    if (wanted == 0 && (streams || firstImage > 0)) return false;
    MakeImages(wanted);
    kind = Sprites;
    PixelRoom room;
    if (streams) {
        if (bytes.size() < SpriteHeaderSize + inFile * ImageHeaderSize) return false;
        // Speech bubbles come and go all the time, and each has its own copy of what others show.
        const Gallery* const shown = SharedGallery::FindLoaded(name);
        const bool isSame =
            shown && shown->kind == Sprites && std::ranges::equal(shown->data, bytes);
        for (std::uint32_t i = 0; i < count; ++i) {
            Bitmap& image = images[i];
            if (isSame) {
                image.CopyFrom(shown->images[firstImage + i]);
            } else if (!DecodeImage(bytes, firstImage + i, image)) {
                return false;
            }
            if (!image.GetDecodedPixels() || !room.Take(image)) return false;
        }
        return true;
    }
    for (std::uint64_t i = 0, header = SpriteHeaderSize; i < firstImage + count; ++i) {
        if (bytes.size() < header + ImageHeaderSize) return false;
        Bitmap skipped;
        Bitmap& image = i < firstImage ? skipped : images[i - firstImage];
        ReadImageHeader(bytes, header, image);
        header += ImageHeaderSize;
        if (i >= firstImage && !room.Take(image)) return false;
        if (!runs) continue;
        image.width = static_cast<std::int16_t>(image.width);
        image.height = static_cast<std::int16_t>(image.height);
        if (image.height > 1) header += 4 * (static_cast<std::uint64_t>(image.height) - 1);
    }
    const std::int32_t stored = flags & PixelsAre565 ? RGB565 : RGB555;
    for (std::uint32_t i = 0; i < count; ++i) {
        if (runs) {
            DecodeC16(bytes, images[i]);
        } else {
            CopyS16Pixels(bytes, images[i]);
        }
        images[i].ConvertPixelFormat(stored, displayPixelFormat);
    }
    flags &= ~std::uint32_t{ImagesAreRuns};
    SetPixelFlag(displayPixelFormat);
    return true;
}

bool Gallery::LoadBMP() {
    std::int32_t width = 0, height = 0;
    auto picture = ReadBMPFile(name, width, height);
    // One that is cut off may claim any size.
    if (!picture || !PixelRoom().Take(width, height)) return false;
    flags = PixelsAre565;
    if (kind == Background && !wholeFile) {
        CutTiles(picture.get(), width, height);
        return true;
    }
    kind = Sprites;
    SheetInfo sheet;
    if (!ReadSheetInfo(name, sheet) && wholeFile) {
        // The same file may have been cut by a script.
        if (const Gallery* loaded = SharedGallery::FindLoaded(name);
            loaded && !loaded->singlePicture && loaded->images && loaded->count > 0) {
            sheet = {static_cast<std::uint32_t>(loaded->images[0].width),
                     static_cast<std::uint32_t>(loaded->images[0].height), loaded->count};
        }
    }
    const auto sheetWidth = static_cast<std::uint32_t>(width),
               sheetHeight = static_cast<std::uint32_t>(height);
    if (sheet.frameWidth == 0 || sheet.frameHeight == 0 || sheet.frameWidth > sheetWidth ||
        sheet.frameHeight > sheetHeight) {
        MakeImages(1);
        images[0].width = width;
        images[0].height = height;
        images[0].SetPixels(std::move(picture));
        singlePicture = true;
        return true;
    }
    std::uint32_t frames = std::min(
        (sheetWidth / sheet.frameWidth) * (sheetHeight / sheet.frameHeight), MostImagesInFile);
    if (sheet.frameCount != 0) frames = std::min(frames, sheet.frameCount);
    if (wholeFile) frames = ChooseCount(frames);
    if (frames == 0) return false;
    CutSheet(picture.get(), width, height, static_cast<std::int32_t>(sheet.frameWidth),
             static_cast<std::int32_t>(sheet.frameHeight), wholeFile ? firstImage : 0, frames);
    return true;
}

void Gallery::CutTiles(const std::uint16_t* picture, std::int32_t width, std::int32_t height) {
    widthInTiles = static_cast<std::uint32_t>((width + TileSize - 1) / TileSize);
    heightInTiles = static_cast<std::uint32_t>((height + TileSize - 1) / TileSize);
    MakeImages(widthInTiles * heightInTiles);
    for (std::uint32_t i = 0; i < count; ++i) {
        const Point corner{static_cast<std::int32_t>(i / heightInTiles) * TileSize,
                           static_cast<std::int32_t>(i % heightInTiles) * TileSize};
        CutFrame(picture, width, height, corner, TileSize, TileSize, images[i]);
    }
}

void Gallery::LoadRuns(CompressedBitmap& image) {
    LoadC16Runs(data, image);
    const bool is565 = ReadNumber<std::uint32_t>(data, 0) & PixelsAre565;
    image.ConvertPixelFormat(is565 ? RGB565 : RGB555, displayPixelFormat);
}

bool Gallery::DecodeById(const std::map<int, Gallery*>& layers, int id, std::uint32_t first,
                         std::uint32_t last, const TintManager& tint) {
    const auto layer = layers.find(id);
    if (layer == layers.end() || !layer->second) return false;
    Gallery& gallery = *layer->second;
    const std::span<const std::uint8_t> file = gallery.data;
    if (first >= gallery.count || file.size() < SpriteHeaderSize) return false;
    last = std::min(last, gallery.count - 1);
    if (gallery.images && gallery.flags & ImagesArePNG) {
        for (std::uint32_t i = first; i <= last; ++i) {
            if (!AttachImage(file, i, gallery.images[i])) return false;
            gallery.images[i].ApplyTint(tint);
        }
        return true;
    }
    if (!gallery.compressedImages) return RefuseOldFormat(gallery.name);
    std::size_t header = SpriteHeaderSize;
    for (std::uint32_t i = 0; i <= last; ++i) {
        CompressedBitmap skipped;
        CompressedBitmap& image = i < first ? skipped : gallery.compressedImages[i];
        header = ReadC16Header(file, header, image);
        if (i < first) continue;
        gallery.LoadRuns(image);
        image.ApplyTint(tint);
    }
    return true;
}
