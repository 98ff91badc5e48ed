#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "foundation/archive.h"

// Where a script's loops and subroutines begin, and how often they still run. Most scripts are in
// one loop: its numbers lie in the machine itself, so that a tick of very many agents has no other
// piece of memory to fetch for them.
class IntegerStack {
public:
    bool IsEmpty() const { return size == 0; }
    std::size_t GetSize() const { return size; }
    // Counted from the top, which is 0. There must be so many.
    std::int32_t& Peek(std::size_t depth = 0) {
        const std::size_t place = size - 1 - depth;
        return place < inner.size() ? inner[place] : outer[place - inner.size()];
    }
    void Push(std::int32_t value) {
        if (size < inner.size()) {
            inner[size] = value;
        } else {
            PushOuter(value);
        }
        ++size;
    }
    void Drop(std::size_t count = 1) {
        // Calls nothing, so that the end of a loop has no registers to keep.
        if (size > inner.size())
            outer.erase(outer.end() - std::ptrdiff_t(std::min(outer.size(), count)), outer.end());
        size -= count;
    }

    void Write(VivarionsArchive& archive) {
        archive.WriteInt(static_cast<std::int32_t>(size));
        for (std::size_t depth = size; depth-- > 0;)
            archive.WriteInt(Peek(depth));
    }
    void Read(VivarionsArchive& archive) {
        Drop(size);
        for (std::int32_t left = archive.ReadCount(); left > 0; --left)
            Push(archive.ReadInt());
    }

private:
    // Apart, for the commands that come here most often have no need of it.
    [[gnu::noinline]] void PushOuter(std::int32_t value) { outer.push_back(value); }

    std::size_t size = 0;
    std::array<std::int32_t, 4> inner;
    std::vector<std::int32_t> outer;
};
