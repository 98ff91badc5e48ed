#include <gtest/gtest.h>

#include "world/map.h"

namespace {

// Rooms of 100 by 100 pixels side by side, from the left edge of a metaroom.
class MapBuildTest : public ::testing::Test {
protected:
    MapBuildTest() {
        map.SetSize(8000, 8000, 200);
        metaRoom = map.AddMetaRoom(0, 0, 1000, 1000, "park");
    }
    int AddBox(int left, int top, int right, int bottom) {
        return map.AddRoom(metaRoom, left, right, top, top, bottom, bottom);
    }
    const Room& RoomOf(int id) { return *map.GetRoom(id); }

    Map map;
    int metaRoom = -1;
};

using Ids = std::vector<int>;

TEST_F(MapBuildTest, RoomsSideBySideShareADoor) {
    const int a = AddBox(0, 0, 100, 100);
    const int b = AddBox(100, 0, 200, 100);
    EXPECT_EQ(map.GetDoorPermeability(a, b), 100);
    EXPECT_EQ(RoomOf(a).rightNeighbours, Ids{b});
    EXPECT_EQ(RoomOf(b).leftNeighbours, Ids{a});
    EXPECT_EQ(RoomOf(a).rightFloorNeighbour, b);
    EXPECT_EQ(RoomOf(b).leftFloorNeighbour, a);
    EXPECT_EQ(RoomOf(a).rightFloorDoor, RoomOf(b).leftFloorDoor);
    EXPECT_NE(RoomOf(a).rightFloorDoor, nullptr);
    EXPECT_EQ(map.GetDoors().size(), 7u);  // three walls each, and the door
}

TEST_F(MapBuildTest, ADoorInATallWallGoesWithItsRoom) {
    const int tall = AddBox(0, 0, 100, 300);
    const int low = AddBox(100, 100, 200, 200);
    ASSERT_EQ(RoomOf(tall).rightWallSegments.size(), 3u);
    EXPECT_EQ(RoomOf(tall).floorSegments.size(), 1u);
    ASSERT_TRUE(map.RemoveRoom(low));
    ASSERT_EQ(RoomOf(tall).rightWallSegments.size(), 1u);
    EXPECT_EQ(RoomOf(tall).rightWallSegments[0]->extent, (Box{100, 0, 100, 300}));
    EXPECT_TRUE(RoomOf(tall).neighbours.empty());
    EXPECT_EQ(map.GetDoors().size(), 4u);
}

}  // namespace
