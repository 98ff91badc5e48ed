#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/exception.h"
#include "foundation/file_path.h"

class GenomeStore;

// What a gene is about. Whoever reads a kind knows what its data mean.
struct GeneKind {
    std::uint8_t type = 0;
    std::uint8_t subtype = 0;

    bool operator==(const GeneKind&) const = default;
};
namespace Genes {
inline constexpr GeneKind lobe{0, 0}, tract{0, 2};
inline constexpr GeneKind receptor{1, 0}, emitter{1, 1}, reaction{1, 2}, halfLives{1, 3},
    initialConcentration{1, 4}, neuroEmitter{1, 5};
inline constexpr GeneKind stimulus{2, 0}, genus{2, 1}, appearance{2, 2}, pose{2, 3}, gait{2, 4},
    instinct{2, 5}, pigment{2, 6}, pigmentBleed{2, 7}, expression{2, 8};
inline constexpr GeneKind organ{3, 0};
}  // namespace Genes

// What stands before a gene's data, by its distance from the gene's beginning.
namespace GeneHeader {
enum Place : std::size_t {
    type = 4,
    subtype,
    id,
    generation,
    stage,  // of life, in which it takes effect
    flags,
    mutability,
    variant,  // 0 for all
    size
};
enum Flag : std::uint8_t {
    isMutable = 1,
    duplicable = 2,
    deletable = 4,
    maleOnly = 8,
    femaleOnly = 16,
    dormant = 32
};
}  // namespace GeneHeader

// Both also stand in the classifier of a creature: as its species, and as its genus.
namespace Sex {
inline constexpr std::int32_t male = 1, female = 2;
}
namespace Genera {
inline constexpr std::int32_t mirl = 1, vorrick = 2, taggot = 3, ambly = 4;
}

// How often and how far the genes of a parent change on their way to the child, from 0 to 1.
struct Mutation {
    float chance = 0;
    float degree = 0;
};

// What a creature inherits: a file of genes that is called by its moniker. Whoever reads it walks
// from one gene to the next, and meets only those that a creature of this sex, stage of life and
// variant expresses.
//
//     genome.Rewind();
//     while (genome.SeekGene(Genes::pose)) {
//         const int number = genome.ReadByte();
//         ...
//     }
//
// The file is "dna3", the genes, and "gend". A gene begins with "gene" and ends where the next one
// begins. It may come from a stranger and hold anything.
class Genome {
public:
    class GenomeException : public NumberedException {
    public:
        using NumberedException::NumberedException;
    };

    // Genes double now and then, so a line of creatures may have several times as many after years.
    // Nothing honest comes near this.
    static constexpr std::size_t longest = 1 << 20;

    Genome() = default;  // without genes
    // Throws a GenomeException when the file can't be read, or is none.
    Genome(const std::string& path, std::int32_t itsSex, std::int32_t stage,
           std::int32_t itsVariant, const std::string& itsMoniker);
    // The same for what was read from a file, to be crossed or copied.
    static Genome FromContent(const std::string& content, const std::string& moniker);
    // One without genes when the slot is empty.
    static Genome ConstructFromStoreSlot(const GenomeStore& store, std::int32_t slot,
                                         std::int32_t sex, std::int32_t stage,
                                         std::int32_t variant);

    // Where the file of a moniker is, or is to be. What can't be a plain file name has no file, and
    // an empty path.
    static FilePath FilePathFromMoniker(const std::string& moniker);
    static std::string FileNameFromMoniker(const std::string& moniker);
    // Throws when the file can't be written whole, and leaves none then.
    void Write(const std::string& path) const;

    // ---- Reading --------------------------------------------------------------------------------

    void Rewind() { cursor = 0; }
    // Goes to the data of the next gene of this kind. With anyStage, genes of other stages of life
    // count too; organ genes always do.
    bool SeekGene(GeneKind wanted, bool anyStage = false) {
        return SeekGeneBefore(wanted, {}, anyStage);
    }
    // The same, but stops before the next expressed gene of any of these kinds; then the next
    // search begins where this one did.
    bool SeekGeneBefore(GeneKind wanted, const std::vector<GeneKind>& stops, bool anyStage = false);
    // The next byte of the gene's data. Behind the last byte of the genome: 0.
    std::uint8_t ReadByte() { return cursor < end ? At(cursor++) : std::uint8_t{0}; }
    // How often the gene that was just found is the copy of a copy.
    std::uint8_t GetGeneration() const {
        return At(cursor - GeneHeader::size + GeneHeader::generation);
    }
    std::int32_t GetPlace() const { return static_cast<std::int32_t>(cursor); }
    void SetPlace(std::int32_t place) { cursor = static_cast<std::size_t>(place); }

    std::string moniker;
    std::int32_t sex = Sex::male;  // any other than the two expresses the genes of neither
    std::int32_t variant = 0;
    std::int32_t lifeStage = 0;

    // ---- Inheritance ----------------------------------------------------------------------------

    // A child, still without a moniker, that has each gene from one of its parents.
    static Genome Cross(Genome mother, Genome father, Mutation ofMother, Mutation ofFather);
    std::int32_t pointMutations = 0;  // while it was crossed
    std::int32_t crossoverPoints = 0;

    // The first gene tells the genus, counted from 0, and names the parents. In a strange genome it
    // may be shorter: the genus is 0 then, and the parents are forgotten.
    std::uint8_t GetGenus() const;
    void SetParents(std::string_view mother, std::string_view father);
    void ForgetParents();
    // Begins the history of a genome that was just made, and tells those of the others.
    void RecordOriginEvents(const std::string& moniker1, const std::string& moniker2,
                            std::int32_t event) const;

private:
    class Crossing;

    void TakeContent(const std::string& path);

    std::uint8_t At(std::size_t place) const { return static_cast<std::uint8_t>(genes[place]); }
    std::size_t FindGene(std::size_t from) const;
    bool IsExpressed(std::size_t gene, bool anyStage) const;
    std::size_t GetGenusSize() const;

    std::string genes = "gend";  // the file behind its first word
    std::size_t end = 0;         // where the end marker stands
    std::size_t cursor = 0;
};

// A gene that makes no sense. Whoever builds a brain leaves it out.
class GenomeInitFailedException : public BasicException {
public:
    GenomeInitFailedException(int reason, const std::string& name);
};
