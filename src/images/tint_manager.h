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

    void BuildTintTable(int16_t red, int16_t green, int16_t blue, uint8_t rotation, uint8_t swap);
    const TintParams& GetParams() const { return params; }
    bool IsNeutral() const { return params.IsNeutral(); }
    // Empty, which leaves pixels as they are, or 65536 entries. 0 stays 0, and nothing else
    // becomes it.
    const std::vector<uint16_t>& GetTable() const { return table; }

private:
    TintParams params;
    std::vector<uint16_t> table;
};
