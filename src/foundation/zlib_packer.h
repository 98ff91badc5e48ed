#pragma once

#include <cstddef>
#include <iosfwd>
#include <memory>

// Packs bytes, piece by piece, into one zlib stream.
class ZlibPacker {
public:
    // The level is one of zlib's, 0 to 9. Null when there is no such level.
    static std::unique_ptr<ZlibPacker> Make(int level);

    virtual ~ZlibPacker() = default;
    // Takes all of the bytes, and hands on what is packed so far. False when that fails.
    virtual bool Pack(unsigned char* bytes, std::size_t size, bool isLast,
                      std::ostream& output) = 0;
};
