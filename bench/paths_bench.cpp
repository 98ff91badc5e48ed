#include <benchmark/benchmark.h>

#include <chrono>
#include <thread>

#include "../tests/support/game_folder.h"
#include "foundation/file_path.h"
#include "platform/paths.h"

namespace {

// A folder as large as the pictures of a big game.
class Folder {
public:
    Folder() {
        for (int i = 0; i < count; ++i)
            folder.Write("Picture" + std::to_string(i) + ".s16", "");
        // Listings are kept only once the folder has come to rest.
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    std::string Name(const char* start, int i) const {
        return folder.Path(start + std::to_string(i % count) + ".s16");
    }

private:
    static constexpr int count = 5000;
    TemporaryFolder folder;
};

void LookUp(benchmark::State& state, const char* start) {
    const Folder folder;
    std::vector<std::string> names;
    for (int i = 0; i < 5000; ++i)
        names.push_back(folder.Name(start, i * 7));
    std::size_t i = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(PathExists(names[i]));
        if (++i == names.size()) i = 0;
    }
    state.SetItemsProcessed(state.iterations());
}

BENCHMARK_CAPTURE(LookUp, SameCase, "Picture");
BENCHMARK_CAPTURE(LookUp, OtherCase, "picture");
BENCHMARK_CAPTURE(LookUp, Missing, "nothing");

// As a world is read: each of its thousands of agents names its picture.
void FindPictures(benchmark::State& state) {
    const GameFolder game;
    for (int i = 0; i < 100; ++i)
        game.Write("Images/Picture" + std::to_string(i) + ".c16", "");
    game.Write("My Worlds/Vale/Images/own.c16", "");
    DirectoryManager::SetCurrentWorld("Vale");
    const FoldersAtRest rest;
    int i = 0;
    for (auto _ : state) {
        const FilePath picture("picture" + std::to_string(i++ % 100) + ".s16",
                               DirectoryKind::Images);
        benchmark::DoNotOptimize(picture.GetLocation());
    }
}
BENCHMARK(FindPictures);

}  // namespace
