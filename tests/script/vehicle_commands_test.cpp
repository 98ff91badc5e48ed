#include "agents/vehicle.h"
#include "script/agent_command_test.h"

namespace {

// At 300, 100, with a cabin of 200 by 100 pixels.
const std::string van = "new: vhcl 3 1 1 \"ball\" 1 0 100 cabn 0 0 200 100 mvto 300 100 ";

class Vehicles : public AgentCommandTest {
protected:
    // One van, and a ball at each place, which it has asked in.
    static std::vector<AgentHandle> Board(const std::string& setup,
                                          const std::vector<std::string>& places) {
        CheckScripts({{"enum 0 0 0 doif targ ne pntr kill targ endi next " + van + setup, ""}});
        for (const std::string& place : places) {
            CheckScripts({{ball + "mvto " + place + " spas ncls null 3 1 1 targ", ""}});
            Tick();
        }
        return FindBalls();
    }

    static Vehicle& GetVan() {
        return AgentManager::Instance()
            .FindNextByClassifier(nullptr, {3, 1, 1}, false)
            .GetVehicleReference();
    }
};

bool Rides(const AgentHandle& agent) {
    return agent.GetAgentReference().GetMovementState() == Movement::inVehicle;
}

}  // namespace

TEST_F(Vehicles, TellOfTheirCabins) {
    CheckScripts({
        {"new: vhcl 3 1 1 \"ball\" 1 0 100 outv attr outv cabp outv cabv outv cabl outv cabt outv "
         "cabr outv cabb",
         "|8|1|-1|0|0|40|20"},
        {van + "cabn 30 5 -10 8 outv cabl outv cabt outv cabr outv cabb cabp 7 outv cabp cabv 3 "
               "outv cabv",
         "|30|5|-10|8|7|3"},
        {ball + "cabn 0 0 0 0", "error 22", failed},
        {ball + "outv cabl", "error 22", failed},
        {ball + "cabw 1", "error 22", failed},
        {ball + "spas targ targ", "error 22", failed},
        {"spas null null", "error 22", failed},
        {"rpas null null", "error 22", failed},
        {"dpas 0 0 0", "error 7", failed},
        {van + "spas targ null rpas targ null", ""},
        {van + "epas 0 0 0 next", "error 8", failed},
        {"new: vhcl 3 9 9 \"missing\" 1 0 1", "AgentManager::CreateVehicle", failed},
        {"outv totl 3 9 9", "0"},
    });
}

TEST_F(Vehicles, PassengersComeToStandInTheCabin) {
    const struct {
        const char* from;
        Vector2 seat;
    } rows[] = {
        {"350 150", {350, 150}},  // where it is already
        {"475 150", {459, 150}},  // through the side
        {"700 300", {380, 179}},  // from elsewhere: in the middle of the floor
    };
    for (const auto& row : rows) {
        const AgentHandle passenger = Board("", {row.from})[0];
        EXPECT_TRUE(Rides(passenger)) << row.from;
        EXPECT_EQ(row.seat, passenger.GetAgentReference().GetPosition()) << row.from;
    }
}

TEST_F(Vehicles, TakeWhatFitsAndNoMoreThanTheyMay) {
    EXPECT_FALSE(Rides(Board("cabn 0 0 41 100", {"350 150"})[0]));
    EXPECT_TRUE(Rides(Board("cabn 0 0 42 100", {"350 150"})[0]));
    const std::vector<AgentHandle> balls =
        Board("cabw 2 cabp 5", {"350 150", "360 150", "370 150"});
    EXPECT_FALSE(Rides(balls[2]));
    const auto plane = [&](int i) { return balls[i].GetAgentReference().GetPlane(0); };
    EXPECT_EQ(105, plane(0));
    EXPECT_EQ(106, plane(1));
    CheckScripts({{"rpas ncls null 3 1 1 ncls null 2 7 1", ""}});
    EXPECT_EQ(100, plane(0));
    EXPECT_EQ(105, plane(1));
    // The hand's gifts count as well.
    Agent& last = balls[2].GetAgentReference();
    Agent& hand = PointerAgentHandle.GetAgentReference();
    for (const bool fits : {true, false}) {
        hand.PickUp(balls[2]);
        last.MoveTo({350, 150});
        last.DropFromCarrier(&hand, VEXOVar(), VEXOVar(), false);
        EXPECT_EQ(fits, Rides(balls[2]));
        CheckScripts({{"targ ncls null 3 1 1 cabw 1", ""}});
        if (fits) GetVan().Drop(balls[2]);
    }
}

