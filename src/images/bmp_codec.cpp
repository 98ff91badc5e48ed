#include <array>
#include <bit>
#include <cstdlib>

#include "images/bytes.h"
#include "images/image_codecs.h"
#include "images/pixel.h"

namespace {

enum Compression : std::uint32_t { None = 0, RLE8 = 1, RLE4 = 2, BitFields = 3 };

struct Channel {
    std::uint32_t mask = 0;

    // The pixel's part under the mask, stretched to 0 to 255.
    std::int32_t Take(std::uint32_t pixel) const {
        if (mask == 0) return 0;
        const int shift = std::countr_zero(mask);
        const std::uint64_t most = mask >> shift;
        return static_cast<std::int32_t>((std::uint64_t{(pixel & mask) >> shift} * 255 + most / 2) /
                                         most);
    }
};

struct Header {
    std::int32_t width = 0;
    std::int32_t height = 0;
    bool topDown = false;
    int bits = 0;
    std::uint32_t compression = None;
    std::size_t data = 0;
    Channel red, green, blue;
    std::array<std::uint16_t, 256> palette{};
};

bool ReadPalette(std::span<const std::uint8_t> file, Header& h, std::size_t at,
                 std::size_t entrySize, std::uint32_t coloursUsed, std::size_t& end) {
    const std::size_t colours =
        std::min<std::size_t>(coloursUsed ? coloursUsed : 1u << h.bits, 256);
    if (at > file.size() || file.size() - at < colours * entrySize) return false;
    for (std::size_t i = 0; i < colours; ++i) {
        const std::uint8_t* entry = file.data() + at + i * entrySize;
        h.palette[i] = PackRGB565(entry[2], entry[1], entry[0]);
    }
    end = at + colours * entrySize;
    return true;
}

bool ReadHeader(std::span<const std::uint8_t> file, Header& h) {
    if (file.size() < 18 || file[0] != 'B' || file[1] != 'M') return false;
    const std::uint32_t storedData = ReadNumber<std::uint32_t>(file, 10);
    const std::uint32_t headerSize = ReadNumber<std::uint32_t>(file, 14);
    std::uint32_t coloursUsed = 0;
    const bool core = headerSize == 12;
    if (core) {
        if (file.size() < 14 + 12) return false;
        h.width = ReadNumber<std::uint16_t>(file, 18);
        h.height = ReadNumber<std::uint16_t>(file, 20);
        h.bits = ReadNumber<std::uint16_t>(file, 24);
    } else {
        if (file.size() < 14 + 40 || headerSize < 40) return false;
        h.width = ReadNumber<std::int32_t>(file, 18);
        const std::int64_t height = ReadNumber<std::int32_t>(file, 22);
        h.topDown = height < 0;
        if (std::abs(height) > LargestImageSide) return false;
        h.height = static_cast<std::int32_t>(std::abs(height));
        h.bits = ReadNumber<std::uint16_t>(file, 28);
        h.compression = ReadNumber<std::uint32_t>(file, 30);
        coloursUsed = ReadNumber<std::uint32_t>(file, 46);
    }
    if (h.width < 1 || h.width > LargestImageSide || h.height < 1 || h.height > LargestImageSide) {
        return false;
    }
    h.data = 14 + std::size_t{headerSize};
    if (h.compression == BitFields) {
        if ((h.bits != 16 && h.bits != 32) || file.size() < 66) return false;
        h.red.mask = ReadNumber<std::uint32_t>(file, 54);
        h.green.mask = ReadNumber<std::uint32_t>(file, 58);
        h.blue.mask = ReadNumber<std::uint32_t>(file, 62);
        if (headerSize == 40) h.data = 66;
    } else if (h.bits == 16) {
        h.red.mask = 0x7C00;
        h.green.mask = 0x03E0;
        h.blue.mask = 0x001F;
    } else {
        h.red.mask = 0x00FF0000;
        h.green.mask = 0x0000FF00;
        h.blue.mask = 0x000000FF;
    }
    const bool plainBits =
        h.bits == 1 || h.bits == 4 || h.bits == 8 || h.bits == 16 || h.bits == 24 || h.bits == 32;
    const bool known = h.compression == None        ? plainBits
                       : h.compression == BitFields ? true
                       : h.compression == RLE8      ? h.bits == 8
                       : h.compression == RLE4      ? h.bits == 4
                                                    : false;
    if (!known) return false;
    if (h.bits <= 8 &&
        !ReadPalette(file, h, 14 + std::size_t{headerSize}, core ? 3 : 4, coloursUsed, h.data)) {
        return false;
    }
    if (storedData != 0) h.data = storedData;
    return h.data < file.size();
}

void ReadRow(const Header& h, std::span<const std::uint8_t> row, std::uint16_t* out) {
    for (std::int32_t x = 0; x < h.width; ++x) {
        const auto at = static_cast<std::size_t>(x);
        switch (h.bits) {
            case 1:
                out[x] = h.palette[row[at / 8] >> (7 - x % 8) & 1];
                break;
            case 4:
                out[x] = h.palette[x % 2 == 0 ? row[at / 2] >> 4 : row[at / 2] & 0xF];
                break;
            case 8:
                out[x] = h.palette[row[at]];
                break;
            case 24:
                out[x] = PackRGB565(row[at * 3 + 2], row[at * 3 + 1], row[at * 3]);
                break;
            default: {
                const std::uint32_t v = h.bits == 16 ? ReadNumber<std::uint16_t>(row, at * 2)
                                                     : ReadNumber<std::uint32_t>(row, at * 4);
                out[x] = PackRGB565(h.red.Take(v), h.green.Take(v), h.blue.Take(v));
            }
        }
    }
}

std::uint16_t* RowOf(const Header& h, std::uint16_t* pixels, std::int64_t storedRow) {
    return pixels + (h.topDown ? storedRow : h.height - 1 - storedRow) * h.width;
}

void ReadRows(const Header& h, std::span<const std::uint8_t> file, std::uint16_t* pixels) {
    const std::size_t rowSize =
        (static_cast<std::size_t>(h.bits) * static_cast<std::size_t>(h.width) + 31) / 32 * 4;
    std::size_t at = h.data;
    for (std::int32_t y = 0; y < h.height && file.size() - at >= rowSize; ++y, at += rowSize) {
        ReadRow(h, file.subspan(at, rowSize), RowOf(h, pixels, y));
    }
}

void ReadRuns(const Header& h, std::span<const std::uint8_t> file, std::uint16_t* pixels) {
    const bool halves = h.compression == RLE4;
    std::int64_t x = 0, y = 0;
    std::size_t at = h.data;
    // Pixel i of a run whose indices stand at data, or that repeats the one value there.
    const auto put = [&](int count, const std::uint8_t* data, bool repeats) {
        std::uint16_t* row = RowOf(h, pixels, y);
        for (int i = 0; i < count && x < h.width; ++i, ++x) {
            const std::uint8_t value = data[repeats ? 0 : halves ? i / 2 : i];
            row[x] = h.palette[!halves ? value : i % 2 == 0 ? value >> 4 : value & 0xF];
        }
    };
    while (at + 1 < file.size() && y < h.height) {
        const int count = file[at], value = file[at + 1];
        at += 2;
        if (count > 0) {
            put(count, &file[at - 1], true);
        } else if (value == 0) {
            ++y;
            x = 0;
        } else if (value == 1) {
            return;
        } else if (value == 2) {
            if (file.size() - at < 2) return;
            x += file[at];
            y += file[at + 1];
            at += 2;
        } else {
            std::size_t size = static_cast<std::size_t>(halves ? (value + 1) / 2 : value);
            size += size % 2;
            if (file.size() - at < size) return;
            put(value, &file[at], false);
            at += size;
        }
    }
}

}  // namespace

