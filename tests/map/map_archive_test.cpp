#include <zlib.h>

#include <cstring>
#include <random>

#include "map/map_fixture.h"

namespace {

using MapArchiveTest = MapTest;

// A map as a script might leave it after years: rooms of all slopes added and removed in no order.
void BuildAtRandom(Map& map, unsigned seed, bool wrapping) {
    std::mt19937 random(seed);
    const auto pick = [&](int low, int high) {
        return std::uniform_int_distribution(low, high)(random);
    };
    map.SetSize(8000, 8000, 200);
    const int metaRoom = map.AddMetaRoom(0, 0, 1000, 1000, "park");
    map.AddMetaRoom(3000, 3000, 500, 500, "cave");
    if (wrapping) map.SetWraps(metaRoom, true);
    // Heights at the corners of a grid, so that neighbours meet, or miss each other by a pixel.
    int heights[11][11];
    for (auto& row : heights) {
        for (int& height : row)
            height = pick(-30, 30);
    }
    for (int step = 0; step < 200; ++step) {
        const int x = pick(0, 9);
        const int y = pick(0, 8);
        const auto at = [&](int column, int row) {
            return (row + 1) * 90 + heights[row][wrapping ? column % 10 : column];
        };
        const int gap = pick(0, 1);
        map.AddRoom(metaRoom, x * 100, x * 100 + 100, at(x, y) + gap, at(x + 1, y) + gap,
                    at(x, y + 1), at(x + 1, y + 1));
        if (map.GetRoomIDs().size() > 60 || pick(0, 3) == 0) {
            map.RemoveRoom(map.GetRoomIDs()[static_cast<std::size_t>(
                pick(0, static_cast<int>(map.GetRoomIDs().size()) - 1))]);
        }
    }
    const auto anyRoom = [&] {
        return map.GetRoomIDs()[static_cast<std::size_t>(
            pick(0, static_cast<int>(map.GetRoomIDs().size()) - 1))];
    };
    for (int i = 0; i < 10; ++i) {
        map.SetLink(anyRoom(), anyRoom(), pick(0, 100));
        const Room& room = *map.GetRoom(anyRoom());
        if (!room.neighbours.empty()) {
            map.SetDoorPermeability(room.id, room.neighbours[0], pick(0, 100));
        }
        map.SetRoomType(anyRoom(), pick(0, 20));
        map.SetRates(pick(0, 20), pick(0, 40), 0.5f, 0.1f, 0.9f);
        map.SetRoomCA(anyRoom(), pick(10, 40), 0.5f);
    }
}

void ExpectSound(const Map& map) {
    std::multiset<const Door*> listed;
    for (const int id : map.GetRoomIDs()) {
        const Room& room = *map.GetRoom(id);
        std::size_t ways = 0;
        for (const Door* door : room.doors) {
            listed.insert(door);
            ways += !door->IsWall();
            EXPECT_TRUE(door->firstRoom == id || door->secondRoom == id);
        }
        if (!map.GetMetaRoom(room.metaRoomID)->wraps) {
            EXPECT_EQ(room.neighbours.size(), ways);
        }
        // The side walls leave no gap.
        for (const auto* side : {&room.leftWallSegments, &room.rightWallSegments}) {
            float length = 0;
            for (const Door* door : *side)
                length += door->length;
            const bool left = side == &room.leftWallSegments;
            EXPECT_GE(length, left ? room.floorLeft.y - room.ceilingLeft.y
                                   : room.floorRight.y - room.ceilingRight.y);
        }
    }
    for (const auto& door : map.GetDoors()) {
        const bool isSeamTwin = door->IsSeam();
        EXPECT_EQ(listed.count(door.get()), door->IsWall() || isSeamTwin ? 1u : 2u);
    }
}

// All that a map answers, at many places.
std::vector<float> Ask(Map& map) {
    std::mt19937 random(1);
    std::uniform_real_distribution<float> anywhere(-50, 1100);
    std::uniform_int_distribution<int> anyPermeability(0, 100);
    std::vector<float> answers;
    for (int i = 0; i < 500; ++i) {
        const Vector2 from{anywhere(random), anywhere(random)};
        const Vector2 to{anywhere(random), anywhere(random)};
        const int permeability = anyPermeability(random);
        const int metaRoom = map.GetMetaRoomIDForPoint(from);
        const int room = map.GetRoomIDForPoint(from);
        answers.push_back(static_cast<float>(room));
        answers.push_back(map.CastRay(from, to, permeability));
        BoxHit hit;
        map.TestAgentBoxMotion(from, 20, 30, (to - from) * 0.2f, permeability, metaRoom, hit);
        answers.insert(answers.end(), {hit.move.x, hit.move.y, hit.position.x});
        answers.push_back(static_cast<float>(
            map.GetRouteLength(room, map.GetRoomIDForPoint(to), permeability, {})));
    }
    return answers;
}

TEST_F(MapArchiveTest, SavedMapsGiveTheSameAnswers) {
    for (unsigned seed = 0; seed < 12; ++seed) {
        SCOPED_TRACE(seed);
        Map built;
        BuildAtRandom(built, seed, seed % 2 == 1);
        ExpectSound(built);
        const std::vector<float> answers = Ask(built);
        built.SetDoorIndexUse(false);
        EXPECT_EQ(Ask(built), answers);

        const std::string saved = Save(built);
        Map loaded;
        ASSERT_TRUE(Load(loaded, saved));
        ExpectSound(loaded);
        EXPECT_EQ(Ask(loaded), answers);
        EXPECT_TRUE(Save(loaded) == saved);
        for (int i = 0; i < 300; ++i) {
            built.UpdateCAs();
            loaded.UpdateCAs();
        }
        for (const int id : built.GetRoomIDs()) {
            for (int ca = 0; ca < 40; ++ca) {
                if (built.IsNavigable(ca)) continue;  // emitted again after loading
                EXPECT_NEAR(built.GetRoomCASlot(id, ca).value, loaded.GetRoomCASlot(id, ca).value,
                            1e-6);
            }
        }
        // It can be taken apart to the last wall.
        while (!loaded.GetRoomIDs().empty()) {
            ASSERT_TRUE(loaded.RemoveRoom(loaded.GetRoomIDs().front()));
        }
        EXPECT_TRUE(loaded.GetDoors().empty());
    }
}

TEST_F(MapArchiveTest, OldVersionsHoldLess) {
    AddRow(2);
    map.SetRoomType(0, 18);
    map.SetRates(3, 4, 1, 2, 3);
    map.SetRates(16, 4, 1, 2, 3);
    map.SetRoomCA(0, 4, 0.5f);
    map.SetRoomCA(0, 20, 0.5f);
    map.AddRoomEmission(0, 4, 1);
    map.GetMetaRoom(metaRoom)->shader = "ripple";
    map.GetMetaRoom(metaRoom)->shaderParameters[9] = 2;
    Map old, current;
    ASSERT_TRUE(Load(old, Save(map, VivarionsArchive::compatibleVersion)));
    ASSERT_TRUE(Load(current, Save(map)));
    EXPECT_EQ(old.GetRoom(0)->type, 15);
    EXPECT_EQ(old.GetRates(3, 4)->loss, 2);
    EXPECT_EQ(old.GetRates(16, 4)->loss, 0);
    EXPECT_EQ(old.GetRoomCASlot(0, 4), (RoomCA{0.5f, 0, 0, 0}));
    EXPECT_EQ(old.GetRoomCASlot(0, 20), RoomCA{});
    EXPECT_EQ(old.GetMetaRoom(metaRoom)->shader, "");
    EXPECT_EQ(current.GetRoom(0)->type, 18);
    EXPECT_EQ(current.GetRates(16, 4)->loss, 2);
    EXPECT_EQ(current.GetRoomCASlot(0, 4), (RoomCA{0.5f, 0, 0, 1}));
    EXPECT_EQ(current.GetMetaRoom(metaRoom)->shaderParameters[9], 2);
}

TEST_F(MapArchiveTest, NavigablePropertiesStartAnew) {
    AddRow(1);
    map.SetRoomCA(0, 5, 0.7f);
    Map loaded;
    ASSERT_TRUE(Load(loaded, Save(map)));
    EXPECT_EQ(loaded.GetRoomCASlot(0, 5).value, 0);
}

// Worlds are passed around. Whatever stands in them, reading ends in a map that can be used.
TEST_F(MapArchiveTest, DamagedMapsDoNoHarm) {
    AddRow(3);
    map.SetLink(0, 2, 50);
    const std::string saved = Save(map);
    const std::size_t header = saved.find('\x1A') + 2;
    std::string plain(2000000, '\0');
    uLongf size = plain.size();
    ASSERT_EQ(
        uncompress(reinterpret_cast<Bytef*>(plain.data()), &size,
                   reinterpret_cast<const Bytef*>(saved.data() + header), saved.size() - header),
        Z_OK);
    plain.resize(size);

    std::mt19937 random(99);
    int survivors = 0;
    for (int i = 0; i < 100; ++i) {
        std::string damaged = plain;
        // The lists and shapes of the rooms stand in front of their long rows of properties.
        const std::size_t place = random() % (i % 2 ? 2000 : damaged.size() - 4);
        const std::int32_t values[] = {-1, 0, 1, 2, 3, 50000, 2147483647, 0x7FC00000};
        std::memcpy(damaged.data() + place / 4 * 4 + random() % 4, &values[random() % 8], 4);
        uLongf packedSize = compressBound(damaged.size());
        std::string packed(packedSize, '\0');
        compress2(reinterpret_cast<Bytef*>(packed.data()), &packedSize,
                  reinterpret_cast<const Bytef*>(damaged.data()), damaged.size(), 1);
        packed.resize(packedSize);
        Map loaded;
        try {
            if (!Load(loaded, saved.substr(0, header) + packed)) {
                EXPECT_TRUE(loaded.GetRoomIDs().empty());
            }
        } catch (const VivarionsArchive::Exception&) {
            EXPECT_TRUE(loaded.GetRoomIDs().empty());
        }
        survivors += !loaded.GetRoomIDs().empty();
        Ask(loaded);
        for (int update = 0; update < 256; ++update)
            loaded.UpdateCAs();
        while (!loaded.GetRoomIDs().empty())
            loaded.RemoveRoom(loaded.GetRoomIDs().front());
    }
    EXPECT_GT(survivors, 10);
}

}  // namespace
