#include "agents/agent_manager.h"

#include "agents/agent_spatial_index.h"
#include "agents/agent_world.h"
#include "agents/script_event.h"
#include "world/world.h"

namespace {

std::vector<int> IdsOf(const std::vector<AgentHandle>& agents) {
    std::vector<int> ids;
    for (const AgentHandle& agent : agents)
        ids.push_back(agent.GetIdentity()->GetUniqueId());
    return ids;
}

std::vector<int> Find(const Classifier& pattern) {
    std::vector<AgentHandle> found;
    AgentManager::Instance().FindByClassifier(pattern, found);
    return IdsOf(found);
}

int IdOf(const AgentHandle& agent) {
    return agent.GetIdentity()->GetUniqueId();
}

}  // namespace

TEST(AgentManager, FindsClassesInOrderOfClassAndAge) {
    AgentWorld world;
    const int a = IdOf(world.Add({2, 5, 7}));
    const int b = IdOf(world.Add({2, 1, 9}));
    const int c = IdOf(world.Add({3, 5, 7}));
    const int d = IdOf(world.Add({2, 5, 7}));
    EXPECT_EQ((std::vector{b, a, d}), Find({2, 0, 0}));
    EXPECT_EQ((std::vector{a, d}), Find({2, 5, 0}));
    EXPECT_EQ((std::vector{b, a, d, c}), Find({0, 0, 0}));
    EXPECT_EQ((std::vector{d, c, a}), Find({0, 0, 7}));  // newest first
    EXPECT_EQ((std::vector{d, a}), Find({2, 0, 7}));
    world.manager.KillAgent(world.manager.FindAgentByUniqueId(static_cast<std::uint32_t>(a)));
    EXPECT_EQ((std::vector{b, d}), Find({2, 0, 0}));
    for (const Classifier& pattern : {Classifier(2, 0, 0), Classifier(0, 0, 7)}) {
        const std::vector<int> all = Find(pattern);
        ASSERT_EQ(all.size(), world.manager.CountByClassifier(pattern));
        for (std::size_t i = 0; i < all.size(); ++i)
            EXPECT_EQ(all[i], IdOf(world.manager.GetByClassifier(pattern, i)));
    }
    EXPECT_FALSE(world.manager.FindAgentByUniqueId(static_cast<std::uint32_t>(a)).IsLive());
}

TEST(AgentManager, UpdatesNewestFirstAndNobodyTwice) {
    AgentWorld world;
    // Each agent leaves the number of its turn.
    world.Install({2, 1, 0, 9}, "inst targ ov99 addv ov00 1 setv mv00 ov00");
    const AgentHandle counter = world.Add({1, 1, 1});
    std::vector<AgentHandle> agents;
    for (int i = 0; i < 3; ++i) {
        agents.push_back(world.Add({2, 1, 1}));
        Agent& agent = agents.back().GetAgentReference();
        agent.timerRate = 1;
        agent.objectVariables[98].SetAgent(nullptr);
        agent.objectVariables[99].SetAgent(counter);
    }
    world.Tick();
    EXPECT_EQ(3, Variable(agents[0], 0));
    EXPECT_EQ(1, Variable(agents[2], 0));

    // The newest one ends the next.
    agents[2].GetAgentReference().objectVariables[98].SetAgent(agents[1]);
    world.Install({2, 1, 1, 9}, "inst doif ov98 <> null kill ov98 seta ov98 null endi");
    world.Tick();
    EXPECT_FALSE(agents[1].IsLive());
    EXPECT_EQ(3u, world.manager.GetAgentCount());
}

// Whoever has nothing to do sleeps. It is back in time for its turn, and has missed nothing.
TEST(AgentManager, SleepersWakeInTheirOldOrder) {
    AgentWorld world;
    const AgentHandle older = world.Add({2, 1, 1});
    const AgentHandle pusher = world.Add({2, 2, 1});
    const AgentHandle newer = world.Add({2, 1, 1});
    world.Install({2, 2, 1, 9}, "inst enum 2 1 1 velo 3 0 next tick 0");
    world.Tick(5);
    EXPECT_TRUE(static_cast<Agent*>(older.GetIdentity())->asleep);
    pusher.GetAgentReference().timerRate = 1;
    world.Tick();
    EXPECT_EQ(103, older.GetAgentReference().GetPosition().x);
    EXPECT_EQ(100, newer.GetAgentReference().GetPosition().x);
    for (const AgentHandle& agent : {older, pusher, newer})
        EXPECT_EQ(6, agent.GetAgentReference().tickCounter);
}

TEST(AgentManager, AgentsLiveOnWhenTheirTicksOverflow) {
    AgentWorld world;
    const AgentHandle old = world.Add({2, 1, 1});
    old.GetAgentReference().tickCounter = INT32_MAX;
    world.Tick();
    EXPECT_EQ(INT32_MIN, old.GetAgentReference().tickCounter);
}

TEST(AgentManager, BroadcastsReachEachAgentOnce) {
    AgentWorld world;
    world.Install({2, 0, 0, 150}, "addv ov00 1");
    world.Install({2, 1, 0, 150}, "addv ov00 10");
    const AgentHandle both = world.Add({2, 1, 1});
    const AgentHandle one = world.Add({2, 2, 1});
    const AgentHandle paused = world.Add({2, 2, 1});
    paused.GetAgentReference().running = false;
    world.manager.QueueGlobalEvent(150, VEXOVar(), VEXOVar(), VEXOVar());
    EXPECT_EQ(0, Variable(one, 0));
    world.Tick();
    EXPECT_EQ(10, Variable(both, 0));
    EXPECT_EQ(1, Variable(one, 0));
    EXPECT_EQ(0, Variable(paused, 0));
}

