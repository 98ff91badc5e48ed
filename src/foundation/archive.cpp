#include "foundation/archive.h"

#include <bit>
#include <cstring>
#include <istream>
#include <ostream>
#include <utility>

static_assert(std::endian::native == std::endian::little, "archives hold little-endian values");

namespace {

constexpr char header[] =
    "Vivarions Quintarix Engine - Archived information file. zLib 1.13 compressed.\x1A\x04";
constexpr std::size_t headerSize = sizeof header - 1;
static_assert(headerSize == 79);

}  // namespace

int VivarionsArchive::compressionLevel = 6;

VivarionsArchive::VivarionsArchive(std::ostream& stream, int wantedVersion)
    : compressed(new unsigned char[bufferSize]),
      plain(new unsigned char[bufferSize]),
      output(&stream),
      version(wantedVersion == 0 ? compatibleVersion : wantedVersion) {
    if (deflateInit2(&zlib, compressionLevel, Z_DEFLATED, 15, 8, Z_DEFAULT_STRATEGY) != Z_OK) {
        throw Exception("CRA0003: zlib failed to initialise");
    }
    output->write(header, headerSize);
    zlib.next_out = compressed.get();
    zlib.avail_out = bufferSize;
    WriteInt(version);
}

VivarionsArchive::VivarionsArchive(std::istream& stream, bool readVersion59As60)
    : compressed(new unsigned char[bufferSize]),
      plain(new unsigned char[bufferSize]),
      input(&stream) {
    if (inflateInit2(&zlib, 15) != Z_OK) throw Exception("CRA0001: zlib failed to initialise");
    try {
        char found[headerSize];
        input->read(found, headerSize);
        if (input->gcount() != headerSize || std::memcmp(found, header, headerSize) != 0) {
            throw Exception("CRA0002: Not a vivarions archive");
        }
        version = ReadInt();
        if (readVersion59As60 && version == 59) version = 60;
        if (version > currentVersion) {
            ThrowLocalised(6, "VivarionsArchive::VivarionsArchive");
        }
    } catch (...) {
        inflateEnd(&zlib);
        throw;
    }
    olderReader = std::exchange(newestReader, this);
}

VivarionsArchive::~VivarionsArchive() {
    if (newestReader == this) newestReader = olderReader;
    try {
        Finish();
    } catch (...) {
        // A destructor can't report; the owner who cares has called Finish.
    }
}

void VivarionsArchive::Finish() {
    if (finished) return;
    finished = true;
    if (input) {
        if (inflateEnd(&zlib) != Z_OK) {
            throw Exception("CRA0014: zlib failed to close decompression stream");
        }
        return;
    }
    try {
        Deflate(Z_FINISH);
        output->write(reinterpret_cast<const char*>(compressed.get()),
                      static_cast<std::streamsize>(bufferSize - zlib.avail_out));
        output->flush();
        if (!*output) throw Exception("CRA0015: failed to write compressed archive");
    } catch (...) {
        deflateEnd(&zlib);
        throw;
    }
    if (deflateEnd(&zlib) != Z_OK) {
        throw Exception("CRA0016: zlib failed to finish compressed archive");
    }
}

// Hands the plain buffer to zlib. A stream that fails keeps its error, which Finish reports.
void VivarionsArchive::Deflate(int flush) {
    zlib.next_in = plain.get();
    zlib.avail_in = static_cast<uInt>(plainSize);
    while (true) {
        const int result = deflate(&zlib, flush);
        if (flush == Z_FINISH && result != Z_OK && result != Z_STREAM_END) {
            throw Exception("CRA0016: zlib failed to finish compressed archive");
        }
        if (zlib.avail_out != 0) break;
        output->write(reinterpret_cast<const char*>(compressed.get()), bufferSize);
        zlib.next_out = compressed.get();
        zlib.avail_out = bufferSize;
    }
    plainSize = 0;
}

void VivarionsArchive::WriteThrough(const void* data, std::size_t size) {
    const auto* source = static_cast<const unsigned char*>(data);
    while (size != 0) {
        const std::size_t part = std::min(size, bufferSize - plainSize);
        std::memcpy(plain.get() + plainSize, source, part);
        plainSize += part;
        source += part;
        size -= part;
        if (plainSize == bufferSize) Deflate(Z_NO_FLUSH);
    }
}

void VivarionsArchive::ReadThrough(void* data, std::size_t size) {
    auto* target = static_cast<unsigned char*>(data);
    while (true) {
        const std::size_t part = std::min(size, plainSize - plainPosition);
        if (part != 0) std::memcpy(target, plain.get() + plainPosition, part);
        plainPosition += part;
        target += part;
        size -= part;
        if (size == 0) return;
        Refill();
    }
}

void VivarionsArchive::Refill() {
    plainPosition = 0;
    plainSize = 0;
    zlib.next_out = plain.get();
    zlib.avail_out = bufferSize;
    while (zlib.avail_out != 0 && !zlibEnded) {
        if (zlib.avail_in == 0 && *input) {
            input->read(reinterpret_cast<char*>(compressed.get()), bufferSize);
            zlib.next_in = compressed.get();
            zlib.avail_in = static_cast<uInt>(input->gcount());
            if (progress) progress(zlib.avail_in);
        }
        const uInt roomBefore = zlib.avail_out;
        const int result = inflate(&zlib, Z_NO_FLUSH);
        if (result == Z_STREAM_END) {
            zlibEnded = true;
        } else if (result == Z_BUF_ERROR || (zlib.avail_out == roomBefore && !*input)) {
            break;  // The file ends here, but the compressed data doesn't.
        } else if (result != Z_OK) {
            throw Exception(*input ? "CRA0004: zlib inflate error reading compressed stream"
                                   : "CRA0005: zlib inflate error reading compressed stream");
        }
    }
    if (zlib.total_out > sizeLimit) throw Exception("The archive unpacks to too much");
    plainSize = bufferSize - zlib.avail_out;
    if (plainSize == 0) {
        throw Exception("CRA0006: decompression stream ended before expected");
    }
}

std::int32_t VivarionsArchive::ReadCount(std::int32_t limit) {
    const std::int32_t count = ReadInt();
    CheckRange(count, 0, limit);
    return count;
}

void VivarionsArchive::WriteString(std::string_view text) {
    WriteInt(static_cast<std::int32_t>(text.size()));
    WriteBytes(text.data(), text.size());
}

void VivarionsArchive::ReadString(std::string& text) {
    const std::int32_t size = ReadInt();
    if (size < 0) throw Exception("CRA0009: negative string size");
    // Grows step by step, so that a damaged size fails at the end of the stream instead of
    // reserving it all.
    text.clear();
    std::size_t left = static_cast<std::size_t>(size);
    while (left != 0) {
        const std::size_t part = std::min<std::size_t>(left, 100000);
        const std::size_t start = text.size();
        text.resize(start + part);
        ReadBytes(text.data() + start, part);
        left -= part;
    }
}

std::string VivarionsArchive::ReadString() {
    std::string text;
    ReadString(text);
    return text;
}
