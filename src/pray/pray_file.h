#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/exception.h"

// PRAY files carry agents, creatures and what belongs to them from one game to another. Such a file
// is the word "PRAY" and then chunks, up to the end of the file: each has a type of four
// characters, a name, and data that are packed with zlib. Most files come from strangers, so
// nothing that a header says is believed.

// What went wrong with such a file.
class PrayException : public BasicException {
public:
    enum Code : std::int32_t {
        unknownChunk = 0,
        cannotOpen = 1,
        cannotSeek = 2,
        headerCutShort = 3,
        plainDataCutShort = 4,
        packedDataCutShort = 5,
        badData = 6,
        chunkExists = 7,
        tooShort = 8,
        notPray = 9,
        cannotPack = 10,
        cannotWrite = 11,
        badSize = 12
    };

    PrayException(const std::string& message, Code reason, std::string concerned = {})
        : BasicException(message), code(reason), file(std::move(concerned)) {}

    // Whether the file itself is broken. The others may pass: a disk that is full, a file that
    // somebody else holds.
    bool IsFaultOfContent() const {
        return code != unknownChunk && code != cannotOpen && code != cannotSeek &&
               code != chunkExists && code != cannotPack && code != cannotWrite;
    }

    Code code;
    std::string file;  // empty when it is about none
};

// Where a chunk lies in its file, and what its header says of it.
struct PrayChunk {
    std::string name;
    std::string type;
    std::int64_t offset = 0;  // of the header
    std::int64_t end = 0;     // which may lie behind that of the file
    std::int64_t size = 0;    // unpacked, as far as the header can be true
    bool packed = false;
};

// The chunks of a file in their order. A last one that isn't all there is left out. None when this
// is no PRAY file, can't be opened, or would unpack to far more than an honest one.
std::optional<std::vector<PrayChunk>> ScanPrayFile(const std::string& path);

// The data of the chunk whose header lies there. The name only serves the error texts.
std::string ReadPrayChunk(const std::string& path, std::int64_t offset, const std::string& name);

// A chunk as it stands in a file.
std::string PackPrayChunk(std::string_view name, std::string_view type, std::string_view data);
// Adds packed chunks to a PRAY file, which is made when there is none. The file is as it was when
// that fails.
void AppendToPrayFile(const std::string& path, std::string_view chunks);
// The same for whoever needs the chunks all together or not at all, even if the power fails.
void ExtendPrayFile(const std::string& path, std::string_view chunks);
