#include "creature/skeletal_creature.h"

#include <cmath>
#include <sstream>

#include "agents/agent_copy.h"
#include "creature/life_faculty.h"
#include "creature/mirls.h"
#include "script/agent_command_test.h"

namespace {

class SkeletalCreatureTest : public AgentCommandTest {
protected:
    SkeletalCreatureTest() { AddMirls(game); }

    // With its lower foot there. It stands when it has come down.
    SkeletalCreature& Add(Vector2 foot = {300, 450}, const std::string& breed = "coral") {
        std::ostringstream place;
        place << "mvft " << foot.x << ' ' << foot.y;
        CheckScripts({{MirlBirth(game, breed) + place.str(), ""}});
        AgentHandle creature = AgentManager::Instance().GetCreatures().back();
        Tick(60);
        return creature.GetSkeletalCreatureReference();
    }

    static std::vector<std::uint32_t> ReadPixels(Bitmap& picture) {
        std::vector<std::uint32_t> pixels(static_cast<std::size_t>(picture.width * picture.height));
        EXPECT_TRUE(picture.GetRGBA(pixels.data()));
        return pixels;
    }
};

// ---- The body -----------------------------------------------------------------------------------

TEST_F(SkeletalCreatureTest, StandsOnTheFloor) {
    const SkeletalCreature& creature = Add();
    EXPECT_TRUE(creature.IsAtRest());
    EXPECT_NEAR(creature.GetDownFootPosition().y, 499.9f, 0.01f);
    EXPECT_NEAR(creature.GetPosition().y + creature.GetHeight(), 499.9f, 2);
    EXPECT_GT(creature.GetHeight(), 40);
    EXPECT_NEAR(creature.GetDownFootPosition().x, 300, 30);
}

// Seventeen parts, each with the pictures of its own file.
TEST_F(SkeletalCreatureTest, ShowsThePicturesOfItsParts) {
    SkeletalCreature& creature = Add();
    Tick(20);
    std::int32_t part = 0;
    creature.ChangeImages(-1, [&](EntityImage& image) {
        const std::string file = game.Path("Images/") + static_cast<char>('a' + part) + "00a.c16";
        Gallery original(file, 0, 0, false, false);
        const auto pose = static_cast<std::uint32_t>(image.GetPose());
        EXPECT_EQ(ReadPixels(*image.GetSprite().GetBitmap()), ReadPixels(*original.GetBitmap(pose)))
            << part;
        ++part;
    });
    EXPECT_EQ(part, 17);
}

// A script gives a part another breed's pictures. The rest stays as it is, and so does the place.
TEST_F(SkeletalCreatureTest, PartsCanBeSwapped) {
    SkeletalCreature& creature = Add();
    const Vector2 foot = creature.GetDownFootPosition();
    const auto pixelsOf = [&](std::int32_t wanted) {
        std::int32_t part = 0;
        std::vector<std::uint32_t> pixels;
        creature.ChangeImages(-1, [&](EntityImage& image) {
            if (part++ == wanted) pixels = ReadPixels(*image.GetSprite().GetBitmap());
        });
        return pixels;
    };
    const auto head = pixelsOf(0), body = pixelsOf(1);
    CheckScripts({{"rtar 4 0 0 outv bred 1 swap 1 1 0 outv bred 1", "01"}});
    EXPECT_EQ(pixelsOf(1), body);
    CheckScripts({{"rtar 4 0 0 swap 1 1 1 outv bred 17", "-1"}});
    EXPECT_NE(pixelsOf(1), body);
    EXPECT_EQ(pixelsOf(0), head);
    EXPECT_EQ(creature.GetDownFootPosition(), foot);
    CheckScripts({{"rtar 4 0 0 swap -1 1 1 wtnt 3 255 0 0 128 128 tntc 3 0 1", ""}});
    EXPECT_EQ(pixelsOf(1), body);
    EXPECT_NE(pixelsOf(0), head);
}

// The body of the next age grows beside the old one. Whatever happens meanwhile, the creature has
// one of them, and the new one in the end.
TEST_F(SkeletalCreatureTest, GrowsUp) {
    enum Disturbance { nothing, swap, save };
    for (const Disturbance disturbance : {nothing, swap, save}) {
        SkeletalCreature* creature = &Add({300.0f + 200 * disturbance, 450});
        const float before = creature->GetHeight();
        creature->GetLifeFaculty().AgeOnce();
        EXPECT_FALSE(creature->PrepareGalleryForStage(2));
        Tick(10);
        EXPECT_NEAR(creature->GetHeight(), before, 3);
        if (disturbance == swap) creature->SetPartVariant(1, 5, true);
        if (disturbance == save) {
            const AgentHandle copy =
                ReadAgentCopy(WriteAgentCopy(creature, VivarionsArchive::ExportMode::CutOut),
                              VivarionsArchive::ExportMode::CutOut);
            creature = &copy.GetSkeletalCreatureReference();
            creature->RebuildBody();
            AgentManager::Instance().AddAgent(copy);
        }
        Tick(100);
        EXPECT_GT(creature->GetHeight(), before + 5) << disturbance;
        EXPECT_TRUE(creature->IsAtRest());
        EXPECT_TRUE(creature->PrepareGalleryForStage(3));
    }
}

// ---- Posing -------------------------------------------------------------------------------------

// By way of facing us, or away from us when it is behind the creature.
TEST_F(SkeletalCreatureTest, TurnsToWhatItAttendsTo) {
    constexpr std::int32_t stand = 30;
    SkeletalCreature& creature = Add();
    for (const auto& [plane, expected] : {std::pair{9000, "312"}, {0, "302"}}) {
        CheckScripts(
            {{"new: simp 2 7 1 \"ball\" 1 0 " + std::to_string(plane) + " mvto 100 480", ""}});
        const AgentHandle ball = FindBalls().back();
        creature.SetItAgent(ball);
        creature.SetPose(stand, 0);
        Tick(40);
        ball.GetAgentReference().MoveTo({900, 480});
        std::string directions;
        for (int tick = 0; tick < 40; ++tick) {
            Tick();
            const char now = static_cast<char>('0' + creature.GetDirection());
            if (directions.empty() || directions.back() != now) directions += now;
        }
        EXPECT_EQ(directions, expected);
        EXPECT_TRUE(creature.HasReachedTargetPose());
    }
}

// ---- Walking ------------------------------------------------------------------------------------

// Whatever the ground is like, the standing foot stays where it is, and the other one comes down on
// the floor: no jump, no slide, no fall.
TEST_F(SkeletalCreatureTest, WalksOverJointsAndSlopes) {
    Map& map = World::Current()->GetMap();
    map.Reset();
    map.SetSize(10000, 4000, 100);
    const int place = map.AddMetaRoom(0, 0, 4000, 1000, "");
    const int floors[] = {800, 800, 830, 830, 790, 810, 800, 800, 800};
    int last = -1;
    for (int i = 0; i < 8; ++i) {
        const int room = map.AddRoom(place, i * 500, i * 500 + 500, 0, 0, floors[i], floors[i + 1]);
        if (last >= 0) map.SetDoorPermeability(last, room, 100);
        last = room;
    }
    ASSERT_TRUE(map.SetWraps(place, true));
    SkeletalCreature& creature = Add({300, 700});
    creature.SetDirection(Facing::east);
    creature.SetGait(1);
    float walked = 0;
    Vector2 foot = creature.GetDownFootPosition();
    for (int tick = 0; tick < 8000; ++tick) {
        Tick();
        const Vector2 now = creature.GetDownFootPosition();
        ASSERT_TRUE(creature.IsAtRest()) << tick;
        const float step = map.GetWrappedDeltaX(place, foot.x, now.x);
        ASSERT_LT(std::abs(step), 40) << tick << " at " << now.x;
        walked += step;
        foot = now;
        const Room* room = map.GetRoom(map.GetRoomIDForPoint(now));
        ASSERT_TRUE(room) << tick << " at " << now.x << ", " << now.y;
        ASSERT_NEAR(now.y, room->FloorAt(now.x), 1.0f) << tick << " at " << now.x;
    }
    EXPECT_GT(walked, 10000);
}

}  // namespace
