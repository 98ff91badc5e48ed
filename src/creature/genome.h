#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/exception.h"
#include "foundation/file_path.h"

// How genes are sorted. The number of subtypes goes with every search: a larger one in a gene
// counts modulo it.
struct GeneKind {
    std::int32_t type = 0;
    std::int32_t subtype = 0;
    std::int32_t subtypeCount = 1;
};
namespace Genes {
inline constexpr GeneKind lobe{0, 0, 3}, tract{0, 2, 3};
inline constexpr GeneKind receptor{1, 0, 6}, emitter{1, 1, 6}, reaction{1, 2, 6},
    halfLives{1, 3, 6}, initialConcentration{1, 4, 6}, neuroEmitter{1, 5, 6};
inline constexpr GeneKind stimulus{2, 0, 9}, genus{2, 1, 9}, appearance{2, 2, 9}, pose{2, 3, 9},
    gait{2, 4, 9}, instinct{2, 5, 9}, pigment{2, 6, 9}, pigmentBleed{2, 7, 9}, expression{2, 8, 9};
inline constexpr GeneKind organ{3, 0, 1};
}  // namespace Genes

// What a creature inherits: a file of genes that is called by its moniker. Whoever reads it walks
// from one gene to the next, and meets only those that a creature of this sex, stage of life and
// variant expresses.
//
//     genome.Rewind();
//     while (genome.SeekGene(Genes::pose)) {
//         const int number = genome.ReadByte();
//         ...
//     }
class Genome {
public:
    class GenomeException : public BasicException {
    public:
        using BasicException::BasicException;
    };

    Genome() = default;  // without genes
    // Throws a GenomeException when the file can't be read, or is none.
    Genome(const std::string& path, std::int32_t itsSex, std::int32_t stage,
           std::int32_t itsVariant, const std::string& itsMoniker);

    // Where the file of a moniker is, or is to be. Throws for a moniker that is no plain file name.
    static FilePath FilePathFromMoniker(const std::string& moniker);
    static std::string FileNameFromMoniker(const std::string& moniker);
    void Write(const std::string& path) const;

    // ---- Reading --------------------------------------------------------------------------------

    void Rewind() { cursor = 0; }
    // Goes to the data of the next gene of this kind. With anyStage, genes of other stages of life
    // count too; organ genes always do.
    bool SeekGene(const GeneKind& wanted, bool anyStage = false);
    // The same, but stops before the next expressed gene of any of these kinds; then the next
    // search begins where this one did.
    bool SeekGeneBefore(const GeneKind& wanted, const std::vector<GeneKind>& stops,
                        bool anyStage = false);
    // The next byte of the gene's data. Behind the last byte of the genome: 0.
    std::uint8_t ReadByte() { return cursor < genes.size() ? genes[cursor++] : std::uint8_t{0}; }
    std::int32_t GetPlace() const { return static_cast<std::int32_t>(cursor); }
    void SetPlace(std::int32_t place) { cursor = static_cast<std::size_t>(place); }

    std::string moniker;
    std::int32_t sex = 1;  // 1 male, 2 female; any other expresses the genes of neither
    std::int32_t variant = 0;
    std::int32_t lifeStage = 0;
    std::int32_t pointMutations = 0;  // while it was crossed
    std::int32_t crossoverPoints = 0;

private:
    std::vector<std::uint8_t> genes;  // behind the file's first four bytes; ends with an end marker
    std::size_t cursor = 0;
};
