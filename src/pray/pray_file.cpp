/*
 * Reads and writes PRAY files on disk, and keeps nothing between calls. ScanPrayFile walks from
 * header to header without unpacking anything, and ReadPrayChunk takes an offset that it found to
 * fetch the data of one chunk. PackPrayChunk makes the bytes of a chunk in memory, which
 * AppendToPrayFile or ExtendPrayFile then put behind the content of a file that IsPrayFile has
 * checked. Faults are thrown as PrayException, but the scan answers with nothing instead.
 */
#include "pray/pray_file.h"

#include <zlib.h>

#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstring>
#include <memory>

#include "foundation/catalogue.h"
#include "foundation/numbers.h"
#include "foundation/strings.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "platform/system_files.h"

namespace {

constexpr std::string_view magic = "PRAY";
constexpr std::size_t nameSize = 128;

// Goes to and from the disk as raw bytes, so the order and the sizes of the fields are the file
// format: 4 + 128 + 3 * 4 = 144. A name of 128 bytes has no zero behind it.
struct Header {
    char type[4];
    char name[nameSize];
    std::int32_t packedSize;
    std::int32_t size;
    std::int32_t flags;

    bool IsPacked() const { return (flags & 1) != 0; }
};
static_assert(sizeof(Header) == 144);

struct CloseFile {
    void operator()(std::FILE* file) const { std::fclose(file); }
};
using OpenedFile = std::unique_ptr<std::FILE, CloseFile>;

bool ReadHeader(std::FILE* file, Header& header) {
    return std::fread(&header, 1, sizeof header, file) == sizeof header;
}

// Leaves the file behind the four letters, where the first header lies and ScanPrayFile reads on.
bool BeginsAsPray(std::FILE* file) {
    char start[magic.size()];
    return std::fread(start, 1, sizeof start, file) == sizeof start &&
           std::string_view(start, sizeof start) == magic;
}

Bytef* Bytes(std::string& text) {
    return reinterpret_cast<Bytef*>(text.data());
}

// No stream unpacks to more than this.
std::int64_t GetMostUnpacked(std::int64_t packedSize) {
    // Deflate gets at most about 1032 bytes out of one, and the 64 leave room for tiny streams.
    // With 64 bits the product can't overflow.
    return packedSize * 1032 + 64;
}

// What a chunk unpacks to, as far as its header can be true.
std::int64_t GetUnpackedSize(const Header& header, std::int64_t fileSize) {
    // In a file of 1000 bytes, a packed chunk that claims 5000 stored and 2000000 unpacked bytes
    // counts as 1000 stored and so 1032064 unpacked. One that isn't packed can't be larger than
    // what is stored.
    const std::int64_t stored = std::clamp<std::int64_t>(header.packedSize, 0, fileSize);
    return std::clamp<std::int64_t>(header.size, 0,
                                    header.IsPacked() ? GetMostUnpacked(stored) : stored);
}

}  // namespace

// ---- Reading ------------------------------------------------------------------------------------

std::optional<std::vector<PrayChunk>> ScanPrayFile(const std::string& path) {
    const OpenedFile file(OpenFile(path, "rb"));
    if (!file || !BeginsAsPray(file.get())) return std::nullopt;
    std::vector<PrayChunk> chunks;
    std::int64_t offset = magic.size();
    // Far more than honest packages need. Only what says the same over and over packs better, and
    // strangers fill memories and disks with it. Each start looks at every chunk.
    constexpr std::size_t mostChunks = 1 << 16;
    constexpr std::int64_t mostOfAgent = 64 << 20;
    const std::int64_t fileSize = GetFileStamp(ResolvePath(path)).size;
    // What all chunks together may unpack to: 256 MiB and 16 times the file. A file of 10 MiB has
    // room for 416 MiB, of which an agent chunk of 20 MiB uses up 320, as agents count 16 times.
    std::int64_t room = (256 << 20) + 16 * fileSize;
    for (Header header; ReadHeader(file.get(), header);) {
        const std::int64_t end =
            offset + static_cast<std::int64_t>(sizeof header) + header.packedSize;
        const std::int64_t size = GetUnpackedSize(header, fileSize);
        chunks.push_back({std::string(header.name, strnlen(header.name, nameSize)),
                          std::string(header.type, sizeof header.type), offset, end, size,
                          header.IsPacked()});
        // A negative size would lead back to headers already read: with -144, end equals offset.
        // The chunk stays in the list as its last.
        if (header.packedSize < 0) break;
        // Scripts look at all agents that are offered, again and again.
        const bool isAgent = chunks.back().type == "AGNT";
        room -= isAgent ? 16 * size : size;
        offset = end;
        // Seeking behind the end of the file succeeds, and the next ReadHeader then ends the loop.
        // So a last chunk with a whole header but cut data is listed, with an end beyond the file,
        // which PrayManager::ScanFile looks for.
        if (room < 0 || size > (isAgent ? mostOfAgent : mostInPlace) ||
            chunks.size() > mostChunks || std::fseek(file.get(), offset, SEEK_SET) != 0) {
            return std::nullopt;
        }
    }
    return chunks;
}

