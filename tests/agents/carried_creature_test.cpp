#include "agents/vehicle.h"
#include "creature/creature_agent.h"
#include "creature/creature_test.h"
#include "display/input_event_queue.h"
#include "images/picture_names.h"
#include "world/world_message.h"

namespace {

// A creature that remembers what the hand and the vehicles want of it.
class Follower : public CreatureAgent {
public:
    using CreatureAgent::CreatureAgent;
    void SetStandStill(bool still) override { standsStill = still; }
    void HandleStopHoldHands(const WorldMessage& message) override { wayBack = message.p1; }

    bool standsStill = false;
    VEXOVar wayBack;
};

class CarriedCreatures : public CreatureTest {
protected:
    CarriedCreatures() {
        game.Write("Genetics/first.gen", "dna3" + GenusGene(0) + "gend");
        PointerAgentHandle.GetAgentReference().GetGenomeStore().SetSlot(1, "first");
        const AgentHandle made = AgentManager::Instance().MakeCreature(
            {4, PointerAgentHandle, 1, 1, 1},
            [](std::uint32_t id) {
                return new Follower(id, MakeSpriteFilePath("ball"), 12, 0, 100);
            },
            "CarriedCreatures");
        AgentManager::Instance().AddCreature(made);
        follower = static_cast<Follower*>(&made.GetAgentReference());
        follower->MoveTo({200, 200});
    }
    ~CarriedCreatures() override { inputEventQueue.SetMousePosition({}); }

    Follower* follower = nullptr;
};

}  // namespace

TEST_F(CarriedCreatures, LeadTheHandUntilTheyLetGoOrDie) {
    PointerAgent& hand = PointerAgentHandle.GetPointerAgentReference();
    inputEventQueue.SetMousePosition({500, 300});
    hand.HoldHands(follower);
    Tick();
    EXPECT_EQ((Vector2{215, 200}), hand.GetPosition());
    hand.UpdateFloatingPosition();  // as when the view moves
    EXPECT_EQ((Vector2{215, 200}), hand.GetPosition());
    hand.MoveByWithDependants({30, 0});
    EXPECT_EQ((Vector2{230, 200}), follower->GetPosition());

    // A click asks the creature to let go, and nothing else.
    CheckScripts({{ball + "attr 2 mvto 230 200", ""}});
    Tick();
    inputEventQueue.Add({.kind = InputEventQueue::buttonDown, .button = InputEventQueue::right});
    Tick();
    inputEventQueue.EndTick();
    EXPECT_FLOAT_EQ(15, follower->wayBack.GetFloat());
    EXPECT_FALSE(hand.GetCarried().IsLive());

    AgentManager::Instance().KillAgent(follower);
    Tick();
    EXPECT_FALSE(hand.GetHandHolder().IsLive());
    inputEventQueue.SetMousePosition({500, 300});
    Tick();
    EXPECT_EQ((Vector2{500, 300}), hand.GetPosition());
}

TEST_F(CarriedCreatures, StandStillInRestrictedCabins) {
    CheckScripts({{"new: vhcl 3 1 1 \"ball\" 1 0 100 cabn 0 0 200 100 mvto 300 100", ""}});
    Vehicle& van = AgentManager::Instance()
                       .FindNextByClassifier(nullptr, {3, 1, 1}, false)
                       .GetVehicleReference();
    van.PickUp(follower);
    EXPECT_FALSE(follower->standsStill);
    van.SetAttributes(Attribute::restrictedCabin);
    EXPECT_TRUE(follower->standsStill);
    van.Drop(follower);
    EXPECT_FALSE(follower->standsStill);
    van.PickUp(follower);
    EXPECT_TRUE(follower->standsStill);
}

TEST_F(CarriedCreatures, KnowTheHandByTheNameOfItsKind) {
    AgentManager::Instance().KillAgent(PointerAgentHandle);
    PointerAgentHandle = AgentManager::Instance().CreatePointer();
    CheckScripts({{"outs hand", "hand"}});
}
