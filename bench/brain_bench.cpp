// Brains: one large one by the ways in which its rules can run, many small ones in turn, their
// memory, and saving them.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <array>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "creature/brain/brain.h"
#include "creature/brain_genes.h"
#include "support/temporary_folder.h"

namespace {

using namespace BrainGenes;

std::unique_ptr<Brain> Grow(const std::string& genes) {
    static const TemporaryFolder folder;
    folder.Write("a.gen", "dna3" + genes + "gend");
    Genome genome(folder.Path("a.gen"), 1, 0, 0, "a");
    auto brain = std::make_unique<Brain>();
    static std::array<float, 256> chemicals{};
    brain->SetChemicals(chemicals.data());
    brain->ReadFromGenome(genome);
    return brain;
}

// Learning rules: one that runs through for each dendrite, and one that most leave early, since
// only those learn that lead to the winner.
const Rule learnAlways = {{Op::Multiply, D(0)},     {Op::AddAndStore, N(1)}, {Op::Load, I(0)},
                          {Op::Subtract, N(0)},     {Op::Multiply, .1},      {Op::SetTendRate, .95},
                          {Op::TendAndStore, D(0)}, {Op::Learn, .01}};
const Rule learnForWinner = {{Op::Multiply, D(0)},   {Op::AddAndStore, N(1)},
                             {Op::StopIfZero, N(2)}, {Op::StopIfZero, I(3)},
                             {Op::Load, I(3)},       {Op::Multiply, -1.0},
                             {Op::SetTendRate, .7},  {Op::TendAndStore, D(0)}};

// 1,000 neurons and 20,000 dendrites, wired in turn, so that neighbours can be updated together, or
// at random.
std::string LargeBrain(const Rule& learn, bool together) {
    const Rule compete = {
        {Op::Add, N(1)}, {Op::Store, N(0)}, {Op::Clear, N(1)}, {Op::Clear, N(2)}, {Op::Compete}};
    std::string genes;
    for (int i = 0; i < 10; ++i)
        genes += LobeText{"lob" + std::to_string(i), 1, 100, i, compete};
    for (const auto& [source, destination] : {std::pair("lob0", "lob5"), {"lob1", "lob6"}}) {
        genes += TractText{source, destination, 2,        together ? 1 : 100, together ? 100 : 0,
                           learn,  {},          !together};
    }
    return genes;
}

void Think(Brain& brain, int i) {
    for (Lobe* lobe : brain.GetLobes())
        lobe->AddInput(i % lobe->GetNeuronCount(), 0.7f);
    brain.Update();
}

void UpdateLargeBrain(benchmark::State& state) {
    const auto brain =
        Grow(LargeBrain(state.range(0) ? learnAlways : learnForWinner, state.range(1)));
    std::size_t dendrites = 0;
    for (const Tract* tract : brain->GetTracts())
        dendrites += tract->GetDendrites().size();
    int i = 0;
    for (auto _ : state)
        Think(*brain, ++i);
    state.counters["ns each dendrite"] =
        benchmark::Counter(static_cast<double>(dendrites * state.iterations()) / 1e9,
                           benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

// One update of each of so many creatures.
void UpdateCreatures(benchmark::State& state) {
    std::vector<std::unique_ptr<Brain>> brains;
    for (int i = 0; i < state.range(0); ++i)
        brains.push_back(Grow(WholeBrain()));
    int i = 0;
    for (auto _ : state) {
        ++i;
        for (const auto& brain : brains)
            Think(*brain, i);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void KeepBrain(benchmark::State& state) {
    const std::string genes = state.range(0) ? LargeBrain(learnForWinner, true) : WholeBrain();
    Grow(genes);
    double used = 0;
    double needed = 0;
    for (auto _ : state) {
        const std::size_t before = mallinfo2().uordblks;
        const auto brain = Grow(genes);
        used = static_cast<double>(mallinfo2().uordblks - before);
        needed = 0;
        for (const Lobe* lobe : brain->GetLobes())
            needed += lobe->GetNeuronCount() * 9.0 * sizeof(float);
        for (const Tract* tract : brain->GetTracts())
            needed += tract->GetDendrites().size() * (8 * sizeof(float) + sizeof(Tract::Dendrite));
    }
    state.counters["bytes"] = used;
    state.counters["times its numbers"] = used / needed;
}

// Large brains, whose neurons the chemistry refers to.
void SaveBrains(benchmark::State& state) {
    std::vector<std::unique_ptr<Brain>> brains;
    for (int i = 0; i < state.range(0); ++i)
        brains.push_back(Grow(LargeBrain(learnForWinner, true)));
    VivarionsArchive::SetCompressionLevel(static_cast<int>(state.range(1)));
    std::size_t size = 0;
    for (auto _ : state) {
        std::ostringstream stream;
        VivarionsArchive archive(stream, VivarionsArchive::currentVersion);
        for (const auto& brain : brains)
            archive.WriteObject(brain.get());
        for (const auto& brain : brains)
            archive.WriteFloatRef(&brain->GetLobes()[3]->State(50, 1));
        archive.Finish();
        size = stream.str().size();
    }
    VivarionsArchive::SetCompressionLevel(6);
    state.counters["bytes"] = static_cast<double>(size);
}

BENCHMARK(UpdateLargeBrain)
    ->ArgNames({"always", "together"})
    ->ArgsProduct({{0, 1}, {0, 1}})
    ->Unit(benchmark::kMicrosecond);
BENCHMARK(UpdateCreatures)->Arg(1)->Arg(100)->Arg(1000)->Unit(benchmark::kMicrosecond);
BENCHMARK(KeepBrain)->ArgName("large")->Arg(0)->Arg(1)->Iterations(3);
BENCHMARK(SaveBrains)
    ->ArgNames({"brains", "level"})
    ->Args({100, 0})
    ->Args({100, 6})
    ->Unit(benchmark::kMillisecond);

}  // namespace
