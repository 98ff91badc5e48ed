#include "images/sprite_formats.h"

#include <algorithm>
#include <limits>
#include <numeric>

#include "images/bytes.h"
#include "images/pixel.h"
#include "platform/paths.h"

void ReadImageHeader(std::span<const std::uint8_t> file, std::size_t at, Bitmap& image) {
    image.offset = ReadNumber<std::uint32_t>(file, at);
    image.width = ReadNumber<std::uint16_t>(file, at + 4);
    image.height = ReadNumber<std::uint16_t>(file, at + 6);
}

std::span<const std::uint8_t> FindPNGStream(std::span<const std::uint8_t> file,
                                            std::uint32_t offset, std::size_t nextOffset) {
    if (offset >= nextOffset || nextOffset > file.size()) return {};
    return file.subspan(offset, nextOffset - offset);
}

void CutFrame(const std::uint16_t* picture, std::int32_t pictureWidth, std::int32_t pictureHeight,
              Point corner, std::int32_t width, std::int32_t height, Bitmap& frame) {
    auto pixels = std::make_unique<std::uint16_t[]>(static_cast<std::size_t>(width) *
                                                    static_cast<std::size_t>(height));
    const std::int32_t columns = std::clamp(pictureWidth - corner.x, 0, width);
    const std::int32_t rows = std::clamp(pictureHeight - corner.y, 0, height);
    for (ptrdiff_t y = 0; y < rows; ++y) {
        std::copy_n(picture + (corner.y + y) * pictureWidth + corner.x, columns,
                    pixels.get() + y * width);
    }
    frame.width = width;
    frame.height = height;
    frame.SetPixels(std::move(pixels));
}

bool ReadSheetInfo(const std::string& picture, SheetInfo& info) {
    const std::size_t dot = picture.find_last_of('.');
    std::string content;
    if (dot == std::string::npos || !ReadWholeFile(picture.substr(0, dot + 1) + "hed", content) ||
        content.size() < 12) {
        return false;
    }
    const auto bytes = AsBytes(content);
    info = {ReadNumber<std::uint32_t>(bytes, 0), ReadNumber<std::uint32_t>(bytes, 4),
            ReadNumber<std::uint32_t>(bytes, 8)};
    return true;
}

std::vector<std::uint8_t> EncodeSpriteFile(std::uint32_t flags, std::span<Bitmap* const> images) {
    const bool runs = flags & ImagesAreRuns;
    std::vector<std::uint8_t> headers, pixels;
    std::size_t headerSize = SpriteHeaderSize;
    for (const Bitmap* image : images) {
        headerSize += ImageHeaderSize;
        if (runs && image->height > 1)
            headerSize += 4 * (static_cast<std::size_t>(image->height) - 1);
    }
    AppendNumber(headers, flags);
    AppendNumber(headers, static_cast<std::uint16_t>(images.size()));
    const auto append = [&](const std::uint16_t* words, std::size_t count) {
        const auto* first = reinterpret_cast<const std::uint8_t*>(words);
        pixels.insert(pixels.end(), first, first + count * 2);
    };
    for (Bitmap* image : images) {
        const auto offset = static_cast<std::uint32_t>(headerSize + pixels.size());
        AppendNumber(headers, offset);
        AppendNumber(headers, static_cast<std::uint16_t>(image->width));
        AppendNumber(headers, static_cast<std::uint16_t>(image->height));
        if (runs) {
            CompressedBitmap packed;
            if (dynamic_cast<CompressedBitmap*>(image)) {
                packed.CopyFrom(*image);
            } else if (image->GetPixels()) {
                EncodeC16(*image, packed);
            } else {
                return {};
            }
            const auto& rows = packed.GetRuns();
            for (std::size_t row = 1; row < rows.rowStarts.size(); ++row) {
                AppendNumber(headers, offset + rows.rowStarts[row] * 2);
            }
            append(rows.words.data(), rows.words.size());
        } else {
            if (!image->GetPixels()) return {};
            append(image->GetPixels(), static_cast<std::size_t>(image->width) *
                                           static_cast<std::size_t>(image->height));
        }
    }
    if (images.size() > std::numeric_limits<std::uint16_t>::max() ||
        headerSize + pixels.size() > std::numeric_limits<std::uint32_t>::max()) {
        return {};
    }
    headers.insert(headers.end(), pixels.begin(), pixels.end());
    return headers;
}

