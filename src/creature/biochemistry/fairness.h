#pragma once

#include <cstdint>
#include <vector>

class Biochemistry;

// Genomes can evolve a chemistry that makes energy out of nothing, or in a circle, so that the
// creature never needs to eat. Where a game wants fairness, the analysis looks at a creature's
// chemistry as a network, whatever the amounts and rates, and suppresses what makes that possible.
namespace MetabolicFairness {

struct ChemicalAmount {
    std::int32_t chemical;
    float amount;
};

// What scripts are told about an operation that is suppressed. -1 stands for what it hasn't.
struct SuppressedOperation {
    enum Kind : std::int32_t { reaction, emitter, neuroemitterOutput };
    enum Reason : std::int32_t { fuelFree = 1, renewable = 2 };

    Kind kind = reaction;
    Reason reason = fuelFree;
    std::int32_t organ = -1;
    std::int32_t index = -1;
    std::int32_t output = -1;
    std::vector<ChemicalAmount> inputs, outputs;  // of a reaction
    std::int32_t sourceOrgan = -1;                // of an emitter
    std::int32_t sourceTissue = -1;
    std::int32_t sourceLocus = -1;
    std::int32_t chemical = 0;  // what an emitter or neuroemitter adds, and how much of it
    float gain = 0;
};

// Whether the world wants fairness now.
bool IsWanted();
// Marks the operations and lists them in the biochemistry; none when it isn't wanted.
void Analyse(Biochemistry& biochemistry);

}  // namespace MetabolicFairness
