#pragma once

#include <array>
#include <cstddef>
#include <memory>

#include "script/vexo_var.h"

// OV00 to OV99 of an agent. Most agents use only the first few: the others get their memory when
// somebody reaches for one. None of them ever moves.
class ObjectVariables {
public:
    static constexpr std::size_t size() { return count; }
    VEXOVar& operator[](std::size_t number) {
        return number < first.size() ? first[number] : GetOther(number);
    }
    const VEXOVar& operator[](std::size_t number) const;
    void Clear();  // to 0

    void Write(VivarionsArchive& archive);
    // So many of them, which are 0 before.
    void Read(VivarionsArchive& archive, std::size_t stored);

private:
    static constexpr std::size_t count = 100;
    static constexpr std::size_t firstCount = 16;
    using Others = std::array<VEXOVar, count - firstCount>;

    VEXOVar& GetOther(std::size_t number);

    std::array<VEXOVar, firstCount> first;
    std::unique_ptr<Others> others;
};
