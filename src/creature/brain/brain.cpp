#include "creature/brain/brain.h"

#include <algorithm>
#include <utility>

#include "creature/biochemistry/biochemistry.h"
#include "creature/brain/brain_gene.h"
#include "creature/monitor.h"
#include "foundation/catalogue.h"
#include "foundation/log.h"
#include "foundation/numbers.h"

Brain::Brain()
    : dreamChemical(ToInt32(Catalogue::Instance().Get("Brain Parameters", 0))),
      dreamStartChemical(ToInt32(Catalogue::Instance().Get("Brain Parameters", 1))) {}

void Brain::SetInterfaces(AgentFacultyInterface& itsAgent, CreatureFacultyInterface& itsCreature) {
    Faculty::SetInterfaces(itsAgent, itsCreature);
    SetChemicals(itsCreature.GetBiochemistry().levels.data());
}

// ---- Thinking -----------------------------------------------------------------------------------

void Brain::Update() {
    if (dreaming) {
        Dream();
    } else {
        UpdateComponents();
    }
}

void Brain::UpdateComponents() {
    BrainMonitorSink* const outer = std::exchange(BrainComponent::listener, monitor);
    for (const auto& component : components)
        component->Update();
    BrainComponent::listener = outer;
}

// It is asked for some lobe dozens of times in each tick, so it doesn't go to each of them to look.
Lobe& Brain::GetLobeFromToken(std::uint32_t token) {
    static Lobe nowhere;
    if (tokens.size() != lobes.size()) {
        tokens.clear();
        for (const Lobe* lobe : lobes)
            tokens.push_back(lobe->token);
    }
    const auto place = static_cast<std::size_t>(std::ranges::find(tokens, token) - tokens.begin());
    return place < lobes.size() ? *lobes[place] : nowhere;
}

float* Brain::GetLocusAddress(const LocusName& name) {
    constexpr std::int32_t lociOfNeuron = 4;
    if (name.organ != LocusName::brain || name.locus < 0) return nullptr;
    const auto found = std::find_if(lobes.rbegin(), lobes.rend(),
                                    [&](Lobe* lobe) { return lobe->tissue == name.tissue; });
    const std::int32_t neuron = name.locus / lociOfNeuron;
    if (found == lobes.rend() || !(*found)->HasNeuron(neuron)) return nullptr;
    return &(*found)->State(neuron, name.locus % lociOfNeuron);
}

void Brain::SetChemicals(float* concentrations) {
    chemicals = concentrations;
    for (const auto& component : components)
        component->chemicals = concentrations;
}

// ---- Growing ------------------------------------------------------------------------------------

void Brain::ReadFromGenome(Genome& genome) {
    ReadLobes(genome);
    ReadTracts(genome);
    SortComponents();
    SetChemicals(chemicals);
    for (const auto& component : components)
        component->Initialise();

    genome.Rewind();
    while (genome.SeekGene(Genes::instinct))
        AddInstinct(std::make_unique<Instinct>(BrainGene(genome), *this));
}

namespace {

// Builds a component for each gene of a kind and leaves out those that make no sense, and all that
// follow once the brain is full.
template <class Component, class Build>
void ReadComponents(const Brain& brain, Genome& genome, GeneKind kind,
                    std::vector<Component*>& known,
                    std::vector<std::unique_ptr<BrainComponent>>& components, Build build) {
    genome.Rewind();
    while (known.size() < Brain::maxLobes && genome.SeekGene(kind)) {
        if (brain.CountParts() >= Brain::maxParts) {
            FlightRecorder::Log(FlightRecorder::Always,
                                "The brain of %s is full: it has %zu %s, and the genes for more "
                                "are left out",
                                genome.moniker.c_str(), known.size(),
                                kind == Genes::lobe ? "lobes" : "tracts");
            return;
        }
        try {
            std::unique_ptr<Component> component = build();
            component->id = known.empty() ? 0 : known.back()->id + 1;
            known.push_back(component.get());
            components.push_back(std::move(component));
        } catch (const GenomeInitFailedException&) {
        }
    }
}

}  // namespace

void Brain::ReadLobes(Genome& genome) {
    ReadComponents(*this, genome, Genes::lobe, lobes, components, [&] {
        auto lobe = std::make_unique<Lobe>(BrainGene(genome));
        if (lobe->token == LobeToken("driv")) {
            knowledge.resize(lobe->GetNeuronCount());
            for (Knowledge& known : knowledge)
                known.attention = known.decision = -1;
        }
        return lobe;
    });
}

