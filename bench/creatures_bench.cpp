// What creatures cost: a birth, all in all.

#include <benchmark/benchmark.h>

#include "nursery.h"

namespace {

void Birth(benchmark::State& state, bool withBrain) {
    Nursery nursery;
    if (!withBrain) nursery.LeaveOutBrain();
    for (const char* moniker : {"eldest", "newborn"})
        nursery.game.Write(std::string("Genetics/") + moniker + ".gen", nursery.genome);
    nursery.Fill("eldest");
    nursery.Hatch();  // keeps the pictures in memory
    for (auto _ : state) {
        state.PauseTiming();
        nursery.Fill("newborn");
        state.ResumeTiming();
        const AgentHandle creature = nursery.Hatch();
        state.PauseTiming();
        AgentManager::Instance().KillAgent(creature);
        state.ResumeTiming();
    }
}

}  // namespace

BENCHMARK_CAPTURE(Birth, without_brain, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Birth, whole, true)->Unit(benchmark::kMicrosecond);
