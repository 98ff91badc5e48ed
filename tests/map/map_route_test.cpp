#include "map/map_fixture.h"

namespace {

using MapRouteTest = MapTest;
using Route = std::vector<int>;

TEST_F(MapRouteTest, FindsTheShortestWayThroughOpenDoors) {
    AddRow(4);
    for (int i = 0; i < 4; ++i)
        AddBox(i * 100, 100, i * 100 + 100, 200);  // 4 to 7 below
    map.SetDoorPermeability(1, 2, 40);
    Map::RoomTypes none, cellar;
    cellar.set(8);
    EXPECT_EQ(map.GetRoute(0, 3, 40, none), (Route{0, 1, 2, 3}));
    EXPECT_EQ(map.GetRoute(0, 3, 41, none).size(), 6u);
    map.SetRoomType(5, 8);
    EXPECT_EQ(map.GetRoute(0, 3, 41, cellar), Route{});
    EXPECT_EQ(map.GetRouteLength(0, 3, 41, cellar), -1);
    EXPECT_EQ(map.GetRoute(0, 5, 0, cellar), Route{});        // the goal counts
    EXPECT_EQ(map.GetRoute(5, 1, 0, cellar), (Route{5, 1}));  // the start doesn't
    EXPECT_EQ(map.GetRoute(2, 2, 101, cellar), Route{2});
    EXPECT_EQ(map.GetNextRoom(2, 2, 0, none), 2);
    EXPECT_EQ(map.GetRouteLength(2, 2, 0, none), 1);
    for (const int bad : {-1, 8, 50000}) {
        EXPECT_EQ(map.GetNextRoom(0, bad, 0, none), -1);
        EXPECT_EQ(map.GetRouteLength(bad, 0, 0, none), -1);
        EXPECT_EQ(map.GetRoute(bad, bad, 0, none), Route{});
    }
    const auto nearest = [&](int from, int limit) {
        return map.FindNearestRoom(from, limit, none, [](int id) { return id == 0 || id == 3; });
    };
    EXPECT_EQ(nearest(1, 0), 0);
    EXPECT_EQ(nearest(2, 0), 3);
    EXPECT_EQ(nearest(3, 0), 3);
    EXPECT_EQ(nearest(1, 101), -1);
}

// What is remembered must be what a search finds, also after changes.
TEST_F(MapRouteTest, RemembersOnlyWhatStillHolds) {
    AddRow(5);
    const Map::RoomTypes none;
    EXPECT_EQ(map.GetNextRoom(0, 4, 50, none), 1);
    EXPECT_EQ(map.GetRouteLength(1, 4, 50, none), 4);
    EXPECT_EQ(map.GetRoute(1, 4, 50, none), (Route{1, 2, 3, 4}));
    map.SetDoorPermeability(2, 3, 0);
    EXPECT_EQ(map.GetNextRoom(0, 4, 50, none), -1);
    map.SetDoorPermeability(2, 3, 100);
    EXPECT_EQ(map.GetNextRoom(0, 4, 50, none), 1);
    map.RemoveRoom(2);
    EXPECT_EQ(map.GetNextRoom(0, 4, 50, none), -1);
    AddBox(200, 0, 300, 100);
    Map::RoomTypes avoid;
    avoid.set(3);
    EXPECT_EQ(map.GetNextRoom(0, 4, 50, avoid), 1);
    map.SetRoomType(2, 3);
    EXPECT_EQ(map.GetNextRoom(0, 4, 50, avoid), -1);
}

TEST(RouteCache, ForgetsTheOldestAndStaysSmall) {
    RouteCache cache;
    const Map::RoomTypes none;
    const auto ask = [&](int i, const Map::RoomTypes& avoid) {
        return RouteCache::Question{i % 40000, i / 40000, 50, avoid};
    };
    for (int i = 0; i < 100000; ++i)
        cache.Store(ask(i, none), {});
    EXPECT_EQ(cache.Size(), 100000u);
    cache.Store(ask(100000, none), {});
    EXPECT_EQ(cache.Size(), 90001u);
    EXPECT_EQ(cache.Find(ask(9999, none)), nullptr);
    EXPECT_NE(cache.Find(ask(10000, none)), nullptr);
    for (unsigned i = 1; i < 256; ++i)
        cache.Store(ask(0, Map::RoomTypes(i)), {});
    EXPECT_NE(cache.Find(ask(10000, none)), nullptr);
    cache.Store(ask(0, Map::RoomTypes(256)), {0, 1});
    EXPECT_EQ(cache.Size(), 1u);
    EXPECT_EQ(cache.Find(ask(0, Map::RoomTypes(256)))->next, 1);
}

}  // namespace