void Brain::ReadTracts(Genome& genome) {
    ReadComponents(*this, genome, Genes::tract, tracts, components,
                   [&] { return std::make_unique<Tract>(BrainGene(genome), lobes); });
}

namespace {

using Place = std::vector<std::unique_ptr<BrainComponent>>::iterator;

void SortByTime(Place first, Place last) {
    const auto time = [](const Place& place) { return (*place)->updateTime; };
    while (last - first > 16) {
        const std::int32_t a = time(first);
        const std::int32_t b = time(first + (last - first) / 2);
        const std::int32_t c = time(last - 1);
        const std::int32_t pivot = std::max(std::min(a, b), std::min(std::max(a, b), c));
        Place low = first;
        for (Place high = last;; ++low) {
            while (time(low) < pivot)
                ++low;
            do {
                --high;
            } while (time(high) > pivot);
            if (high <= low) break;
            std::iter_swap(low, high);
        }
        if (low - first < last - low) {
            SortByTime(first, low);
            first = low;
        } else {
            SortByTime(low, last);
            last = low;
        }
    }
    for (Place place = first; place != last; ++place) {
        const auto isLater = [&](const auto& other) {
            return other->updateTime > (*place)->updateTime;
        };
        std::rotate(std::find_if(first, place, isLater), place, place + 1);
    }
}

}  // namespace

// A stable sort would be simpler, but the order among equals decides how a creature thinks: it has
// to stay the one that its parents were bred with.
void Brain::SortComponents() {
    SortByTime(components.begin(), components.end());
}

std::size_t Brain::CountParts() const {
    std::size_t count = 0;
    for (const Lobe* lobe : lobes)
        count += static_cast<std::size_t>(lobe->GetNeuronCount());
    for (const Tract* tract : tracts)
        count += tract->GetDendrites().size();
    return count;
}

void Brain::AddInstinct(std::unique_ptr<Instinct> instinct) {
    if (instincts.size() < maxInstincts) instincts.push_back(std::move(instinct));
}

// ---- Archive ------------------------------------------------------------------------------------

template <class Record>
void Brain::Describe(Record& r) {
    DescribeFaculty(r);
    const auto refer = [](Record& each, auto*& part) { each.Others(part); };
    const auto own = [](Record& each, auto& part) { each.Own(part); };
    r.List(lobes, refer);
    r.List(tracts, refer);
    r.List(components, own);
    r.Int(dreaming);
    r.List(instincts, own);
    r.Int(knowledgePosition);
    if constexpr (Record::Reading()) {
        CheckParts();
        // Only strangers are turned away: a world keeps those who live in it.
        constexpr std::size_t most = maxParts + Lobe::maxNeurons;
        if (r.Archive().GetExportMode() == VivarionsArchive::ExportMode::CutOut &&
            CountParts() > most) {
            throw VivarionsArchive::Exception("A brain in the archive is too large to live");
        }
    }
    r.List(knowledge, [](Record& each, Knowledge& known) {
        each.Int(known.attention);
        each.Int(known.decision);
        each.Float(known.strength);
    });
    r.Since(ArchiveVersion::BrainSwitch).Int(enabled);
}
PERSISTENT_RECORD(Brain)

// A damaged archive may hold parts of another creature's brain, which would go with it.
void Brain::CheckParts() const {
    const auto isOwn = [&](const BrainComponent* part) {
        return part && std::ranges::find(components, part, &std::unique_ptr<BrainComponent>::get) !=
                           components.end();
    };
    const bool whole =
        std::ranges::all_of(components, [&](const auto& part) { return part != nullptr; }) &&
        std::ranges::all_of(lobes, isOwn) && std::ranges::all_of(tracts, isOwn) &&
        std::ranges::all_of(tracts,
                            [&](const Tract* tract) {
                                return isOwn(tract->source.lobe) && isOwn(tract->destination.lobe);
                            }) &&
        std::ranges::all_of(
            instincts, [&](const auto& instinct) { return instinct && instinct->brain == this; });
    if (!whole)
        throw VivarionsArchive::Exception("A brain in the archive has parts that aren't its");
}
