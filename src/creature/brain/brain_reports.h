#pragma once

#include <array>
#include <cstdint>
#include <string>

// What the brain tells the creature's monitor.

// An instinct that was dreamt, or waits to be.
struct InstinctReport {
    struct Input {
        std::string lobe;         // "****" for none
        std::int32_t stored = 0;  // as the gene has it: for verbs, the number of a script
        std::int32_t neuron = -1;
    };

    std::array<Input, 3> inputs;
    std::int32_t decision = -1;
    std::int32_t drive = 0;
    float amount = 0;
    bool rewarded = false;
    std::int32_t decisionWinner = -1;
    std::int32_t stillQueued = 0;
};

// What one of a tract's two reinforcements changed in one update.
struct ReinforcementReport {
    struct Change {
        std::int32_t dendrite = 0;
        std::int32_t source = 0;
        std::int32_t destination = 0;
        float sourceActivity = 0;
        float before = 0;
        float after = 0;
    };

    std::int32_t tract = 0;
    std::int32_t setting = 0;
    std::int32_t chemical = 0;
    float concentration = 0;  // at the last change
    float threshold = 0;
    float rate = 0;
    std::int32_t changeCount = 0;
    float changeSum = 0;
    // Those with the most active sources, the most active first.
    std::int32_t listed = 0;
    std::array<Change, 8> changes{};
};
