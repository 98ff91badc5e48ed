// What heredity costs: crossing two genomes, and finding who bears a moniker.

#include <benchmark/benchmark.h>

#include <chrono>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "creature/genome_files.h"
#include "foundation/random.h"
#include "nursery.h"
#include "support/temporary_folder.h"
#include "world/world.h"

namespace {

// As long as a rich one, and every byte may change.
Genome MakeGenome(int genes) {
    const TemporaryFolder folder;
    std::string text = "dna3" + GenusGene(0);
    for (int i = 0; i < genes; ++i) {
        const GeneKind kind{static_cast<std::uint8_t>(1 + i % 2),
                            static_cast<std::uint8_t>(i / 2 % 3)};
        text += GeneText{kind, std::string(i % 50 == 0 ? 128 : 12, 'x'),
                         static_cast<std::uint8_t>(i / 6), 0, GeneHeader::isMutable};
    }
    folder.Write("a.gen", text + "gend");
    return {folder.Path("a.gen"), 0, 0, 0, "a"};
}

void GenomesCross(benchmark::State& state) {
    const Genome genome = MakeGenome(static_cast<int>(state.range(0)));
    RandomGenerator::Seed(1);
    for (auto _ : state)
        benchmark::DoNotOptimize(Genome::Cross(genome, genome, {0.5f, 0.5f}, {0.5f, 0.5f}));
}

// Has a genome and nothing else of a creature.
class Bearer : public Agent {
public:
    Bearer() { typeBits |= creatureAgentBit; }
};

// Every tenth agent is a creature.
void CreatureFound(benchmark::State& state) {
    World world;
    const auto count = static_cast<int>(state.range(0));
    std::vector<std::string> monikers;
    for (int i = 0; i < count; ++i) {
        Agent* agent = i % 10 == 0 ? new Bearer : new Agent;
        if (i % 10 == 0) {
            monikers.push_back("001-fern-abcde-fghjk-mnpqr-" + std::to_string(10000 + i));
            agent->GetGenomeStore().SetSlot(0, monikers.back());
        }
        AgentManager::Instance().AddAgent(agent);
    }
    std::size_t next = 0;
    for (auto _ : state) {
        next = (next + 7) % monikers.size();
        benchmark::DoNotOptimize(AgentManager::Instance().FindCreatureByMoniker(monikers[next]));
    }
}

// One more genome after a long session that has made many: each is a file that the world remembers.
void GenomeMade(benchmark::State& state) {
    Nursery nursery;
    nursery.game.Write("Genetics/first.gen", nursery.genome);
    std::int32_t slot = 0;
    const auto make = [&] {
        if (!nursery.egg->GetGenomeStore().CloneSlot(++slot, "first"))
            state.SkipWithError("no genome");
    };
    while (slot < state.range(0))
        make();
    for (auto _ : state)
        make();
    const auto milliseconds = [](auto work) {
        const auto start = std::chrono::steady_clock::now();
        work();
        const std::chrono::duration<double, std::milli> taken =
            std::chrono::steady_clock::now() - start;
        return taken.count();
    };
    nursery.world.Save();
    state.counters["next_save_ms"] = milliseconds([&] { nursery.world.BeginSave(); });
    state.counters["on_disk_ms"] = milliseconds([&] { nursery.world.FinishSave(); });
}

}  // namespace

BENCHMARK(GenomeMade)->Arg(0)->Arg(5000)->Iterations(100)->Unit(benchmark::kMicrosecond);
BENCHMARK(GenomesCross)->Arg(1000)->Unit(benchmark::kMicrosecond);
BENCHMARK(CreatureFound)->Arg(20000);
