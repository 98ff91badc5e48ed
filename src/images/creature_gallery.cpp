#include "images/creature_gallery.h"

#include <algorithm>
#include <limits>

#include "foundation/error_message.h"
#include "foundation/file_path.h"
#include "foundation/strings.h"
#include "images/bytes.h"
#include "images/image_codecs.h"
#include "images/shared_gallery.h"
#include "images/sprite_formats.h"
#include "platform/paths.h"

namespace {

constexpr const char* Extension = ".creaturegallery";
constexpr uint32_t Megabyte = 1048576;
constexpr int32_t DefaultMegabytes = 6;
constexpr int32_t MostMegabytes = 1024;
// The file begins with the creature's id and the place of the next slot, of which there is none.
constexpr uint32_t SlotHeaderSize = 8;

using CreatureGalleryException = CreatureGallery::CreatureGalleryException;

CompressedBitmap& ImageOf(const Gallery& part, uint32_t index) {
    return static_cast<CompressedBitmap&>(*part.GetBitmap(index));
}

}  // namespace

CreatureGallery::CreatureGallery(const std::string& folder, int32_t megabytes,
                                 const std::string& name) {
    SharedGallery::creatureGalleryDirectory = folder;
    // The name holds a moniker, which may come from a stranger's creature.
    std::string safeName = name;
    MakeSafeFileName(safeName);
    cachePath = folder + safeName + Extension;
    if (megabytes <= 0) megabytes = DefaultMegabytes;
    const uint32_t fileSize = static_cast<uint32_t>(std::min(megabytes, MostMegabytes)) * Megabyte;
    DeleteOneFile(cachePath);
    try {
        File().Create(cachePath);
    } catch (const File::FileException& error) {
        throw CreatureGalleryException(error.what(), 123);
    }
    try {
        file.Open(cachePath, File::Access::ReadAndWrite, fileSize);
    } catch (const MemoryMappedFile::MemoryMappedFileException& error) {
        DeleteOneFile(cachePath);
        throw CreatureGalleryException(error.what(), 143);
    } catch (const File::FileException& error) {
        throw CreatureGalleryException(error.what(), 147);
    }
    Put(int32_t{0});
    Put(fileSize);
}

CreatureGallery::~CreatureGallery() {
    if (composite) SharedGallery::ForgetCreatureGallery(composite.get());
    composite.reset();
    file.Close();
    DeleteOneFile(cachePath);
}

template <class Number>
void CreatureGallery::Put(Number value) {
    file.Write(&value, sizeof value);
}

Gallery* CreatureGallery::AddCompressedCreature(const std::string& name, int32_t key,
                                                FirstImages& firstImages, Parts& from) {
    if (failed || state == Done) return nullptr;
    if (std::any_of(from.begin(), from.end(), [](const Gallery& p) { return p.broken; })) {
        failed = true;
        return nullptr;
    }
    if (std::any_of(from.begin(), from.end(),
                    [](const Gallery& p) { return p.flags & ImagesArePNG; })) {
        return BuildS32Composite(name, key, firstImages, from);
    }
    switch (state) {
        case Measure:
            MeasureParts(key, from);
            if (imageCount > MostImagesInFile) {
                return Fail("CreatureGallery::AddCompressedCreature", name);
            }
            imageCount = 0;
            state = WriteHeaders;
            break;
        case WriteHeaders:
            firstImages[part] = imageCount;
            WritePartHeaders(from[part]);
            if (++part == PartCount) {
                part = 0;
                state = CopyImages;
            }
            break;
        case CopyImages:
            CopyPartImages(from[part]);
            if (++part == PartCount) state = Finish;
            break;
        default:
            return OpenComposite(name, from);
    }
    return nullptr;
}

void CreatureGallery::MeasureParts(int32_t key, const Parts& from) {
    uint64_t headers = SpriteHeaderSize, runs = 0;
    imageCount = 0;
    for (const Gallery& p : from) {
        for (uint32_t i = 0; i < p.GetCount() && p.IsCompressed(); ++i) {
            const auto& image = ImageOf(p, i).GetRuns();
            headers += ImageHeaderSize + 4 * (image.rowStarts.size() - 1);
            runs += image.words.size() * 2;
            ++imageCount;
        }
    }
    ReserveSlot(headers + runs, key);
    Put(uint32_t{PixelsAre565 | ImagesAreRuns});
    Put(static_cast<uint16_t>(imageCount));
    nextRuns = static_cast<uint32_t>(headers);
}