TEST_F(Vehicles, TheForemostTakesWhatIsDropped) {
    Agent& hand = PointerAgentHandle.GetAgentReference();
    CheckScripts(
        {{van + "setv ov00 1 " + van + "setv ov00 2 " + van + "setv ov00 3 cabp 9 attr 0 " + ball,
          ""}});
    const AgentHandle dropped = FindBalls()[0];
    // The oldest of those on the same plane, and none that isn't greedy.
    for (const char* answer : {"1", "2"}) {
        hand.PickUp(dropped);
        dropped.GetAgentReference().MoveTo({350, 150});
        dropped.GetAgentReference().DropFromCarrier(&hand, VEXOVar(), VEXOVar(), false);
        CheckScripts({{"targ ncls null 2 7 1 targ carr outv ov00 dpas 0 0 0", answer},
                      {"targ ncls ncls null 3 1 1 3 1 1 cabp 2", ""}});
    }
}

TEST_F(Vehicles, FindTheirPassengers) {
    Board("", {});
    CheckScripts({
        {ball + "mvto 480 120 " + ball + "mvto 600 120 " + ball +
             "mvto 320 110 new: simp 2 8 1 \"ball\" 1 0 1 mvto 350 150",
         ""},
        {"targ ncls null 3 1 1 gpas 2 7 0 1", ""},
    });
    Tick();
    EXPECT_EQ(2u, GetVan().passengers.size());
    CheckScripts({{"targ ncls null 3 1 1 gpas 0 0 0 0", ""}});  // the van's picture is smaller
    Tick();
    EXPECT_EQ(2u, GetVan().passengers.size());
    InstallScript({3, 1, 1, 1000}, "inst targ ownr epas 2 0 0 addv mv00 1 next dpas 2 7 0");
    GetVan().ExecuteOwnEvent(1000);
    EXPECT_EQ(2, GetVan().objectVariables[0].GetInteger());
    EXPECT_TRUE(GetVan().passengers.empty());
}

TEST_F(Vehicles, TakeTheirPassengersAlong) {
    const std::vector<AgentHandle> balls = Board("", {"350 150"});
    const Agent& passenger = balls[0].GetAgentReference();
    CheckScripts({{"targ ncls null 3 1 1 mvby 10 20", ""}});
    EXPECT_EQ((Vector2{360, 170}), passenger.GetPosition());
    CheckScripts({{"targ ncls null 3 1 1 velo 3 -2", ""}});
    Tick(10);
    EXPECT_EQ((Vector2{390, 150}), passenger.GetPosition());

    // A world that is saved on the way goes on as it was.
    SaveAndLoad();
    Tick(5);
    const AgentHandle again = FindBalls()[0];
    EXPECT_TRUE(Rides(again));
    EXPECT_EQ((Vector2{405, 140}), again.GetAgentReference().GetPosition());
    EXPECT_EQ((Vector2{355, 90}), GetVan().GetPosition());
    CheckScripts({{"targ ncls null 3 1 1 dpas 0 0 0", ""}});
    const Vector2 left = again.GetAgentReference().GetPosition();
    CheckScripts({{"targ ncls null 3 1 1 mvby 50 50", ""}});
    EXPECT_EQ(left, again.GetAgentReference().GetPosition());
}

TEST_F(Vehicles, PassengersFlyOnWhenTheyGetOut) {
    for (const char* attributes : {"64", "2112"}) {
        const AgentHandle passenger = Board("velo 4 0", {"350 150"})[0];
        CheckScripts({{std::string("targ ncls null 2 7 1 attr ") + attributes, ""}});
        Tick();
        CheckScripts({{"targ ncls null 3 1 1 dpas 0 0 0", ""}});
        Tick();
        EXPECT_NEAR(4, passenger.GetAgentReference().GetVelocity().x, 1e-3) << attributes;
    }
}

TEST_F(Vehicles, EndWithoutHarmToTheirPassengers) {
    const std::vector<AgentHandle> balls = Board("", {"350 150", "400 150"});
    AgentManager::Instance().KillAgent(balls[0]);
    EXPECT_EQ(1u, GetVan().passengers.size());
    AgentManager::Instance().KillAgent(&GetVan());
    EXPECT_FALSE(Rides(balls[1]));
    EXPECT_FALSE(balls[1].GetAgentReference().carrier.GetIdentity());
    Tick();
    // A van can't ride in what rides in it, however large that makes itself.
    Board("", {});
    CheckScripts({{"seta va00 ncls null 3 1 1 " + van +
                       "cabn 0 0 900 400 mvto 0 0 spas targ va00 spas va00 targ",
                   ""}});
    Tick(3);
    CheckScripts({{"enum 3 1 1 mvby 1 1 next outv totl 3 1 1", "2"}});
}
