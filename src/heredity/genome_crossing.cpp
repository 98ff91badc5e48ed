// How two genomes make a third. Each draw of chance has its place: the same parents and the same
// state of the generator give the same child.

#include <cmath>
#include <vector>

#include "foundation/error_message.h"
#include "foundation/player_settings.h"
#include "foundation/random.h"
#include "heredity/genome.h"

namespace {

// What the player's settings exempt from mutation.
struct MutationRules {
    bool keepVariants = ReadIntegerSetting("PreventVariantMutations") != 0;
    bool keepBodyGenus = ReadIntegerSetting("PreventCrossSpeciesAppearanceMutations") != 0;
    bool keepLobes = ReadIntegerSetting("PreventGorf") != 0;
    bool shiftChemicals = ReadIntegerSetting("UseOffsetChemicalMutations") != 0;
};

// Bytes near the beginning of a gene, as the bits of a word.
using GeneBytes = std::uint32_t;

constexpr GeneBytes DataBytes(std::initializer_list<int> places) {
    GeneBytes bytes = 0;
    for (const int place : places)
        bytes |= GeneBytes{1} << (GeneHeader::size + place);
    return bytes;
}

constexpr bool Contains(GeneBytes bytes, std::size_t place) {
    return place < 32 && (bytes >> place & 1);
}

GeneBytes BytesThatStay(GeneKind kind, const MutationRules& rules) {
    GeneBytes bytes = 1u << GeneHeader::flags;
    if (rules.keepVariants) bytes |= 1u << GeneHeader::variant;
    if (rules.keepBodyGenus && kind == Genes::appearance) bytes |= DataBytes({2});
    // The names of lobes, and the tissue by which others find one
    if (rules.keepLobes && kind == Genes::lobe) bytes |= DataBytes({0, 1, 2, 3, 16});
    if (rules.keepLobes && kind == Genes::tract) bytes |= DataBytes({2, 3, 4, 5, 12, 13, 14, 15});
    return bytes;
}

GeneBytes ChemicalNumbers(GeneKind kind) {
    if (kind == Genes::receptor || kind == Genes::emitter) return DataBytes({3});
    if (kind == Genes::reaction) return DataBytes({1, 3, 5, 7});
    if (kind == Genes::initialConcentration) return DataBytes({0});
    if (kind == Genes::neuroEmitter) return DataBytes({7, 9, 11, 13});
    if (kind == Genes::stimulus) return DataBytes({5, 7, 9, 11});
    return 0;
}

std::int32_t ToByte(float part) {
    return static_cast<std::int32_t>(part * 255 + 0.5f);
}

}  // namespace

class Genome::Crossing {
public:
    // A genome, and the gene in it that would be copied next.
    struct Parent {
        Parent(Genome& itsGenome, Mutation itsMutation) : genome(itsGenome), mutation(itsMutation) {
            for (std::size_t gene = genome.FindGene(0); gene != genome.end;
                 gene = genome.FindGene(gene + GeneHeader::size)) {
                genes.push_back(gene);
            }
            genes.push_back(genome.end);
        }

        bool IsAtEnd() const { return next + 1 == genes.size(); }
        std::uint8_t Get(GeneHeader::Place place) const { return genome.At(genes[next] + place); }
        // Type, subtype and id: what the same gene has in common in both parents.
        std::string_view GetKey() const { return GetKey(next); }
        std::string_view GetKey(std::size_t gene) const {
            return std::string_view(genome.genes).substr(genes[gene] + GeneHeader::type, 3);
        }
        // Goes to the first gene of this key. False, with the place unchanged, when there is none.
        bool Find(std::string_view key) {
            for (std::size_t gene = 0; gene + 1 < genes.size(); ++gene) {
                if (GetKey(gene) != key) continue;
                next = gene;
                return true;
            }
            return false;
        }

        Genome& genome;
        Mutation mutation;
        std::vector<std::size_t> genes;  // where they begin, and where the last one ends
        std::size_t next = 0;
    };

    Crossing(Parent& mother, Parent& father)
        : source(&mother),
          other(&father),
          longest(
              std::min(Genome::longest, mother.genome.genes.size() + father.genome.genes.size())) {}

