#include "foundation/zlib_packer.h"

#include <isa-l/igzip_lib.h>
#include <zlib.h>

#include <array>
#include <cstdint>
#include <ostream>

namespace {

// Both libraries name the members of their streams alike.
template <class Stream, class Step>
bool PackAll(Stream& stream, unsigned char* bytes, std::size_t size, std::ostream& output,
             Step step) {
    std::array<unsigned char, 65536> packed;
    stream.next_in = bytes;
    stream.avail_in = static_cast<std::uint32_t>(size);
    do {
        stream.next_out = packed.data();
        stream.avail_out = packed.size();
        if (!step()) return false;
        output.write(reinterpret_cast<const char*>(packed.data()),
                     static_cast<std::streamsize>(packed.size() - stream.avail_out));
    } while (stream.avail_out == 0);
    return true;
}

// Packs a little less tightly than zlib, in a twentieth of the time.
class FastPacker : public ZlibPacker {
public:
    FastPacker() {
        isal_deflate_init(&stream);
        stream.gzip_flag = IGZIP_ZLIB;
        stream.level = 1;
        stream.level_buf = memory.data();
        stream.level_buf_size = memory.size();
    }

    bool Pack(unsigned char* bytes, std::size_t size, bool isLast, std::ostream& output) override {
        stream.end_of_stream = isLast;
        return PackAll(stream, bytes, size, output,
                       [this] { return isal_deflate(&stream) == COMP_OK; });
    }

private:
    isal_zstream stream;
    std::array<unsigned char, ISAL_DEF_LVL1_DEFAULT> memory;
};

class ThoroughPacker : public ZlibPacker {
public:
    explicit ThoroughPacker(int level)
        : begun(deflateInit2(&stream, level, Z_DEFLATED, 15, 8, Z_DEFAULT_STRATEGY) == Z_OK) {}
    ~ThoroughPacker() override {
        if (begun) deflateEnd(&stream);
    }
    ThoroughPacker(const ThoroughPacker&) = delete;
    ThoroughPacker& operator=(const ThoroughPacker&) = delete;

    bool HasBegun() const { return begun; }

    bool Pack(unsigned char* bytes, std::size_t size, bool isLast, std::ostream& output) override {
        return PackAll(stream, bytes, size, output, [&] {
            const int result = deflate(&stream, isLast ? Z_FINISH : Z_NO_FLUSH);
            // Without room for a single byte more, or without a byte to pack, nothing is wrong.
            return result == Z_OK || result == Z_STREAM_END || result == Z_BUF_ERROR;
        });
    }

private:
    z_stream stream{};
    bool begun;
};

}  // namespace

std::unique_ptr<ZlibPacker> ZlibPacker::Make(int level) {
    if (level >= 1 && level <= 6) return std::make_unique<FastPacker>();
    auto packer = std::make_unique<ThoroughPacker>(level);
    if (!packer->HasBegun()) return nullptr;
    return packer;
}
