// What the bodies of creatures cost: a step, their pictures, and the drawing of them.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <ctime>

#include "agents/agent_manager.h"
#include "bench_window.h"
#include "creature/mirls.h"
#include "creature/skeletal_creature.h"
#include "images/picture_files.h"
#include "script/plain_catalogue.h"
#include "script/request.h"
#include "world/world.h"

namespace {

// Some creatures on a floor.
class Flock {
public:
    explicit Flock(int count, int width = 19000) {
        // Before the links to the starter game's pictures, which would be written to.
        game.Write("Images/ball.s16", MakeS16({Drawing(40, 20, 0xFF2040C0)}));
        game.Write("Images/Hand.s16", MakeS16({Drawing(10, 10, 0xFFFFFFFF)}));
        AddMirls(game);
        PointerAgentHandle = AgentManager::Instance().CreatePointer();
        RunRequest(
            "execute\nmapd 20000 500 setv va00 addm 0 0 20000 500 \"\" "
            "setv va01 addr va00 0 20000 0 0 500 500");
        for (int i = 0; i < count; ++i) {
            RunRequest("execute\n" + MirlBirth(game) + "mvft " +
                       std::to_string(200 + i * width / count) + " 490");
        }
        for (const AgentHandle& creature : AgentManager::Instance().GetCreatures()) {
            creatures.push_back(&creature.GetSkeletalCreatureReference());
            for (std::size_t faculty = 0; faculty < facultyCount; ++faculty)
                creatures.back()->GetFaculty(FacultyNumber(faculty)).enabled = false;
        }
        Tick(40);
    }
    ~Flock() { AgentManager::Instance().KillAllAgents(); }

    static void Tick(int times = 1) {
        for (; times > 0; --times)
            AgentManager::Instance().Update();
    }
    void Walk() {
        for (SkeletalCreature* creature : creatures) {
            creature->SetDirection(creature->GetPosition().x < 10000 ? Facing::east : Facing::west);
            creature->SetGait(1);
        }
    }

    GameFolder game;
    PlainCatalogue catalogue{"TAG \"Pointer Information\" \"2 1 1\" \"2 2\" \"hand\"\n"};
    World world;
    std::vector<SkeletalCreature*> creatures;
};

// Steps are taken on every second tick. Tells the microseconds of one. What goes on inside the
// creatures is measured elsewhere.
void MeasureSteps(benchmark::State& state, bool walking) {
    constexpr int count = 100;
    Flock flock(count);
    if (walking) flock.Walk();
    for (auto _ : state) {
        Flock::Tick(2);
        if (walking && state.iterations() % 200 == 0) flock.Walk();
    }
    state.counters["us_each"] =
        benchmark::Counter(static_cast<double>(state.iterations()) * count * 1e-6,
                           benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
void CreaturesStand(benchmark::State& state) {
    MeasureSteps(state, false);
}
void CreaturesWalk(benchmark::State& state) {
    MeasureSteps(state, true);
}
BENCHMARK(CreaturesStand);
BENCHMARK(CreaturesWalk);

// The body of another age, a step in every second tick. Tells the longest tick in milliseconds.
void CreatureGrows(benchmark::State& state) {
    Flock flock(1);
    double longest = 0;
    std::int32_t stage = 0;
    for (auto _ : state) {
        flock.creatures[0]->PrepareGalleryForStage(stage = (stage + 1) % 6);
        for (int tick = 0; tick < 90; ++tick) {
            const std::clock_t start = std::clock();
            Flock::Tick();
            longest = std::max(longest, 1000.0 * (std::clock() - start) / CLOCKS_PER_SEC);
        }
    }
    state.counters["longest_ms"] = longest;
}
BENCHMARK(CreatureGrows)->Iterations(50)->Unit(benchmark::kMillisecond);

// Births, and what each creature takes up beside the pixels of its pictures.
void CreaturesBorn(benchmark::State& state) {
    constexpr int count = 200;
    for (auto _ : state) {
        const std::size_t before = mallinfo2().uordblks;
        Flock flock(count);
        state.counters["KiB_each"] =
            static_cast<double>(mallinfo2().uordblks - before) / 1024 / count;
    }
    state.counters["ms_each"] =
        benchmark::Counter(static_cast<double>(state.iterations()) * count * 1e-3,
                           benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK(CreaturesBorn)->Iterations(3)->Unit(benchmark::kMillisecond);

// A frame with a hundred creatures in view, or with as many pictures that are agents of their own.
// Those share what they show, unless each has a copy, as creatures do.
void DrawCreatures(benchmark::State& state) {
    enum Kind : std::int64_t { creatures, plain, copied };
    constexpr int count = 100, width = 500;
    const std::int64_t kind = state.range(0);
    const BenchWindow window;
    if (!window.isOpen) return state.SkipWithError("no window");
    Flock flock(kind == creatures ? count : 0, width);
    for (int i = 0; kind != creatures && i < count; ++i) {
        for (char part = 'a'; part <= 'q'; ++part) {
            RunRequest(std::string("execute\nnew: simp 1 1 1 \"") + part + "00a\" 16 0 " +
                       std::to_string(i) + " pose 4 mvto " +
                       std::to_string(200 + i * width / count) + " 440");
        }
    }
    std::vector<AgentHandle> pictures;
    AgentManager::Instance().FindByClassifier({1, 1, 1}, pictures);
    for (const AgentHandle& picture : pictures)
        if (kind == copied) picture.GetAgentReference().CloneImage(true);
    Flock::Tick();
    MainCamera& camera = BenchWindow::OpenCamera();
    for (auto _ : state) {
        camera.Render(16, false, true);
    }
}
BENCHMARK(DrawCreatures)->ArgName("kind")->DenseRange(0, 2)->Unit(benchmark::kMicrosecond);

}  // namespace
