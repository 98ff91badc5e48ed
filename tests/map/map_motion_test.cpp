#include "map/map_fixture.h"

namespace {

// How near to a barrier's line a mover stops.
constexpr float margin = 0.1f;

using MapMotionTest = MapTest;

TEST_F(MapMotionTest, ABoxFitsWhereItsDiamondCrossesNothing) {
    AddRow(2);
    map.SetDoorPermeability(0, 1, 50);
    const struct {
        Vector2 position;
        int permeability;
        bool fits;
    } cases[] = {{{40, 40}, 50, true},    {{0, 40}, 50, false},  // touches the wall
                 {{1, 40}, 50, true},     {{95, 40}, 50, true},  // through the door
                 {{95, 40}, 51, false},   {{0, 40}, 0, true},    // nothing stops 0
                 {{40, -15}, 0, false},                          // its top lies in no room
                 {{500, 500}, 50, false}, {{std::nanf(""), 0}, 50, false}};
    for (const auto& [position, permeability, fits] : cases) {
        EXPECT_EQ(map.TestMotionAgainstWalls(position, 11, 11, permeability, metaRoom), fits)
            << position.x << " " << position.y << " " << permeability;
    }
    EXPECT_TRUE(map.TestMotionAgainstWalls(Feet{{40, 90}, {60, 95}, 50}, 50, metaRoom));
    EXPECT_FALSE(map.TestMotionAgainstWalls(Feet{{40, 100}, {60, 95}, 50}, 50, metaRoom));
}

TEST_F(MapMotionTest, LooksForAFreePlaceAboveFirst) {
    AddBox(0, 0, 1000, 500);
    AddBox(600, 600, 700, 700);
    const struct {
        Vector2 from;
        Vector2 found;
    } cases[] = {{{100, 100}, {100, 95}},   // also from a free place
                 {{100, 495}, {100, 485}},  // out of the floor
                 {{997, 100}, {987, 95}},   // out of the right wall
                 {{100, -30}, {100, 5}}};   // out of the ceiling
    for (const auto& [from, expected] : cases) {
        Vector2 found;
        ASSERT_TRUE(map.TestPointMotionAgainstWalls(from, 11, 11, 50, metaRoom, found));
        EXPECT_EQ(found, expected) << from.x << " " << from.y;
    }
    Vector2 found;
    EXPECT_FALSE(map.TestPointMotionAgainstWalls({650, 1500}, 11, 11, 50, metaRoom, found));
    const Feet feet{{100, 505}, {110, 503}, 480};
    ASSERT_TRUE(map.TestCreatureMotionAgainstWalls(feet, false, 50, metaRoom, found));
    EXPECT_EQ(found, (Vector2{100, 495}));
    ASSERT_TRUE(map.TestCreatureMotionAgainstWalls(feet, true, 50, metaRoom, found));
    EXPECT_EQ(found, (Vector2{110, 493}));
}

TEST_F(MapMotionTest, ABoxStopsAtBarriers) {
    AddRow(2);
    map.SetDoorPermeability(0, 1, 30);
    BoxHit hit;
    EXPECT_FALSE(map.TestAgentBoxMotion({40, 40}, 11, 11, {5, 0}, 50, metaRoom, hit));
    EXPECT_FALSE(map.TestAgentBoxMotion({40, 40}, 11, 11, {100, 0}, 30, metaRoom, hit));
    ASSERT_TRUE(map.TestAgentBoxMotion({40, 40}, 11, 11, {100, 0}, 31, metaRoom, hit));
    EXPECT_EQ(hit.barrier, RoomOf(0).rightFloorDoor);
    EXPECT_FALSE(hit.endHit);
    EXPECT_NEAR(hit.position.x, 100 - margin, 0.001);
    EXPECT_NEAR(hit.move.x, 50 - margin, 0.001);
    EXPECT_NEAR(hit.best, (50 - margin) * (50 - margin), 0.1);
    ASSERT_TRUE(map.TestAgentBoxMotion({40, 40}, 11, 11, {0, 100}, 50, metaRoom, hit));
    EXPECT_NEAR(hit.position.y, 100 - margin, 0.001);
}

// The corner between a low and a high room sticks out; a box above it comes down on it.
TEST_F(MapMotionTest, ABoxMeetsTheEndOfABarrier) {
    AddBox(0, 0, 100, 200);
    AddBox(100, 0, 200, 100);
    BoxHit hit;
    ASSERT_TRUE(map.TestAgentBoxMotion({88, 80}, 21, 11, {0, 50}, 50, metaRoom, hit));
    EXPECT_TRUE(hit.endHit);
    EXPECT_EQ(hit.barrier, nullptr);
    EXPECT_EQ(hit.endPoint, (Vector2{100, 100}));
    EXPECT_TRUE(hit.edgeInterior);
    // With the corner exactly below its lowest point, the end still counts, on the first edge.
    ASSERT_TRUE(map.TestAgentBoxMotion({90, 80}, 21, 11, {0, 50}, 50, metaRoom, hit));
    EXPECT_TRUE(hit.endHit);
    EXPECT_FALSE(hit.edgeInterior);
    EXPECT_EQ(hit.axis, (Vector2{10, 5}));
}

TEST_F(MapMotionTest, FeetLand) {
    AddBox(0, 0, 200, 100);
    FeetHit hit;
    const Feet feet{{50, 80}, {70, 85}, 40};
    ASSERT_TRUE(map.TestCreatureBoxMotion(feet, {0, 50}, 50, metaRoom, hit));
    EXPECT_TRUE(hit.landing);
    EXPECT_EQ(hit.foot, 1);
    EXPECT_NEAR(hit.position.y, 100 - margin, 0.001);
    ASSERT_TRUE(map.TestCreatureBoxMotion(feet, {500, 0}, 50, metaRoom, hit));
    EXPECT_FALSE(hit.landing);
    EXPECT_NEAR(hit.position.x, 200 - margin, 0.001);
}

TEST_F(MapMotionTest, CabinsHoldTheirPassengers) {
    const Box cabin{100, 100, 200, 200};
    CabinHit hit;
    EXPECT_FALSE(Map::TestBoxMotionInCabin({140, 140}, 11, 11, {}, cabin, hit));
    EXPECT_FALSE(Map::TestBoxMotionInCabin({140, 140}, 11, 11, {20, 20}, cabin, hit));
    ASSERT_TRUE(Map::TestBoxMotionInCabin({140, 140}, 11, 11, {70, 100}, cabin, hit));
    EXPECT_EQ(hit.side, CabinHit::bottom);
    ASSERT_TRUE(Map::TestFeetMotionInCabin({{140, 180}, {150, 185}, 120}, {0, 30}, cabin, hit));
    EXPECT_TRUE(hit.landing);
    EXPECT_EQ(hit.foot, 1);
    ASSERT_TRUE(Map::TestFeetMotionInCabin({{140, 180}, {150, 185}, 120}, {-90, 0}, cabin, hit));
    EXPECT_FALSE(hit.landing);
    EXPECT_EQ(hit.side, CabinHit::left);
}

TEST_F(MapMotionTest, BouncesOffTheEndsOfBarriers) {
    AddBox(0, 0, 100, 100);
    const auto bounce = [&](Vector2 point, Vector2 v, std::optional<Vector2> axis = {}) {
        return map.CollectWallsAtPoint(point, v, axis, 50, metaRoom);
    };
    // Out of a corner straight back, and the floor is reported rather than the wall.
    Bounce result = bounce({100, 100}, {1, 1});
    EXPECT_NEAR(result.velocity.x, -1, 1e-6);
    EXPECT_NEAR(result.velocity.y, -1, 1e-6);
    EXPECT_EQ(result.barrier, RoomOf(0).floorSegments[0]);
    EXPECT_FALSE(result.single);
    // Where no barrier ends, or no room is, straight back too.
    for (const Vector2 point : {Vector2{50, 50}, Vector2{500, 500}}) {
        result = bounce(point, {1, 2});
        EXPECT_EQ(result.velocity, (Vector2{-1, -2}));
        EXPECT_EQ(result.barrier, nullptr);
        EXPECT_TRUE(result.single);
    }
    // A closed door that ends amid open ones stands alone.
    AddBox(100, 50, 200, 100);
    AddBox(100, 0, 200, 50);
    map.SetDoorPermeability(0, 2, 0);
    result = bounce({100, 50}, {0, 3});
    EXPECT_TRUE(result.single);
    EXPECT_EQ(result.velocity, (Vector2{0, -3}));
    EXPECT_EQ(bounce({100, 50}, {2, 3}, Vector2{1, 0}).velocity, (Vector2{2, -3}));
}

TEST_F(MapMotionTest, FindsTheFloorUnderFeet) {
    AddRow(2);                 // floor at 100
    AddBox(200, 0, 300, 200);  // a pit of 100
    std::vector<RoomCopy> near;
    map.CollectFloorNeighbours({150, 50}, near);
    const auto find = [&](Vector2 a, Vector2 b, bool right) {
        return Map::FindFloorUnderFeet(a, b, near, 50, right);
    };
    FloorBelow below = find({110, 90}, {130, 95}, true);
    EXPECT_TRUE(below.footB);  // the nearer one
    EXPECT_EQ(below.point, (Vector2{130, 100 - margin}));
    // Of two floors that meet below the feet, the one ahead.
    EXPECT_EQ(find({100, 90}, {100, 90}, true).floor, RoomOf(1).floorSegments[0]);
    EXPECT_EQ(find({100, 90}, {100, 90}, false).floor, RoomOf(0).floorSegments[0]);
    // Foot B hangs over the pit: both are tried 10 pixels further on, where A has its floor.
    below = find({180, 90}, {210, 90}, true);
    EXPECT_FALSE(below.footB);
    EXPECT_EQ(below.point.x, 190);
    EXPECT_EQ(find({250, 90}, {260, 90}, true).floor, nullptr);
}

TEST_F(MapMotionTest, SideWallsPushBack) {
    AddBox(0, 0, 100, 100);
    AddBox(0, 200, 120, 300);
    const std::vector<RoomCopy> near{{&RoomOf(0), 0}, {&RoomOf(1), 0}};
    float correction = 0;
    EXPECT_TRUE(Map::GetSideWallCorrection(near, 50, 90, 130, 50, 250, true, correction));
    EXPECT_NEAR(correction, -10.1, 1e-4);
    EXPECT_TRUE(Map::GetSideWallCorrection(near, 50, 90, 130, 50, 60, true, correction));
    EXPECT_NEAR(correction, -30.1, 1e-4);
    EXPECT_TRUE(Map::GetSideWallCorrection(near, 50, -5, 30, 50, 60, false, correction));
    EXPECT_NEAR(correction, 5.1, 1e-4);
    EXPECT_FALSE(Map::GetSideWallCorrection(near, 50, 10, 30, 50, 60, false, correction));
}

}  // namespace
