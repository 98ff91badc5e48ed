#pragma once

#include <cstdint>

// The computer's memory, in bytes.
struct MemoryFigures {
    std::uint64_t total = 0;
    std::uint64_t available = 0;
    std::uint64_t totalWithSwap = 0;
    std::uint64_t availableWithSwap = 0;
    std::uint64_t addresses = 0;  // that this process may use
    std::uint64_t freeAddresses = 0;

    int GetLoadPercent() const {
        return total == 0 ? 0 : static_cast<int>((total - available) * 100 / total);
    }
};

// All zeros where the system doesn't tell.
MemoryFigures GetMemoryFigures();

// Call it before anything else. Memory that the program frees then stays with it: lists that grow
// and saves of large worlds would else get theirs from the system again each time, which takes
// longer than filling it. The first 128 MiB come in large pages: in a virtual machine, the
// game starts in two thirds of the time.
void KeepFreedMemory();