TEST(AgentManager, BusyAndPausedAgentsHearOfTheWindowLater) {
    AgentWorld world;
    world.Install({2, 1, 1, 100}, "lock wait 3 unlk");
    world.Install({2, 1, 1, ScriptEvent::windowResized}, "addv ov00 1");
    const AgentHandle busy = world.Add({2, 1, 1});
    const AgentHandle paused = world.Add({2, 1, 1});
    busy.GetAgentReference().ExecuteOwnEvent(100);
    world.Tick();
    paused.GetAgentReference().running = false;
    world.manager.ExecuteScriptOnAllAgents(ScriptEvent::windowResized, VEXOVar(), VEXOVar(),
                                           VEXOVar());
    EXPECT_EQ(0, Variable(busy, 0));
    paused.GetAgentReference().running = true;
    world.Tick(6);
    EXPECT_EQ(1, Variable(busy, 0));
    EXPECT_EQ(1, Variable(paused, 0));
}

TEST(AgentManager, KillsAgentsThatWereNeverAdded) {
    AgentWorld world;
    const AgentHandle known = world.Add({2, 1, 1});
    // As after a failed import: the id belongs to somebody else here.
    std::ostringstream stream;
    VivarionsArchive writer(stream, 66);
    writer.WriteObject(known.GetIdentity());
    writer.Finish();
    std::istringstream input(stream.str());
    VivarionsArchive reader(input);
    const AgentHandle stranger = reader.ReadObject<Agent>();
    EXPECT_EQ(IdOf(known), IdOf(stranger));
    world.manager.KillAgent(stranger);
    EXPECT_FALSE(stranger.IsLive());
    EXPECT_EQ((std::vector{IdOf(known)}), Find({0, 0, 0}));
    EXPECT_TRUE(world.manager.FindAgentByUniqueId(static_cast<std::uint32_t>(IdOf(known))) ==
                known);
}

TEST(AgentSpatialIndex, SeesTheSameWithAndWithout) {
    AgentWorld world;
    RandomGenerator::Seed(7);
    for (int i = 0; i < 300; ++i) {
        world.Add({2, static_cast<std::uint32_t>(1 + i % 3), static_cast<std::uint32_t>(1 + i % 5)},
                  {static_cast<float>(RandomGenerator::Below(1500)) - 200,
                   static_cast<float>(RandomGenerator::Below(900)) - 200});
    }
    const AgentHandle viewer = world.Add({1, 1, 1}, {300, 200});
    Agent& eye = viewer.GetAgentReference();
    for (const float range : {0.0f, 100.0f, 250.0f, 5000.0f}) {
        eye.range = range;
        for (const Classifier& pattern : {Classifier(), Classifier(2, 0, 0), Classifier(2, 2, 3)}) {
            std::vector<AgentHandle> seen;
            world.manager.FindVisibleAgents(viewer, seen, pattern);
            std::vector<AgentHandle> all;
            world.manager.FindByClassifier(pattern, all);
            std::erase_if(all, [&](const AgentHandle& agent) { return !eye.CanSee(agent); });
            EXPECT_EQ(IdsOf(all), IdsOf(seen)) << range;
        }
    }
}

// Small and large ones, also across the edge of the metaroom, and in the same order.
TEST(AgentSpatialIndex, FindsAllThatTouchABox) {
    AgentWorld world;
    world.map.SetWraps(0, true);
    RandomGenerator::Seed(7);
    for (int i = 0; i < 300; ++i) {
        world.Add({2, static_cast<std::uint32_t>(1 + i % 3), 1},
                  {static_cast<float>(RandomGenerator::Below(1200)) - 100,
                   static_cast<float>(RandomGenerator::Below(500))},
                  i % 20 == 0  ? 700.0f
                  : i % 7 == 0 ? 500.0f
                               : 20.0f);
    }
    for (const Box& box : {Box{500, 200, 520, 220}, Box{-5, 100, 15, 120}, Box{985, 300, 1020, 330},
                           Box{100, 100, 900, 110}}) {
        for (const Classifier& pattern : {Classifier(), Classifier(2, 2, 0), Classifier(0, 2, 1)}) {
            std::vector<AgentHandle> touched;
            world.manager.FindByClassifierInRect(pattern, box, touched);
            std::vector<AgentHandle> all;
            world.manager.FindByClassifier(pattern, all);
            std::erase_if(all, [&](const AgentHandle& agent) {
                return !agent.GetAgentReference().OverlapsRect(box);
            });
            EXPECT_FALSE(all.empty());
            EXPECT_EQ(IdsOf(all), IdsOf(touched)) << box.left;
        }
    }
}

// Of two smells that creatures follow, none may stand for the other's category.
TEST(AgentManager, NewWorldsChooseTheirSmells) {
    {
        const World world;
        AgentManager::Instance().caCategories[6] = 2;
    }
    EXPECT_EQ(-1, AgentManager::Instance().caCategories[6]);
}

TEST(AgentManager, NewWorldsGoOnCounting) {
    std::uint32_t last = 0;
    {
        const World world;
        last = AgentManager::Instance().AllocateUniqueId();
    }
    const World world;
    EXPECT_EQ(last + 1, AgentManager::Instance().AllocateUniqueId());
}
