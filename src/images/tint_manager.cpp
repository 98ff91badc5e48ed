#include "images/tint_manager.h"

#include <algorithm>
#include <numeric>

#include "images/pixel.h"

namespace {

constexpr std::size_t TableSize = 65536;

static_assert(displayPixelFormat == RGB565);

// One entry for each colour of the format. The tint is a copy because the compiler then knows that
// the table doesn't overlap it, and turns many colours at once.
template <bool Forwards>
void FillTable(TintParams tint, std::vector<std::uint16_t>& table) {
    std::uint16_t blues[32];
    for (std::int32_t b = 0; b < 32; ++b)
        blues[b] = ShiftChannel(Widen5(b), tint.blueOffset);
    std::uint16_t* entry = table.data();
    for (std::int32_t r = 0; r < 32; ++r) {
        const std::uint16_t red = ShiftChannel(Widen5(r), tint.redOffset);
        for (std::int32_t g = 0; g < 64; ++g, entry += 32) {
            const std::uint16_t green = ShiftChannel(Widen6(g), tint.greenOffset);
            for (std::int32_t b = 0; b < 32; ++b) {
                const Colour c = TurnColour<Forwards>(tint, red, green, blues[b]);
                entry[b] = std::max<std::uint16_t>(PackRGB565(c.red, c.green, c.blue), 1);
            }
        }
    }
}

}  // namespace

void TintManager::BuildTintTable(std::int16_t red, std::int16_t green, std::int16_t blue,
                                 std::uint8_t rotation, std::uint8_t swap) {
    const TintParams wanted = MakeTintParams(red, green, blue, rotation, swap);
    if (wanted == params) return;
    params = wanted;
    if (params.IsNeutral() && table.empty()) return;
    table.resize(TableSize);
    if (params.IsNeutral()) {
        std::iota(table.begin(), table.end(), std::uint16_t{0});
        return;
    }
    params.rotation >= 128 ? FillTable<true>(params, table) : FillTable<false>(params, table);
    table[0] = 0;
}

template <class Record>
void TintManager::Describe(Record& r) {
    std::int32_t layout = 1;
    r.Int(layout);
    if constexpr (Record::Reading()) {
        // The second layout also held the table, which follows from the five values.
        if (layout == 2) {
            std::uint8_t skipped = 0;
            for (std::int32_t left = r.Archive().ReadCount(4 * TableSize); left > 0; --left) {
                r.Archive().ReadBytes(&skipped, 1);
            }
        } else if (layout != 1) {
            throw VivarionsArchive::Exception("Unknown tint layout in archive");
        }
    }
    std::uint8_t red = static_cast<std::uint8_t>(params.red),
                 green = static_cast<std::uint8_t>(params.green),
                 blue = static_cast<std::uint8_t>(params.blue), rotation = params.rotation,
                 swap = params.swap;
    r.Byte(red);
    r.Byte(green);
    r.Byte(blue);
    r.Byte(rotation);
    r.Byte(swap);
    if constexpr (Record::Reading()) BuildTintTable(red, green, blue, rotation, swap);
}
PERSISTENT_RECORD(TintManager)
