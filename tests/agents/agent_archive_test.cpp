#include <sstream>

#include "agents/agent_world.h"

namespace {

std::string Save(AgentManager& manager, int version = 66) {
    std::ostringstream stream;
    VivarionsArchive archive(stream, version);
    manager.Write(archive);
    archive.Finish();
    return stream.str();
}

void Load(AgentManager& manager, const std::string& bytes) {
    manager.KillAllAgents();
    std::istringstream stream(bytes);
    VivarionsArchive archive(stream);
    EXPECT_TRUE(manager.Read(archive));
}

AgentHandle Copy(const AgentHandle& agent, int version) {
    std::ostringstream out;
    VivarionsArchive writer(out, version);
    writer.WriteObject(agent.GetIdentity());
    writer.Finish();
    std::istringstream in(out.str());
    VivarionsArchive reader(in);
    return reader.ReadObject<Agent>();
}

// What scripts can tell of all agents.
std::string Describe(const AgentManager& manager) {
    std::ostringstream text;
    text.precision(9);
    std::vector<AgentHandle> agents;
    manager.FindByClassifier({0, 0, 0}, agents);
    for (const AgentHandle& handle : agents) {
        const Agent& agent = handle.GetAgentReference();
        text << agent.GetUniqueId() << ' ' << agent.GetPosition().x << ' ' << agent.GetPosition().y
             << ' ' << agent.GetVelocity().x << ' ' << agent.GetVelocity().y << ' '
             << agent.GetMovementState() << ' ' << agent.IsRunningScript();
        for (std::size_t i = 0; i < agent.objectVariables.size(); ++i) {
            const VEXOVar& variable = agent.objectVariables[i];
            if (variable.GetKind() == VEXOVar::Kind::Agent) {
                text << " a" << variable.GetAgent().IsLive();
            } else if (variable.GetInteger() != 0) {
                text << ' ' << variable.GetInteger();
            }
        }
        text << '\n';
    }
    return text.str();
}

}  // namespace

TEST(AgentArchive, AWorldInFullSwingGoesOnAsItWas) {
    AgentWorld world;
    world.Install({2, 1, 1, 9}, "addv ov00 1 wait 2 addv ov01 rand 1 100 call 120 ov01 0");
    world.Install({2, 1, 1, 120}, "reps 4 addv ov02 _p1_ wait 1 repe mesg wrt+ ov50 100 ov02 0 7");
    world.Install({2, 1, 0, 100}, "addv ov03 _p1_");
    world.Install({2, 1, 0, 6}, "addv ov04 1");
    RandomGenerator::Seed(11);
    AgentHandle previous = world.Add({2, 1, 2});
    for (int i = 0; i < 60; ++i) {
        const AgentHandle handle =
            world.Add({2, 1, 1}, {static_cast<float>(RandomGenerator::InRange(50, 900)), 100});
        Agent& agent = handle.GetAgentReference();
        agent.SetAttributes(Attribute::sufferCollisions | Attribute::sufferPhysics);
        agent.SetVelocity({static_cast<float>(i % 7), 0});
        agent.SetElasticity(70);
        agent.SetFriction(10);
        agent.timerRate = 5 + i % 4;
        agent.objectVariables[50].SetAgent(previous);
        if (i % 10 == 9) agent.PickUp(previous);
        previous = handle;
    }
    for (int i = 0; i < 30; ++i)
        world.manager.Update();
    const std::string saved = Save(world.manager);
    const std::string before = Describe(world.manager);
    const auto run = [&] {
        RandomGenerator::Seed(5);
        for (int i = 0; i < 200; ++i)
            world.manager.Update();
        return Describe(world.manager);
    };
    const std::string after = run();
    Load(world.manager, saved);
    EXPECT_EQ(before, Describe(world.manager));
    EXPECT_EQ(saved, Save(world.manager));
    EXPECT_EQ(after, run());
    EXPECT_NE(before, after);
}

TEST(AgentArchive, KeepsOrderIdsAndMarksInEveryVersion) {
    for (const int version : {39, 66}) {
        AgentWorld world;
        const AgentHandle first = world.Add({2, 1, 1});
        const AgentHandle second = world.Add({1, 1, 1});
        const AgentHandle doomed = world.Add({1, 1, 1});
        doomed.GetAgentReference().markedForDeath = true;
        const std::int32_t ids[] = {first.GetIdentity()->GetUniqueId(),
                                    second.GetIdentity()->GetUniqueId()};
        world.manager.caCategories[3] = 7;
        world.manager.caCategories[30] = 8;
        world.manager.QueueGlobalEvent(150, VEXOVar(first), VEXOVar(3), VEXOVar("text"));
        Load(world.manager, Save(world.manager, version));
        world.manager.AddAgent(new Agent);

        std::vector<std::int32_t> order;
        for (AgentWalk walk; Agent* agent = walk.Next();)
            order.push_back(agent->GetUniqueId());
        const std::int32_t last = doomed.GetIdentity()->GetUniqueId();
        EXPECT_EQ((std::vector<std::int32_t>{last + 1, last, ids[1], ids[0]}), order) << version;
        const AgentHandle marked = world.manager.FindAgentByUniqueId(std::uint32_t(last));
        EXPECT_TRUE(marked.GetAgentReference().markedForDeath) << "the rest may refer to it";
        EXPECT_EQ(7, world.manager.caCategories[3]);
        EXPECT_EQ(version == 39 ? -1 : 8, world.manager.caCategories[30]);
        world.Install({2, 1, 1, 150}, "setv ov00 _p1_ setv ov01 strl _p2_");
        world.Tick();
        EXPECT_EQ(
            3, Variable(world.manager.FindAgentByUniqueId(static_cast<std::uint32_t>(ids[0])), 0));
    }
}

