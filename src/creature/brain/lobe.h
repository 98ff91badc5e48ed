#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "creature/brain/brain_component.h"
#include "creature/brain/state_table.h"

class BrainGene;

// Lobes go by four characters, the first one in the lowest byte.
constexpr std::uint32_t LobeToken(std::string_view text) {
    std::uint32_t token = 0;
    for (std::size_t i = 0; i < 4 && i < text.size(); ++i)
        token |= static_cast<std::uint32_t>(static_cast<unsigned char>(text[i])) << 8 * i;
    return token;
}
std::string LobeTokenText(std::uint32_t token);

// A grid of neurons. Between two updates others add to the neurons' inputs; an update gives each
// neuron its input and runs the lobe's rules for it, which may elect it the winner.
class Lobe : public BrainComponent {
public:
    static constexpr std::int32_t maxNeurons = 65025;

    Lobe() = default;
    // Throws GenomeInitFailedException for a lobe that can't be.
    explicit Lobe(BrainGene gene);
    PERSISTENT_MEMBERS(Lobe)

    void Update() override;
    void Trace() const override;
    void Initialise() override;

    // Neurons. Numbers outside the lobe are for the callers to check, but for those of AddInput.
    std::int32_t GetNeuronCount() const { return static_cast<std::int32_t>(inputs.size()); }
    bool HasNeuron(std::int32_t neuron) const { return neuron >= 0 && neuron < GetNeuronCount(); }
    float& State(std::int32_t neuron, int state) { return states.At(neuron, state); }
    float State(std::int32_t neuron, int state) const { return states.At(neuron, state); }
    StateTable& GetStates() { return states; }
    float GetInput(std::int32_t neuron) const { return inputs[neuron]; }
    void AddInput(std::int32_t neuron, float amount) {
        if (HasNeuron(neuron)) inputs[neuron] += amount;
    }
    // The spare neuron, which won the last update; the first one when none did.
    std::int32_t GetWinner() const { return winner; }

    std::uint32_t token = 0;
    std::int32_t tissue = 0;  // by which chemistry and instincts name the lobe
    // How to show it
    std::int32_t x = 0;
    std::int32_t y = 0;
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::int32_t red = 0;
    std::int32_t green = 0;
    std::int32_t blue = 0;

private:
    void MakeNeurons(std::int32_t count);
    template <class Record>
    void DescribeNeurons(Record& r);

    // One row more than there are neurons: while an update has no winner yet, that row stands for
    // it.
    StateTable states;
    std::vector<float> inputs;
    std::int32_t winner = 0;
};
