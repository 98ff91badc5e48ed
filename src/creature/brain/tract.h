#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "creature/brain/brain_component.h"
#include "creature/brain/brain_reports.h"
#include "creature/brain/rule_program.h"
#include "creature/brain/state_table.h"

class BrainGene;
class Lobe;

// The dendrites that lead from one lobe to another, and learn. An update runs the tract's rules for
// each of them, lets chemicals strengthen or weaken those that lead to active neurons, and may move
// the weakest ones to where more goes on.
class Tract : public BrainComponent {
public:
    static constexpr std::int32_t maxDendrites = 65025;

    struct End {
        // How many neurons of the lobe take part
        std::int32_t GetSize() const;

        Lobe* lobe = nullptr;
        std::int32_t first = 0;       // neuron
        std::int32_t last = 0;        // may lie beyond the lobe's end
        std::int32_t count = 0;       // dendrites of each neuron
        std::int32_t stateIndex = 0;  // the state that draws migrating dendrites here
    };
    // By the places of the neurons in their lobes. The dendrite's states stand apart.
    struct Dendrite {
        bool operator==(const Dendrite&) const = default;

        std::uint16_t source;
        std::uint16_t destination;
    };

    // Reads the parameters of migration from the catalogue, and throws when they aren't there.
    Tract();
    // Throws GenomeInitFailedException for a tract that can't be.
    Tract(BrainGene gene, const std::vector<Lobe*>& lobes);
    PERSISTENT_MEMBERS(Tract)

    void Update() override;
    void Trace() const override;
    void Initialise() override;

    const std::vector<Dendrite>& GetDendrites() const { return dendrites; }
    StateTable& GetStates() { return states; }

    std::string name;
    End source;
    End destination;
    bool migrates = false;
    bool randomCount = false;  // of dendrites, where they migrate
    TractLearning learning;

private:
    // Neighbouring dendrites whose rules can run at once: they lead to neighbouring neurons.
    struct Bundle {
        std::uint16_t first;
        std::uint16_t size;
        Dendrite leads;  // the first, so that an update needs no look at the dendrites
        bool sameSource;
    };

    // Wiring
    void Wire();
    void WireInTurn();
    void WireAtRandom();
    void AddDendrite(std::int32_t sourcePlace, std::int32_t destinationPlace);
    void FindBundles();

    // Migration
    void Migrate();
    void LeadTo(std::uint16_t target);
    void NoteWeakness(std::uint16_t dendrite);

    // Reinforcement, and what a monitor hears of it: one report for each setting.
    using Reports = std::optional<std::array<ReinforcementReport, 2>>;
    void Reinforce(std::size_t first, std::size_t count, Reports& reports);
    void RecordReinforcement(ReinforcementReport& report, const ReinforcementDetails& setting,
                             std::size_t dendrite, float before) const;
    void SendReports(Reports& reports) const;

    void InitialiseDendrites(std::size_t first, std::size_t last);
    template <class Record>
    void DescribeEnd(Record& r, End& end);
    template <class Record>
    void DescribeDendrites(Record& r);
    template <class Record>
    void DescribeWeakList(Record& r);

    std::vector<Dendrite> dendrites;
    StateTable states;
    std::vector<Bundle> bundles;
    std::vector<std::uint16_t> weakList;  // the weakest dendrites of the last update, weakest first
    std::uint8_t weakListSize = 0;
    std::uint8_t weakStateIndex = 0;
};
