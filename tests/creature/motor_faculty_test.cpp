// How attention and decisions become scripts. What the brain would choose is forced here.

#include "creature/motor_faculty.h"

#include "creature/creature_test.h"
#include "creature/sensory_faculty.h"
#include "foundation/player_choices.h"
#include "script/install_script.h"

namespace {

constexpr std::int32_t toys = 24;  // where balls belong, and mirls
constexpr std::int32_t mirls = 1;

class MotorFacultyTest : public CreatureTest {
protected:
    MotorFacultyTest() {
        CheckScripts({{"new: simp 2 40 1 \"ball\" 12 0 100 mvto 220 200", ""}});
        std::vector<AgentHandle> found;
        AgentManager::Instance().FindByClassifier({2, 40, 1}, found);
        toy = found.at(0);
        auto& inMind = creature.GetSensoryFaculty().agentsInMind;
        inMind.assign(40, {});
        inMind[toys] = toy;
        inMind[mirls] = &other;
    }

    // The number of the script that runs when the creature wants this. Scripts note their numbers.
    int Decide(std::int32_t attention, std::int32_t decision) {
        motor.forcedAttention = attention;
        motor.forcedDecision = decision;
        creature.StopAllScripts();
        motor.decision = MotorFaculty::none;
        creature.objectVariables[0].SetInteger(0);
        motor.Update();
        return creature.objectVariables[0].GetInteger();
    }
    void InstallFor(Classifier type, std::uint32_t event, int note) {
        type.event = event;
        InstallScript(type, "inst setv ov00 " + std::to_string(note) + " loop wait 1 untl 0 eq 1");
    }

    Creature& creature = Hatch("first");
    Creature& other = Hatch("second");
    MotorFaculty& motor = creature.GetMotorFaculty();
    AgentHandle toy;
};

TEST_F(MotorFacultyTest, RunsTheScriptOfItsDecision) {
    for (const std::uint32_t event : {16u, 17u, 22u, 26u, 32u, 33u})
        InstallFor({4, 1, 1}, event, static_cast<int>(event));
    EXPECT_EQ(Decide(toys, 0), 16);
    EXPECT_EQ(creature.GetItAgent(), toy);
    EXPECT_EQ(Decide(toys, 1), 17);
    EXPECT_EQ(Decide(mirls, 1), 33) << "done to a creature";
    EXPECT_EQ(Decide(mirls, 6), 22) << "for want of one for creatures";
    EXPECT_EQ(Decide(toys, 13), 0) << "no script";
    EXPECT_EQ(Decide(toys, std::numeric_limits<std::int32_t>::max()), 0) << "nor one for this";
    EXPECT_FALSE(creature.IsRunningScript());
    // Nobody in mind: what needs somebody must at least be smelled.
    EXPECT_EQ(Decide(5, 10), 26);
    EXPECT_EQ(Decide(5, 1), 0);
    AgentManager::Instance().caCategories[7] = 5;
    EXPECT_EQ(Decide(5, 1), 17);
    AgentManager::Instance().caCategories[7] = -1;
    // Who can't be seen, can't be acted upon.
    toy.GetAgentReference().attributes |= Attribute::invisible;
    EXPECT_EQ(Decide(toys, 1), 0);
    EXPECT_FALSE(creature.GetItAgent().IsLive());
}

TEST_F(MotorFacultyTest, ThingsBringTheirOwnScripts) {
    InstallFor({4, 1, 1}, 17, 1);
    InstallFor({2, 0, 0}, 17, 2);
    EXPECT_EQ(Decide(toys, 1), 2);
    InstallFor({2, 40, 0}, 17, 3);
    EXPECT_EQ(Decide(toys, 1), 3);
    InstallFor({2, 40, 1}, 16, 4);
    EXPECT_EQ(Decide(toys, 0), 0) << "only for what is done to it";
    playerChoices.itOverrideScripts = false;
    EXPECT_EQ(Decide(toys, 1), 1);
}

TEST_F(MotorFacultyTest, GoesOnUntilSomethingElseIsWanted) {
    InstallScript({4, 1, 1, 17}, "addv ov01 1 wait 1000");
    Decide(toys, 1);
    motor.Update();
    motor.Update();
    EXPECT_EQ(creature.objectVariables[1].GetInteger(), 1);
    creature.StopAllScripts();
    motor.Update();
    EXPECT_EQ(creature.objectVariables[1].GetInteger(), 2) << "it had ended";
    creature.GetSensoryFaculty().agentsInMind[toys] = &other;
    motor.Update();
    EXPECT_EQ(creature.objectVariables[1].GetInteger(), 3) << "with another one";
    creature.GetLifeFaculty().SetState(LifeFaculty::asleep);
    creature.StopAllScripts();
    motor.Update();
    EXPECT_EQ(creature.objectVariables[1].GetInteger(), 3);
}

}  // namespace
