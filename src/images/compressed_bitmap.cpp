#include <algorithm>

#include "images/bitmap.h"
#include "images/pixel.h"
#include "images/tint_manager.h"

namespace {

constexpr std::size_t LongestRun = 32767;

}

void CompressedBitmap::AttachRuns(Runs theirs) {
    ownWords.clear();
    runs = std::move(theirs);
    Changed();
}

void CompressedBitmap::SetRuns(std::vector<std::uint16_t> words,
                               std::vector<std::uint32_t> rowStarts) {
    ownWords = std::move(words);
    runs = {ownWords, std::move(rowStarts)};
    Changed();
}

std::span<const std::uint16_t> CompressedBitmap::GetRow(std::int32_t y) const {
    const auto row = static_cast<std::size_t>(y);
    if (y < 0 || row >= runs.rowStarts.size() || runs.rowStarts[row] >= runs.words.size())
        return {};
    return runs.words.subspan(runs.rowStarts[row]);
}

template <class Paint>
void CompressedBitmap::WalkRow(std::int32_t y, Paint paint) const {
    const auto end = static_cast<std::size_t>(width);
    std::span<const std::uint16_t> row = GetRow(y);
    // No sound row is longer, but a damaged one may hold any number of empty runs.
    row = row.first(std::min(row.size(), 4 * end + 1));
    std::size_t x = 0;
    for (std::size_t at = 0; at < row.size() && row[at] != 0 && x < end;) {
        const std::uint16_t tag = row[at++];
        const std::size_t length = tag / 2;
        if (tag % 2 != 0) {
            const std::size_t here = std::min({length, end - x, row.size() - at});
            paint(x, &row[at], here);
            at += length;
        }
        x += length;
    }
}

void CompressedBitmap::OwnRuns() {
    if (!ownWords.empty()) return;
    std::vector<std::uint16_t> words;
    std::vector<std::uint32_t> rowStarts;
    for (std::int32_t y = 0; y < height; ++y) {
        rowStarts.push_back(static_cast<std::uint32_t>(words.size()));
        std::size_t painted = 0;
        WalkRow(y, [&](std::size_t x, const std::uint16_t* first, std::size_t count) {
            if (count == 0) return;
            for (std::size_t gap = x - painted; gap > 0;) {
                const std::size_t length = std::min(gap, LongestRun);
                words.push_back(static_cast<std::uint16_t>(length * 2));
                gap -= length;
            }
            words.push_back(static_cast<std::uint16_t>(count * 2 + 1));
            words.insert(words.end(), first, first + count);
            painted = x + count;
        });
        words.push_back(0);
    }
    words.push_back(0);
    SetRuns(std::move(words), std::move(rowStarts));
}

bool CompressedBitmap::IsTransparentAt(std::int32_t x, std::int32_t y) {
    if (!IsInside(x, y)) return true;
    bool opaque = false;
    const auto column = static_cast<std::size_t>(x);
    WalkRow(y, [&](std::size_t start, const std::uint16_t*, std::size_t count) {
        opaque |= column >= start && column - start < count;
    });
    return !opaque;
}

bool CompressedBitmap::GetRGBA(std::uint32_t* out, const TintParams* tint) {
    if (tint && tint->IsNeutral()) tint = nullptr;
    if (runs.words.empty()) return false;
    for (std::int32_t y = 0; y < height; ++y, out += width) {
        WalkRow(y, [&](std::size_t x, const std::uint16_t* first, std::size_t count) {
            std::transform(first, first + count, out + x, [&](std::uint16_t pixel) {
                const Colour c = Unpack565(pixel);
                return PackRGBA(tint ? TintColour(*tint, c) : c);
            });
        });
    }
    return true;
}

template <class Change>
void CompressedBitmap::ChangePixels(Change change) {
    OwnRuns();
    std::uint16_t* const first = ownWords.data();
    for (std::int32_t y = 0; y < height; ++y) {
        WalkRow(y, [&](std::size_t, const std::uint16_t* pixels, std::size_t count) {
            std::uint16_t* own = first + (pixels - first);
            std::transform(own, own + count, own, change);
        });
    }
    Changed();
}

void CompressedBitmap::ApplyTint(const TintManager& tint) {
    const auto& table = tint.GetTable();
    if (table.empty()) {
        Changed();
    } else {
        ChangePixels([&](std::uint16_t pixel) { return table[pixel]; });
    }
}

void CompressedBitmap::ConvertPixelFormat(std::int32_t from, std::int32_t to) {
    if (from == RGB565 && to == RGB555) ChangePixels(Convert565To555);
    if (from == RGB555 && to == RGB565) ChangePixels(Convert555To565);
}

void CompressedBitmap::CopyFrom(Bitmap& source) {
    Bitmap::CopyFrom(source);
    auto* compressed = dynamic_cast<CompressedBitmap*>(&source);
    if (!compressed || compressed == this) return;
    AttachRuns(compressed->runs);
    OwnRuns();
}
