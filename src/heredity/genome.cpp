#include "heredity/genome.h"

#include <algorithm>
#include <array>
#include <fstream>

#include "foundation/error_message.h"
#include "heredity/genome_store.h"
#include "heredity/history.h"
#include "platform/paths.h"
#include "platform/system_files.h"
#include "world/world.h"

namespace {

constexpr std::string_view magic = "dna3";
constexpr std::string_view geneMarker = "gene";
constexpr std::string_view endMarker = "gend";

// Bytes of the first gene: the genus, and then the parents.
constexpr std::size_t parentSize = 32;
constexpr std::size_t motherPlace = 1;
constexpr std::size_t fatherPlace = motherPlace + parentSize;

[[noreturn]] void Fail(const char* tag, int index, const char* context, const std::string& path) {
    throw Genome::GenomeException(ErrorMessageHandler::Format(tag, index, context, path), index);
}

// Headers may hold any byte: mutations can make numbers that mean nothing.
GeneKind KindOf(std::uint8_t type, std::uint8_t subtype) {
    constexpr std::array<std::uint8_t, 4> subtypes{3, 6, 9, 1};
    type &= 3;
    return {type, static_cast<std::uint8_t>(subtype % subtypes[type])};
}

}  // namespace

Genome::Genome(const std::string& path, std::int32_t itsSex, std::int32_t stage,
               std::int32_t itsVariant, const std::string& itsMoniker)
    : moniker(itsMoniker), sex(itsSex), variant(itsVariant), lifeStage(stage) {
    constexpr const char* context = "Genome::Genome";
    if (!FileExists(path) || !ReadWholeFile(path, genes)) Fail("genome_error", 0, context, path);
    TakeContent(path);
}

Genome Genome::FromContent(const std::string& content, const std::string& moniker) {
    Genome genome;
    genome.moniker = moniker;
    genome.genes = content;
    genome.TakeContent(moniker);
    return genome;
}

void Genome::TakeContent(const std::string& path) {
    // Each birth reads all genes, and each clone copies them. The last ones of a child may lie a
    // little behind the limit.
    if (!genes.starts_with(magic) || genes.size() > 2 * longest)
        Fail("genome_old_dna", 0, "Genome::Genome", path);
    genes.erase(0, magic.size());
    end = genes.find(endMarker);
    if (end == std::string::npos) {
        end = genes.size();
        genes += endMarker;
    }
    // Genomes that came without an end once got so many zeros before it. With them the last gene is
    // too long for a child.
    constexpr std::size_t padding = 1020;
    if (end >= padding && genes.find_first_not_of('\0', end - padding) == end) {
        end -= padding;
        genes.erase(end, padding);
    }
}

Genome Genome::ConstructFromStoreSlot(const GenomeStore& store, std::int32_t slot, std::int32_t sex,
                                      std::int32_t stage, std::int32_t variant) {
    const std::string& moniker = store.GetSlot(slot);
    if (moniker.empty()) return {};
    return {FileNameFromMoniker(moniker), sex, stage, variant, moniker};
}

// The path is the one on the disk: nobody looks for it in other letters.
void Genome::Write(const std::string& path) const {
    std::ofstream file = OpenOutput(path);
    const bool isOpen = file.is_open();
    file << magic << genes;
    file.close();
    if (file) return;
    if (isOpen) DeleteOneFile(path);
    Fail("genome_error", 2, "Genome::Write", path);
}

FilePath Genome::FilePathFromMoniker(const std::string& moniker) {
    const std::string name = moniker + ".gen";
    constexpr const char* noFile = "..";
    return {IsPlainName(name) ? name : noFile, DirectoryKind::Genetics};
}

std::string Genome::FileNameFromMoniker(const std::string& moniker) {
    std::string path;
    if (!moniker.empty()) FilePathFromMoniker(moniker).FindFile(path, true);
    return path;
}

// ---- Reading ------------------------------------------------------------------------------------

