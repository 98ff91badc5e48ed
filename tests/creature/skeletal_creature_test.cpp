#include "creature/skeletal_creature.h"

#include <SDL3/SDL.h>

#include <cmath>
#include <limits>
#include <sstream>

#include "agents/agent_copy.h"
#include "creature/life_faculty.h"
#include "creature/mirls.h"
#include "creature/motor_faculty.h"
#include "display/input_event_queue.h"
#include "display/sdl/sdl_display_engine.h"
#include "foundation/log.h"
#include "foundation/random.h"
#include "map/map.h"
#include "script/agent_command_test.h"
#include "script/install_script.h"
#include "world/world_message.h"

namespace {

class SkeletalCreatureTest : public AgentCommandTest {
protected:
    SkeletalCreatureTest() { AddMirls(game); }

    // With its lower foot there. It stands when it has come down, and does nothing of its own will.
    SkeletalCreature& Add(Vector2 foot = {300, 450}, const std::string& breed = "coral") {
        std::ostringstream place;
        place << "mvft " << foot.x << ' ' << foot.y;
        CheckScripts({{MirlBirth(game, breed) + place.str(), ""}});
        SkeletalCreature& creature =
            AgentManager::Instance().GetCreatures().back().GetSkeletalCreatureReference();
        creature.GetMotorFaculty().enabled = false;
        Tick(60);
        return creature;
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

// Its parts lie on one plane, and those that are shown last lie on top.
TEST_F(SkeletalCreatureTest, LooksTheSameWhenItIsLoadedOrPutOnItsPlaneAgain) {
    ASSERT_TRUE(SDL_Init(SDL_INIT_VIDEO)) << SDL_GetError();
    DisplayEngine::Replace(std::make_unique<SDLDisplayEngine>());
    ASSERT_TRUE(DisplayEngine::Instance().Start("", false));
    MainCamera& camera = MainCamera::Instance();
    camera.Create(-1, -1, "");
    camera.disabled = camera.suspended = false;
    const auto look = [&] {
        DisplayEngine::Instance().SetWindowSnapshotPath(game.Path("window.png"));
        camera.Render(0, false, true);
        return game.Read("window.png");
    };
    const std::string empty = look();
    Add();
    const std::string before = look();
    EXPECT_NE(before, empty);
    CheckScripts({{"rtar 4 0 0 plne plne", ""}});
    EXPECT_EQ(look(), before);
    SaveAndLoad();
    EXPECT_EQ(look(), before);
    AgentManager::Instance().KillAllAgents();
    MainCamera::Destroy();
    DisplayEngine::Replace(nullptr);
    SDL_Quit();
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
        creature->SetPose(33, 0);  // which leaves its direction
        creature->SetDirection(Facing::north);
        Tick(10);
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
        EXPECT_EQ(creature->GetDirection(), Facing::north);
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

// One that no wall stops comes between them again and again. The log has it once.
TEST_F(SkeletalCreatureTest, TellsOnceThatTheMapIsTooTight) {
    SkeletalCreature& creature = Add();
    creature.SetAttributes(Attribute::sufferPhysics);
    FlightRecorder::EndLog();  // the next one begins here
    for (int i = 0; i < 3; ++i) {
        creature.MoveBy({0, 100});
        Tick(3);
    }
    const std::string log = game.Read("vivarions_engine_logfile.txt");
    FlightRecorder::EndLog();
    const std::size_t first = log.find("Emergency escape");
    ASSERT_NE(first, std::string::npos) << log;
    EXPECT_EQ(log.find("Emergency escape", first + 1), std::string::npos) << log;
}

// Whatever the ground is like, the standing foot stays where it is, and the other one comes down on
// the floor: no jump, no slide, no fall.
TEST_F(SkeletalCreatureTest, WalksOverJointsAndSlopes) {
    Map& map = *Map::Current();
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
    // A pit with a lid, on which it can stand
    const int pit = map.AddRoom(place, 3200, 3300, 800, 800, 990, 990);
    ASSERT_TRUE(map.SetDoorPermeability(pit, last - 1, 20));
    ASSERT_TRUE(map.SetWraps(place, true));
    for (const std::int32_t direction : {Facing::east, Facing::west}) {
        SkeletalCreature& creature = Add({300, 700});
        creature.SetDirection(direction);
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
            const Room* room = map.GetRoom(map.GetRoomIDForPointInMetaRoom(place, now));
            ASSERT_TRUE(room) << tick << " at " << now.x << ", " << now.y;
            ASSERT_NEAR(now.y, room->FloorAt(now.x), 1.0f) << tick << " at " << now.x;
        }
        EXPECT_GT(std::abs(walked), 10000);
    }
}

// Its feet change sides then, and the ground is nearer to the one uphill.
TEST_F(SkeletalCreatureTest, TurnsOnTheSpotOnASlope) {
    constexpr std::int32_t cheer = 33;  // whichever way it faces
    Map& map = *Map::Current();
    map.Reset();
    map.SetSize(4000, 4000, 100);
    const int place = map.AddMetaRoom(0, 0, 1000, 1000, "");
    map.AddRoom(place, 0, 500, 0, 0, 600, 700);
    map.AddRoom(place, 500, 1000, 0, 0, 700, 600);
    for (const float x : {250.0f, 750.0f}) {
        SkeletalCreature& creature = Add({x, 550});
        creature.SetPose(cheer, 0);
        Tick(40);
        const Vector2 foot = creature.GetDownFootPosition();
        for (std::int32_t turn = 0; turn < 12; ++turn) {
            creature.SetDirection(turn % 4);
            Tick(4);
            EXPECT_EQ(creature.GetDownFootPosition(), foot) << turn;
        }
    }
}

// A turn may take the whole body beyond the seam at once. It keeps its footing there.
TEST_F(SkeletalCreatureTest, TurnsAtTheSeamOfARing) {
    constexpr std::int32_t stand = 30, sit = 32;
    ASSERT_TRUE(Map::Current()->SetWraps(0, true));
    SkeletalCreature& creature = Add();
    CheckScripts({{"rtar 4 0 0 ages 4", ""}});
    Tick(200);
    for (float foot = -20; foot < 0; ++foot) {
        creature.SetPose(stand, 0);
        Tick(20);
        creature.SetDirection(Facing::north);
        creature.SetPose(sit, 0);
        Tick(3);
        creature.MoveDownFootTo({foot, 499.5f});
        Tick(2);
        creature.SetDirection(Facing::east);
        for (int tick = 0; tick < 4; ++tick) {
            Tick();
            EXPECT_TRUE(creature.IsAtRest()) << foot;
        }
    }
}

// ---- Reaching -----------------------------------------------------------------------------------

TEST_F(SkeletalCreatureTest, GoesToWhatItAttendsToAndTouchesIt) {
    SkeletalCreature& creature = Add();
    CheckScripts({{"new: simp 2 7 1 \"ball\" 1 0 9000 mvto 700 480", ""},
                  {"rtar 4 0 0 outv byit", "0"},
                  {"rtar 4 0 0 appr", "error 6", failed}});
    creature.SetItAgent(FindBalls().back());
    InstallScript({4, 1, 1, 100}, "appr pose 30 touc setv ov01 1 wait 20 setv ov01 2");
    creature.ExecuteOwnEvent(100);
    int ticks = 0;
    while (creature.objectVariables[1].GetInteger() == 0 && ++ticks < 2000)
        Tick();
    EXPECT_GT(ticks, 50);
    EXPECT_LT(ticks, 600);
    EXPECT_TRUE(creature.IsWithinReachOfIt());
    EXPECT_TRUE(creature.HasReachedTargetPose());
    // Its hand is at the ball.
    const Vector2 hand = creature.GetPickupPoint(0, false);
    EXPECT_NEAR(hand.x, 720, 45);
    EXPECT_NEAR(hand.y, 490, 25);
}

// Without anything to attend to it goes where that kind of thing smells most.
TEST_F(SkeletalCreatureTest, FollowsASmell) {
    constexpr int ca = 5, category = 7;
    Map& map = *Map::Current();
    const int here = 0;
    const int further = map.AddRoom(0, 1000, 1800, 0, 0, 500, 500);
    ASSERT_GE(further, 0);
    map.SetDoorPermeability(here, further, 100);
    SkeletalCreature& creature = Add({700, 450});
    AgentManager::Instance().caCategories[ca] = category;
    creature.GetMotorFaculty().attention = category;
    map.SetRoomCA(further, ca, 0.9f);
    for (int tick = 0; tick < 1000 && creature.GetDownFootPosition().x < 1100; ++tick) {
        if (tick % 5 == 0) {
            EXPECT_TRUE(creature.ApproachIt(true));
        }
        Tick();
    }
    EXPECT_GT(creature.GetDownFootPosition().x, 1050);
    AgentManager::Instance().caCategories[ca] = -1;
}

// ---- Carried and led ----------------------------------------------------------------------------

TEST_F(SkeletalCreatureTest, RidesAndWalksInACabin) {
    SkeletalCreature& creature = Add({600, 450});
    CheckScripts(
        {{"new: vhcl 3 1 1 \"ball\" 1 0 100 cabn 0 0 250 150 mvto 300 100 "
          "spas targ ncls null 4 0 0",
          ""}});
    Tick(40);
    EXPECT_EQ(creature.GetMovementState(), Movement::inVehicle);
    EXPECT_TRUE(creature.IsAtRest());
    EXPECT_NEAR(creature.GetDownFootPosition().y, 250, 1);
    // To the wall, and not through it.
    creature.SetDirection(Facing::east);
    creature.SetGait(1);
    Tick(300);
    const Vector2 foot = creature.GetDownFootPosition();
    EXPECT_GT(foot.x, 490);
    EXPECT_LE(creature.GetPosition().x + creature.GetWidth(), 550);
    EXPECT_NEAR(foot.y, 250, 1);
    creature.StopAnimation();
    CheckScripts({{"rtar 3 0 0 mvby -50 40", ""}});
    EXPECT_EQ(creature.GetDownFootPosition(), (foot + Vector2{-50, 40}));
    CheckScripts({{"rtar 3 0 0 dpas 0 0 0", ""}});
    Tick(40);
    EXPECT_EQ(creature.GetMovementState(), Movement::autonomous);
    EXPECT_TRUE(creature.IsAtRest());
    EXPECT_NEAR(creature.GetDownFootPosition().y, 499.9f, 0.01f);
}

// The cabin gives it a place in the picture, which it keeps when the world was saved.
TEST_F(SkeletalCreatureTest, RidesOnAfterALoad) {
    Add({600, 450});
    CheckScripts(
        {{"new: vhcl 3 1 1 \"ball\" 1 0 5000 cabn 0 0 250 150 mvto 300 100 "
          "spas targ ncls null 4 0 0",
          ""}});
    Tick();
    SaveAndLoad();
    CheckScripts({{"rtar 4 0 0 outv plne", "5001"}});
}

// Neither the cabin nor the hand comes along to another world.
TEST_F(SkeletalCreatureTest, IsFreeWhereItArrives) {
    constexpr auto cutOut = VivarionsArchive::ExportMode::CutOut;
    for (const char* hold : {"new: vhcl 3 1 1 \"ball\" 1 0 100 attr 4096 cabn 0 0 250 150 "
                             "mvto 300 100 spas targ ncls null 4 0 0",
                             "rtar 4 0 0 targ pntr mesg writ ncls null 4 0 0 13"}) {
        const AgentHandle held = &Add({600, 450});
        inputEventQueue.SetMousePosition({600, 400});  // where a creature that is led stands still
        CheckScripts({{hold, ""}});
        Tick(60);
        const AgentHandle copy = ReadLoneAgent(WriteAgentCopy(held, cutOut));
        AgentManager::Instance().KillAgent(held);
        SkeletalCreature& arrived = copy.GetSkeletalCreatureReference();
        arrived.RebuildBody();
        AgentManager::Instance().AddAgent(copy);
        CheckScripts({{"rtar 4 0 0 mvft 300 450 outv zomb", "0"}});
        arrived.SetDirection(Facing::east);
        arrived.SetGait(1);
        Tick(200);
        EXPECT_GT(arrived.GetDownFootPosition().x, 350) << hold;
        AgentManager::Instance().KillAgent(copy);
    }
    inputEventQueue.SetMousePosition({});
}

TEST_F(SkeletalCreatureTest, HangsFromTheHandThatLiftsIt) {
    SkeletalCreature& creature = Add();
    PointerAgent& hand = PointerAgentHandle.GetPointerAgentReference();
    inputEventQueue.SetMousePosition({600, 200});
    Tick();
    hand.PickUp(&creature);
    Tick(3);
    EXPECT_EQ(creature.GetMovementState(), Movement::carried);
    EXPECT_NEAR(creature.GetPosition().x + creature.GetWidth() / 2, 600, 30);
    EXPECT_LT(creature.GetDownFootPosition().y, 300);
    creature.DropFromCarrier(&hand, {}, {}, false);
    Tick(60);
    EXPECT_TRUE(creature.IsAtRest());
    EXPECT_NEAR(creature.GetDownFootPosition().y, 499.9f, 0.01f);
    inputEventQueue.SetMousePosition({});
}

TEST_F(SkeletalCreatureTest, IsLedByTheHand) {
    SkeletalCreature& creature = Add();
    SkeletalCreature& other = Add({700, 450});
    InstallScript({4, 1, 1, 13}, "setv ov01 1");
    InstallScript({4, 1, 1, 14}, "setv ov01 2");
    const auto take = [](Agent& who) {
        World::Current()->WriteMessage(PointerAgentHandle, &who, WorldMessage::startHoldingHands,
                                       {}, {}, 0);
    };
    inputEventQueue.SetMousePosition({600, 400});
    take(creature);
    Tick(200);
    EXPECT_NEAR(creature.GetDownFootPosition().x, 600, 45);
    EXPECT_NEAR(creature.GetDownFootPosition().y, 499.9f, 0.01f);
    CheckScripts(
        {{"targ hhld outv ov01", "1"}, {"targ hhld doif targ ne null mvft 300 450 endi", ""}});
    EXPECT_NEAR(creature.GetDownFootPosition().x, 600, 45);
    // The pointer is where the creature holds it.
    const Vector2 held = creature.GetHandPosition();
    const Vector2 pointer = PointerAgentHandle.GetAgentReference().GetPosition();
    EXPECT_NEAR(pointer.x, held.x - 5, 6);
    EXPECT_NEAR(pointer.y, held.y - 10, 6);
    const float before = creature.GetDownFootPosition().x;
    inputEventQueue.SetMousePosition({std::numeric_limits<float>::infinity(), 400});
    Tick(10);
    EXPECT_GT(creature.GetDownFootPosition().x, before + 10);
    take(other);
    Tick(2);
    EXPECT_FALSE(creature.IsHoldingHands());
    EXPECT_EQ(creature.objectVariables[1].GetInteger(), 2);
    EXPECT_TRUE(other.IsHoldingHands());
    CheckScripts({{"targ hhld nohh targ hhld doif targ eq null outv 1 endi", "1"}});
    inputEventQueue.SetMousePosition({});
}

TEST_F(SkeletalCreatureTest, IsLedOverTheSeamOfARing) {
    ASSERT_TRUE(Map::Current()->SetWraps(0, true));
    const float width = Map::Current()->GetMetaRoom(0)->width;
    SkeletalCreature& creature = Add({width - 150, 450});
    inputEventQueue.SetMousePosition({width + 150, 400});
    World::Current()->WriteMessage(PointerAgentHandle, &creature, WorldMessage::startHoldingHands,
                                   {}, {}, 0);
    Tick(200);
    EXPECT_NEAR(creature.GetDownFootPosition().x, 150, 45);
    inputEventQueue.SetMousePosition({});
}

TEST_F(SkeletalCreatureTest, KnowsWhatAClickDidWhenItWasSavedWhileLed) {
    SkeletalCreature& creature = Add();
    creature.clickAction = WorldMessage::startHoldingHands;
    World::Current()->WriteMessage(PointerAgentHandle, &creature, WorldMessage::startHoldingHands,
                                   {}, {}, 0);
    Tick(2);
    constexpr auto mode = VivarionsArchive::ExportMode::CutOut;
    AgentHandle copy = ReadAgentCopy(WriteAgentCopy(&creature, mode), mode);
    SkeletalCreature& read = copy.GetSkeletalCreatureReference();
    EXPECT_EQ(read.clickAction, WorldMessage::startHoldingHands) << "nobody leads the copy";
    read.Trash();
}

// ---- Clothes ------------------------------------------------------------------------------------

TEST_F(SkeletalCreatureTest, WearsClothesInEveryPose) {
    // Two sets of sixteen for the body, each picture in a colour of its own.
    std::vector<Drawing> clothes;
    for (std::uint32_t i = 0; i < 32; ++i)
        clothes.emplace_back(30, 30, 0xFF000000 | i * 8);
    game.Write("Overlay Data/over_b00a.c16", MakeC16(clothes));
    game.Write("Overlay Data/over2_b00a.c16", MakeC16(clothes));
    BodyPartFiles::ClearCaches();
    SkeletalCreature& creature = Add();
    const auto worn = [&](std::size_t layer) -> std::int32_t {
        std::int32_t colour = -1;
        creature.ChangeImages(-1, [&](EntityImage& image) {
            auto& part = static_cast<BodyPart&>(image);
            const Sprite::Layer& shown = part.GetSprite().layers[layer];
            if (part.look.part != BodyPartNumber::body || !shown.shown || !shown.bitmap) return;
            if (shown.bitmap->width != clothes[0].width) return;  // that is its skin
            colour = static_cast<std::int32_t>(ReadPixels(*shown.bitmap)[0] & 0xFF) / 8;
        });
        return colour;
    };
    const auto offset = [&] { return creature.GetPartImageNumber(1) % 16; };
    CheckScripts({{"rtar 4 0 0 outv wear 1 -1 wear 1 1 2 outv wear 1 -1 outv wear 1 1", "-11-1"}});
    EXPECT_EQ(worn(2), 16 + offset());
    creature.SetDirection(Facing::south);
    creature.SetPose(31, 0);
    Tick(40);
    EXPECT_EQ(worn(2), 16 + offset());
    // Layer 0 takes the place of the part, which shows again when it is taken off.
    CheckScripts({{"rtar 4 0 0 stre wear 1 0 0 outv body 1", "1"}});
    EXPECT_EQ(worn(0), offset());
    CheckScripts({{"rtar 4 0 0 chem 48 1", ""}});
    Tick(4);
    creature.SetPose(32, 0);
    Tick(40);
    EXPECT_EQ(worn(0), offset()) << "it is round, and dressed as before";
    CheckScripts({{"rtar 4 0 0 nude outv body 1", "-1"}});
    EXPECT_EQ(worn(2), -1);
    EXPECT_EQ(worn(0), -1);
    CheckScripts({{"rtar 4 0 0 rset outv body 1 dyed 1 2 0 3 tnto 5 1 0 2 outv body 1", "10"},
                  {"rtar 4 0 0 tnto 5 1 0 0", "error 103", failed},
                  {"rtar 4 0 0 tnto 256 1 0 1", "error 103", failed},
                  {"rtar 4 0 0 dyed 1 -1 0 3", "error 103", failed}});
    EXPECT_EQ(worn(2), 16 + offset());
    EXPECT_TRUE(creature.NeedsExtendedExport());
}

// ---- Commands -----------------------------------------------------------------------------------

TEST_F(SkeletalCreatureTest, AnswersScripts) {
    Add();
    const std::string targ = "rtar 4 0 0 ";
    CheckScripts({
        {targ + "gait 16", "error 84", failed},
        {targ + "dirn -1", "error 85", failed},
        {targ + "expr 0 -1", "error 103", failed},
        {"targ pntr dirn 1", "error 62", failed},
        {"targ null outv dftx", "error 7", failed},
        {"targ null nohh outv 1", "1"},
        {targ + "dirn 1 outv dirn", "1"},
        {targ + "face 3 outv expr", "3"},
        {targ + "outs face", "a00a"},
        {targ + "outv hedx 5", "0.000000"},
        {targ + "doif hedx 3 eq mthx and hedy 3 eq mthy outv 1 endi", "1"},
        {targ + "doif prtx 99 eq posx and prtl 1 lt prtr 1 and prtt 4 lt prtb 4 outv 1 endi", "1"},
        {targ + "outv tmvf 300 450 outv tmvf 300 5000", "10"},
        {targ + "mvft 300 5000", "error 24", failed},
        {targ + "anim [1 2 255 3]", "error 107", failed},
        {targ + "anim [1 2 255] outv pose", "0"},
        {targ + "pose 256", "error 106", failed},
        {"new: crea 4 pntr 0 1 1", "error 91", failed},
        {"new: crea 4 null 0 1 1", "error 9", failed},
        {"newc 4 pntr 0 1 1", "error 91", failed},
    });
    // In a script that can't wait, the genome stays where it was.
    MirlBirth(game);
    CheckScripts(
        {{"newc 4 pntr 1 1 1", "error 6", failed}, {"new: crea 4 pntr 1 1 1 outv bred 0", "0"}});
}

// ---- Saving -------------------------------------------------------------------------------------

// Everything behind the part that all agents have, as worlds of each version hold it.
TEST_F(SkeletalCreatureTest, IsStoredInItsPlaces) {
    SkeletalCreature& creature = Add();
    creature.SetShader("glow", nullptr, 0);
    creature.SetShaderBleed({1, 2, 3, 4}, 0);
    creature.SetPartVariant(6, 16, false);
    creature.SetDirection(Facing::south);
    for (const int version : {39, 43, 51, 52, 53, 55, 66}) {
        SCOPED_TRACE(version);
        std::stringstream stream;
        {
            VivarionsArchive archive(stream, version);
            archive.SetExportMode(VivarionsArchive::ExportMode::CutOut);
            ASSERT_TRUE(creature.Write(archive));
        }
        VivarionsArchive archive(stream);
        archive.SetExportMode(VivarionsArchive::ExportMode::CutOut);
        archive.SetIntoRunningWorld(true);
        const auto skip = [&](std::size_t bytes) {
            std::vector<char> skipped(bytes);
            archive.ReadBytes(skipped.data(), bytes);
        };
        Agent common;
        ASSERT_TRUE(common.Agent::Read(archive));
        skip(8);
        archive.ReadString();
        archive.ReadString();
        skip(204);
        if (version >= 43) {
            skip(128);
            EXPECT_EQ(archive.ReadInt(), 6);
            EXPECT_EQ(archive.ReadInt(), -1);
        }
        if (version >= 51) {
            EXPECT_EQ(archive.ReadString(), "glow");
            skip(version >= 52 ? 64 : 32);
        }
        if (version >= 53) {
            for (const int margin : {1, 2, 3, 4})
                EXPECT_EQ(archive.ReadInt(), margin);
        }
        if (version >= 55) skip(192);
        const std::unique_ptr<Body> body = archive.ReadOwnObject<Body>();
        const std::unique_ptr<CreatureHead> head = archive.ReadOwnObject<CreatureHead>();
        for (int limb = 0; limb < 5; ++limb)
            EXPECT_TRUE(archive.ReadOwnObject<Limb>());
        char direction = 0;
        archive.ReadBytes(&direction, 1);
        EXPECT_EQ(direction, Facing::south);
        skip(1);
        EXPECT_EQ(archive.ReadFloat(), creature.GetDownFootPosition().x);
        skip(24);
        std::string pose(15, ' ');
        archive.ReadBytes(pose.data(), pose.size());
        EXPECT_EQ(pose.find_first_not_of("012345"), std::string::npos) << pose;
        common.Trash();
    }
}

// A creature from a stranger may hold anything. It lives on as far as it can.
TEST_F(SkeletalCreatureTest, SurvivesDamage) {
    constexpr auto mode = VivarionsArchive::ExportMode::CutOut;
    const std::string stored = WriteAgentCopy(&Add(), mode);
    std::string plain;
    {
        std::istringstream stream(stored);
        VivarionsArchive archive(stream);
        try {
            for (char byte = 0;; plain += byte)
                archive.ReadBytes(&byte, 1);
        } catch (const BasicException&) {
        }
    }
    RandomGenerator::Seed(7);
    int survivors = 0;
    for (int round = 0; round < 300; ++round) {
        std::string damaged = plain;
        for (int i = 0; i < 3; ++i) {
            const auto place = RandomGenerator::Next() % damaged.size();
            damaged[place] = static_cast<char>(RandomGenerator::Next() >> 24);
        }
        std::stringstream stream;
        {
            VivarionsArchive archive(stream, VivarionsArchive::currentVersion);
            archive.WriteBytes(damaged.data(), damaged.size());
        }
        AgentHandle copy;
        try {
            copy = ReadAgentCopy(stream.str(), mode);
        } catch (const std::exception&) {
            continue;
        }
        ++survivors;
        AgentManager::Instance().AddAgent(copy);
        if (copy.GetIdentity()->HasType(skeletalCreatureBit)) {
            copy.GetSkeletalCreatureReference().RebuildBody();
        }
        Tick(12);
        AgentManager::Instance().KillAgent(copy);
    }
    EXPECT_GT(survivors, 100);
}

}  // namespace
