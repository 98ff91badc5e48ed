#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "foundation/agent_handle.h"

// The numbered stimuli that the engine itself sends or looks at. What each does to a creature
// stands in the creature's own table; scripts send the others.
namespace Stimuli {
enum : std::int32_t {
    heardNonsense = 9,
    heardHand = 10,
    heardCreature = 11,
    wasPraised = 40,
    wasBlamed = 42,
    firstWay = 48,   // to a smell; one for each way
    firstPeak = 55,  // of a smell; one for each of those that are chemicals
    firstMeal = 77,
    lastMeal = 81
};
}

// Something that happens to a creature: it is patted, it eats, it hears a sentence.
struct Stimulus {
    enum Delivery : std::int32_t { nobody = -1, hearing = 0, seeing = 1, touching = 2, target = 3 };
    enum Feature : std::uint8_t {
        scalesInputs = 1,     // together with the next but one: strength counts for noun and verb
        reachesSleepers = 4,  // at half strength
        hasVerb = 8,          // and is about the agent that it comes from
        isPlainChemical = 16  // and the next three bits, for each chemical: teaches nothing
    };

    // What a creature's own table says of a numbered stimulus.
    template <class Record>
    void Describe(Record& record);

    std::int32_t stimulusNumber = -1;  // a row of the creature's own table; -1: a sentence
    std::int32_t deliveryMode = nobody;
    std::int32_t scriptNumber = -1;  // the event whose script sends it
    AgentHandle from;
    AgentHandle to;  // for the last mode
    // What the brain hears. Above 1 it has no choice.
    float nounStim = 0;
    float verbStim = 0;
    std::int32_t nounId = -1;  // the category of agents that it is about
    std::int32_t verbId = -1;
    std::string sentence;
    bool isReply = false;
    std::uint8_t features = 0;
    std::array<std::int32_t, 4> chemical{};
    std::array<float, 4> amount{};
    float strength = 1;
    bool noLearning = false;
};

// Hands it to all creatures that can receive it. Who hears something depends on his own range.
void DeliverStimulus(const Stimulus& stimulus);

// Genes and scripts count chemicals from that of the first drive on, and behind the last one from 1
// on; 255 is none.
std::int32_t ChemicalFromGeneByte(std::int32_t number);
