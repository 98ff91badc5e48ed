#include "foundation/archive.h"

#include <isa-l/igzip_lib.h>

#include <bit>
#include <cstring>
#include <istream>
#include <ostream>
#include <utility>

#include "foundation/archive_content.h"
#include "foundation/this_game.h"

static_assert(std::endian::native == std::endian::little, "archives hold little-endian values");

int VivarionsArchive::compressionLevel = 6;

std::shared_ptr<ArchiveContent> VivarionsArchive::MakeContent() {
    return std::make_shared<ArchiveContent>(compressionLevel);
}

VivarionsArchive::VivarionsArchive(std::shared_ptr<ArchiveContent> target, int wantedVersion)
    : content(std::move(target)),
      plain(new unsigned char[bufferSize]),
      version{wantedVersion == 0 ? compatibleVersion : wantedVersion} {
    WriteInt(static_cast<std::int32_t>(version));
}

VivarionsArchive::VivarionsArchive(std::ostream& stream, int wantedVersion)
    : VivarionsArchive(MakeContent(), wantedVersion) {
    output = &stream;
}

VivarionsArchive::VivarionsArchive(std::istream& stream, bool readVersion59As60)
    : unpacker(new inflate_state),
      compressed(new unsigned char[bufferSize]),
      plain(new unsigned char[bufferSize]),
      input(&stream) {
    isal_inflate_init(unpacker.get());
    unpacker->crc_flag = ISAL_ZLIB;
    std::string found(ArchiveContent::header.size(), '\0');
    input->read(found.data(), std::streamsize(found.size()));
    if (found != ArchiveContent::header) {
        throw Exception("CRA0002: Not a vivarions archive");
    }
    version = ArchiveVersion{ReadInt()};
    if (readVersion59As60 && version == ArchiveVersion::Seams)
        version = ArchiveVersion::CameraSizes;
    if (version >= ArchiveVersion::end) {
        ThrowLocalised(6, "VivarionsArchive::VivarionsArchive");
    }
    olderReader = std::exchange(newestReader, this);
}

VivarionsArchive::~VivarionsArchive() {
    if (newestReader == this) newestReader = olderReader;
    if (finished || !content) return;
    try {
        if (output) {
            Finish();
        } else {
            content->BreakOff();
        }
    } catch (...) {
        // A destructor can't report; the owner who cares has called Finish.
    }
}

void VivarionsArchive::Finish() {
    if (finished || !content) return;
    finished = true;
    content->End(std::move(plain), plainSize);
    if (output) content->Pack(*output);
}

void VivarionsArchive::WriteThrough(const void* data, std::size_t size) {
    const auto* source = static_cast<const unsigned char*>(data);
    while (size != 0) {
        const std::size_t part = std::min(size, bufferSize - plainSize);
        std::memcpy(plain.get() + plainSize, source, part);
        plainSize += part;
        source += part;
        size -= part;
        if (plainSize < bufferSize) continue;
        plain = content->Exchange(std::move(plain));
        plainSize = 0;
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
    unpacker->next_out = plain.get();
    unpacker->avail_out = bufferSize;
    while (unpacker->avail_out != 0 && unpacker->block_state != ISAL_BLOCK_FINISH) {
        if (unpacker->avail_in == 0 && *input) {
            input->read(reinterpret_cast<char*>(compressed.get()), bufferSize);
            unpacker->next_in = compressed.get();
            unpacker->avail_in = static_cast<std::uint32_t>(input->gcount());
            if (progress) progress(unpacker->avail_in);
        }
        const std::uint32_t roomBefore = unpacker->avail_out;
        const int result = isal_inflate(unpacker.get());
        if (result < 0 || result == ISAL_NEED_DICT) {
            throw Exception(*input ? "CRA0004: zlib inflate error reading compressed stream"
                                   : "CRA0005: zlib inflate error reading compressed stream");
        }
        // The file may end before the compressed data does.
        if (unpacker->avail_out == roomBefore && unpacker->avail_in == 0 && !*input) break;
    }
    plainSize = bufferSize - unpacker->avail_out;
    unpackedSize += plainSize;
    if (unpackedSize > sizeLimit) throw Exception("The archive unpacks to too much");
    if (plainSize == 0) {
        throw Exception("CRA0006: decompression stream ended before expected");
    }
}

void VivarionsArchive::ThrowUnreadable(const std::exception& reason) {
    throw Exception(std::string(reason.what()) +
                    "\n\nIt is damaged, or comes from a game of another dialect. This game has "
                    "dialect " +
                    std::to_string(static_cast<int>(thisGame.dialect)) + ".");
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
