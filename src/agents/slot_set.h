#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <vector>

// Some of the places of a long list: a bit for each.
class SlotSet {
public:
    static constexpr std::size_t none = SIZE_MAX;

    void Insert(std::size_t slot) {
        if (slot / 64 >= words.size()) words.resize(slot / 64 + 1);
        words[slot / 64] |= Bit(slot);
    }
    void Erase(std::size_t slot) {
        if (slot / 64 < words.size()) words[slot / 64] &= ~Bit(slot);
    }
    bool Contains(std::size_t slot) const {
        return slot / 64 < words.size() && (words[slot / 64] & Bit(slot)) != 0;
    }
    // The highest one below that place.
    std::size_t FindBelow(std::size_t end) const {
        std::size_t word = end / 64;
        std::uint64_t rest = word < words.size() ? words[word] & (Bit(end) - 1) : 0;
        if (word > words.size()) word = words.size();
        while (rest == 0) {
            if (word == 0) return none;
            rest = words[--word];
        }
        return word * 64 + 63 - static_cast<std::size_t>(std::countl_zero(rest));
    }

private:
    static std::uint64_t Bit(std::size_t slot) { return std::uint64_t{1} << slot % 64; }

    std::vector<std::uint64_t> words;
};
