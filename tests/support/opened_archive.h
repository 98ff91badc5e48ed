#pragma once

#include <zlib.h>

#include <cstring>
#include <string>

// The plain values of an archive, to damage them: zlib refuses an archive in which anything else
// was changed.
class OpenedArchive {
public:
    explicit OpenedArchive(const std::string& archive) : header(archive.substr(0, headerSize)) {
        uLongf size = 0;
        int result = Z_BUF_ERROR;
        // Worlds are mostly zeros, which take up next to nothing.
        for (std::size_t room = 1 << 20; result == Z_BUF_ERROR; room *= 2) {
            values.resize(size = room);
            result = uncompress(Bytes(values), &size,
                                reinterpret_cast<const Bytef*>(&archive[headerSize]),
                                archive.size() - headerSize);
        }
        values.resize(result == Z_OK ? size : 0);
    }

    std::string Close() const {
        uLongf size = compressBound(values.size());
        std::string packed(size, 0);
        compress2(Bytes(packed), &size, reinterpret_cast<const Bytef*>(values.data()),
                  values.size(), Z_NO_COMPRESSION);
        packed.resize(size);
        return header + packed;
    }

    // Anywhere but in the archive's version, with which the values begin.
    void Damage(std::size_t place, char byte) {
        values[versionSize + place % (values.size() - versionSize)] = byte;
    }

    std::string values;
    static constexpr std::size_t versionSize = 4;

private:
    static Bytef* Bytes(std::string& text) { return reinterpret_cast<Bytef*>(text.data()); }

    static constexpr std::size_t headerSize = 79;
    std::string header;
};
