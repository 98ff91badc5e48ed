#include "map/map_fixture.h"

namespace {

using MapLookupTest = MapTest;

TEST_F(MapLookupTest, FindsTheMetaRoomOfAPoint) {
    const int second = map.AddMetaRoom(2000, 0, 100, 100, "");
    const struct {
        Vector2 point;
        bool inside;
        int id;
    } cases[] = {{{0, 0}, true, metaRoom}, {{999.5f, 999.5f}, true, metaRoom},
                 {{1000, 0}, true, -1},    {{2050, 50}, true, second},
                 {{-1, 0}, false, 0},      {{8000, 0}, false, 0},
                 {{0, 1e30f}, false, 0},   {{std::nanf(""), 0}, false, 0}};
    for (const auto& [point, inside, id] : cases) {
        int found = -2;
        EXPECT_EQ(map.GetMetaRoomIDForPoint(point, found), inside) << point.x;
        if (inside) {
            EXPECT_EQ(found, id) << point.x;
        }
    }
    // Where two overlap, the first one counts, whatever was asked before.
    const int over = map.AddMetaRoom(900, 0, 1000, 1000, "");
    EXPECT_EQ(map.GetMetaRoomIDForPoint({1500, 5}), over);
    EXPECT_EQ(map.GetMetaRoomIDForPoint({950, 5}), metaRoom);
    ASSERT_TRUE(map.RemoveMetaRoom(metaRoom));
    EXPECT_EQ(map.GetMetaRoomIDForPoint({950, 5}), over);
    EXPECT_EQ(map.GetMetaRoomRight(), 2099);
}

TEST_F(MapLookupTest, FindsTheRoomOfAPoint) {
    // The middle room's floor rises from 200 to 100, its ceiling falls from 0 to 50.
    const int left = AddBox(0, 0, 100, 200);
    const int slope = map.AddRoom(metaRoom, 100, 200, 0, 50, 200, 100);
    const struct {
        Vector2 point;
        int id;
    } cases[] = {{{50, 100}, left},  {{150, 100}, slope},      {{150, 24}, -1},
                 {{150, 25}, slope}, {{150, 150}, slope},      {{150, 151}, -1},
                 {{100, 100}, left}, {{200, 75}, slope},       {{201, 75}, -1},
                 {{-1, 100}, -1},    {{std::nanf(""), 0}, -1}, {{1e30f, 1e30f}, -1}};
    for (const auto& [point, id] : cases) {
        EXPECT_EQ(map.GetRoomIDForPoint(point), id) << point.x << " " << point.y;
    }
}

TEST_F(MapLookupTest, ManyRoomsMayOverlap) {
    for (int i = 0; i < 30; ++i)
        AddBox(0, 0, 100 + 10 * i, 100 + 10 * i);
    // The one to whose centre the point lies most nearly straight below.
    EXPECT_EQ(map.GetRoomIDForPoint({40, 90}), 29);
    // A centre is its room's own.
    EXPECT_EQ(map.GetRoomIDForPoint({55, 55}), 1);
    EXPECT_EQ(map.GetRoomIDForPointInMetaRoom(metaRoom, {40, 90}), 0);
    EXPECT_TRUE(map.TestMotionAgainstWalls({40, 40}, 5, 5, 100, metaRoom));
}

TEST_F(MapLookupTest, CollectsTheFloorAroundAPoint) {
    AddRow(6);
    const auto at = [&](float x) {
        std::vector<RoomCopy> found;
        map.CollectFloorNeighbours({x, 50}, found);
        std::vector<int> ids;
        for (const RoomCopy& copy : found)
            ids.push_back(copy.room->id);
        return ids;
    };
    EXPECT_EQ(at(250), (std::vector<int>{2, 1, 0, 3, 4}));
    EXPECT_EQ(at(50), (std::vector<int>{0, 1, 2}));
    EXPECT_EQ(at(300), (std::vector<int>{2, 3, 1, 4}));
    EXPECT_EQ(at(700), std::vector<int>{});
}

TEST_F(MapLookupTest, FoldsDistancesInMetaRoomsThatWrap) {
    AddBox(0, 0, 1000, 100);
    EXPECT_EQ(map.GetWrappedDeltaX(metaRoom, 10, 990), 980);
    ASSERT_TRUE(map.SetWraps(metaRoom, true));
    EXPECT_EQ(map.GetWrappedDeltaX(metaRoom, 10, 990), -20);
    EXPECT_EQ(map.GetWrappedDeltaX(metaRoom, 0, 500), 500);
    EXPECT_EQ(map.GetWrappedDeltaX(metaRoom, 500, 0), -500);
    EXPECT_EQ(map.GetWrappedDeltaX(-1, 10, 990), 980);
    EXPECT_EQ(map.ShortestDeltaX({10, 5}, {990, 5}, 10, 990), -20);
    EXPECT_EQ(map.ShortestDeltaX({10, 5}, {1990, 5}, 10, 1990), 1980);
    EXPECT_EQ(map.GetRoomIDForPointInMetaRoom(metaRoom, {1250, 50}), 0);
    EXPECT_EQ(map.GetRoomIDForPointInMetaRoom(metaRoom, {-10, 50}), 0);

    std::vector<float> offsets;
    EXPECT_TRUE(map.GetWrapOffsets(metaRoom, 995, 1014, 0, 1000, offsets));
    EXPECT_EQ(offsets, (std::vector<float>{-1000, 0}));
    EXPECT_FALSE(map.GetWrapOffsets(metaRoom, 0, 1e7f, 0, 1000, offsets));
    EXPECT_FALSE(map.GetWrapOffsets(metaRoom, 0, std::nanf(""), 0, 1000, offsets));
    const int plain = map.AddMetaRoom(2000, 0, 100, 100, "");
    EXPECT_TRUE(map.GetWrapOffsets(plain, 0, 10, 20, 30, offsets));
    EXPECT_TRUE(offsets.empty());
}

}  // namespace