std::unique_ptr<std::uint16_t[]> DecodeBMP(std::span<const std::uint8_t> file, std::int32_t& width,
                                           std::int32_t& height) {
    Header h;
    if (!ReadHeader(file, h)) return nullptr;
    auto pixels = std::make_unique<std::uint16_t[]>(static_cast<std::size_t>(h.width) *
                                                    static_cast<std::size_t>(h.height));
    if (h.compression == RLE8 || h.compression == RLE4) {
        ReadRuns(h, file, pixels.get());
    } else {
        ReadRows(h, file, pixels.get());
    }
    width = h.width;
    height = h.height;
    return pixels;
}

std::vector<std::uint8_t> EncodeBMP(const std::uint32_t* pixels, std::int32_t width,
                                    std::int32_t height) {
    constexpr std::uint32_t headerSize = 54;
    const auto columns = static_cast<std::uint32_t>(width),
               lines = static_cast<std::uint32_t>(height);
    const std::uint32_t rowSize = (columns * 3 + 3) & ~3u, imageSize = rowSize * lines;
    std::vector<std::uint8_t> file = {'B', 'M'};
    file.reserve(headerSize + imageSize);
    for (const std::uint32_t field :
         {headerSize + imageSize, 0u, headerSize, 40u, columns, lines}) {
        AppendNumber(file, field);
    }
    AppendNumber<std::uint16_t>(file, 1);   // planes
    AppendNumber<std::uint16_t>(file, 24);  // bits
    for (const std::uint32_t field : {0u, imageSize, 2835u, 2835u, 0u, 0u})
        AppendNumber(file, field);
    for (std::uint32_t y = lines; y-- > 0;) {
        for (const std::uint32_t *p = pixels + std::size_t{y} * columns, *end = p + columns;
             p < end; ++p) {
            for (const int shift : {16, 8, 0})
                file.push_back(static_cast<std::uint8_t>(*p >> shift));
        }
        file.resize(file.size() + rowSize - columns * 3);
    }
    return file;
}
