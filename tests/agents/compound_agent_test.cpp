#include "agents/compound_agent.h"

#include <functional>

#include "agents/picture_test.h"
#include "images/picture_names.h"
#include "images/tint_manager.h"

namespace {

class CompoundAgentTest : public PictureTest {
protected:
    CompoundAgent& Add(Vector2 place = {100, 100}, std::int32_t plane = 500) {
        auto* agent = new CompoundAgent({2, 1, 1}, 0, MakeSpriteFilePath("ball"), 0, 0, plane);
        EXPECT_EQ("", agent->constructionError);
        world.manager.AddAgent(agent);
        agent->MoveTo(place);
        agent->notYetPlaced = false;
        return *agent;
    }

    static bool AddPart(CompoundAgent& agent, std::int32_t number, Vector2 place,
                        std::int32_t planeOffset = 1) {
        const PartPicture picture{MakeSpriteFilePath("ball"), 0, place, planeOffset};
        return agent.AddPart(number, std::make_unique<CompoundPart>(picture));
    }
};

}  // namespace

TEST_F(CompoundAgentTest, PartsFollowTheAgent) {
    CompoundAgent& agent = Add({100.5f, 100});
    EXPECT_TRUE(AddPart(agent, 3, {10.5f, -2}, 2));
    EXPECT_EQ((Point{110, 98}), agent.GetPartImage(3)->GetPosition());
    EXPECT_EQ(502, agent.GetPartImage(3)->GetPlane());
    EXPECT_EQ(2, agent.GetPlane(3));
    agent.SetPlane(900, 3);
    EXPECT_EQ(502, agent.GetPartImage(3)->GetPlane());
    agent.SetPlane(2000, 0);
    EXPECT_EQ(2002, agent.GetPartImage(3)->GetPlane());
    agent.MoveTo({0, 0});
    EXPECT_EQ((Point{10, -2}), agent.GetPartImage(3)->GetPosition());

    EXPECT_TRUE(agent.SetPose(4, 3));
    EXPECT_EQ(10, agent.GetWidth());
    EXPECT_TRUE(agent.SetPose(2, 0));
    EXPECT_EQ(12, agent.GetWidth());
}

TEST_F(CompoundAgentTest, KeepsItsPartsAtTheirNumbers) {
    CompoundAgent& agent = Add();
    EXPECT_TRUE(AddPart(agent, 4, {5, 5}));
    EXPECT_FALSE(AddPart(agent, 4, {7, 7}));
    EXPECT_TRUE(AddPart(agent, 10000, {}));
    EXPECT_FALSE(AddPart(agent, 10001, {}));
    EXPECT_FALSE(AddPart(agent, -1, {}));
    agent.GetPart(4)->mirrored = true;

    const AgentHandle copy = SaveAndLoad(agent);
    const CompoundAgent& read = copy.GetCompoundAgentReference();
    EXPECT_EQ(500, read.GetStoredPlane());
    EXPECT_EQ(nullptr, read.GetPart(3));
    ASSERT_NE(nullptr, read.GetPart(4));
    EXPECT_EQ(&read, read.GetPart(4)->owner);
    EXPECT_TRUE(read.GetPart(4)->mirrored);
    EXPECT_TRUE(read.IsValidPart(10000));
    world.manager.KillAgent(copy);
}

// What an operation does with -1 and with a part that isn't there, one row for each.
TEST_F(CompoundAgentTest, PartNumbersFollowTheRules) {
    CompoundAgent& agent = Add();
    AddPart(agent, 2, {50, 0});
    const struct {
        const char* name;
        std::function<void(std::int32_t)> set;
        std::function<float(std::int32_t)> get;
        float usual;
        float set1;
        float missing;
    } rows[] = {
        {"scale", [&](int part) { agent.SetScale(2, true, part); },
         [&](int part) { return agent.GetScale(part); }, 1, 2, 1},
        {"rotation", [&](int part) { agent.SetRotation(90, part); },
         [&](int part) { return float(agent.GetRotation(part)); }, 0, 90, 0},
        {"pivot",
         [&](int part) {
             agent.SetRotationPoint({3, 4}, part);
         },
         [&](int part) { return agent.GetRotationPoint(part).y; }, 0, 4, -1},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        row.set(5);
        EXPECT_EQ(row.usual, row.get(0));
        EXPECT_EQ(row.missing, row.get(5));
        EXPECT_EQ(row.missing, row.get(-2));
        row.set(2);
        EXPECT_EQ(row.usual, row.get(0));
        EXPECT_EQ(row.set1, row.get(2));
        row.set(-1);
        EXPECT_EQ(row.set1, row.get(0));
        EXPECT_EQ(row.set1, row.get(-1));
    }
    // These take -1 for a part like any other, which isn't there.
    for (const std::int32_t part : {-1, 1, 7}) {
        EXPECT_FALSE(agent.SetPose(0, part));
        EXPECT_FALSE(agent.SetBase(0, part));
        EXPECT_FALSE(agent.SetFrameRate(1, part));
        EXPECT_FALSE(agent.SetAnimation({1, 2}, part));
        EXPECT_FALSE(agent.SetTransparencyAware(true, part));
        EXPECT_TRUE(agent.IsAnimationOver(part));
        EXPECT_EQ(-1, agent.GetPose(part));
        EXPECT_EQ(-1, agent.GetBase(part));
        EXPECT_EQ(0, agent.GetPlane(part));
        EXPECT_EQ(agent.GetWidth(), agent.GetPhysicalWidth(part));
    }
}