    Genome Run() {
        child.genes.clear();
        child.genes.reserve(longest + longestGene + 4);
        if (RandomGenerator::Next() >> 31 == 0) std::swap(source, other);
        while (CopyRun()) {
            const std::string_view key = source->GetKey();
            if (!other->Find(key) || key == lastKey) continue;
            ++child.crossoverPoints;
            constexpr std::uint32_t oneIn81 = 0x329FFFF;
            if (RandomGenerator::Next() <= oneIn81 && !DeleteOrDouble()) break;
            std::swap(source, other);
        }
        child.end = child.genes.size();
        child.genes += "gend";
        return std::move(child);
    }

private:
    static constexpr std::size_t longestGene = 1024;

    // Some genes in a row from the same parent. False when the child is complete.
    bool CopyRun() {
        for (std::int32_t left = RandomGenerator::Below(91) + 10;; --left) {
            if (child.genes.size() >= longest || source->IsAtEnd()) return false;
            if (left == 0) return true;
            lastKey = source->GetKey();
            CopyGene();
        }
    }

    // A slip at a crossover point: the gene there gets lost, or the child has it from both parents.
    // False when nothing follows the lost one.
    bool DeleteOrDouble() {
        if (RandomGenerator::Next() >> 31) {
            if (other->Get(GeneHeader::flags) & GeneHeader::deletable) ++other->next;
            return !other->IsAtEnd();
        }
        if (source->Get(GeneHeader::flags) & GeneHeader::duplicable) {
            ++source->genome.genes[source->genes[source->next] + GeneHeader::generation];
            CopyGene();
        }
        return true;
    }

    void CopyGene() {
        const std::size_t begin = source->genes[source->next];
        const std::size_t length = source->genes[source->next + 1] - begin;
        if (length >= longestGene) {
            throw GenomeException(ErrorMessageHandler::Format(
                                      "genome_too_long_gene", 0, "Genome::CopyGene",
                                      static_cast<int>(length), static_cast<int>(longestGene)),
                                  0);
        }
        const std::size_t copy = child.genes.size();
        child.genes.append(source->genome.genes, begin, length);
        if (source->Get(GeneHeader::flags) & GeneHeader::isMutable) MutateGene(copy, length);
        ++source->next;
    }

    void MutateGene(std::size_t gene, std::size_t length) {
        const GeneKind kind{child.At(gene + GeneHeader::type),
                            child.At(gene + GeneHeader::subtype)};
        const GeneBytes stay = BytesThatStay(kind, rules);
        const GeneBytes chemicals = rules.shiftChemicals ? ChemicalNumbers(kind) : 0;
        const std::int32_t firmness = (256 - child.At(gene + GeneHeader::mutability)) * 4800 >> 8;
        const std::int32_t rarity = (256 - ToByte(source->mutation.chance)) * firmness / 256 + 1;
        for (std::size_t place = GeneHeader::stage; place < length; ++place) {
            if (Contains(stay, place)) continue;
            const auto roll = static_cast<std::int32_t>(RandomGenerator::Next() >> 17);
            if (roll * rarity <= 32767) MutateByte(gene + place, Contains(chemicals, place));
        }
    }

    // Small changes are the usual ones. Those of a chemical's number lead to its neighbours.
    void MutateByte(std::size_t place, bool isChemical) {
        const std::uint8_t before = child.At(place);
        const float part = static_cast<float>(RandomGenerator::Next() >> 16 & 0xFFFE) / 65535.0f;
        const float exponent = (1 - source->mutation.degree) * 127 + 1;
        const std::int32_t change = std::max(1, ToByte(std::pow(part, exponent)));
        std::int32_t after = before ^ change;
        if (isChemical && change <= 7) {
            const std::int32_t distance = change + RandomGenerator::Below(5);
            const bool down = RandomGenerator::Next() >> 31;
            after = std::clamp(before + (down ? -distance : distance), 0, 255);
        }
        if (after != before) ++child.pointMutations;
        child.genes[place] = static_cast<char>(after);
    }

    Parent* source;
    Parent* other;
    std::size_t longest;
    std::string_view lastKey;
    MutationRules rules;
    Genome child;
};

Genome Genome::Cross(Genome mother, Genome father, Mutation ofMother, Mutation ofFather) {
    Crossing::Parent first(mother, ofMother);
    Crossing::Parent second(father, ofFather);
    return Crossing(first, second).Run();
}
