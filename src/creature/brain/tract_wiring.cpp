// Where a tract's dendrites lead: at first, by its gene, and later, when they migrate.

#include <algorithm>

#include "creature/brain/lobe.h"
#include "creature/brain/tract.h"
#include "foundation/random.h"
#include "heredity/genome.h"

namespace {

// A draw has no more results than these, however many there are to choose from.
constexpr std::int32_t mostDrawn = 32768;

// Keeps a short list of the best, best first, and behind its equals whoever came later.
template <class Better>
void Enlist(std::vector<std::uint16_t>& list, std::size_t most, std::uint16_t entrant,
            Better better) {
    if (list.size() >= most && !better(entrant, list.back())) return;
    const auto isWorse = [&](std::uint16_t other) { return better(entrant, other); };
    list.insert(std::ranges::find_if(list, isWorse), entrant);
    if (list.size() > most) list.pop_back();
}

}  // namespace

void Tract::Wire() {
    if (source.count == 0 && destination.count == 0) throw GenomeInitFailedException(8, name);
    if (migrates) {
        if (source.count != 0 && destination.count != 0) throw GenomeInitFailedException(9, name);
        WireAtRandom();
    } else {
        if (source.count == 0 || destination.count == 0) throw GenomeInitFailedException(10, name);
        WireInTurn();
    }
    states = StateTable(dendrites.size());
    FindBundles();
}

// Both ends go round their neurons, each staying at one for as many dendrites as the other end's
// neurons have, until they meet where they began.
void Tract::WireInTurn() {
    const std::int32_t sources = source.GetSize();
    const std::int32_t destinations = destination.GetSize();
    std::int32_t from = 0;
    std::int32_t to = 0;
    bool moved = false;
    while (dendrites.size() < maxDendrites && !(moved && from == 0 && to == 0)) {
        AddDendrite(from, to);
        const auto made = static_cast<std::int32_t>(dendrites.size());
        if (made % source.count == 0) to = (to + 1) % destinations;
        if (made % destination.count == 0) from = (from + 1) % sources;
        moved = moved || made % source.count == 0 || made % destination.count == 0;
    }
}

// Each neuron of the end that has a count gets dendrites to different neurons of the other end.
void Tract::WireAtRandom() {
    const bool forward = source.count != 0;
    End& from = forward ? source : destination;
    const std::int32_t partners = (forward ? destination : source).GetSize();
    from.count = std::min(from.count, partners);
    std::vector<std::int32_t> lastPartnerOf(partners, -1);
    for (std::int32_t neuron = 0; neuron < from.GetSize(); ++neuron) {
        std::int32_t left = randomCount ? RandomGenerator::Below(from.count) + 1 : from.count;
        left =
            std::min({left, mostDrawn, maxDendrites - static_cast<std::int32_t>(dendrites.size())});
        for (; left > 0; --left) {
            std::int32_t partner = 0;
            do {
                partner = RandomGenerator::Below(partners);
            } while (lastPartnerOf[partner] == neuron);
            lastPartnerOf[partner] = neuron;
            forward ? AddDendrite(neuron, partner) : AddDendrite(partner, neuron);
        }
    }
}

void Tract::AddDendrite(std::int32_t sourcePlace, std::int32_t destinationPlace) {
    dendrites.push_back({static_cast<std::uint16_t>(source.first + sourcePlace),
                         static_cast<std::uint16_t>(destination.first + destinationPlace)});
}

void Tract::FindBundles() {
    bundles.clear();
    if (migrates || source.lobe == destination.lobe) return;
    for (std::size_t i = 0; i < dendrites.size(); ++i) {
        const Dendrite& dendrite = dendrites[i];
        if (!bundles.empty()) {
            Bundle& bundle = bundles.back();
            const Dendrite& last = dendrites[i - 1];
            const bool sameSource = dendrite.source == last.source;
            if (dendrite.destination == last.destination + 1 &&
                (sameSource || dendrite.source == last.source + 1) &&
                (bundle.size == 1 || bundle.sameSource == sameSource)) {
                bundle.sameSource = sameSource;
                ++bundle.size;
                continue;
            }
        }
        bundles.push_back({static_cast<std::uint16_t>(i), 1, dendrite, false});
    }
    // Small ones are faster one by one.
    if (dendrites.size() < 8 * bundles.size()) bundles.clear();
}

// The weakest dendrites go to lead from the most active source neurons to the most active neuron.
void Tract::Migrate() {
    std::int32_t target = -1;
    float highest = 0;
    for (std::int32_t i = destination.first; i < destination.first + destination.GetSize(); ++i) {
        const float activity = destination.lobe->State(i, destination.stateIndex);
        if (!(activity > highest)) continue;
        highest = activity;
        target = i;
    }
    if (target >= 0) LeadTo(static_cast<std::uint16_t>(target));
    weakList.clear();
}

void Tract::LeadTo(std::uint16_t target) {
    const float* const activity = source.lobe->GetStates().GetColumn(source.stateIndex);
    const float* const strength = states.GetColumn(weakStateIndex);
    std::vector<std::uint16_t> candidates;
    for (std::int32_t i = source.first; i < source.first + source.GetSize(); ++i) {
        Enlist(candidates, weakList.size(), static_cast<std::uint16_t>(i),
               [&](std::uint16_t a, std::uint16_t b) { return activity[a] > activity[b]; });
    }
    for (const std::uint16_t candidate : candidates) {
        const auto weak = std::ranges::find_if(weakList, [&](std::uint16_t dendrite) {
            return strength[dendrite] < activity[candidate];
        });
        const Dendrite wanted{candidate, target};
        if (!(activity[candidate] > 0) || weak == weakList.end() ||
            std::ranges::find(dendrites, wanted) != dendrites.end()) {
            continue;
        }
        dendrites[*weak] = wanted;
        InitialiseDendrites(*weak, *weak + 1);
        weakList.erase(weak);
    }
}

void Tract::NoteWeakness(std::uint16_t dendrite) {
    const float* const strength = states.GetColumn(weakStateIndex);
    Enlist(weakList, weakListSize, dendrite,
           [&](std::uint16_t a, std::uint16_t b) { return strength[a] < strength[b]; });
}
