#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

#include "foundation/exception.h"
#include "foundation/file_path.h"
#include "foundation/persistent_object.h"

class GenomeStore;

// What a gene is about. Whoever reads a kind knows what its data mean.
struct GeneKind {
    std::uint8_t type = 0;
    std::uint8_t subtype = 0;

    bool operator==(const GeneKind&) const = default;
};

namespace Gene {
inline constexpr GeneKind lobe{0, 0};
inline constexpr GeneKind tract{0, 2};
inline constexpr GeneKind receptor{1, 0};
inline constexpr GeneKind emitter{1, 1};
inline constexpr GeneKind reaction{1, 2};
inline constexpr GeneKind halfLives{1, 3};
inline constexpr GeneKind initialConcentration{1, 4};
inline constexpr GeneKind neuroemitter{1, 5};
inline constexpr GeneKind stimulus{2, 0};
inline constexpr GeneKind genus{2, 1};
inline constexpr GeneKind appearance{2, 2};
inline constexpr GeneKind pose{2, 3};
inline constexpr GeneKind gait{2, 4};
inline constexpr GeneKind instinct{2, 5};
inline constexpr GeneKind pigment{2, 6};
inline constexpr GeneKind pigmentBleed{2, 7};
inline constexpr GeneKind facialExpression{2, 8};
inline constexpr GeneKind organ{3, 0};

// Where the parts of its header stand, behind the marker "gene".
enum Place : std::size_t {
    type = 4,
    subtype,
    id,
    generation,
    stage,  // of life, when it takes effect
    flags,
    mutability,
    variant,  // 0 for all
    data
};

enum Flag : std::uint8_t {
    isMutable = 1,
    duplicable = 2,
    deletable = 4,
    maleOnly = 8,
    femaleOnly = 16,
    dormant = 32
};
}  // namespace Gene

// How often and how far the genes of a parent change on their way to the child, from 0 to 1.
struct Mutation {
    float chance = 0;
    float degree = 0;
};

// What a creature inherits: a file of genes, named after the creature's moniker.
//
// The file is "dna3", the genes, and "gend". A gene ends where the next one begins. Readers look
// for one kind of gene after the other, from the first on, and read its data from the cursor. They
// see only what a creature of that sex, life stage and variant shows.
class Genome : public PersistentObject {
public:
    class GenomeException : public NumberedException {
    public:
        using NumberedException::NumberedException;
    };

    Genome() = default;  // has no genes
    Genome(const std::string& path, std::int32_t sex, std::uint8_t lifeStage, std::int32_t variant,
           std::string moniker);
    // One without genes when the slot is empty.
    static Genome ConstructFromStoreSlot(const GenomeStore& store, std::int32_t slot,
                                         std::int32_t sex, std::uint8_t lifeStage,
                                         std::int32_t variant);
    // Throws when the file can't be written whole, and leaves none then.
    void WriteFile(const std::string& path) const;
    // Archives hold only monikers, so there is nothing more to save.
    const char* GetClassName() const override { return "Genome"; }

    // A moniker may come from a stranger. One that can't be a file's name has no file.
    static FilePath FilePathFromMoniker(const std::string& moniker);
    // Where the file is, or where a new one belongs. Empty when there is no moniker.
    static std::string FileNameFromMoniker(const std::string& moniker);

    // ---- Reading --------------------------------------------------------------------------------

    void Rewind() { cursor = 0; }
    // Goes on to the data of the next gene of this kind. False when there is none, or when a gene
    // of one of the kinds in `stops` comes first: then the cursor is where it was.
    bool SeekGene(GeneKind kind, std::initializer_list<GeneKind> stops = {}, bool anyStage = false);
    std::uint8_t ReadByte() { return cursor < end ? At(cursor++) : 0; }
    // Readers may go back to where they have been.
    std::size_t GetCursor() const { return cursor; }
    void SetCursor(std::size_t place) { cursor = place; }

    std::string moniker;
    std::int32_t sex = 1;  // 1 male, 2 female
    std::int32_t variant = 0;
    std::uint8_t lifeStage = 0;

    // ---- Inheritance ----------------------------------------------------------------------------

    // Makes a child, still without a moniker, that has each gene from one of its parents.
    static Genome Cross(Genome mother, Genome father, Mutation ofMother, Mutation ofFather);
    std::int32_t pointMutations = 0;
    std::int32_t crossoverPoints = 0;

    // Begins the history of a genome that was just made, and tells in those of the others.
    void RecordOriginEvents(const std::string& moniker1, const std::string& moniker2,
                            std::int32_t type) const;

    // The first gene tells the genus and names the parents. Genomes from strangers may lack it, or
    // have a shorter one: their genus is 0, and they can't remember their parents.
    std::uint8_t GetGenus() const;
    void SetParents(std::string_view mother, std::string_view father);
    void ForgetParents();

private:
    class Crossing;

    std::uint8_t At(std::size_t place) const { return static_cast<std::uint8_t>(genes[place]); }
    std::size_t FindGene(std::size_t from) const;
    bool IsShown(std::size_t gene, bool anyStage) const;
    std::size_t GetGenusSize() const;

    std::string genes = "gend";  // the file without its first word
    std::size_t end = 0;         // where the end marker stands
    std::size_t cursor = 0;
};

// A gene that makes no sense. Whoever builds a brain leaves it out.
class GenomeInitFailedException : public BasicException {
public:
    GenomeInitFailedException(int reason, const std::string& name);
};
