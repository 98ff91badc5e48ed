#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <memory>

#include "creature/brain/sv_rule.h"

// The states of a lobe's neurons or a tract's dendrites. They lie state by state, since a rule uses
// few of the eight, and never move, since the chemistry points at them.
class StateTable {
public:
    StateTable() = default;
    explicit StateTable(std::size_t itemCount)
        : stride(itemCount), floats(new float[SVRule::states * itemCount + overhang]()) {}

    float* GetColumn(std::size_t state) { return floats.get() + state * stride; }
    const float* GetColumn(std::size_t state) const { return floats.get() + state * stride; }
    float& At(std::size_t item, std::size_t state) { return GetColumn(state)[item]; }
    float At(std::size_t item, std::size_t state) const { return GetColumn(state)[item]; }
    std::size_t GetStride() const { return stride; }

    void Clear(std::size_t item) {
        for (std::size_t state = 0; state < SVRule::states; ++state)
            At(item, state) = 0;
    }
    // For what was read from a file: a value that is no number might never go away. What strangers
    // have written lies between -1 and 1 besides, as nearly all that a brain makes itself.
    void DropNonsense(bool isForeign) {
        for (std::size_t i = 0; i < SVRule::states * stride; ++i) {
            if (!std::isfinite(floats[i])) floats[i] = 0;
            if (isForeign) floats[i] = std::clamp(floats[i], -1.0f, 1.0f);
        }
    }

private:
    // Rules handle four items at a time, also where fewer are left.
    static constexpr std::size_t overhang = 3;

    std::size_t stride = 0;
    std::unique_ptr<float[]> floats;
};