TEST(AgentArchive, OlderVersionsLoseWhatTheyCannotHold) {
    AgentWorld world;
    const AgentHandle original = world.Add({2, 1, 1});
    Agent& agent = original.GetAgentReference();
    agent.emission.ca = 25;
    agent.sound.name = "abc";
    agent.volume = -500;
    agent.threat = 3;
    agent.soundRange = 2;
    agent.moved = false;
    agent.SetCore({1, 2, 11, 12});
    agent.clickStep = 77;
    const auto check = [&](int version) { return Copy(original, version); };

    const AgentHandle old = check(39);
    const Agent& a = old.GetAgentReference();
    EXPECT_EQ(-1, a.emission.ca);
    EXPECT_EQ("abc", a.sound.name);
    EXPECT_EQ(0, a.volume);
    EXPECT_EQ(1, a.soundRange);
    EXPECT_TRUE(a.moved);
    EXPECT_EQ((Box{1, 2, 11, 12}), a.core);
    EXPECT_EQ(2, a.clickStep);

    agent.sound.name = "abcde";
    const AgentHandle current = check(66);
    const Agent& b = current.GetAgentReference();
    EXPECT_EQ(25, b.emission.ca);
    EXPECT_EQ("abcde", b.sound.name);
    EXPECT_EQ(-500, b.volume);
    EXPECT_EQ(3, b.threat);
    EXPECT_FALSE(b.moved);
    for (const int version : {21, 22, 24, 25, 27, 35, 36, 37, 40, 47, 56, 62, 63, 65}) {
        const AgentHandle copy = check(version);
        const Agent& read = copy.GetAgentReference();
        EXPECT_EQ(agent.GetPosition(), read.GetPosition()) << version;
        EXPECT_EQ(version < 36 ? agent.GetWidth() : 10, read.coreWidth) << version;
        world.manager.KillAgent(copy);
    }

    const AgentHandle longName = check(39);
    EXPECT_EQ("", longName.GetAgentReference().sound.name);

    for (const AgentHandle& copy : {old, current, longName})
        world.manager.KillAgent(copy);
}

TEST(AgentArchive, CarriersThatCannotBeAreForgotten) {
    AgentWorld world;
    const auto tie = [](const AgentHandle& carrier, const AgentHandle& carried) {
        carrier.GetAgentReference().PickUp(carried);
    };
    const AgentHandle circle[] = {world.Add({2, 1, 1}), world.Add({2, 1, 1}), world.Add({2, 1, 1})};
    for (int i = 0; i < 3; ++i)
        tie(circle[i], circle[(i + 1) % 3]);
    const AgentHandle held = world.Add({2, 1, 2});
    tie(world.Add({2, 1, 3}), held);
    held.GetAgentReference().carrier = nullptr;
    Load(world.manager, Save(world.manager));

    std::vector<AgentHandle> found;
    world.manager.FindByClassifier({2, 1, 0}, found);
    ASSERT_EQ(5u, found.size());
    world.Tick();
    int carried = 0;
    for (const AgentHandle& handle : found) {
        Agent& agent = handle.GetAgentReference();
        agent.ApplyPlane(7);
        EXPECT_TRUE(agent.running);
        if (agent.GetMovementState() == Movement::carried) ++carried;
    }
    EXPECT_EQ(2, carried);
    EXPECT_TRUE(found[4].GetAgentReference().CanCarry(found[3].GetAgentReference()));
}

TEST(AgentArchive, DamageIsRefusedAndClearedAway) {
    AgentWorld world;
    const AgentHandle first = world.Add({2, 1, 1});
    const AgentHandle second = world.Add({2, 1, 1});
    Agent& sender = first.GetAgentReference();
    sender.SetOutputPort(0, std::make_unique<OutputPort>(first, "out", "", Vector2{}));
    Agent& receiver = second.GetAgentReference();
    receiver.SetInputPort(2, std::make_unique<InputPort>(second, "in", "", Vector2{}));
    receiver.ports.GetInput(2)->ConnectTo(*sender.ports.GetOutput(0));
    receiver.ports.GetInput(2)->messageNumber = 1000;
    const std::string saved = Save(world.manager);
    Load(world.manager, saved);
    std::vector<AgentHandle> found;
    world.manager.FindByClassifier({2, 1, 1}, found);
    ASSERT_EQ(2u, found.size());
    InputPort* input = found[1].GetAgentReference().ports.GetInput(2);
    ASSERT_TRUE(input);
    EXPECT_EQ(found[0].GetAgentReference().ports.GetOutput(0), input->GetSource());
    EXPECT_EQ(1000, input->messageNumber);

    // Cut off anywhere, it fails, and nothing is left of it.
    for (std::size_t length = 200; length < saved.size(); length += 41) {
        world.manager.KillAllAgents();
        std::istringstream stream(saved.substr(0, length));
        VivarionsArchive archive(stream);
        EXPECT_THROW(world.manager.Read(archive), VivarionsArchive::Exception) << length;
        world.manager.DiscardReadAgents(archive);
        EXPECT_EQ(0u, world.manager.GetAgentCount());
    }
}