TEST_F(CompoundAgentTest, AnimatesPartsByThemselves) {
    CompoundAgent& agent = Add();
    AddPart(agent, 1, {});
    EXPECT_TRUE(agent.SetAnimation({1, 2, 255}, 1));
    std::string poses;
    for (int i = 0; i < 3; ++i) {
        world.Tick();
        poses += std::to_string(agent.GetPose(0)) + std::to_string(agent.GetPose(1));
    }
    EXPECT_EQ("010201", poses);
    EXPECT_TRUE(agent.SetAnimation({3}, 0));
    world.Tick();
    EXPECT_EQ(13, agent.GetWidth());
}

TEST_F(CompoundAgentTest, IsHitOnItsParts) {
    CompoundAgent& agent = Add();
    AddPart(agent, 1, {50, 0});
    AddPart(agent, 4, {55, 0});
    EXPECT_TRUE(agent.HitTest({105, 105}, false));
    EXPECT_FALSE(agent.HitTest({130, 105}, false));
    EXPECT_TRUE(agent.HitTest({152, 105}, false));
    EXPECT_EQ(4, agent.FindPartAt({157, 105}));
    EXPECT_EQ(1, agent.FindPartAt({152, 105}));
    EXPECT_EQ(-1, agent.FindPartAt({130, 105}));
}

// A tint of one frame gives the part images of its own, and the part keeps all that was done to it.
TEST_F(CompoundAgentTest, TintsAndMirrorsParts) {
    CompoundAgent& agent = Add();
    AddPart(agent, 1, {});
    agent.GetPart(1)->mirrored = true;
    agent.SetMirrored(true);
    EXPECT_TRUE(agent.GetPartImage(0)->GetSprite().mirrorAll);
    EXPECT_FALSE(agent.GetPartImage(1)->GetSprite().mirrorAll);

    TintManager red;
    red.BuildTintTable(255, 0, 0, 128, 128);
    agent.SetPose(3, 1);
    agent.ApplyTint(&red, 1, true);
    TintParams tint;
    EXPECT_FALSE(agent.QueryTint(tint, 0));
    EXPECT_TRUE(agent.QueryTint(tint, 1));
    EXPECT_EQ(1u, agent.GetPartImage(1)->GetGalleryCount());
    agent.SetMirrored(false);
    agent.ApplyTint(&red, 1, false);
    EXPECT_TRUE(agent.GetPartImage(1)->GetSprite().mirrorAll);
    agent.UncloneImage(1);
    EXPECT_EQ(6u, agent.GetPartImage(1)->GetGalleryCount());

    for (const TintManager* everywhere : {&red, static_cast<TintManager*>(nullptr)}) {
        agent.ApplyTint(everywhere, -1, false);
        for (const int part : {0, 1})
            EXPECT_EQ(agent.QueryTint(tint, part), everywhere != nullptr);
    }
}

TEST_F(CompoundAgentTest, PartsBringTheirTintFromAnOldWorld) {
    struct OldPart : CompoundPart {
        using CompoundPart::CompoundPart;
        bool Write(VivarionsArchive& archive) override {
            for (const int place : {0, 0, 1})
                archive.WriteInt(place);
            archive.WriteObject(image.get());
            archive.WriteObject(owner);
            for (const int value : {1, 0, -1, 90, 1, 2, 128, 128})
                archive.WriteInt(value);
            return true;
        }
    };
    thisGame.dialect = Dialect::DirectDisplay;
    CompoundAgent& agent = Add();
    agent.AddPart(1, std::make_unique<OldPart>(PartPicture{MakeSpriteFilePath("ball"), 0, {}, 0}));
    const AgentHandle copy = SaveAndLoad(agent, 41);
    TintParams tint;
    EXPECT_FALSE(copy.GetAgentReference().QueryTint(tint, 0));
    EXPECT_TRUE(copy.GetAgentReference().QueryTint(tint, 1));
    EXPECT_EQ(tint.red, 90);
    world.manager.KillAgent(copy);
}
