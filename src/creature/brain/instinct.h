#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "creature/brain/brain_reports.h"
#include "foundation/record.h"

class Brain;
class BrainGene;

// A lesson that is inherited: in this situation, doing this changes that drive by so much. A
// dreaming creature learns it as if it had happened.
class Instinct : public PersistentObject {
public:
    static constexpr const char* noLobe = "****";

    struct Input {
        std::int32_t neuron = 0;  // in the lobe "verb", the number of an action's script
        std::string lobeToken = noLobe;

        // The neuron that a replay excites; -1 for none.
        std::int32_t GetNeuron() const;
    };

    Instinct() = default;
    Instinct(BrainGene gene, Brain& owner);
    PERSISTENT_MEMBERS(Instinct)

    InstinctReport GetDetails() const;

    Brain* brain = nullptr;
    std::array<Input, 3> inputs;
    std::int32_t decision = -1;  // the neuron to reward; -1 for an action that has none
    std::int32_t drive = 0;
    float amount = 0;
};

// The decision that an action's script carries out; -1 for none.
std::int32_t ActionScriptToNeuron(std::int32_t script);
