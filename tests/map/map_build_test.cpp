#include "map/map_fixture.h"

namespace {

using MapBuildTest = MapTest;
using Ids = std::vector<int>;

TEST_F(MapBuildTest, GridHasHalfToEvenCells) {
    const struct {
        float width;
        int columns;
    } cases[] = {{100, 1}, {200, 2}, {201, 2}, {301, 4}};
    for (const auto& [width, columns] : cases) {
        RoomGrid grid;
        ASSERT_TRUE(grid.Resize(width, 100, 100));
        EXPECT_EQ(grid.Columns(), columns) << width;
    }
    RoomGrid grid;
    ASSERT_TRUE(grid.Resize(1000, 1000, 100));
    EXPECT_EQ(grid.ColumnAt(100), 0);
    EXPECT_EQ(grid.ColumnAt(300), 2);
    EXPECT_EQ(grid.ColumnAt(999), 9);
    EXPECT_EQ(grid.ColumnAt(std::nanf("")), -1);
}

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

// Both of its side walls lie at one x.
TEST_F(MapBuildTest, ARoomWithoutWidthKeepsItsWalls) {
    const int wide = map.AddRoom(metaRoom, 100, 300, 100, 200, 500, 800);
    const int thin = map.AddRoom(metaRoom, 300, 300, 500, 100, 600, 500);
    EXPECT_EQ(map.GetDoorPermeability(wide, thin), 100);
    ASSERT_TRUE(map.RemoveRoom(wide));
    EXPECT_EQ(RoomOf(thin).leftWallSegments.size(), 1u);
    EXPECT_EQ(RoomOf(thin).rightWallSegments.size(), 1u);
    Map copy;
    EXPECT_TRUE(Load(copy, Save(map)));
}

TEST_F(MapBuildTest, ARoomAPixelBelowStillGetsADoor) {
    const struct {
        int left, top;
        bool door;
    } cases[] = {{0, 100, true}, {0, 101, true}, {0, 102, false}, {100, 100, false}};
    const int a = AddBox(0, 0, 100, 100);
    for (const auto& [left, top, door] : cases) {
        const int b = AddBox(left, top, left + 100, top + 100);
        EXPECT_EQ(map.GetDoorPermeability(a, b), door ? 100 : -1) << left << " " << top;
        map.RemoveRoom(b);
    }
    // Side walls have to meet exactly.
    const int b = AddBox(101, 0, 200, 100);
    EXPECT_EQ(map.GetDoorPermeability(a, b), -1);
}

TEST_F(MapBuildTest, AFloorAboveTwoRoomsIsCoveredFromLeftToRight) {
    AddBox(300, 100, 400, 200);
    AddBox(100, 100, 200, 200);
    const Room& hall = RoomOf(AddBox(0, 0, 500, 100));
    std::vector<std::pair<float, int>> pieces;
    for (const Door* piece : hall.floorSegments)
        pieces.emplace_back(piece->start.x, piece->kind);
    std::sort(pieces.begin(), pieces.end());
    EXPECT_EQ(pieces, (std::vector<std::pair<float, int>>{{0, Door::wall},
                                                          {100, Door::door},
                                                          {200, Door::wall},
                                                          {300, Door::door},
                                                          {400, Door::wall}}));
}

TEST_F(MapBuildTest, IdsAreTheFirstFreeOnesFromTheirBase) {
    AddRow(3);
    ASSERT_TRUE(map.RemoveRoom(1));
    EXPECT_EQ(AddBox(0, 500, 100, 600), 1);
    EXPECT_TRUE(map.SetIDBases(7, 10));
    EXPECT_EQ(AddBox(0, 600, 100, 700), 10);
    EXPECT_EQ(map.AddMetaRoom(0, 0, 10, 10, ""), 7);
    map.RemoveRoom(10);
    EXPECT_TRUE(map.SetIDBases(-1, -1));
    EXPECT_EQ(AddBox(0, 600, 100, 700), 3);
    EXPECT_FALSE(map.SetIDBases(5000, 0));
    EXPECT_TRUE(map.SetIDBases(4999, 49999));
    EXPECT_EQ(AddBox(0, 700, 100, 800), 49999);
    EXPECT_EQ(map.AddMetaRoom(0, 0, 10, 10, ""), 4999);
    // Nothing is left above, and asking for it breaks nothing.
    EXPECT_EQ(AddBox(0, 800, 100, 900), -1);
    EXPECT_EQ(map.AddMetaRoom(0, 0, 10, 10, ""), -1);
}

TEST_F(MapBuildTest, RefusedCallsChangeNothing) {
    AddRow(2);
    const std::string before = Save(map);
    EXPECT_EQ(map.AddRoom(-1, 0, 1, 0, 0, 1, 1), -1);
    EXPECT_EQ(map.AddRoom(1, 0, 1, 0, 0, 1, 1), -1);
    EXPECT_FALSE(map.RemoveRoom(-1));
    EXPECT_FALSE(map.RemoveRoom(2));
    EXPECT_FALSE(map.RemoveMetaRoom(metaRoom));  // has rooms
    EXPECT_FALSE(map.RemoveMetaRoom(50000));
    EXPECT_FALSE(map.SetDoorPermeability(0, 1, 101));
    EXPECT_FALSE(map.SetDoorPermeability(0, 1, -1));
    EXPECT_FALSE(map.SetDoorPermeability(0, 0, 50));
    EXPECT_FALSE(map.SetLink(0, 0, 50));
    EXPECT_FALSE(map.SetLink(0, 2, 50));
    EXPECT_FALSE(map.SetLink(0, 1, 101));
    EXPECT_TRUE(map.SetLink(0, 1, 0));
    EXPECT_FALSE(map.SetBackground(metaRoom, "unknown"));
    EXPECT_FALSE(map.SetRoomType(0, 256));
    EXPECT_FALSE(map.SetRates(0, 256, 1, 1, 1));
    EXPECT_FALSE(map.SetRoomCA(0, -1, 1));
    EXPECT_FALSE(map.SetSize(std::nanf(""), 100, 200));
    EXPECT_FALSE(map.SetSize(4e9f, 4e9f, 100));
    EXPECT_EQ(Save(map), before);
}

TEST_F(MapBuildTest, LinksGoWithTheirRooms) {
    AddRow(3);
    const float perimeter = RoomOf(2).perimeter;
    ASSERT_TRUE(map.SetLink(0, 2, 60));
    EXPECT_EQ(map.GetLinkStrength(2, 0), 60);
    EXPECT_FLOAT_EQ(RoomOf(2).perimeter, perimeter + 100);
    ASSERT_TRUE(map.SetLink(2, 0, 70));
    EXPECT_EQ(RoomOf(0).links.size(), 1u);
    ASSERT_TRUE(map.RemoveRoom(0));
    EXPECT_TRUE(RoomOf(2).links.empty());
    EXPECT_FLOAT_EQ(RoomOf(2).perimeter, perimeter);
    EXPECT_EQ(map.GetLinkStrength(0, 2), -1);
    for (int i = 0; i < 256; ++i)
        map.UpdateCAs();
}

TEST_F(MapBuildTest, RoomsOfAnyShapeAreTakenWithoutHarm) {
    constexpr int big = 2147483647;
    AddRow(2);
    const int shapes[][6] = {{50, 50, 0, 0, 100, 100},          {100, 0, 0, 0, 100, 100},
                             {0, 100, 100, 100, 0, 0},          {0, 100, 50, 0, 50, 100},
                             {-big, big, -big, -big, big, big}, {0, 0, 0, 0, 0, 0}};
    for (const auto& s : shapes) {
        const int id = map.AddRoom(metaRoom, s[0], s[1], s[2], s[3], s[4], s[5]);
        ASSERT_GE(id, 0);
        map.GetRoomIDForPoint({50, 50});
        map.CastRay({-10, 50}, {1e9, 50}, 50);
        EXPECT_TRUE(map.RemoveRoom(id));
    }
    EXPECT_EQ(map.GetRoomIDForPoint({50, 50}), 0);
    EXPECT_EQ(map.GetDoorPermeability(0, 1), 100);
    EXPECT_GE(map.AddMetaRoom(big, big, big, big, ""), 0);
}

}  // namespace
