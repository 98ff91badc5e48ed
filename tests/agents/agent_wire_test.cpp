#include "agents/agent_world.h"

TEST(AgentWires, BreakWhenTheirEndsAreTooFarApart) {
    AgentWorld world;
    world.Install({2, 1, 0, 118}, "addv ov00 1");
    const AgentHandle source = world.Add({2, 1, 1}, {100, 100});
    const AgentHandle sink = world.Add({2, 1, 2}, {100, 100});
    Agent& from = source.GetAgentReference();
    Agent& to = sink.GetAgentReference();
    from.SetOutputPort(3, std::make_unique<OutputPort>(source, "out", "", Vector2{5, 5}));
    for (const int number : {0, 2}) {
        to.SetInputPort(number, std::make_unique<InputPort>(sink, "in", "", Vector2{5, 5}));
        to.ports.GetInput(number)->ConnectTo(*from.ports.GetOutput(3));
    }
    to.ports.GetInput(0)->glow = 200;
    EXPECT_EQ(to.ports.GetInput(0), to.FindPortAt({115, 95}));
    EXPECT_EQ(nullptr, to.FindPortAt({115.5f, 95}));

    to.MoveTo({850, 100});
    world.Tick();
    EXPECT_EQ(2u, from.ports.GetOutput(3)->GetDestinations().size());
    EXPECT_EQ(180, to.ports.GetInput(0)->glow);
    to.MoveTo({901, 100});
    world.Tick();
    EXPECT_TRUE(from.ports.GetOutput(3)->GetDestinations().empty());
    EXPECT_EQ(1, Variable(sink, 0));    // once for both wires
    EXPECT_EQ(2, Variable(source, 0));  // and a message for each

    // A wire goes with either of its ports.
    to.MoveTo({200, 100});
    to.ports.GetInput(0)->ConnectTo(*from.ports.GetOutput(3));
    from.SetOutputPort(3, nullptr);
    EXPECT_EQ(nullptr, to.ports.GetInput(0)->GetSource());
}
