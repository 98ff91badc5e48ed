#pragma once

#include <condition_variable>
#include <cstddef>
#include <iosfwd>
#include <memory>
#include <mutex>
#include <string_view>
#include <vector>

// The bytes of an archive on their way from the one who writes it to the one who packs it, who may
// be another thread. They know nothing of the objects that they tell of.
class ArchiveContent {
public:
    // Stands before the packed bytes of every archive.
    static constexpr std::string_view header =
        "Vivarions Quintarix Engine - Archived information file. zLib 1.13 compressed.\x1A\x04";

    // A full part, but for the last one, holds partSize bytes.
    using Part = std::unique_ptr<unsigned char[]>;
    static constexpr std::size_t partSize = 65536;

    // The level is one of zlib's, 0 to 9. Up to 6, speed counts more than size.
    explicit ArchiveContent(int compressionLevel) : level(compressionLevel) {}

    // The writer's side. Each full part is exchanged for an empty one.
    Part Exchange(Part full);
    void End(Part last, std::size_t size);
    void BreakOff();  // in place of the end: Pack throws

    // Writes the whole archive, and waits for what isn't there yet. Throws when the stream fails.
    void Pack(std::ostream& output);

private:
    struct Filled {
        Part bytes;
        std::size_t size;
        bool isLast;
    };

    void Add(Filled part);
    std::vector<Filled> Take();
    void GiveBack(Part part);

    const int level;
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<Filled> filled;
    std::vector<Part> empty;
    bool ended = false;
    bool brokenOff = false;
};
