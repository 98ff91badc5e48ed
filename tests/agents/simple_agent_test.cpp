#include "agents/simple_agent.h"

#include "agents/picture_test.h"
#include "agents/pointer_agent.h"
#include "display/entity_image.h"
#include "display/input_event_queue.h"
#include "display/main_camera.h"
#include "foundation/debug_aids.h"
#include "images/picture_names.h"
#include "images/tint_manager.h"
#include "platform/dialogs.h"

namespace {

class SimpleAgentTest : public PictureTest {
protected:
    SimpleAgent& Add(int imageCount = 4, int firstImage = 1, int plane = 100,
                     Vector2 place = {100, 100}) {
        auto* agent = new SimpleAgent({2, 1, 1}, 0, MakeSpriteFilePath("ball"), imageCount,
                                      firstImage, plane, false);
        EXPECT_EQ("", agent->constructionError);
        world.manager.AddAgent(agent);
        agent->MoveTo(place);
        agent->notYetPlaced = false;
        return *agent;
    }
};

}  // namespace

TEST_F(SimpleAgentTest, HasTheSizeOfItsPose) {
    SimpleAgent& agent = Add();
    EXPECT_EQ(11, agent.GetWidth());
    EXPECT_EQ(4u, agent.pickupPoints.size());
    EXPECT_TRUE(agent.SetPose(3, 0));
    EXPECT_EQ(14, agent.GetWidth());
    EXPECT_FALSE(agent.SetPose(4, 0));
    EXPECT_EQ(3, agent.GetPose(0));
    EXPECT_EQ((Point{100, 100}), agent.GetMainImage()->GetPosition());

    SimpleAgent missing({2, 1, 1}, 0, MakeSpriteFilePath("none"), 1, 0, 1, false);
    EXPECT_NE("", missing.constructionError);
}

TEST_F(SimpleAgentTest, AnimatesAndLoops) {
    SimpleAgent& agent = Add();
    EXPECT_TRUE(agent.SetAnimation({1, 2, 3, 255, 1}, 0));
    std::string poses;
    for (int i = 0; i < 6; ++i) {
        world.Tick();
        poses += std::to_string(agent.GetPose(0));
    }
    EXPECT_EQ("123232", poses);
    EXPECT_FALSE(agent.SetAnimation({1, 255, 3}, 0));
    EXPECT_FALSE(agent.IsAnimationOver(0));
    EXPECT_TRUE(agent.SetAnimation({}, 0));
    EXPECT_TRUE(agent.IsAnimationOver(0));
}

// At the second size, only its first pictures would.
TEST_F(SimpleAgentTest, GrowsForGoodWhenAllItsPicturesFitIntoMemory) {
    for (const auto& [factor, width] : {std::pair{3.0f, 33}, {600.0f, 11}}) {
        SimpleAgent& agent = Add();
        agent.SetScaleFactor(-1, factor, 0);
        EXPECT_EQ(width, agent.GetWidth());
    }
}

TEST_F(SimpleAgentTest, ClicksGoRound) {
    SimpleAgent& agent = Add();
    agent.clickAction = 3;
    EXPECT_EQ(3, agent.NextClickAction({}));
    agent.clickMessages = {0, -1, 2};
    agent.clickStep = 0;
    EXPECT_EQ(0, agent.NextClickAction({}));
    EXPECT_EQ(2, agent.NextClickAction({}));
    EXPECT_EQ(0, agent.NextClickAction({}));
    agent.clickMessages = {-1, -1, -1};
    EXPECT_EQ(0, agent.NextClickAction({}));
}

