#pragma once

#include <cstdint>

// The memory of the graphics card, in bytes; 0 where the system doesn't tell.
struct VideoMemory {
    std::uint64_t capacity = 0;
    std::uint64_t budget = 0;
    std::uint64_t usage = 0;
    bool exact = false;    // it is the card that draws, not a guess
    bool unified = false;  // it is the system's own memory

    // Exact only where there is a single card.
    static VideoMemory Query();
};