void CreatureGallery::WritePartHeaders(const Gallery& p) {
    // A part without images is an error, but for the tolerant dialects.
    if (!p.GetBitmap(0)) return;
    for (uint32_t i = 0; i < p.GetCount(); ++i, ++imageCount) {
        const CompressedBitmap& image = ImageOf(p, i);
        const auto& runs = image.GetRuns();
        Put(nextRuns);
        Put(static_cast<uint16_t>(image.width));
        Put(static_cast<uint16_t>(image.height));
        for (size_t row = 1; row < runs.rowStarts.size(); ++row) {
            Put(nextRuns + runs.rowStarts[row] * 2);
        }
        nextRuns += static_cast<uint32_t>(runs.words.size() * 2);
    }
}

void CreatureGallery::CopyPartImages(const Gallery& p) {
    for (uint32_t i = 0; i < p.GetCount() && p.IsCompressed(); ++i) {
        const auto& runs = ImageOf(p, i).GetRuns();
        file.Write(runs.words.data(), static_cast<uint32_t>(runs.words.size() * 2));
    }
}

Gallery* CreatureGallery::BuildS32Composite(const std::string& name, int32_t key,
                                            FirstImages& firstImages, Parts& from) {
    constexpr const char* context = "CreatureGallery::BuildS32Composite";
    try {
        std::vector<S32Image> images;
        std::vector<std::unique_ptr<uint32_t[]>> expanded;
        for (size_t p = 0; p < PartCount; ++p) {
            firstImages[p] = static_cast<uint32_t>(images.size());
            for (uint32_t i = 0; i < from[p].GetCount(); ++i) {
                Bitmap* image = from[p].GetBitmap(i);
                if (!image || image->width > LargestImageSide || image->height > LargestImageSide) {
                    return Fail(context, name);
                }
                const uint32_t* pixels = image->GetDecodedPixels();
                if (!pixels) {
                    expanded.push_back(std::make_unique<uint32_t[]>(
                        static_cast<size_t>(image->width) * static_cast<size_t>(image->height)));
                    pixels = expanded.back().get();
                    if (!image->GetRGBA(expanded.back().get())) return Fail(context, name);
                }
                images.push_back({pixels, image->width, image->height});
            }
        }
        const std::vector<uint8_t> gallery = EncodeS32File(images);
        if (gallery.empty()) return Fail(context, name);
        ReserveSlot(gallery.size(), key);
        file.Write(gallery.data(), static_cast<uint32_t>(gallery.size()));
        return OpenComposite(name, from);
    } catch (const BasicException&) {
        return Fail(context, name);
    } catch (const std::bad_alloc&) {
        return Fail(context, name);
    }
}

void CreatureGallery::ReserveSlot(uint64_t gallerySize, int32_t key) {
    const uint64_t needed = (SlotHeaderSize + gallerySize + Megabyte - 1) / Megabyte * Megabyte;
    if (needed > std::numeric_limits<uint32_t>::max()) {
        throw CreatureGalleryException("The pictures of a creature are too large", __LINE__);
    }
    size = static_cast<uint32_t>(gallerySize);
    file.Grow(static_cast<uint32_t>(needed));
    file.Seek(0);
    Put(key);
    Put(file.GetSize());
}

Gallery* CreatureGallery::OpenComposite(const std::string& name, Parts& from) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(file.GetData());
    composite = std::make_unique<Gallery>(name, std::span(bytes + SlotHeaderSize, size));
    for (Gallery& p : from)
        p.ReleaseImages();
    state = Done;
    return composite.get();
}

Gallery* CreatureGallery::Fail(const char* context, const std::string& name) {
    failed = true;
    ErrorMessageHandler::Show("display_engine", 1, context, name);
    return nullptr;
}

void CreatureGallery::DeleteCacheFiles() {
    const std::string& folder = SharedGallery::creatureGalleryDirectory;
    if (folder.empty()) return;
    std::vector<std::string> names;
    FileList::Gather(folder, names, "*");
    for (const std::string& name : names) {
        if (name.ends_with(Extension)) DeleteOneFile(folder + name);
    }
}