TEST_F(SimpleAgentTest, TintsOneFrameOnACopyOfItsOwn) {
    SimpleAgent& agent = Add();
    TintManager red;
    red.BuildTintTable(255, 0, 0, 128, 128);
    agent.SetPose(2, 0);
    agent.ApplyTint(&red, 0, false);
    TintParams tint;
    EXPECT_TRUE(agent.QueryTint(tint, 0));
    EXPECT_EQ(255, tint.red);
    EXPECT_TRUE(agent.SetPose(4, 0));  // the whole gallery now
    EXPECT_EQ(15, agent.GetWidth());
    agent.ApplyTint(&red, 0, true);
    EXPECT_EQ(1u, agent.GetMainImage()->GetGalleryCount());
    EXPECT_EQ(0, agent.GetPose(0));
    EXPECT_EQ(15, agent.GetWidth());
    // It gets them all back, also after the world was saved.
    const AgentHandle copy = SaveAndLoad(agent);
    for (Agent* each : {static_cast<Agent*>(&agent), &copy.GetAgentReference()}) {
        each->UncloneImage(0);
        EXPECT_EQ(4, each->GetPose(0));
        EXPECT_EQ(15, each->GetWidth());
        EXPECT_TRUE(each->SetPose(0, 0));
        EXPECT_EQ(11, each->GetWidth());
    }
    world.manager.KillAgent(copy);
}

// An old world holds a tint as pixels of the agent's own.
TEST_F(SimpleAgentTest, TintsOutliveGrowthAndCanBeChangedAfterOldWorlds) {
    SimpleAgent& agent = Add();
    const auto pixel = [](const Agent& shown) {
        return shown.GetMainImage()->GetSprite().GetBitmap()->GetPixels()[0];
    };
    const std::uint16_t plain = pixel(agent);
    TintManager red, green;
    red.BuildTintTable(255, 0, 0, 128, 128);
    green.BuildTintTable(0, 255, 0, 128, 128);
    agent.ApplyTint(&red, 0, false);
    const AgentHandle copy = SaveAndLoad(agent, 41);
    Agent& loaded = copy.GetAgentReference();
    EXPECT_EQ(red.GetTable()[plain], pixel(loaded));
    loaded.ApplyTint(&green, 0, false);
    EXPECT_EQ(green.GetTable()[plain], pixel(loaded));
    loaded.UncloneImage(0);
    EXPECT_EQ(plain, pixel(loaded));
    world.manager.KillAgent(copy);

    for (const float factor : {2.0f, 3.0f}) {
        agent.SetScaleFactor(-1, factor, 0);
        EXPECT_EQ(red.GetTable()[plain], pixel(agent)) << factor;
    }
}

TEST_F(SimpleAgentTest, ACopyOfItsImagesGoesOnWithTheAnimation) {
    SimpleAgent& agent = Add(6, 0);
    agent.SetScaleFactor(-1, 2, 0);
    EXPECT_EQ(20, agent.GetWidth());
    agent.SetAnimation({1, 2, 3, 4, 255}, 0);
    agent.SetFrameRate(2, 0);
    TintManager red;
    red.BuildTintTable(255, 0, 0, 128, 128);
    std::string poses;
    for (int i = 0; i < 8; ++i) {
        world.Tick();
        agent.ApplyTint(&red, 0, false);  // as a script does that fades it
        poses += std::to_string(agent.GetPose(0));
    }
    EXPECT_EQ("01122334", poses);
    agent.SetScaleFactor(-1, 2, 0);
    agent.UncloneImage(0);
    EXPECT_EQ(14, agent.GetWidth());
}

TEST_F(SimpleAgentTest, ChangesItsGallery) {
    SimpleAgent& agent = Add(6, 0);
    agent.SetPose(1, 0);
    MainCamera::Instance().TrackAgent(&agent, 75, 75, Camera::TrackStyle::Hard, 0);
    agent.ChangeGallery(MakeSpriteFilePath("small"), 0, 0);
    EXPECT_EQ(AgentHandle(&agent), MainCamera::Instance().GetTrackedAgent());
    MainCamera::Instance().StopTracking();
    EXPECT_EQ(1, agent.GetPose(0));
    EXPECT_EQ(2u, agent.handlePoints.size());
    std::string name;
    agent.GetGalleryName(name, 0);
    EXPECT_NE(std::string::npos, name.find("small"));
}

