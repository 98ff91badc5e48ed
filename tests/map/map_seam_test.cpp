#include "map/map_fixture.h"

namespace {

using MapSeamTest = MapTest;

int CountSeams(const Map& map) {
    return static_cast<int>(std::count_if(map.GetDoors().begin(), map.GetDoors().end(),
                                          [](const auto& door) { return door->IsSeam(); }));
}

TEST_F(MapSeamTest, ARoomMayMeetItself) {
    AddBox(0, 0, 1000, 100);
    ASSERT_TRUE(map.SetWraps(metaRoom, true));
    EXPECT_TRUE(map.SetWraps(metaRoom, true));
    EXPECT_EQ(CountSeams(map), 2);
    EXPECT_EQ(RoomOf(0).leftNeighbours, std::vector<int>{0});
    EXPECT_EQ(RoomOf(0).rightFloorNeighbour, 0);

    // Nothing is lost or won by meeting oneself.
    map.SetRates(0, 1, 0, 0, 1);
    map.SetRoomCA(0, 1, 0.5f);
    for (int i = 0; i < 512; ++i)
        map.UpdateCAs();
    float value = 0;
    ASSERT_TRUE(map.GetRoomCA(0, 1, value));
    EXPECT_FLOAT_EQ(value, 0.5f);

    ASSERT_TRUE(map.SetWraps(metaRoom, false));
    EXPECT_EQ(CountSeams(map), 0);
    EXPECT_EQ(map.GetDoors().size(), 4u);
    EXPECT_TRUE(RoomOf(0).neighbours.empty());
}

TEST_F(MapSeamTest, EachStretchHasItsOwnSeam) {
    AddBox(0, 0, 500, 100);
    AddBox(0, 100, 500, 200);
    AddBox(500, 0, 1000, 200);
    AddBox(0, 300, 500, 400);  // nothing faces it
    ASSERT_TRUE(map.SetWraps(metaRoom, true));
    EXPECT_EQ(CountSeams(map), 4);
    EXPECT_EQ(RoomOf(2).rightNeighbours, (std::vector<int>{0, 1}));
    EXPECT_EQ(RoomOf(2).rightFloorNeighbour, 1);
    EXPECT_EQ(RoomOf(1).leftFloorNeighbour, 2);
    EXPECT_TRUE(RoomOf(3).leftNeighbours.empty());
    EXPECT_EQ(RoomOf(3).leftWallSegments.size(), 1u);

    // Both ends of a seam open and close together, and stay so when seams are made anew. (Rooms 1
    // and 2 share an ordinary door as well, which comes first.)
    const int top = AddBox(0, 500, 500, 600);
    const int facing = AddBox(900, 500, 1000, 600);
    ASSERT_TRUE(map.SetDoorPermeability(top, facing, 20));
    EXPECT_TRUE(map.ValidateSeams(metaRoom));
    ASSERT_TRUE(map.SetWraps(metaRoom, false));
    EXPECT_EQ(map.GetDoorPermeability(top, facing), -1);
    ASSERT_TRUE(map.SetWraps(metaRoom, true));
    EXPECT_EQ(map.GetDoorPermeability(top, facing), 20);
}

TEST_F(MapSeamTest, RoomsThatOverlapAtAnEdgeAreRefused) {
    AddBox(0, 0, 500, 100);
    AddBox(500, 0, 1000, 100);
    ASSERT_TRUE(map.SetWraps(metaRoom, true));
    const std::string before = Save(map);
    EXPECT_EQ(AddBox(0, 99, 100, 200), -1);
    EXPECT_EQ(Save(map), before);

    const int other = map.AddMetaRoom(2000, 0, 1000, 1000, "");
    map.AddRoom(other, 2000, 2100, 0, 0, 100, 100);
    map.AddRoom(other, 2000, 2100, 50, 50, 200, 200);
    const std::string overlapping = Save(map);
    EXPECT_FALSE(map.SetWraps(other, true));
    EXPECT_EQ(Save(map), overlapping);
    EXPECT_FALSE(map.SetWraps(-1, true));
}

TEST_F(MapSeamTest, MoversSeeBarriersBeyondTheSeam) {
    AddBox(0, 0, 500, 100);
    AddBox(500, 0, 1000, 100);
    ASSERT_TRUE(map.SetWraps(metaRoom, true));
    map.SetDoorPermeability(0, 1, 0);  // the one in the middle
    BoxHit hit;
    EXPECT_FALSE(map.TestAgentBoxMotion({960, 40}, 11, 11, {100, 0}, 50, metaRoom, hit));
    ASSERT_TRUE(map.TestAgentBoxMotion({960, 40}, 11, 11, {600, 0}, 50, metaRoom, hit));
    EXPECT_NEAR(hit.position.x, 1500 - 0.1, 0.01);
    EXPECT_TRUE(map.TestMotionAgainstWalls({995, 40}, 21, 21, 50, metaRoom));
    EXPECT_FALSE(map.TestMotionAgainstWalls({1495, 40}, 21, 21, 50, metaRoom));
    const Bounce bounce = map.CollectWallsAtPoint({1500, 100}, {1, 1}, {}, 50, metaRoom);
    EXPECT_NE(bounce.barrier, nullptr);
}

TEST_F(MapSeamTest, RaysRunRound) {
    AddBox(0, 0, 500, 100);
    AddBox(500, 0, 1000, 100);
    ASSERT_TRUE(map.SetWraps(metaRoom, true));
    EXPECT_EQ(map.CastRay({990, 50}, {10, 50}, 50), -1);
    EXPECT_NEAR(map.CastRay({990, 50}, {10, 150}, 50), std::hypot(10, 50), 980);
    // The nearest way goes over the seam, where the wall stands 100 pixels behind it.
    AddBox(0, 200, 100, 300);
    AddBox(800, 200, 1000, 300);
    EXPECT_NEAR(map.CastRay({950, 250}, {250, 250}, 50), 150, 0.01);
}

}  // namespace