// The end when there is no further gene, or only half of one.
std::size_t Genome::FindGene(std::size_t from) const {
    const std::size_t gene = std::string_view(genes).substr(0, end).find(geneMarker, from);
    return gene != std::string::npos && gene + GeneHeader::size <= end ? gene : end;
}

bool Genome::IsExpressed(std::size_t gene, bool anyStage) const {
    const std::uint8_t flags = At(gene + GeneHeader::flags);
    if (flags & GeneHeader::dormant) return false;
    const std::uint8_t stage = At(gene + GeneHeader::stage);
    if (!anyStage && (stage < 8 ? stage : stage % 7) != lifeStage) return false;
    const std::uint8_t itsVariant = At(gene + GeneHeader::variant) % 9;
    if (itsVariant != 0 && itsVariant != variant) return false;
    return (flags & (GeneHeader::maleOnly | GeneHeader::femaleOnly)) == 0 ||
           (flags & GeneHeader::maleOnly && sex == Sex::male) ||
           (flags & GeneHeader::femaleOnly && sex == Sex::female);
}

bool Genome::SeekGeneBefore(GeneKind wanted, const std::vector<GeneKind>& stops, bool anyStage) {
    const std::size_t start = cursor;
    while (true) {
        const std::size_t gene = FindGene(cursor);
        if (gene == end) {
            cursor = end;
            return false;
        }
        cursor = gene + GeneHeader::size;
        const GeneKind kind = KindOf(At(gene + GeneHeader::type), At(gene + GeneHeader::subtype));
        // A creature has its organs from the first stage on.
        if (!IsExpressed(gene, anyStage || kind == Genes::organ)) continue;
        if (std::find(stops.begin(), stops.end(), kind) != stops.end()) {
            cursor = start;
            return false;
        }
        if (kind == wanted) return true;
    }
}

// ---- The first gene -----------------------------------------------------------------------------

std::size_t Genome::GetGenusSize() const {
    return FindGene(0) == 0 && end > 0 ? FindGene(GeneHeader::size) - GeneHeader::size : 0;
}

std::uint8_t Genome::GetGenus() const {
    return GetGenusSize() > 0 ? At(GeneHeader::size) : 0;
}

void Genome::SetParents(std::string_view mother, std::string_view father) {
    if (GetGenusSize() < fatherPlace + parentSize) return;
    std::size_t place = GeneHeader::size + motherPlace;
    for (const std::string_view parent : {mother, father}) {
        std::string name(parent);
        name.resize(parentSize);
        genes.replace(place, parentSize, name);
        place += parentSize;
    }
}

// Their first letters are enough.
void Genome::ForgetParents() {
    if (GetGenusSize() < fatherPlace + parentSize) return;
    genes[GeneHeader::size + motherPlace] = '\0';
    genes[GeneHeader::size + fatherPlace] = '\0';
}

void Genome::RecordOriginEvents(const std::string& moniker1, const std::string& moniker2,
                                std::int32_t event) const {
    HistoryStore& histories = World::Current()->GetHistories();
    CreatureHistory& history = histories.GetCreatureHistory(moniker);
    history.genus = GetGenus();
    history.pointMutations = pointMutations;
    history.crossoverPoints = crossoverPoints;
    history.AddEvent(event, moniker1, moniker2);
    if (event == LifeEvent::cloned)
        histories.GetCreatureHistory(moniker1).AddEvent(LifeEvent::cloneSource, moniker, {});
    if (event == LifeEvent::conceived) {
        histories.GetCreatureHistory(moniker1).AddEvent(LifeEvent::becamePregnant, moniker,
                                                        moniker2);
        histories.GetCreatureHistory(moniker2).AddEvent(LifeEvent::impregnated, moniker, moniker1);
    }
}

// ---- Mistakes in genes --------------------------------------------------------------------------

GenomeInitFailedException::GenomeInitFailedException(int reason, const std::string& name)
    : BasicException(ErrorMessageHandler::Format("genome_error", 3, "GenomeInitFailedException",
                                                 Catalogue::Instance().Get("genome_error", reason),
                                                 name)) {}