// Tints in worlds of engines that kept them beside the picture: a number of the world's, or values.
TEST_F(SimpleAgentTest, BringsItsTintFromAnOldWorld) {
    using Values = std::array<std::int32_t, 6>;
    struct OldAgent : SimpleAgent {
        using SimpleAgent::SimpleAgent;
        bool Write(VivarionsArchive& archive) override {
            Agent::Write(archive);
            archive.WriteInt(ownPlane);
            for (const std::int32_t value : values)
                archive.WriteInt(value);
            archive.WriteInt(0);  // it has no images of its own
            return true;
        }
        Values values{};
    };
    thisGame.dialect = Dialect::DirectDisplay;
    world.world.GetTint(3).BuildTintTable(200, 1, 2, 128, 128);
    auto* agent = new OldAgent({2, 1, 1}, 0, MakeSpriteFilePath("ball"), 4, 1, 100);
    world.manager.AddAgent(agent);
    constexpr int none = 128;
    for (const auto& [values, red] :
         std::vector<std::pair<Values, int>>{{{3, -1, -1, -1, -1, -1}, 200},
                                             {{-1, 90, 1, 2, 128, 128}, 90},
                                             {{-1, 90, 1, -1, 128, 128}, none},
                                             {{-1, -1, -1, -1, -1, -1}, none}}) {
        agent->values = values;
        const AgentHandle copy = SaveAndLoad(*agent, 41);
        TintParams tint{.red = none};
        EXPECT_EQ(copy.GetAgentReference().QueryTint(tint, 0), red != none);
        EXPECT_EQ(tint.red, red);
        world.manager.KillAgent(copy);
    }
}

// The hand has images of its own.
TEST_F(SimpleAgentTest, AnAnimationOutlivesASmallerGallery) {
    PointerAgentHandle = world.manager.CreatePointer();
    Agent& hand = PointerAgentHandle.GetAgentReference();
    ASSERT_TRUE(hand.SetAnimation({4, 3, 2, 1, 255}, 0));
    world.Tick();
    hand.ChangeGallery(MakeSpriteFilePath("small"), 0, 0);
    std::string poses;
    for (int i = 0; i < 4; ++i) {
        world.Tick();
        poses += std::to_string(hand.GetPose(0));
    }
    EXPECT_EQ("0010", poses);
    hand.ChangeGallery(MakeSpriteFilePath("ball"), 0, 0);
    EXPECT_TRUE(hand.SetPose(5, 0));
}

// Nothing kills it, and a script that fails with every tick would ask again and again.
TEST_F(SimpleAgentTest, TheHandLosesTheScriptThatThePlayerKills) {
    PointerAgentHandle = world.manager.CreatePointer();
    Agent& hand = PointerAgentHandle.GetAgentReference();
    static int asked;
    asked = 0;
    SetDialogAnswers([](const Dialog& dialog) {
        ++asked;
        return int(std::ranges::find(dialog.buttons, "Kill the agent") - dialog.buttons.begin());
    });
    const Classifier& type = hand.GetClassifier();
    for (const std::uint32_t event : {9u, 73u})
        world.Install({type.family, type.genus, type.species, event}, "divv ov00 0 setv ov01 1");
    hand.timerRate = 1;
    world.Tick(3);
    EXPECT_EQ(1, asked);
    hand.inputMask = InputEventQueue::keyDown | InputEventQueue::keyUp;
    inputEventQueue.Add({InputEventQueue::keyDown, 27});
    world.Tick(3);
    EXPECT_EQ(2, asked);
    EXPECT_EQ(InputEventQueue::keyUp, hand.inputMask);
    EXPECT_EQ(0, Variable(PointerAgentHandle, 1));

    // What kills agents by itself leaves the hand alone.
    debugAids.autoKill = true;
    hand.timerRate = 1;
    world.Tick(3);
    debugAids.autoKill = false;
    EXPECT_EQ(2, asked);
    EXPECT_EQ(1, hand.timerRate);
    EXPECT_EQ(1, Variable(PointerAgentHandle, 1));
}

