#include "images/creature_gallery.h"

#include <algorithm>
#include <limits>

#include "foundation/error_message.h"
#include "foundation/file_path.h"
#include "foundation/log.h"
#include "foundation/picture_formats.h"
#include "foundation/strings.h"
#include "images/bytes.h"
#include "images/image_codecs.h"
#include "images/pixel.h"
#include "images/shared_gallery.h"
#include "images/sprite_formats.h"
#include "platform/paths.h"
#include "platform/system_files.h"
#include "platform/system_text.h"

namespace {

constexpr const char* Extension = ".creaturegallery";
constexpr std::uint32_t Megabyte = 1048576;
constexpr std::int32_t DefaultMegabytes = 6;
constexpr std::int32_t MostMegabytes = 1024;
// The file begins with the creature's id and the place of the next slot, of which there is none.
constexpr std::uint32_t SlotHeaderSize = 8;

using CreatureGalleryException = CreatureGallery::CreatureGalleryException;

const CompressedBitmap& ImageOf(const Gallery& part, std::uint32_t index) {
    return static_cast<const CompressedBitmap&>(*part.GetBitmap(index));
}

// Copies the runs of a row and tints its pixels. The row may be damaged: it ends with its file.
void CopyRow(std::span<const std::uint16_t> row, const TintParams& tint, std::uint16_t* target) {
    const bool neutral = tint.IsNeutral();
    for (std::size_t at = 0; at < row.size();) {
        const std::uint16_t tag = target[at] = row[at];
        ++at;
        if (tag == 0) return;
        if (tag % 2 == 0) continue;
        const std::size_t end = at + std::min<std::size_t>(tag / 2, row.size() - at);
        for (; at < end; ++at) {
            target[at] = neutral ? row[at] : TintPixel565(tint, row[at]);
        }
    }
}

}  // namespace

CreatureGallery::CreatureGallery(const std::string& folder, std::int32_t megabytes,
                                 const std::string& name) {
    SharedGallery::creatureGalleryDirectory = folder;
    // The name holds a moniker, which may come from a stranger's creature.
    std::string safeName = name;
    MakeSafeFileName(safeName);
    cachePath = ResolvePath(folder) + ToUtf8(safeName) + Extension;
    if (megabytes <= 0) megabytes = DefaultMegabytes;
    const std::uint32_t fileSize =
        static_cast<std::uint32_t>(std::min(megabytes, MostMegabytes)) * Megabyte;
    // Made by its exact name: a search for it would read the folder, which holds thousands, anew.
    Unlink(cachePath);
    OpenOutput(cachePath);
    MakeRoom(fileSize);
    Put(std::int32_t{0});
    Put(fileSize);
}

CreatureGallery::~CreatureGallery() {
    if (composite) SharedGallery::ForgetCreatureGallery(composite.get());
    composite.reset();
    for (const Part& p : parts) {
        if (!p.own) SharedGallery::Release(p.gallery);
    }
    file.Close();
    DeleteOneFile(cachePath);
}

template <class Number>
void CreatureGallery::Put(Number value) {
    file.Write(&value, sizeof value);
}

void CreatureGallery::TakePart(std::size_t number, const std::string& path,
                               const TintParams& tint) {
    Part& taken = parts.at(number);
    if (!taken.own) SharedGallery::Release(taken.gallery);
    taken = {};
    taken.tint = tint;
    try {
        taken.gallery = SharedGallery::GetGallery(path);
    } catch (const BasicException&) {
        // A damaged file of 32 bits, which may have come meanwhile, may have a sound one beside it.
        const std::string name = SharedGallery::StripExtension(path);
        const std::string other = MakeSpriteFileName(name, PictureCodec::Runs);
        if (PathExists(other)) {
            try {
                taken.own = std::make_unique<Gallery>(other, 0, 0, false, false);
                taken.gallery = taken.own.get();
                DebugPrint("creature part: corrupt '%s', using '%s' instead\n",
                           MakeSpriteFileName(name, PictureCodec::PNGs).c_str(), other.c_str());
            } catch (const BasicException&) {
            }
        }
    }
    if (!taken.gallery) {
        Fail("CreatureGallery::BuildGalleries", path);
    } else if (taken.gallery->GetCount() == 0) {
        // The creature would show the pictures of the next part there.
        failed = true;
        ErrorMessageHandler::Show("gallery_error", 1, "CreatureGallery::BuildGalleries", path);
    } else if (!taken.gallery->IsCompressed() && !(taken.gallery->flags & ImagesArePNG)) {
        failed = true;
        RefuseOldFormat(taken.gallery->name);
    }
}

