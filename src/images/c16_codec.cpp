#include <algorithm>
#include <limits>

#include "foundation/mapped_file.h"
#include "images/bytes.h"
#include "images/sprite_formats.h"

namespace {

constexpr std::size_t LongestRun = 32767;

using MappedFileException = MemoryMappedFile::MemoryMappedFileException;

// The words of a mapped file. Its memory begins at an even address.
std::span<const std::uint16_t> AsWords(std::span<const std::uint8_t> file) {
    return {reinterpret_cast<const std::uint16_t*>(file.data()), file.size() / 2};
}

// Walks the runs of all rows, which stand one behind the other, and calls run(tag, where) for each
// tag, the 0 at a row's end included. Answers where the image ends.
template <class Exception, class Run>
std::size_t CheckRuns(std::span<const std::uint8_t> file, std::size_t at, std::size_t width,
                      std::size_t height, Run run) {
    const auto need = [&](std::size_t bytes, const char* error) {
        if (file.size() - at < bytes) throw Exception(error, __LINE__);
    };
    const auto next = [&] {
        need(2, "Truncated C16 data");
        const auto word = ReadNumber<std::uint16_t>(file, at);
        at += 2;
        return word;
    };
    for (std::size_t y = 0; y < height; ++y) {
        for (std::size_t left = width;;) {
            const std::uint16_t tag = next();
            const std::size_t length = tag / 2;
            if (length > left) throw Exception("C16 run exceeds row width", __LINE__);
            if (tag % 2 != 0) need(length * 2, "Truncated C16 pixels");
            run(tag, at);
            if (tag == 0) break;
            if (tag % 2 != 0) at += length * 2;
            left -= length;
        }
    }
    if (next() != 0) throw Exception("Missing C16 image terminator", __LINE__);
    return at;
}

}  // namespace

std::size_t ReadC16Header(std::span<const std::uint8_t> file, std::size_t at,
                          CompressedBitmap& image) {
    if (at > file.size() || file.size() - at < ImageHeaderSize) {
        throw MappedFileException("Truncated C16 header", __LINE__);
    }
    ReadImageHeader(file, at, image);
    at += ImageHeaderSize;
    const auto rows = static_cast<std::size_t>(image.height);
    if (image.width == 0 || rows == 0 || file.size() - at < 4 * (rows - 1)) {
        throw MappedFileException("Invalid C16 scanline table", __LINE__);
    }
    std::vector<std::uint32_t> rowStarts(rows, image.offset / 2);
    const auto check = [&](std::uint32_t offset) {
        if (offset % 2 != 0 || offset > std::numeric_limits<std::int32_t>::max() ||
            std::size_t{offset} + 2 > file.size()) {
            throw MappedFileException("Invalid C16 scanline offset", __LINE__);
        }
    };
    check(image.offset);
    for (std::size_t row = 1; row < rows; ++row, at += 4) {
        const auto offset = ReadNumber<std::uint32_t>(file, at);
        check(offset);
        rowStarts[row] = offset / 2;
    }
    image.AttachRuns({AsWords(file), std::move(rowStarts)});
    return at;
}

void LoadC16Runs(std::span<const std::uint8_t> file, CompressedBitmap& image) {
    if (image.width < 1 || image.height < 1 ||
        image.offset > std::numeric_limits<std::int32_t>::max() || image.offset > file.size()) {
        throw MappedFileException("Invalid C16 image header", __LINE__);
    }
    std::vector<std::uint32_t> rowStarts{0};
    const std::size_t end = CheckRuns<MappedFileException>(
        file, image.offset, static_cast<std::size_t>(image.width),
        static_cast<std::size_t>(image.height), [&](std::uint16_t tag, std::size_t at) {
            if (tag == 0) rowStarts.push_back(static_cast<std::uint32_t>((at - image.offset) / 2));
        });
    rowStarts.pop_back();
    std::vector<std::uint16_t> words((end - image.offset) / 2);
    std::memcpy(words.data(), file.data() + image.offset, words.size() * 2);
    image.SetRuns(std::move(words), std::move(rowStarts));
}

void DecodeC16(std::span<const std::uint8_t> file, Bitmap& image) {
    if (image.width < 0 || image.height < 0) {
        throw File::FileException("Invalid C16 dimensions", __LINE__);
    }
    if (image.width == 0 || image.height == 0) {
        image.SetPixels(std::make_unique<std::uint16_t[]>(0));
        return;
    }
    const auto width = static_cast<std::size_t>(image.width),
               height = static_cast<std::size_t>(image.height);
    const std::size_t start = std::min<std::size_t>(image.offset, file.size());
    // All rows are checked before there is room for them: a few bytes may claim a huge image.
    CheckRuns<File::FileException>(file, start, width, height, [](std::uint16_t, std::size_t) {});
    auto pixels = std::make_unique<std::uint16_t[]>(width * height);
    std::uint16_t* row = pixels.get();
    std::size_t x = 0;
    CheckRuns<File::FileException>(file, start, width, height,
                                   [&](std::uint16_t tag, std::size_t at) {
                                       if (tag == 0) {
                                           row += width;
                                           x = 0;
                                           return;
                                       }
                                       const std::size_t length = tag / 2;
                                       if (tag % 2 != 0)
                                           std::memcpy(row + x, file.data() + at, length * 2);
                                       x += length;
                                   });
    image.SetPixels(std::move(pixels));
}

void EncodeC16(const Bitmap& image, CompressedBitmap& runs) {
    std::vector<std::uint16_t> words;
    std::vector<std::uint32_t> rowStarts;
    runs.width = image.width;
    runs.height = image.height;
    const std::uint16_t* pixel = image.GetPixels();
    for (std::int32_t y = 0; y < image.height; ++y, pixel += image.width) {
        rowStarts.push_back(static_cast<std::uint32_t>(words.size()));
        // A transparent rest of the row needs no run.
        const std::uint16_t* end = pixel + image.width;
        while (end > pixel && end[-1] == 0)
            --end;
        for (const std::uint16_t* at = pixel; at < end;) {
            const bool opaque = *at != 0;
            const std::uint16_t* const limit =
                at + std::min<std::size_t>(static_cast<std::size_t>(end - at), LongestRun);
            const std::uint16_t* const stop =
                std::find_if(at, limit, [&](std::uint16_t p) { return (p != 0) != opaque; });
            words.push_back(static_cast<std::uint16_t>((stop - at) * 2 + opaque));
            if (opaque) words.insert(words.end(), at, stop);
            at = stop;
        }
        words.push_back(0);
    }
    words.push_back(0);
    runs.SetRuns(std::move(words), std::move(rowStarts));
}
