#pragma once

#include <cstdint>

#include "heredity/genome.h"

// The data of a gene that the brain reads, from wherever the genome stands. Behind the end of the
// genome it goes on with zeros.
class BrainGene {
public:
    explicit BrainGene(Genome& source) : genome(source) {}

    std::uint8_t ReadByte() { return genome.ReadByte(); }
    // Two bytes, the higher one first
    std::int32_t ReadShort() {
        const std::int32_t high = ReadByte();
        return high << 8 | ReadByte();
    }
    std::uint32_t ReadToken() {
        std::uint32_t token = 0;
        for (int shift = 0; shift < 32; shift += 8)
            token |= std::uint32_t{ReadByte()} << shift;
        return token;
    }
    void Skip(int count) {
        while (count-- > 0)
            ReadByte();
    }

private:
    Genome& genome;
};
