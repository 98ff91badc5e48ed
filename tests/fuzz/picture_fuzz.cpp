/*
 * Passes the input to one entry of the readers table, each of which brings it into the engine by a
 * different route: from memory, from a file on disk or through an archive. Most readers end up
 * with a gallery and hand it to Use, which decodes, tints and re-encodes its images. A
 * BasicException counts as a normal refusal of the input; any other exception leaves the run.
 */
#include <stdlib.h>
#include <unistd.h>

#include <cstdint>
#include <fstream>
#include <functional>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "display/cloned_entity_image.h"
#include "foundation/archive.h"
#include "foundation/catalogue.h"
#include "foundation/exception.h"
#include "foundation/this_game.h"
#include "images/creature_gallery.h"
#include "images/gallery.h"
#include "images/pixel.h"
#include "images/shared_gallery.h"
#include "images/sprite_formats.h"
#include "images/tint_manager.h"

// Reads picture files in one of the ways that the engine does. The environment variable READER
// names the way; without it the first byte chooses.

namespace {

// Pixels in the largest image that Use decodes, 65536, which bounds the memory and time that a
// header with huge sides can cost.
constexpr std::int64_t LargestArea = 1 << 16;

void Use(const Gallery& gallery) {
    TintManager tint;
    tint.BuildTintTable(255, 20, 128, 3, 200);
    for (std::uint32_t i = 0; i < gallery.GetCount(); ++i) {
        Bitmap* image = gallery.GetBitmap(i);
        // The product is taken in 64 bits, so large sides cannot wrap round to a small area. An
        // image of 256 by 256 is still used, one of 257 by 256 is skipped. The narrower product in
        // the next line relies on this check.
        if (!image || std::int64_t{image->width} * image->height > LargestArea) continue;
        std::vector<std::uint32_t> pixels(static_cast<std::size_t>(image->width * image->height));
        image->GetRGBA(pixels.data(), &tint.GetParams());
        image->IsTransparentAt(image->width / 2, image->height / 2);
        if (gallery.IsCompressed()) {
            CompressedBitmap copy;
            // The tint is applied to the copy, which is then encoded as runs; the result is
            // dropped, as only the encoding itself matters here.
            copy.CopyFrom(*image);
            copy.ApplyTint(tint);
            EncodeSpriteFile(ImagesAreRuns, std::vector<Bitmap*>{&copy});
        }
    }
}

// A file that only this process has.
std::string WriteFile(const std::string& extension, const std::string& content) {
    // The process number keeps processes that run side by side from overwriting each other's
    // files. Within a process, each extension has one file, which every run replaces.
    static const std::string base = "/dev/shm/vivarions-fuzz-" + std::to_string(getpid());
    const std::string path = base + extension;
    std::ofstream(path, std::ios::binary) << content;
    return path;
}

// A map is ordered by name, and the first byte counts in that order, not in the order written
// here: 0 is "archive", 1 is "background", and 10 is "background" again, as there are nine. A new
// or renamed entry therefore changes what existing inputs select.
const std::map<std::string, std::function<void(std::string)>> readers = {
    {"mapped",
     [](const std::string& content) {
         // As in a mapping, the bytes begin at an even address.
         const std::vector<std::uint8_t> file(content.begin(), content.end());
         Gallery gallery("a.s16", file);
         Use(gallery);
     }},
    {"whole-s16",
     [](const std::string& content) {
         Gallery gallery(WriteFile(".s16", content), 0, 0, true, false);
         Use(gallery);
     }},
    {"whole-c16",
     [](const std::string& content) {
         Gallery gallery(WriteFile(".c16", content), 1, 3, true, false);
         Use(gallery);
     }},
    {"part",
     [](const std::string& content) {
         Gallery gallery(WriteFile(".c16", content), 0, 0, false, false);
         Use(gallery);
         TintManager tint;
         tint.BuildTintTable(255, 20, 128, 3, 200);
         // The gallery is used both before and after this call, so its images are gone through in
         // either state.
         Gallery::DecodeById({{1, &gallery}}, 1, 1, 5, tint);
         Use(gallery);
     }},
    {"creature",
     [](const std::string& content) {
         const std::string path = WriteFile(".c16", content);
         // The gallery takes the folder with its final slash, here "/dev/shm/", while each part
         // below is given the full path of the same file.
         CreatureGallery creature(path.substr(0, path.rfind('/') + 1), 1, "creature");
         for (std::size_t part = 0; part < CreatureGallery::PartCount; ++part)
             creature.TakePart(part, path, MakeTintParams(255, 20, 128, 3, 200));
         SharedGallery::CreateGallery(creature, path + "x", 1, true);
         if (creature.GetComposite()) Use(*creature.GetComposite());
     }},
    {"background",
     [](const std::string& content) {
         Gallery gallery(WriteFile(".blk", content), 0, 0, false, true);
         Use(gallery);
     }},
    {"bmp",
     [](const std::string& content) {
         // The last argument comes from the length, so that no byte of the picture is spent on it:
         // an odd length gives true, an even one false.
         Gallery gallery(WriteFile(".bmp", content), 0, 0, false, content.size() % 2);
         Use(gallery);
     }},
    // A picture in the archive of a world or of somebody else's creature. The first two bytes tell
    // its version and the dialect.
    {"archive",
     [](const std::string& content) {
         if (content.size() < 2) return;
         std::stringstream stream;
         {
             // The remainder is 0 to 65, so versions run from 1 to 66; a byte of 66 gives 1 again.
             // The block ends this writer before the second archive reads the stream.
             VivarionsArchive archive(stream, static_cast<std::uint8_t>(content[0]) % 66 + 1);
             archive.WriteBytes(content.data() + 2, content.size() - 2);
         }
         thisGame.dialect = static_cast<Dialect>(static_cast<std::uint8_t>(content[1]) % 3);
         VivarionsArchive archive(stream);
         ClonedEntityImage image;
         image.Read(archive);
         image.HitTest(0, 0);
         for (int tick = 0; tick < 300; ++tick)
             image.StepAnimation();
     }},
    {"convert",
     [](std::string content) {
         ConvertSpriteFile({reinterpret_cast<std::uint8_t*>(content.data()), content.size()},
                           content.size() % 2);
     }},
};

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    setenv("K7Q_DIALOGS", "0", 1);
    Catalogue::Instance().Load({SOURCE_DIR "/content/starter/Catalogue/"}, "en");
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const char* const wanted = getenv("READER");
    if (size == 0) return 0;
    std::string content(reinterpret_cast<const char*>(data), size);
    auto reader =
        wanted ? readers.find(wanted) : std::next(readers.begin(), data[0] % readers.size());
    // The first byte is removed only if it chose the reader. With READER set, the whole input is
    // the picture, so an ordinary file can be passed unchanged.
    if (!wanted) content.erase(0, 1);
    try {
        reader->second(std::move(content));
    } catch (const BasicException&) {
    }
    return 0;
}
