#pragma once

#include <cstdint>
#include <string>

#include "heredity/genome.h"

// A gene in words: what it is, and what its header says beyond the usual.
struct GeneText {
    GeneKind kind;
    std::string data = {};
    std::uint8_t id = 0;
    std::uint8_t stage = 0;
    std::uint8_t flags = 0;
    std::uint8_t mutability = 0;
    std::uint8_t variant = 0;
    std::uint8_t generation = 0;

    operator std::string() const {
        std::string gene = "gene";
        for (const std::uint8_t byte :
             {kind.type, kind.subtype, id, generation, stage, flags, mutability, variant}) {
            gene += static_cast<char>(byte);
        }
        return gene + data;
    }
};

// Begins a genome: the genus, and no parents.
inline std::string GenusGene(std::uint8_t genus) {
    return GeneText{Genes::genus, static_cast<char>(genus) + std::string(64, '\0')};
}
