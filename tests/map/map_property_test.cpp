#include "map/emission_comparison.h"
#include "map/map_fixture.h"

namespace {

constexpr int heat = 2;
constexpr int smell = 5;       // navigable
constexpr int superSmell = 7;  // through every door

class MapPropertyTest : public MapTest {
protected:
    float ValueOf(int room, int ca) { return map.GetRoomCASlot(room, ca).value; }
    void UpdateAll() {
        for (int i = 0; i < Map::caCount; ++i)
            map.UpdateCAs();
    }
};

TEST_F(MapPropertyTest, RoomsGainAndLose) {
    const struct {
        float value, emission, gain, loss, expected;
    } cases[] = {{0, 1, 1, 0, 0.5f},       {0, 1, 0.5f, 0, 0.25f},
                 {0, -5, 1, 0, 0},         {0.8f, 0, 1, 0, 0.8f},
                 {0.8f, 0, 0, 0.5f, 0.4f}, {0.5f, 1, 1, 0.9f, 0.5f}};  // at the input it gains
    AddBox(0, 0, 100, 100);
    for (const auto& [value, emission, gain, loss, expected] : cases) {
        map.SetRates(0, heat, gain, loss, 0);
        map.SetRoomCA(0, heat, value);
        map.AddRoomEmission(0, heat, emission);
        UpdateAll();
        EXPECT_FLOAT_EQ(ValueOf(0, heat), expected) << value << " " << emission;
        EXPECT_EQ(map.GetRoomCASlot(0, heat).emission, 0);
        EXPECT_EQ(map.GetRoomCASlot(0, heat).previous, value);
    }
}

TEST_F(MapPropertyTest, NeighboursMixThroughDoorsAndLinks) {
    AddRow(3);
    map.SetRates(0, heat, 0, 0, 1);
    map.SetRoomCA(0, heat, 1);
    // One side of four is the door, and half of what flows comes back from the neighbour.
    UpdateAll();
    EXPECT_FLOAT_EQ(ValueOf(0, heat), 0.875f);
    EXPECT_FLOAT_EQ(ValueOf(1, heat), 0.125f);
    EXPECT_FLOAT_EQ(ValueOf(2, heat), 0);

    map.SetDoorPermeability(0, 1, 0);
    map.SetDoorPermeability(1, 2, 0);
    map.SetLink(0, 2, 50);
    map.SetRoomCA(0, heat, 1);
    UpdateAll();
    EXPECT_FLOAT_EQ(ValueOf(1, heat), 0.125f);
    EXPECT_FLOAT_EQ(ValueOf(2, heat), 100 * 0.25f / 500 / 2);

    map.SetRoomType(0, 1);  // which has no rates
    map.SetRoomCA(0, heat, 1);
    UpdateAll();
    EXPECT_FLOAT_EQ(ValueOf(0, heat), 1);
}

TEST_F(MapPropertyTest, BadRatesStayHarmless) {
    AddRow(2);
    map.SetRates(0, heat, 0, 0, -1);
    map.SetRoomCA(0, heat, 1);
    UpdateAll();
    EXPECT_EQ(map.GetRates(0, heat)->diffusion, -1);
    EXPECT_FALSE(std::isnan(ValueOf(0, heat)));
}

TEST_F(MapPropertyTest, TheBestNeighbourHasStrictlyMore) {
    AddRow(3);
    AddBox(100, 100, 200, 200);  // below the middle one
    AddBox(0, 500, 100, 600);
    map.SetLink(1, 4, 50);
    const auto highest = [&](Map::Directions directions) {
        const BestNeighbour best = map.GetNeighbourWithHighestCA(1, heat, directions);
        return std::pair<int, int>(best.way, best.room);
    };
    using Result = std::pair<int, int>;
    EXPECT_EQ(highest(Map::Directions::any), Result(BestNeighbour::here, 1));
    map.SetRoomCA(0, heat, 0.5f);
    map.SetRoomCA(2, heat, 0.5f);
    EXPECT_EQ(highest(Map::Directions::leftAndRight), Result(BestNeighbour::door, 0));
    map.SetRoomCA(3, heat, 0.6f);
    map.SetRoomCA(4, heat, 0.7f);
    EXPECT_EQ(highest(Map::Directions::leftAndRight), Result(BestNeighbour::door, 0));
    EXPECT_EQ(highest(Map::Directions::any), Result(BestNeighbour::door, 3));
    EXPECT_EQ(highest(Map::Directions::anyAndLinks), Result(BestNeighbour::link, 4));
    map.SetRoomCA(1, heat, 0.9f);
    EXPECT_EQ(map.GetNeighbourWithLowestCA(1, heat, Map::Directions::any).room, 0);
    EXPECT_EQ(map.GetNeighbourWithHighestCA(9, heat, Map::Directions::any).way,
              BestNeighbour::none);
}

TEST_F(MapPropertyTest, SmellsSpreadAtOnceAndCanBeTakenBack) {
    AddRow(5);
    AddBox(100, 100, 200, 200);  // a cellar: no floor leads there
    AddBox(0, 500, 100, 600);    // reached by a link only
    map.SetLink(2, 6, 50);
    map.SetDoorPermeability(3, 4, 0);
    for (const int ca : {smell, superSmell})
        map.SetRates(0, ca, 1, 0, 0.5f);

    const struct {
        int ca;
        bool classic;
        std::vector<float> expected;
    } cases[] = {{smell, false, {0.625f, 2.5f, 10, 2.5f, 0, 0, 1.25f}},
                 {smell, true, {0.625f, 2.5f, 10, 2.5f, 0, 0, 1.25f}},
                 {superSmell, false, {0.625f, 2.5f, 10, 2.5f, 0, 0.625f, 1.25f}}};
    for (const auto& [ca, classic, expected] : cases) {
        map.SetEmissionSettings({classic, false});
        map.EmitCA(2, ca, 1);
        for (int room = 0; room < 7; ++room) {
            EXPECT_FLOAT_EQ(ValueOf(room, ca), expected[room]) << ca << " " << room;
        }
        map.EmitCA(2, ca, -1);
        for (int room = 0; room < 7; ++room)
            EXPECT_EQ(ValueOf(room, ca), 0) << room;
    }
    map.EmitCA(-1, smell, 1);
    map.EmitCA(0, 256, 1);

    map.EmitCA(2, smell, 1);
    float value = 0;
    ASSERT_TRUE(map.GetRoomCA(2, smell, value));
    EXPECT_FLOAT_EQ(value, 1 - 1 / 11.0f);
    ASSERT_TRUE(map.GetRoomCAWithoutEmitter(2, smell, 1, value));
    EXPECT_EQ(value, 0);
    EXPECT_FALSE(map.GetRoomCAWithoutEmitter(2, heat, 1, value));
}

// Whatever changed under the emitters, and in whatever order they go.
TEST_F(MapPropertyTest, NothingSmellsOfWhatIsGone) {
    AddRow(9);
    map.SetLink(0, 8, 50);
    std::vector<SpreadSmell> emitters;
    for (const int ca : {smell, superSmell}) {
        map.SetRates(0, ca, 1, 0, 0.7f);
        for (int i = 0; i < 60; ++i)
            emitters.push_back(map.EmitCA(i % 9, ca, 0.1f + 0.37f * static_cast<float>(i)));
    }
    map.SetDoorPermeability(3, 4, 0);
    map.SetLink(0, 8, 0);
    map.SetRates(0, smell, 0.3f, 0, 0.1f);
    map.SetRoomType(2, 5);
    map.RemoveRoom(7);
    EXPECT_EQ(AddBox(0, 500, 100, 600), 7) << "another room with its id";
    for (std::size_t i = 0; i < emitters.size(); i += 2)
        map.TakeBack(emitters[i]);
    for (std::size_t i = 1; i < emitters.size(); i += 2)
        map.TakeBack(emitters[i]);
    for (int room = 0; room < 9; ++room) {
        EXPECT_EQ(ValueOf(room, smell), 0) << room;
        EXPECT_EQ(ValueOf(room, superSmell), 0) << room;
    }
}

TEST_F(MapPropertyTest, ComparingKeepsTheNewWay) {
    // A ring of links is entered again and again by the classic way only.
    AddBox(0, 0, 100, 100);
    AddBox(0, 200, 100, 300);
    AddBox(0, 400, 100, 500);
    map.SetLink(0, 1, 50);
    map.SetLink(1, 2, 50);
    map.SetLink(2, 0, 50);
    map.SetRates(0, smell, 1, 0, 0.5f);
    map.EmitCA(0, smell, 1);
    const float expected = ValueOf(0, smell);
    map.ClearNavigableCAs();
    map.SetEmissionSettings({false, true});
    map.EmitCA(0, smell, 1);
    EXPECT_EQ(ValueOf(0, smell), expected);
}

TEST(EmissionComparison, ReportsWhatDiffersMuch) {
    EmissionComparison comparison;
    EXPECT_EQ(comparison.Add(1, 2, {10, 5, 3}, {5, 5, 3}), "");
    EXPECT_EQ(comparison.Add(7, 12, {30, 50, 4}, {15, 25, 2}),
              "CA DIVERGENCE: Room 7, CA 12 (Mirl): Original=50.00, Recursive=25.00 "
              "(diff=25.00, 50.0%), OrigRooms=4, RecRooms=2\n");
    const std::string report = comparison.Report();
    for (const char* line :
         {"  Total Time:                 40 us (    0.04 ms)\n",
          "  Time Improvement:        +50.0% (20.00 -> 10.00 us/call)\n",
          "  Calls with Divergence:       1 /       2 ( 50.0%)\n",
          "ASSESSMENT: CA value divergence is significant (>15%) - review before using\n"}) {
        EXPECT_NE(report.find(line), std::string::npos) << line << report;
    }
}

}  // namespace