Gallery* CreatureGallery::AddCompressedCreature(const std::string& name, std::int32_t key) {
    if (failed || state == Done) return nullptr;
    if (std::any_of(parts.begin(), parts.end(), [](const Part& p) { return !p.gallery; })) {
        failed = true;
        return nullptr;
    }
    if (std::any_of(parts.begin(), parts.end(),
                    [](const Part& p) { return !p.gallery->IsCompressed(); })) {
        return BuildS32Composite(name, key);
    }
    switch (state) {
        case Measure:
            MeasureParts(key);
            if (imageCount > MostImagesInFile) {
                return Fail("CreatureGallery::AddCompressedCreature", name);
            }
            imageCount = 0;
            state = WriteHeaders;
            return nullptr;
        case WriteHeaders:
            firstImages[part] = imageCount;
            WritePartHeaders(parts[part]);
            if (++part == PartCount) state = Finish;
            return nullptr;
        default:
            OpenComposite(name);
            filled.resize(imageCount);
            composite->filler = this;
            return composite.get();
    }
}

void CreatureGallery::MeasureParts(std::int32_t key) {
    std::uint64_t headers = SpriteHeaderSize, runs = 0;
    imageCount = 0;
    for (Part& p : parts) {
        std::uint32_t end = p.firstRuns = std::numeric_limits<std::uint32_t>::max();
        for (std::uint32_t i = 0; i < p.gallery->GetCount(); ++i, ++imageCount) {
            const auto& image = ImageOf(*p.gallery, i).GetRuns();
            headers += ImageHeaderSize + 4 * (image.rowStarts.size() - 1);
            p.firstRuns = std::min(
                p.firstRuns, 2 * *std::min_element(image.rowStarts.begin(), image.rowStarts.end()));
            end = static_cast<std::uint32_t>(image.words.size() * 2);
        }
        p.runsSize = end - p.firstRuns;
        runs += p.runsSize;
    }
    ReserveSlot(headers + runs, key);
    Put(std::uint32_t{PixelsAre565 | ImagesAreRuns});
    Put(static_cast<std::uint16_t>(imageCount));
    nextRuns = static_cast<std::uint32_t>(headers);
}

void CreatureGallery::WritePartHeaders(Part& p) {
    p.shift = nextRuns - p.firstRuns;
    nextRuns += p.runsSize;
    for (std::uint32_t i = 0; i < p.gallery->GetCount(); ++i, ++imageCount) {
        const CompressedBitmap& image = ImageOf(*p.gallery, i);
        const std::vector<std::uint32_t>& rowStarts = image.GetRuns().rowStarts;
        Put(rowStarts[0] * 2 + p.shift);
        Put(static_cast<std::uint16_t>(image.width));
        Put(static_cast<std::uint16_t>(image.height));
        for (std::size_t row = 1; row < rowStarts.size(); ++row)
            Put(rowStarts[row] * 2 + p.shift);
    }
}

