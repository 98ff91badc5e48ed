#include "agents/compound_agent.h"

#include "agents/picture_test.h"

namespace {

class CompoundAgentTest : public PictureTest {
protected:
    CompoundAgent& Add(Vector2 place = {100, 100}, std::int32_t plane = 500) {
        auto* agent =
            new CompoundAgent({2, 1, 1}, 0, AgentManager::MakeSpriteFilePath("ball"), 0, 0, plane);
        EXPECT_EQ("", agent->constructionError);
        world.manager.AddAgent(agent);
        agent->MoveTo(place);
        agent->notYetPlaced = false;
        return *agent;
    }

    static bool AddPart(CompoundAgent& agent, std::int32_t number, Vector2 place,
                        std::int32_t planeOffset = 1) {
        return agent.AddPart(
            number, std::make_unique<CompoundPart>(AgentManager::MakeSpriteFilePath("ball"), 0,
                                                   place, planeOffset, 0));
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
