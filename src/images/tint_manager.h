#pragma once

#include <cstdint>
#include <vector>

#include "foundation/persistent_object.h"
#include "foundation/record.h"
#include "images/draw_options.h"

// One tint: five values, 128 meaning no change, and the table that it gives every 16-bit pixel its
// new value by. Agents, body parts, fonts and the world's list of tints each keep their own.
class TintManager : public PersistentObject {
public:
    PERSISTENT_MEMBERS(TintManager)

    void BuildTintTable(std::int16_t red, std::int16_t green, std::int16_t blue,
                        std::uint8_t rotation, std::uint8_t swap);
    const TintParams& GetParams() const { return params; }
    bool IsNeutral() const { return params.IsNeutral(); }
    // Empty, which leaves pixels as they are, or 65536 entries. 0 stays 0, and nothing else
    // becomes it.
    const std::vector<std::uint16_t>& GetTable() const { return table; }

private:
    TintParams params;
    std::vector<std::uint16_t> table;
};