namespace {

// Reads one chunk and tells of its faults in the order in which they show.
class ChunkReader {
public:
    ChunkReader(const std::string& itsPath, const std::string& itsName)
        : path(itsPath), name(itsName) {}

    // The size of the file is taken first, for IsBiggerThanFile compares with it. The offset must
    // be that of a header, which is read anew.
    std::string Read(std::int64_t offset) {
        fileSize = GetFileStamp(ResolvePath(path)).size;
        file.reset(OpenFile(path, "rb"));
        if (!file || fileSize < 0) {
            Fail(PrayException::cannotOpen, "Error Opening file in PrayManager::GetChunk - ");
        }
        if (std::fseek(file.get(), offset, SEEK_SET) != 0) {
            Fail(PrayException::cannotSeek, "File seek failed in PrayManager::GetChunk - ");
        }
        if (!ReadHeader(file.get(), header)) {
            Fail(PrayException::headerCutShort,
                 "File too short in PrayManager::GetChunk (Reading Chunk Header) - ");
        }
        return header.IsPacked() ? ReadPacked() : ReadPlain();
    }

private:
    [[noreturn]] void Fail(PrayException::Code code, const std::string& what) {
        throw PrayException(what + name + " @ " + path, code, path);
    }

    // A first bound, before memory is taken for the data. In a file of 1000 bytes, a chunk at 500
    // that claims 900 passes, and ReadStored then finds only 356.
    bool IsBiggerThanFile() const { return header.packedSize < 0 || header.packedSize > fileSize; }

    // Goes on where ReadHeader stopped. IsBiggerThanFile must have been asked before, as a
    // negative size would turn into a huge one in the cast.
    std::string ReadStored(PrayException::Code code, const char* problem) {
        std::string data(static_cast<std::size_t>(header.packedSize), '\0');
        if (std::fread(data.data(), 1, data.size(), file.get()) != data.size()) Fail(code, problem);
        return data;
    }

    std::string ReadPlain() {
        if (header.packedSize != header.size) {
            Fail(PrayException::badData, "size doesn't match usize (reading uncompressed data) - ");
        }
        if (IsBiggerThanFile()) {
            Fail(PrayException::badSize,
                 "Size told is bigger than file or is negative (reading uncompressed data) - ");
        }
        return ReadStored(PrayException::plainDataCutShort,
                          "File too short in PrayManager::GetChunk (Reading uncompressed Data) - ");
    }

    // The game says how much a file of each kind may unpack to.
    void CheckUnpackedSize() {
        const std::string extension = GetFileExtension(path);
        const std::string tag = "pray_uncompress_sanity_check " + extension;
        const Catalogue& catalogue = Catalogue::Instance();
        // Without such an entry only negative sizes fail, as no 32-bit size is above INT32_MAX.
        const std::int32_t limit =
            catalogue.FindTag(tag).value_or(0) > 0 ? ToInt32(catalogue.Get(tag, 0)) : INT32_MAX;
        if (header.size >= 0 && header.size <= limit) return;
        Fail(PrayException::badSize,
             "Uncompressed size suspiciously big or is negative (see catalogue entry \"" + tag +
                 "\") for extension " + extension + " - ");
    }

    std::string ReadPacked() {
        if (IsBiggerThanFile()) {
            Fail(PrayException::badSize,
                 "Compressed size told is bigger than file or is negative (reading compressed "
                 "data) - ");
        }
        CheckUnpackedSize();
        std::string packed =
            ReadStored(PrayException::packedDataCutShort,
                       "File to short in PrayManager::GetChunk (Reading compressed Data) - ");
        return Unpack(packed);
    }