namespace {

// Converts words of a file that images may share, each of them once.
class WordConverter {
public:
    // Leaves the headers alone, which some images' offsets wrongly point into.
    WordConverter(std::span<std::uint8_t> file, std::size_t headersEnd, bool to555)
        : file(file), to555(to555), next(file.size() / 2 + 1) {
        std::iota(next.begin(), next.end(), 0u);
        const std::size_t headers = std::min(headersEnd, file.size()) / 2;
        std::fill_n(next.begin(), headers, static_cast<std::uint32_t>(headers));
    }

    // False when the words were not all there.
    bool ConvertPixels(std::size_t at, std::size_t count) {
        const std::size_t first = at / 2, end = first + count, words = file.size() / 2;
        if (at % 2 != 0 || first > words || count > words - first) return false;
        for (std::size_t word = FindNew(first); word < end; word = FindNew(word)) {
            ++next[word];
            const auto pixel = ReadNumber<std::uint16_t>(file, word * 2);
            const std::uint16_t changed = to555 ? Convert565To555(pixel) : Convert555To565(pixel);
            std::memcpy(file.data() + word * 2, &changed, 2);
        }
        return true;
    }

    // Follows the runs of a row, up to its end or to a tag that was followed before.
    void ConvertRow(std::size_t at) {
        while (at % 2 == 0 && at + 2 <= file.size() && FindNew(at / 2) == at / 2) {
            ++next[at / 2];
            const auto tag = ReadNumber<std::uint16_t>(file, at);
            at += 2;
            if (tag == 0) return;
            if (tag % 2 == 0) continue;
            if (!ConvertPixels(at, tag / 2)) return;
            at += std::size_t{tag} / 2 * 2;
        }
    }

private:
    // The first word from there on that wasn't seen.
    std::size_t FindNew(std::size_t word) {
        while (next[word] != word)
            word = next[word] = next[next[word]];
        return word;
    }

    std::span<std::uint8_t> file;
    bool to555;
    // Leads from each word that was seen towards the next that wasn't. A stranger's file may have
    // thousands of images that all share their pixels.
    std::vector<std::uint32_t> next;
};

}  // namespace

void ConvertSpriteFile(std::span<std::uint8_t> file, bool isBackground) {
    const std::size_t table = isBackground ? BackgroundHeaderSize : SpriteHeaderSize;
    if (file.size() < table) return;
    const auto flags = ReadNumber<std::uint32_t>(file, 0);
    if (flags & ImagesArePNG) return;
    const bool runs = flags & ImagesAreRuns && !isBackground;
    std::vector<std::pair<std::size_t, std::size_t>>
        stretches;                  // of plain pixels: where, and how many
    std::vector<std::size_t> rows;  // of runs
    std::size_t at = table;
    for (int count = ReadNumber<std::uint16_t>(file, table - 2);
         count > 0 && file.size() - at >= ImageHeaderSize; --count) {
        Bitmap image;
        ReadImageHeader(file, at, image);
        at += ImageHeaderSize;
        if (!runs) {
            const auto area =
                static_cast<std::size_t>(image.width) * static_cast<std::size_t>(image.height);
            stretches.emplace_back(image.offset, area);
            continue;
        }
        rows.push_back(image.offset);
        for (std::int32_t row = 1; row < image.height && file.size() - at >= 4; ++row, at += 4) {
            rows.push_back(ReadNumber<std::uint32_t>(file, at));
        }
    }
    WordConverter converter(file, at, flags & PixelsAre565);
    for (const std::size_t row : rows)
        converter.ConvertRow(row);
    // Mapped files are read as if their images were packed, whatever their headers say.
    for (std::size_t packed = at; const auto& [offset, area] : stretches) {
        converter.ConvertPixels(packed, area);
        converter.ConvertPixels(offset, area);
        packed += area * 2;
    }
    file[0] ^= PixelsAre565;
}
