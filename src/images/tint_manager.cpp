#include "images/tint_manager.h"

#include <algorithm>
#include <numeric>

#include "images/pixel.h"

namespace {

constexpr size_t TableSize = 65536;

}  // namespace

void TintManager::BuildTintTable(int16_t red, int16_t green, int16_t blue, uint8_t rotation,
                                 uint8_t swap) {
    const TintParams wanted = MakeTintParams(red, green, blue, rotation, swap);
    if (wanted == params) return;
    params = wanted;
    if (params.IsNeutral() && table.empty()) return;
    // The entries that a format of 15 bits doesn't reach stay as they are.
    if (table.empty() || params.IsNeutral()) {
        table.resize(TableSize);
        std::iota(table.begin(), table.end(), uint16_t{0});
    }
    if (params.IsNeutral()) return;
    const bool wide = GetDisplayPixelFormat() == RGB565;
    const int32_t greens = wide ? 64 : 32;
    uint16_t* entry = table.data();
    for (int32_t r = 0; r < 32; ++r) {
        for (int32_t g = 0; g < greens; ++g) {
            for (int32_t b = 0; b < 32; ++b) {
                const Colour c =
                    TintColour(params, {Widen5(r), wide ? Widen6(g) : Widen5(g), Widen5(b)});
                const uint16_t packed =
                    wide ? PackRGB565(c.red, c.green, c.blue) : PackRGB555(c.red, c.green, c.blue);
                *entry++ = std::max<uint16_t>(packed, 1);
            }
        }
    }
    table[0] = 0;
}

template <class Record>
void TintManager::Describe(Record& r) {
    int32_t layout = 1;
    r.Int(layout);
    if constexpr (Record::Reading()) {
        // The second layout also held the table, which follows from the five values.
        if (layout == 2) {
            uint8_t skipped = 0;
            for (int32_t left = r.Archive().ReadCount(4 * TableSize); left > 0; --left) {
                r.Archive().ReadBytes(&skipped, 1);
            }
        } else if (layout != 1) {
            throw VivarionsArchive::Exception("Unknown tint layout in archive");
        }
    }
    uint8_t red = static_cast<uint8_t>(params.red), green = static_cast<uint8_t>(params.green),
            blue = static_cast<uint8_t>(params.blue), rotation = params.rotation,
            swap = params.swap;
    r.Byte(red);
    r.Byte(green);
    r.Byte(blue);
    r.Byte(rotation);
    r.Byte(swap);
    if constexpr (Record::Reading()) BuildTintTable(red, green, blue, rotation, swap);
}
PERSISTENT_RECORD(TintManager)