    std::string Unpack(std::string& packed) {
        // A header that lies can't have the memory.
        const std::int64_t most = GetMostUnpacked(static_cast<std::int64_t>(packed.size()));
        // 2000 packed bytes get at most 2064064, whatever the header claims. If it claims more,
        // one of the checks below fails.
        std::string data(static_cast<std::size_t>(std::min<std::int64_t>(header.size, most)), '\0');
        z_stream zlib{};
        int result = inflateInit2(&zlib, 15);
        if (result == Z_OK) {
            zlib.next_in = Bytes(packed);
            zlib.avail_in = static_cast<uInt>(packed.size());
            zlib.next_out = Bytes(data);
            zlib.avail_out = static_cast<uInt>(data.size());
            // All input and output space is there from the start, and inflate answers Z_BUF_ERROR
            // once it can't move on, so the loop ends.
            while (result == Z_OK)
                result = inflate(&zlib, Z_NO_FLUSH);
            inflateEnd(&zlib);
        }
        // Z_BUF_ERROR with no input left counts as bad data. With input left over, the output was
        // too small, and the code stays as it is in the message.
        if (result == Z_NEED_DICT || (result == Z_BUF_ERROR && zlib.avail_in == 0)) {
            result = Z_DATA_ERROR;
        }
        if (result != Z_STREAM_END) {
            Fail(PrayException::badData, "Decompression failed with error code " +
                                             std::to_string(result) +
                                             " in PrayManager::GetChunk - ");
        }
        if (zlib.total_out != static_cast<uLong>(header.size)) {
            Fail(PrayException::badData,
                 "Data size mismatch after decompress in PrayManager::GetChunk (Checking "
                 "uncompressed data) - ");
        }
        return data;
    }

    const std::string& path;
    const std::string& name;
    OpenedFile file;
    std::int64_t fileSize = 0;
    Header header{};
};

}  // namespace

std::string ReadPrayChunk(const std::string& path, std::int64_t offset, const std::string& name) {
    return ChunkReader(path, name).Read(offset);
}

// ---- Writing ------------------------------------------------------------------------------------

std::string PackPrayChunk(std::string_view name, std::string_view type, std::string_view data) {
    // Zeros fill up what a short name or type leaves. A name of more than 128 bytes is cut, so a
    // scan finds it under the shorter one.
    Header header{};
    std::memcpy(header.type, type.data(), std::min(type.size(), sizeof header.type));
    std::memcpy(header.name, name.data(), std::min(name.size(), nameSize));
    uLongf size = compressBound(data.size());
    // Room for the worst case, so the data can be packed straight behind the header. 1000 bytes
    // that pack to 300 end as a chunk of 444.
    std::string chunk(sizeof header + size, '\0');
    if (data.size() > INT_MAX ||
        compress(Bytes(chunk) + sizeof header, &size, reinterpret_cast<const Bytef*>(data.data()),
                 data.size()) != Z_OK ||
        size > INT_MAX) {
        throw PrayException("Oh Pants! The compress failed!!!! (PrayManager::AddChunkToFile)",
                            PrayException::cannotPack);
    }
    header.packedSize = static_cast<std::int32_t>(size);
    header.size = static_cast<std::int32_t>(data.size());
    header.flags = 1;
    std::memcpy(chunk.data(), &header, sizeof header);
    chunk.resize(sizeof header + size);
    return chunk;
}

namespace {

[[noreturn]] void FailToWrite(const std::string& path) {
    throw PrayException("File " + path + " could not be opened in PrayManager::AddChunkToFile",
                        PrayException::cannotWrite, path);
}

// False when there is no file to add to.
bool IsPrayFile(const std::string& path) {
    if (!PathExists(path)) return false;
    const OpenedFile file(OpenFile(path, "rb"));
    if (!file || !FileExists(path)) FailToWrite(path);
    // An empty file is refused as too short, not begun anew.
    if (GetFileStamp(ResolvePath(path)).size < static_cast<std::int64_t>(magic.size())) {
        throw PrayException("File " + path + " is _not_ a prayfile in PrayManager::AddChunkToFile",
                            PrayException::tooShort, path);
    }
    if (!BeginsAsPray(file.get())) {
        throw PrayException("File " + path +
                                " does not look like a prayfile to me. "
                                "(PrayManager::AddChunkToFile)",
                            PrayException::notPray, path);
    }
    return true;
}

}  // namespace

void AppendToPrayFile(const std::string& path, std::string_view chunks) {
    // A new file gets its first four letters in the same write as the chunks.
    std::string start(IsPrayFile(path) ? "" : magic);
    if (!AppendToFile(path, start.append(chunks))) FailToWrite(path);
}

void ExtendPrayFile(const std::string& path, std::string_view chunks) {
    std::string content(magic);
    // The whole new content is put together in memory and handed to ReplaceFile in one piece. A
    // new file begins with the four letters, while an old one brings its own.
    if (IsPrayFile(path) && !ReadWholeFile(path, content)) FailToWrite(path);
    if (!ReplaceFile(path, content.append(chunks))) FailToWrite(path);
}
