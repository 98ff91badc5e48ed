#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>

#include "foundation/exception.h"
#include "foundation/mapped_file.h"
#include "images/gallery.h"

// The pictures of one creature's body at one stage of its life. The body loads the files of its 17
// parts into here; their images are then joined into one gallery, which the body parts show.
//
// That gallery lies in a cache file, so that the system can take its memory back. It is made in
// many small steps, lest a creature that grows up stops the world for a moment. Parts of 32-bit
// images are joined at once.
class CreatureGallery {
public:
    static constexpr size_t PartCount = 17;
    using Parts = std::array<Gallery, PartCount>;
    using FirstImages = std::array<uint32_t, PartCount>;

    class CreatureGalleryException : public NumberedException {
    public:
        using NumberedException::NumberedException;
    };

    // Makes the cache file in the folder, whose name ends in a separator. A size of 0 or less means
    // 6 MiB; the file grows when the images need more. Throws when there can be no such file.
    CreatureGallery(const std::string& folder, int32_t megabytes, const std::string& name);
    // The joined gallery and the cache file go with it.
    ~CreatureGallery();
    CreatureGallery(const CreatureGallery&) = delete;
    CreatureGallery& operator=(const CreatureGallery&) = delete;

    // Goes one step on. Answers the joined gallery when that was the last one, and tells where in
    // it each part's images begin. The key is the creature's unique id.
    Gallery* AddCompressedCreature(const std::string& name, int32_t key, FirstImages& firstImages,
                                   Parts& from);
    bool IsDone() const { return state == Done; }
    bool HasFailed() const { return failed; }
    // The joined gallery, when it is done.
    const Gallery* GetComposite() const { return composite.get(); }

    // Removes what earlier runs have left in the folder.
    static void DeleteCacheFiles();

    Parts parts;

private:
    enum State { Measure, WriteHeaders, CopyImages, Finish, Done };

    void MeasureParts(int32_t key, const Parts& from);
    void WritePartHeaders(const Gallery& part);
    void CopyPartImages(const Gallery& part);
    Gallery* BuildS32Composite(const std::string& name, int32_t key, FirstImages& firstImages,
                               Parts& from);
    // Makes room for a gallery of that many bytes, and marks it as the creature's.
    void ReserveSlot(uint64_t gallerySize, int32_t key);
    Gallery* OpenComposite(const std::string& name, Parts& from);
    Gallery* Fail(const char* context, const std::string& name);
    template <class Number>
    void Put(Number value);

    std::string cachePath;
    MemoryMappedFile file;
    std::unique_ptr<Gallery> composite;
    State state = Measure;
    bool failed = false;

    // The next step: its part, where it writes, and where the next image's runs belong. The last
    // one is counted from the start of the gallery, as in its headers.
    size_t part = 0;
    uint32_t imageCount = 0;
    uint32_t nextRuns = 0;
    uint32_t size = 0;
};
