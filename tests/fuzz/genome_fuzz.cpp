/*
 * Splits the input into two genomes, loads each through a file, crosses them and reads the genes
 * of the first and of the child. A BasicException at any step ends the run normally.
 */
#include <stdlib.h>
#include <unistd.h>

#include <cstdint>
#include <fstream>
#include <string>

#include "foundation/catalogue.h"
#include "foundation/random.h"
#include "heredity/genome.h"

// Reads a stranger's genome as faculties do, and crosses it with another: the file is cut at the
// first "|".

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    Catalogue::Instance().AddDir(SOURCE_DIR "/content/starter/Catalogue", "en");
    return 0;
}

namespace {

Genome Load(const std::string& content) {
    static const std::string path = "/dev/shm/vivarions-fuzz-" + std::to_string(getpid()) + ".gen";
    // The temporary stream closes at the end of this statement, so the content is written out
    // before the genome opens the file. The second genome overwrites the first one's file.
    std::ofstream(path, std::ios::binary) << content;
    return {path, 1, 0, 1, "stranger"};
}

void ReadAll(Genome& genome) {
    using namespace Genes;
    for (const GeneKind kind : {lobe, receptor, emitter, halfLives, stimulus, instinct, organ}) {
        genome.Rewind();
        while (genome.SeekGeneBefore(kind, {reaction})) {
            for (int i = 0; i < 300; ++i)
                genome.ReadByte();
        }
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string input(reinterpret_cast<const char*>(data), size);
    // "ab|cd" gives "ab" and "cd"; without a bar the second genome is just "dna3".
    const std::size_t cut = std::min(input.find('|'), input.size());
    try {
        Genome first = Load("dna3" + input.substr(0, cut));
        Genome second = Load("dna3" + input.substr(std::min(cut + 1, input.size())));
        ReadAll(first);
        // Seeding from the size makes a repeated input cross the same way.
        RandomGenerator::Seed(static_cast<std::uint32_t>(size));
        Genome child = Genome::Cross(first, second, {1, 1}, {0.5f, 0.5f});
        child.SetParents("mother", "father");
        ReadAll(child);
        child.ForgetParents();
    } catch (const BasicException&) {
    }
    return 0;
}
