#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

// Reads the data of a brain gene from its start. A gene that ends too early goes on with zeros.
class GeneBytes {
public:
    explicit GeneBytes(std::span<const std::uint8_t> data) : bytes(data) {}

    std::uint8_t Byte() {
        if (bytes.empty()) return 0;
        const std::uint8_t byte = bytes.front();
        bytes = bytes.subspan(1);
        return byte;
    }
    // Two bytes, the higher one first
    std::int32_t Short() {
        const std::int32_t high = Byte();
        return high << 8 | Byte();
    }
    std::uint32_t Token() {
        std::uint32_t token = 0;
        for (int shift = 0; shift < 32; shift += 8)
            token |= std::uint32_t{Byte()} << shift;
        return token;
    }
    void Skip(int count) {
        while (count-- > 0)
            Byte();
    }

private:
    std::span<const std::uint8_t> bytes;
};
