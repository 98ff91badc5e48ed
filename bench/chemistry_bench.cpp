// What the chemistry of creatures costs.

#include <benchmark/benchmark.h>

#include <memory>

#include "creature/biochemistry/biochemistry.h"
#include "creature/genes.h"
#include "creature/lone_creature.h"

namespace {

constexpr int organCount = 16;
constexpr int operationsOfOrgan = 19;

// Every organ ticks at every update, has energy, and all that it holds has something to do. Some
// receptors set the rates of reactions, which is the dearest they can do.
std::vector<NumberGene> MakeBusyGenes() {
    const auto byte = [](int value) { return static_cast<std::uint8_t>(value); };
    std::vector<NumberGene> genes{{Genes::halfLives, std::vector<std::uint8_t>(256, 200)}};
    for (int chemical = 1; chemical < 256; ++chemical)
        genes.push_back(
            {Genes::initialConcentration, {byte(chemical), byte(100 + chemical % 100)}});
    int chemical = 40;
    const auto next = [&] { return byte(chemical = 40 + (chemical - 39) % 80); };
    for (int organ = 0; organ < organCount; ++organ) {
        if (organ > 0) genes.push_back({Genes::organ, {255, 0, 128, 0, 0}});
        genes.push_back({Genes::receptor, {2, 0, 0, 35, 0, 255, 255, 0}});
        genes.push_back({Genes::reaction, {1, 36, 1, 0, 1, 35, 1, 0, 0}});
        for (int i = 0; i < (operationsOfOrgan - 2) / 3; ++i) {
            genes.push_back({Genes::reaction, {1, next(), 2, next(), 1, next(), 2, next(), 60}});
            if (i == 0) genes.push_back({Genes::receptor, {3, 0, 0, next(), 0, 100, 50, 0}});
            genes.push_back(
                {Genes::receptor, {1, 1, byte((organ * 5 + i) % 32), next(), 9, 0, 99, 0}});
            genes.push_back({Genes::emitter, {1, 1, byte(i), next(), 0, 1, 2, 0}});
        }
    }
    return genes;
}

// Doesn't grow old, however long it is measured.
struct Living {
    explicit Living(const std::vector<NumberGene>& genes) {
        chemistry.SetInterfaces(creature.agent, creature);
        Genome genome = MakeGenome(genes);
        chemistry.ReadFromGenome(genome);
    }
    void Update() {
        chemistry.Update();
        for (const auto& organ : chemistry.organs)
            organ->longTermLifeForce = organ->shortTermLifeForce = organ->initialLifeForce;
    }
    LoneCreature creature;
    Biochemistry chemistry;
};

void ChemistryUpdate(benchmark::State& state) {
    const std::vector<NumberGene> genes = MakeBusyGenes();
    std::vector<std::unique_ptr<Living>> creatures;
    for (int i = 0; i < state.range(0); ++i)
        creatures.push_back(std::make_unique<Living>(genes));
    for (auto _ : state) {
        for (const auto& creature : creatures)
            creature->Update();
    }
    state.counters["us_each"] =
        benchmark::Counter(static_cast<double>(state.iterations() * state.range(0)) * 1e-6,
                           benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK(ChemistryUpdate)->Arg(1)->Arg(100)->Arg(1000);

}  // namespace
