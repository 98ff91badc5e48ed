#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "creature/genome_files.h"
#include "support/temporary_folder.h"

// A gene whose data are numbers, for tests that grow something from a list of them.
struct NumberGene {
    GeneKind kind;
    std::vector<std::uint8_t> data;
    std::uint8_t stage = 0;
    std::uint8_t generation = 0;
};

inline std::string GetBytes(const std::vector<NumberGene>& genes) {
    std::string bytes;
    for (const NumberGene& gene : genes) {
        GeneText text{gene.kind, std::string(gene.data.begin(), gene.data.end())};
        text.stage = gene.stage;
        text.generation = gene.generation;
        bytes += text;
    }
    return bytes;
}

inline Genome MakeGenome(const std::vector<NumberGene>& genes, std::int32_t stage = 0) {
    const TemporaryFolder folder;
    folder.Write("test.gen", "dna3" + GetBytes(genes) + "gend");
    return Genome(folder.Path("test.gen"), 1, stage, 0, "test");
}
