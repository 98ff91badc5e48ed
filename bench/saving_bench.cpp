// A game on the disk: how long its world stands still for a save, how long the disk takes after
// that, how long a load takes, and how long an agent that looks for its picture.

#include <benchmark/benchmark.h>

#include <chrono>
#include <filesystem>
#include <iostream>

#include "app/app.h"
#include "display/main_camera.h"
#include "images/picture_files.h"
#include "platform/durable_file.h"
#include "script/request.h"
#include "support/game_folder.h"
#include "support/places.h"
#include "world/world.h"

namespace {

// Agents of twenty kinds, each with a picture, a name and a few numbers of its own, in the middle
// of a script.
class GameOnDisk {
public:
    explicit GameOnDisk(std::int64_t agents) {
        const std::string content = SourceFolder() + "/content/starter/";
        std::filesystem::copy(content + "Catalogue", game.Path("Catalogue"));
        std::filesystem::create_directory(game.Path("Images"));
        std::filesystem::copy(content + "Images/hand.s32", game.Path("Images/hand.s32"));
        for (int kind = 1; kind <= 20; ++kind)
            game.Write("Images/kind" + std::to_string(kind) + ".s16",
                       MakeS16(std::vector(12, Drawing(40, 20, 0xFF2040C0))));
        game.Write("Bootstrap/010 Home/start.vxs",
                   "mapd 30000 2000 setv va00 addm 1000 0 20000 1000 \"\" "
                   "setv va01 addr va00 1000 21000 0 0 1000 1000\n"
                   "scrp 2 1 0 100 loop addv ov01 1 wait 5 ever endm\n");
        App::DoLoadWorld("Home");
        const std::string script =
            "execute\nreps 1000 setv va01 rand 1 20 sets va02 \"kind\" adds va02 vtos va01 "
            "new: simp 2 1 va01 va02 12 0 rand 1 1000 attr 199 "
            "setv ov00 va01 sets ov02 \"agent\" setv name \"birth\" va01 tick 50 "
            "mvto rand 1020 20900 rand 20 900 mesg writ targ 100 repe";
        for (; agents > 0; agents -= 1000)
            std::cerr << RunRequest(script).text;
        App::UpdateApp();
    }
    ~GameOnDisk() {
        App::CloseWorld();
        MainCamera::Destroy();
    }

    GameFolder game{"\"Main Directory\" .\n", "SplitDirectory 0\n\"Default Background\" \"\"\n"};
};

template <class Step>
double Seconds(Step step) {
    const auto start = std::chrono::steady_clock::now();
    step();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void SaveStandsStill(benchmark::State& state) {
    GameOnDisk game(state.range(0));
    for (auto _ : state) {
        state.SetIterationTime(Seconds([] { World::Current()->BeginSave(); }));
        World::Current()->FinishSave();
    }
}

void SaveUntilOnDisk(benchmark::State& state) {
    GameOnDisk game(state.range(0));
    for (auto _ : state)
        state.SetIterationTime(Seconds([] { World::Current()->Save(); }));
}

// The same bytes, without a game.
void WriteToDiskAlone(benchmark::State& state) {
    GameOnDisk game(state.range(0));
    World::Current()->Save();
    const std::string saved =
        game.game.Read(std::string("My Worlds/Home/") + World::GetWorldArchiveName());
    for (auto _ : state)
        state.SetIterationTime(Seconds([&] { ReplaceFile("alone", saved); }));
    state.counters["MB"] = static_cast<double>(saved.size()) / 1e6;
}

void LoadFromDisk(benchmark::State& state) {
    GameOnDisk game(state.range(0));
    World::Current()->Save();
    for (auto _ : state) {
        App::CloseWorld();
        state.SetIterationTime(Seconds([] { App::DoLoadWorld("Home"); }));
    }
}

void SimpleAgentsMade(benchmark::State& state) {
    GameOnDisk game(1000);  // so that the picture stays in memory
    for (auto _ : state)
        RunRequest("execute\nreps 1000 new: simp 2 1 1 \"kind1\" 12 0 100 kill targ repe");
}

}  // namespace

BENCHMARK(SimpleAgentsMade)->Unit(benchmark::kMicrosecond);
BENCHMARK(SaveStandsStill)->Arg(10000)->Arg(100000)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(SaveUntilOnDisk)->Arg(10000)->Arg(100000)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(WriteToDiskAlone)
    ->Arg(10000)
    ->Arg(100000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK(LoadFromDisk)->Arg(10000)->Arg(100000)->UseManualTime()->Unit(benchmark::kMillisecond);