// Gives a picture its pixels when somebody asks for it. An install may have replaced its file
// meanwhile; then the creature is about to get another gallery.
void CreatureGallery::Fill(std::uint32_t index) {
    if (filled[index]) return;
    const auto next = std::upper_bound(firstImages.begin(), firstImages.end(), index);
    const Part& p = parts[static_cast<std::size_t>(next - firstImages.begin()) - 1];
    const std::uint32_t image = index - *(next - 1);
    if (!p.gallery->IsCompressed() || image >= p.gallery->GetCount()) return;
    filled[index] = true;
    const CompressedBitmap& source = ImageOf(*p.gallery, image);
    for (std::int32_t y = 0; y < source.height; ++y) {
        const std::span<const std::uint16_t> row = source.GetRow(y);
        const std::uint32_t place =
            source.GetRuns().rowStarts[static_cast<std::size_t>(y)] * 2 - p.firstRuns;
        if (place >= p.runsSize || row.size() * 2 > p.runsSize - place) return;
        // The shift may lead back: it is added to a number, which wraps, and not to a pointer.
        const std::uint32_t target = SlotHeaderSize + place + p.firstRuns + p.shift;
        CopyRow(row, p.tint, reinterpret_cast<std::uint16_t*>(file.GetData() + target));
    }
}

Gallery* CreatureGallery::BuildS32Composite(const std::string& name, std::int32_t key) {
    constexpr const char* context = "CreatureGallery::BuildS32Composite";
    try {
        std::vector<S32Image> images;
        std::vector<std::unique_ptr<std::uint32_t[]>> pictures;
        for (std::size_t i = 0; i < PartCount; ++i) {
            const Gallery& pictureFile = *parts[i].gallery;
            firstImages[i] = static_cast<std::uint32_t>(images.size());
            for (std::uint32_t j = 0; j < pictureFile.GetCount(); ++j) {
                Bitmap* image = pictureFile.GetBitmap(j);
                if (image->width > LargestImageSide || image->height > LargestImageSide) {
                    return Fail(context, name);
                }
                pictures.push_back(
                    std::make_unique<std::uint32_t[]>(static_cast<std::size_t>(image->width) *
                                                      static_cast<std::size_t>(image->height)));
                if (!image->GetRGBA(pictures.back().get(), &parts[i].tint)) {
                    return Fail(context, name);
                }
                images.push_back({pictures.back().get(), image->width, image->height});
            }
        }
        const std::vector<std::uint8_t> gallery = EncodeS32File(images);
        if (gallery.empty()) return Fail(context, name);
        ReserveSlot(gallery.size(), key);
        file.Write(gallery.data(), static_cast<std::uint32_t>(gallery.size()));
        return OpenComposite(name);
    } catch (const BasicException&) {
        return Fail(context, name);
    } catch (const std::bad_alloc&) {
        return Fail(context, name);
    }
}

void CreatureGallery::MakeRoom(std::uint32_t bytes) {
    try {
        if (file.GetSize() == 0) {
            file.Open(cachePath, bytes);
        } else {
            file.Grow(bytes);
        }
    } catch (const BasicException&) {
        DeleteOneFile(cachePath);
    }
    if (file.GetData() && file.GetSize() >= bytes) return;
    memory.resize(bytes);
    file.OpenView(memory.data(), bytes);
}

void CreatureGallery::ReserveSlot(std::uint64_t gallerySize, std::int32_t key) {
    const std::uint64_t needed =
        (SlotHeaderSize + gallerySize + Megabyte - 1) / Megabyte * Megabyte;
    if (needed > std::numeric_limits<std::uint32_t>::max()) {
        throw CreatureGalleryException("The pictures of a creature are too large", __LINE__);
    }
    size = static_cast<std::uint32_t>(gallerySize);
    MakeRoom(static_cast<std::uint32_t>(needed));
    file.Seek(0);
    Put(key);
    Put(file.GetSize());
}

Gallery* CreatureGallery::OpenComposite(const std::string& name) {
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(file.GetData());
    composite = std::make_unique<Gallery>(name, std::span(bytes + SlotHeaderSize, size));
    // A thousand creatures would else hold a thousand open files.
    file.KeepMemoryOnly();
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
