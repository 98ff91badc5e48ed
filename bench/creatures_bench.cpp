// What creatures cost: a birth, and the whole game with many of them.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>
#include <fstream>
#include <vector>

#include "bench_window.h"
#include "nursery.h"
#include "support/starter_world.h"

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

// Of the processor's time: what waits for the screen or for other programs doesn't count.
template <class Work>
double MillisecondsOf(Work work) {
    const std::clock_t start = std::clock();
    work();
    return 1000.0 * double(std::clock() - start) / CLOCKS_PER_SEC;
}

double ResidentMiB() {
    std::size_t all = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> all >> resident;
    return double(resident) * 4096 / (1 << 20);
}

// So many mirls of both breeds, all over the vale, and an apple for every second one.
void Settle(std::int64_t count) {
    const std::string number = std::to_string(count);
    const std::string error = StarterWorld::Ask(
        "enum 2 2 1 kill targ next "
        "reps " +
        number +
        " new: simp 2 2 1 \"egg\" 5 0 450 setv va00 rand 0 1 "
        "doif va00 eq 0 gene load targ 1 \"mirl coral\" else gene load targ 1 \"mirl violet\" endi "
        "seta va01 targ new: crea 4 va01 1 0 0 "
        "doif va00 eq 0 setv va02 rand 100 4300 mvsf va02 700 "
        "else setv va02 rand 700 4300 mvsf va02 1450 endi "
        "born targ va01 kill targ repe");
    if (!error.empty()) throw std::runtime_error(error);
}

void Feed(std::int64_t count) {
    const std::string apples = std::to_string(count / 2);
    StarterWorld::Ask("setv va00 " + apples +
                      " subv va00 totl 2 12 1 reps va00 new: simp 2 12 1 \"apple\" 1 0 400 "
                      "setv va01 rand 100 4300 "
                      "doif rand 0 1 eq 0 mvsf va01 600 else mvsf va01 1450 endi repe");
}

// The starter game with so many creatures: ticks, and frames of the place where the player looks
// first. They live for a minute before.
void WholeGame(benchmark::State& state) {
    const std::int64_t count = state.range(0);
    const BenchWindow window;
    if (!window.isOpen) return state.SkipWithError("no window");
    const StarterWorld world(1);
    MainCamera& camera = BenchWindow::OpenCamera();
    Settle(count);
    for (int second = 0; second < 60; ++second) {
        Feed(count);
        StarterWorld::Tick(20);
    }
    std::vector<double> ticks, frames;
    for (auto _ : state) {
        ticks.push_back(MillisecondsOf([] { StarterWorld::Tick(); }));
        frames.push_back(MillisecondsOf([&] { camera.Render(16, false, true); }));
    }
    const auto report = [&](const std::string& name, std::vector<double>& times) {
        std::sort(times.begin(), times.end());
        state.counters[name + "_ms"] = times[times.size() / 2];
        state.counters[name + "_worst"] = times.back();
    };
    report("tick", ticks);
    report("frame", frames);
    state.counters["living"] = std::stod(StarterWorld::Ask("outv totl 4 1 0"));
    state.counters["MiB"] = ResidentMiB();
    state.counters["save_ms"] = MillisecondsOf([] { World::Current()->Save(); });
    state.counters["save_MiB"] =
        double(std::filesystem::file_size(world.game.Path("My Worlds/Vale/") +
                                          World::GetWorldArchiveName())) /
        (1 << 20);
}

}  // namespace

BENCHMARK_CAPTURE(Birth, without_brain, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Birth, whole, true)->Unit(benchmark::kMicrosecond);
BENCHMARK(WholeGame)->Arg(15)->Arg(100)->Arg(300)->Arg(1000)->Iterations(100)->Unit(
    benchmark::kMillisecond);
