// What PRAY files cost: finding out that none has changed, walking through what is in them, and a
// creature that leaves and comes back.

#include <benchmark/benchmark.h>
#include <sys/stat.h>

#include <chrono>
#include <thread>

#include "creature/body/body_part_files.h"
#include "creature/life_faculty.h"
#include "nursery.h"
#include "pray/export/creature_export.h"
#include "pray/export/creature_import.h"
#include "pray/pray_manager.h"
#include "script/request.h"

namespace {

// Files with two agents each.
class ManyFiles {
public:
    explicit ManyFiles(int count) {
        for (int i = 0; i < count; ++i) {
            const std::string name = "toy" + std::to_string(100000 + i);
            folder.Write(name + ".agent", "PRAY" + PackPrayChunk(name, "AGNT", "") +
                                              PackPrayChunk(name + "b", "AGNT", ""));
        }
        // Listings are kept only once the folder has come to rest.
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        files.folders = {folder.Path()};
        files.extensions = {"agent", "agents", "creature", "warp", "qvagent", "qvcreature"};
        files.RescanFolders();
    }
    ~ManyFiles() { files = {}; }

    TemporaryFolder folder;
    PrayManager& files = PrayManager::Instance();
};

// What any program would need to see the sizes and times of the files.
void BareListing(benchmark::State& state) {
    const ManyFiles many(2000);
    for (auto _ : state) {
        std::int64_t sum = 0;
        for (const auto& entry : std::filesystem::directory_iterator(many.folder.Path())) {
            struct stat status;
            stat(entry.path().c_str(), &status);
            sum += status.st_size + status.st_mtim.tv_nsec;
        }
        benchmark::DoNotOptimize(sum);
    }
}

void RescanUnchanged(benchmark::State& state) {
    const ManyFiles many(2000);
    for (auto _ : state)
        many.files.RescanFolders();
}

void RescanAfterOneChange(benchmark::State& state) {
    const ManyFiles many(2000);
    for (auto _ : state) {
        many.folder.Write("toy100500.agent", "PRAY");
        many.files.RescanFolders();
    }
}

void WalkOverChunks(benchmark::State& state) {
    const ManyFiles many(2500);
    for (auto _ : state) {
        RunRequest(
            "execute\nsets va00 pray fore \"AGNT\" \"\" loop sets va00 pray fore \"AGNT\" va00 "
            "untl va00 eq \"\"");
    }
    state.SetItemsProcessed(state.iterations() * 5000);
}

// A creature that has grown up, brain, chemistry, body and all.
class Traveller {
public:
    Traveller() {
        std::filesystem::copy(SourceFolder() + "/content/starter/Body Data", "Body Data");
        BodyPartFiles::ClearCaches();
        files.extensions = {"creature"};
        files.FindFolders();
        nursery.game.Write("Genetics/001-fern.gen", nursery.genome);
        nursery.Fill("001-fern");
        const AgentHandle creature =
            AgentManager::Instance().CreateCreature({4, nursery.egg, 1, 1, 1});
        AgentManager::Instance().AddCreature(creature);
        for (int age = 0; age < 4; ++age) {
            creature.GetCreatureAgentReference().GetLifeFaculty().AgeOnce();
            for (int tick = 0; tick < 200; ++tick)
                AgentManager::Instance().Update();
        }
    }
    ~Traveller() { files = {}; }

    void Leave() {
        Creature& creature =
            AgentManager::Instance().GetCreatures().back().GetCreatureAgentReference();
        ExportCreature(creature, {.type = "EXPC", .path = "My Vivarions/fern.creature"});
        files.RescanFolders();
    }
    void Return() {
        AgentHandle creature;
        ImportCreature("001-fern", false, creature);
        files.RescanFolders();
    }

    Nursery nursery;
    PrayManager& files = PrayManager::Instance();
};

void CreatureLeaves(benchmark::State& state) {
    Traveller traveller;
    for (auto _ : state) {
        traveller.Leave();
        state.PauseTiming();
        traveller.Return();
        state.ResumeTiming();
    }
}

void CreatureReturns(benchmark::State& state) {
    Traveller traveller;
    for (auto _ : state) {
        state.PauseTiming();
        traveller.Leave();
        state.ResumeTiming();
        traveller.Return();
    }
}

}  // namespace

BENCHMARK(CreatureLeaves)->Unit(benchmark::kMillisecond);
BENCHMARK(CreatureReturns)->Unit(benchmark::kMillisecond);
BENCHMARK(BareListing)->Unit(benchmark::kMicrosecond);
BENCHMARK(RescanUnchanged)->Unit(benchmark::kMicrosecond);
BENCHMARK(RescanAfterOneChange)->Unit(benchmark::kMicrosecond);
BENCHMARK(WalkOverChunks)->Unit(benchmark::kMicrosecond);
