#include "foundation/md5.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace {

// The integer parts of 4294967296 times the sines of 1 to 64.
std::array<std::uint32_t, 64> MakeSines() {
    std::array<std::uint32_t, 64> sines{};
    for (std::size_t i = 0; i < sines.size(); ++i) {
        sines[i] = static_cast<std::uint32_t>(
            std::floor(4294967296.0 * std::fabs(std::sin(static_cast<double>(i + 1)))));
    }
    return sines;
}

constexpr int rotations[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

}  // namespace

void Md5::AddBlock(const unsigned char* block) {
    static const std::array<std::uint32_t, 64> sines = MakeSines();
    std::array<std::uint32_t, 16> words;
    std::memcpy(words.data(), block, sizeof words);
    auto [a, b, c, d] = state;
    for (std::uint32_t i = 0; i < 64; ++i) {
        std::uint32_t mix;
        std::uint32_t word;
        if (i < 16) {
            mix = (b & c) | (~b & d);
            word = i;
        } else if (i < 32) {
            mix = (d & b) | (~d & c);
            word = 5 * i + 1;
        } else if (i < 48) {
            mix = b ^ c ^ d;
            word = 3 * i + 5;
        } else {
            mix = c ^ (b | ~d);
            word = 7 * i;
        }
        const std::uint32_t sum = a + mix + sines[i] + words[word % 16];
        a = d;
        d = c;
        c = b;
        b += std::rotl(sum, rotations[i / 16][i % 4]);
    }
    state = {state[0] + a, state[1] + b, state[2] + c, state[3] + d};
}

void Md5::Add(const void* data, std::size_t size) {
    const auto* bytes = static_cast<const unsigned char*>(data);
    while (size != 0) {
        const std::size_t used = length % buffer.size();
        const std::size_t part = std::min(size, buffer.size() - used);
        std::memcpy(buffer.data() + used, bytes, part);
        length += part;
        bytes += part;
        size -= part;
        if (length % buffer.size() == 0) AddBlock(buffer.data());
    }
}

std::array<std::uint32_t, 4> Md5::Finish() {
    const std::uint64_t bits = length * 8;
    const unsigned char end = 0x80;
    Add(&end, 1);
    const unsigned char zero = 0;
    while (length % buffer.size() != 56)
        Add(&zero, 1);
    AddValue(bits);
    return state;
}
