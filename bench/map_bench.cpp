#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "map/map.h"

// The map's hot paths on maps of 100, 1,000 and 10,000 rooms: squares of 100 pixels in rows and
// columns, all joined by doors, with a wall after every tenth column.

namespace {

constexpr float roomSize = 100;

// Rows of squares, each joined to its neighbours.
void BuildMap(benchmark::State& state) {
    for (auto _ : state) {
        Map map;
        map.SetSize(20000, 20000, 200);
        const int metaRoom = map.AddMetaRoom(0, 0, 20000, 20000, "");
        for (int i = 0; i < state.range(0); ++i) {
            const int x = i % 190 * 100;
            const int y = i / 190 * 100;
            map.AddRoom(metaRoom, x, x + 100, y, y, y + 100, y + 100);
        }
    }
}
BENCHMARK(BuildMap)->Arg(8000)->Arg(32000)->Unit(benchmark::kMillisecond);

class MapBench : public benchmark::Fixture {
public:
    void SetUp(const benchmark::State& state) override {
        if (map && map->GetRoomIDs().size() == static_cast<std::size_t>(state.range(0))) return;
        side = static_cast<int>(std::sqrt(state.range(0)) + 0.5);
        const int columns = static_cast<int>(state.range(0)) / side;
        map = std::make_unique<Map>();
        map->SetSize(12000, 12000, 200);
        const int metaRoom = map->AddMetaRoom(0, 0, 12000, 12000, "");
        while (static_cast<std::int64_t>(map->GetRoomIDs().size()) < state.range(0)) {
            const int i = static_cast<int>(map->GetRoomIDs().size());
            const int x = i % columns * 100;
            const int y = i / columns * 100;
            const int id = map->AddRoom(metaRoom, x, x + 100, y, y, y + 100, y + 100);
            if (i % columns % 10 == 0 && i % columns > 0 && i / columns % 10 > 0) {
                map->SetDoorPermeability(id - 1, id, 0);
            }
        }
        std::mt19937 random(1);
        std::uniform_real_distribution<float> anywhere(0, static_cast<float>(side) * roomSize);
        for (Vector2& point : points)
            point = {anywhere(random), anywhere(random)};
        map->UpdateCAs();
    }

    static std::unique_ptr<Map> map;
    static int side;
    static std::array<Vector2, 1024> points;
};

std::unique_ptr<Map> MapBench::map;
int MapBench::side = 0;
std::array<Vector2, 1024> MapBench::points;

#define MAP_BENCH(name) BENCHMARK_REGISTER_F(MapBench, name)->Arg(100)->Arg(1000)->Arg(10000)

BENCHMARK_DEFINE_F(MapBench, RoomAtPoint)(benchmark::State& state) {
    std::size_t i = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(map->GetRoomIDForPoint(points[++i % 1024]));
}
MAP_BENCH(RoomAtPoint);

BENCHMARK_DEFINE_F(MapBench, MetaRoomAtPoint)(benchmark::State& state) {
    std::size_t i = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(map->GetMetaRoomIDForPoint(points[++i % 1024]));
}
MAP_BENCH(MetaRoomAtPoint);

BENCHMARK_DEFINE_F(MapBench, SweepInOneRoom)(benchmark::State& state) {
    BoxHit hit;
    std::size_t i = 0;
    for (auto _ : state) {
        const Vector2 corner{std::floor(points[++i % 1024].x / 100) * 100, 40};
        benchmark::DoNotOptimize(
            map->TestAgentBoxMotion({corner.x + 40, 40}, 20, 20, {5, 3}, 50, 0, hit));
    }
}
MAP_BENCH(SweepInOneRoom);

BENCHMARK_DEFINE_F(MapBench, SweepAtAWall)(benchmark::State& state) {
    BoxHit hit;
    std::size_t i = 0;
    for (auto _ : state) {
        const Vector2 corner{std::floor(points[++i % 1024].x / 100) * 100, 10};
        benchmark::DoNotOptimize(
            map->TestAgentBoxMotion({corner.x + 40, 5}, 20, 20, {5, -9}, 50, 0, hit));
    }
}
MAP_BENCH(SweepAtAWall);

BENCHMARK_DEFINE_F(MapBench, RayThroughTenRooms)(benchmark::State& state) {
    std::size_t i = 0;
    for (auto _ : state) {
        const Vector2 from = points[++i % 1024];
        benchmark::DoNotOptimize(map->CastRay(from, {from.x + 800, from.y + 600}, 0));
    }
}
MAP_BENCH(RayThroughTenRooms);

// Each time another of 20 properties, as in a game.
BENCHMARK_DEFINE_F(MapBench, UpdateOneProperty)(benchmark::State& state) {
    for (int ca = 20; ca < 40; ++ca) {
        map->SetRates(0, ca, 0.1f, 0.1f, 0.9f);
        map->SetRoomCA(0, ca, 0.5f);
    }
    std::int64_t doors = 0;
    for (const auto& door : map->GetDoors())
        doors += !door->IsWall();
    for (auto _ : state) {
        if (map->GetCurrentCA() == 40) {
            while (map->GetCurrentCA() != 20)
                map->UpdateCAs();
        }
        map->UpdateCAs();
    }
    state.counters["s/door"] = benchmark::Counter(
        static_cast<double>(doors),
        benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
MAP_BENCH(UpdateOneProperty);

BENCHMARK_DEFINE_F(MapBench, RouteWithoutCache)(benchmark::State& state) {
    const int last = map->GetRoomIDs().back();
    for (auto _ : state)
        benchmark::DoNotOptimize(map->FindRoute(0, last, 50, {}));
}
MAP_BENCH(RouteWithoutCache);

BENCHMARK_DEFINE_F(MapBench, RouteWithCache)(benchmark::State& state) {
    const int last = map->GetRoomIDs().back();
    for (auto _ : state)
        benchmark::DoNotOptimize(map->GetNextRoom(0, last, 50, {}));
}
MAP_BENCH(RouteWithCache);

// A box larger than any room fits nowhere.
BENCHMARK_DEFINE_F(MapBench, FailingSearchForAPlace)(benchmark::State& state) {
    for (const auto& door : map->GetDoors()) {
        if (!door->IsWall()) map->SetDoorPermeability(door->firstRoom, door->secondRoom, 10);
    }
    const float middle = static_cast<float>(side) * roomSize / 2;
    Vector2 found;
    for (auto _ : state) {
        const bool fits =
            map->TestPointMotionAgainstWalls({middle, middle}, 220, 220, 50, 0, found);
        if (fits) state.SkipWithError("the box fits");
    }
}
MAP_BENCH(FailingSearchForAPlace)->Unit(benchmark::kMillisecond);

BENCHMARK_DEFINE_F(MapBench, EmitASmell)(benchmark::State& state) {
    constexpr int smell = 6;
    map->SetRates(0, smell, 1, 0, 0.9f);
    float amount = 1;
    for (auto _ : state)
        map->EmitCA(45, smell, amount = -amount);
}
MAP_BENCH(EmitASmell);

}  // namespace
