#include "creature/stimulus.h"

#include "agents/agent_world.h"

namespace {

// Has ears and nothing behind them.
class Listener : public Agent {
public:
    Listener() { typeBits = agentBit | creatureAgentBit; }
    void ReceiveStimulus(const Stimulus& stimulus, HeardSentence&) override {
        heard = stimulus.sentence;
    }
    std::string heard;
};

}  // namespace

TEST(Stimulus, ReachesThoseWhoCanReceiveIt) {
    AgentWorld world;
    const AgentHandle source = world.Add({2, 1, 1}, {100, 100});
    std::vector<Listener*> listeners;
    for (const Vector2 place : {Vector2{110, 100}, Vector2{400, 100}, Vector2{1500, 100}}) {
        auto* listener = new Listener;
        listener->SetWidth(20);
        listener->SetHeight(20);
        listener->range = 300;
        listener->MoveTo(place);
        world.manager.AddAgent(listener);
        listeners.push_back(listener);
    }
    const auto receivers = [&](std::int32_t mode, const AgentHandle& to = nullptr) {
        Stimulus stimulus;
        stimulus.from = source;
        stimulus.to = to;
        stimulus.deliveryMode = mode;
        stimulus.sentence = "hello";
        DeliverStimulus(stimulus);
        std::string result;
        for (Listener* listener : listeners) {
            result += listener->heard.empty() ? '-' : 'x';
            listener->heard.clear();
        }
        return result;
    };
    EXPECT_EQ("xx-", receivers(Stimulus::hearing));  // the second one at exactly its range
    listeners[1]->range = 299.9f;
    EXPECT_EQ("x--", receivers(Stimulus::hearing));
    EXPECT_EQ("x--", receivers(Stimulus::seeing));
    EXPECT_EQ("x--", receivers(Stimulus::touching));
    EXPECT_EQ("--x", receivers(Stimulus::target, listeners[2]));
    EXPECT_EQ("---", receivers(Stimulus::nobody));
}

TEST(Stimulus, CreaturesKeepTheirPlanesApart) {
    AgentWorld world;
    RandomGenerator::Seed(1);
    std::uint32_t x = 1;
    x = x * 1664525u + 1013904223u;
    EXPECT_EQ(1000 + static_cast<int>(((x >> 17) * 2001) >> 15),
              world.manager.ChooseCreaturePlane(nullptr));
}