TEST_F(SimpleAgentTest, TheForemostIsHit) {
    SimpleAgent& back = Add(1, 0, 500);
    SimpleAgent& front = Add(1, 0, 600, {105, 100});
    SimpleAgent& below = Add(1, 0, -5, {100, 100});
    const auto hit = [&](Vector2 point) {
        return world.manager.FindTopmostAgentAt(point, nullptr, 0, 0).GetIdentity();
    };
    EXPECT_EQ(&front, hit({107, 110}));
    EXPECT_EQ(&back, hit({102, 110}));
    EXPECT_EQ(nullptr, hit({130, 110}));
    back.SetPlane(-1, 0);
    EXPECT_EQ(nullptr, hit({102, 110}));
    EXPECT_TRUE(below.HitTest({102, 110}, true));
}

TEST_F(SimpleAgentTest, SavesItsPicture) {
    SimpleAgent& agent = Add();
    agent.SetPose(2, 0);
    agent.SetPlane(321, 0);
    const AgentHandle copy = SaveAndLoad(agent);
    const Agent& read = copy.GetAgentReference();
    EXPECT_STREQ("SimpleAgent", read.GetClassName());
    EXPECT_EQ(2, read.GetPose(0));
    EXPECT_EQ(321, read.GetStoredPlane());
    EXPECT_EQ(13, read.GetWidth());
    world.manager.KillAgent(copy);
}

TEST_F(SimpleAgentTest, ThePointerPicksUpAndClicks) {
    PointerAgentHandle = world.manager.CreatePointer();
    ASSERT_TRUE(PointerAgentHandle.IsPointerAgent());
    PointerAgent& pointer = PointerAgentHandle.GetPointerAgentReference();
    SimpleAgent& agent = Add();
    agent.SetAttributes(Attribute::mouseable | Attribute::activateable);
    world.Install({2, 1, 1, 1}, "addv ov00 1");
    world.Install({2, 1, 1, 101}, "addv ov00 1");
    world.Install({2, 1, 1, 116}, "addv ov01 1");

    const auto click = [&](Vector2 place, std::int32_t button) {
        inputEventQueue.SetMousePosition(place);
        inputEventQueue.Add({.kind = InputEventQueue::buttonDown, .button = button});
        world.Tick();
        inputEventQueue.EndTick();
    };
    click({102, 105}, InputEventQueue::left);
    EXPECT_EQ((Vector2{102, 105}), pointer.GetPosition());
    EXPECT_EQ(1, Variable(&agent, 0));    // activated
    EXPECT_EQ(1, Variable(&pointer, 0));  // and the hand has a script for it
    click({500, 105}, InputEventQueue::left);
    EXPECT_EQ(1, Variable(&pointer, 1));
    // A second hand over it doesn't catch the clicks.
    const AgentHandle second = SaveAndLoad(pointer);
    world.manager.AddAgent(second);
    second.GetAgentReference().MoveTo({102, 105});
    EXPECT_EQ(&agent, world.manager.FindTopmostAgentAt({102, 105}, &pointer, 0, 0).GetIdentity());
    world.manager.KillAgent(second);
    click({102, 105}, InputEventQueue::right);
    EXPECT_TRUE(agent.GetCarrier() == PointerAgentHandle);
    inputEventQueue.SetMousePosition({300, 200});
    world.Tick(2);
    click({300, 200}, InputEventQueue::right);
    EXPECT_FALSE(agent.GetCarrier().GetIdentity());
    EXPECT_GT(agent.GetPosition().x, 250);
    world.manager.KillAllAgents();
    EXPECT_FALSE(PointerAgentHandle.IsLive());
}
