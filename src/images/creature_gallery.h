#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "foundation/exception.h"
#include "foundation/mapped_file.h"
#include "images/draw_options.h"
#include "images/gallery.h"

// The pictures of one creature's body at one stage of its life: those of its 17 parts, tinted, as
// one gallery, which the body parts show.
//
// Creatures share the files of their parts. The joined gallery lies in a cache file, so that the
// system can take its memory back. It is laid out in a few steps, lest a creature that grows up
// stops the world for a moment, and a picture gets its pixels when it is first shown: most never
// are. Parts of 32-bit images are joined at once.
class CreatureGallery final : private PictureFiller {
public:
    static constexpr std::size_t PartCount = 17;
    using FirstImages = std::array<std::uint32_t, PartCount>;

    class CreatureGalleryException : public NumberedException {
    public:
        using NumberedException::NumberedException;
    };

    // Makes the cache file in the folder, whose name ends in a separator. A size of 0 or less means
    // 6 MiB; the file grows when the images need more. Throws when there can be no such file.
    CreatureGallery(const std::string& folder, std::int32_t megabytes, const std::string& name);
    // The joined gallery and the cache file go with it.
    ~CreatureGallery();
    CreatureGallery(const CreatureGallery&) = delete;
    CreatureGallery& operator=(const CreatureGallery&) = delete;

    // Takes the pictures of a part from a file. When it can't be read, the player is told, and the
    // gallery fails.
    void TakePart(std::size_t number, const std::string& path, const TintParams& tint);
    // Goes one step on. Answers the joined gallery when that was the last one, and tells where in
    // it each part's images begin. The key is the creature's unique id.
    Gallery* AddCompressedCreature(const std::string& name, std::int32_t key);
    bool IsDone() const { return state == Done; }
    bool HasFailed() const { return failed; }
    const FirstImages& GetFirstImages() const { return firstImages; }
    // The joined gallery, when it is done.
    const Gallery* GetComposite() const { return composite.get(); }

    // Removes what earlier runs have left in the folder.
    static void DeleteCacheFiles();

private:
    enum State { Measure, WriteHeaders, Finish, Done };

    struct Part {
        Gallery* gallery = nullptr;  // shared, unless it is the next one
        std::unique_ptr<Gallery> own;
        TintParams tint;
        // Its runs lie as in its file: from the first to the end, so many bytes further on.
        std::uint32_t firstRuns = 0;
        std::uint32_t runsSize = 0;
        std::uint32_t shift = 0;
    };

    void MeasureParts(std::int32_t key);
    void WritePartHeaders(Part& part);
    void Fill(std::uint32_t index) override;
    Gallery* BuildS32Composite(const std::string& name, std::int32_t key);
    // Makes the file at least this long, or takes memory when the disk has no room for it or can't
    // show files in memory: a creature must not be lost for that.
    void MakeRoom(std::uint32_t bytes);
    // Makes room for a gallery of that many bytes, and marks it as the creature's.
    void ReserveSlot(std::uint64_t gallerySize, std::int32_t key);
    Gallery* OpenComposite(const std::string& name);
    Gallery* Fail(const char* context, const std::string& name);
    template <class Number>
    void Put(Number value);

    std::array<Part, PartCount> parts;
    FirstImages firstImages{};
    std::string cachePath;
    MemoryMappedFile file;
    std::vector<std::byte> memory;  // in place of the file
    std::unique_ptr<Gallery> composite;
    std::vector<bool> filled;  // pictures that have their pixels
    State state = Measure;
    bool failed = false;

    // The next step: its part, and where the part's runs belong, counted from the start of the
    // gallery.
    std::size_t part = 0;
    std::uint32_t imageCount = 0;
    std::uint32_t nextRuns = 0;
    std::uint32_t size = 0;
};
