// What scripts let creatures feel.

#include "creature/biochemistry/biochemistry.h"
#include "creature/brain/brain.h"
#include "creature/brain_genes.h"
#include "creature/creature_test.h"
#include "creature/monitor.h"
#include "creature/motor_faculty.h"

namespace {

constexpr std::int32_t toys = 24;

class StimulusCommandsTest : public CreatureTest {
protected:
    // Stimulus 7 raises the first drive by a half, and chemical 13 by a quarter.
    static std::string Genes() {
        const std::uint8_t data[] = {7, 0, 255, 0, 0, 0, 186, 120, 155, 255, 0, 255, 0};
        return BrainGenes::Join(
            BrainGenes::LobeText{"noun", 0, 40}, BrainGenes::LobeText{"verb", 0, 14},
            BrainGenes::LobeText{"resp", 0, 20},
            GeneText{Genes::stimulus, std::string(std::begin(data), std::end(data))});
    }
    // Lets a ball beside the creature run a script.
    void Run(const std::string& script) {
        InstallScript({2, 7, 1, 1000}, "inst seta va00 mtoc \"first\" " + script);
        CheckScripts({{ball + "mvto 230 200 mesg writ targ 1000", ""}});
        Tick();
        AgentManager::Instance().KillAgent(FindBalls().front());
    }
    float GetInput(std::string_view lobe, std::int32_t neuron) {
        return creature.GetBrain().GetLobeFromToken(lobe).GetInput(neuron);
    }

    Creature& creature = Hatch("first", Genes());
    std::array<float, Chemicals::count>& levels = creature.GetBiochemistry().levels;
};

TEST_F(StimulusCommandsTest, ReachCreatures) {
    creature.GetFaculty(FacultyNumber::biochemistry).enabled = false;
    creature.GetBrain().enabled = false;
    for (const char* how : {"shou 7", "sign 7", "tact 7", "writ va00 7"}) {
        levels.fill(0);
        Run("stim " + std::string(how) + " 0.5");
        EXPECT_EQ(levels[148], 0.25f) << how;
        EXPECT_EQ(levels[13], 0.125f) << how;
    }
    EXPECT_EQ(GetInput("resp", 0), 1);
    levels.fill(0);
    Run("stim shou 7 0");
    EXPECT_EQ(levels[148], 0.5f);
    EXPECT_EQ(GetInput("resp", 0), 1) << "without learning";

    levels.fill(0);
    Run("sway shou 2 0.5 255 1.0 108 0.25 -149 1.0");
    EXPECT_EQ(levels[150], 0.5f);
    EXPECT_EQ(levels[1], 0.25f);
    EXPECT_EQ(levels[0], 0);

    Run("targ ownr cato 24 urge shou 0.5 2 0.25");
    EXPECT_EQ(GetInput("noun", toys), 0.5f);
    EXPECT_EQ(GetInput("verb", 2), 0.25f);
    Run("urge writ va00 5 2.0 1 2.0");
    EXPECT_EQ(creature.GetMotorFaculty().forcedAttention, 5);
    EXPECT_EQ(creature.GetMotorFaculty().forcedDecision, 1);

    CheckScripts({{"stim shou 7 1", "error 8", failed},
                  {"stim writ mtoc \"first\" 7 1", ""},
                  {"targ mtoc \"first\" driv 3 0.5 driv 19 1 driv 20 1 driv -1 1", ""}});
    EXPECT_EQ(levels[151], 0.5f);
}

TEST_F(StimulusCommandsTest, AreToldToMonitors) {
    CheckScripts({{"targ mtoc \"first\" mon: open", ""}});
    Run("stim shou 7 1 targ va00 driv 3 0.5");
    const std::string events = RunRequest("execute\ntarg mtoc \"first\" mon: evnt 0 100000").text;
    EXPECT_NE(events.find("|STIM|"), std::string::npos) << events;
    EXPECT_NE(events.find("|2|7|1|1000|"), std::string::npos) << "by that script: " << events;
    EXPECT_NE(events.find("|7|"), std::string::npos);
    EXPECT_NE(events.find("|DRIV|"), std::string::npos);
}

}  // namespace
