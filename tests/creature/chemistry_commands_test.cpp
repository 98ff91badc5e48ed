// What scripts see of a creature's chemistry and organs, and what they can watch.

#include "creature/creature_test.h"
#include "creature/genes.h"
#include "script/vexo_machine.h"

namespace {

class ChemistryCommandsTest : public CreatureTest {
protected:
    ChemistryCommandsTest() {
        const std::vector<NumberGene> genes{{Genes::halfLives, std::vector<std::uint8_t>(256, 255)},
                                            {Genes::initialConcentration, {35, 255}},
                                            {Genes::reaction, {1, 36, 1, 0, 1, 35, 1, 0, 255}},
                                            {Genes::organ, {51, 0, 255, 0, 0}},
                                            {Genes::receptor, {1, 1, 0, 5, 0, 0, 255, 0}},
                                            {Genes::emitter, {1, 1, 0, 5, 0, 2, 51, 0}},
                                            {Genes::emitter, {1, 1, 0, 6, 0, 2, 51, 0}},
                                            // A lobe "driv" of two neurons, and an instinct for it
                                            {Genes::lobe, MakeLobe()},
                                            {Genes::instinct, {1, 1, 0, 0, 0, 0, 2, 3, 248}}};
        creature =
            "targ agnt " + std::to_string(Hatch("subject", GetBytes(genes)).GetUniqueId()) + " ";
    }
    // Each script begins with the creature as its TARG.
    void Check(std::vector<ScriptRow> rows) {
        for (ScriptRow& row : rows)
            row.script = creature + row.script;
        CheckScripts(rows);
    }
    static std::vector<std::uint8_t> MakeLobe() {
        std::vector<std::uint8_t> data(121);
        const std::uint8_t beginning[] = {'d', 'r', 'i', 'v', 0, 1, 0, 0, 0, 0, 2, 1};
        std::copy(std::begin(beginning), std::end(beginning), data.begin());
        return data;
    }
    static std::string Error(RunError error) { return VEXOMachine::RunErrorText(error); }

    std::string creature;
};

}  // namespace

TEST_F(ChemistryCommandsTest, ChangeChemicals) {
    Check({
        {"chem 5 0.5 chem 5 0.2 outv chem 5", "0.700000"},
        {"chem 5 2 outv chem 5 chem 5 -9 outv chem 5", "1.0000000.000000"},
        {"chem 0 0.5 outv chem 0", "0.000000"},
        {"chem 256 0.1", Error(RunError::NoChemical), failed},
        {"chem -1 0.1", Error(RunError::NoChemical), failed},
        {"outv chem 256", Error(RunError::NoChemical), failed},
        // Without a creature the command does nothing, but there is no answer to a question.
        {"targ null chem 5 1 chem 256 1", ""},
        {"targ pntr chem 5 1", ""},
        {"targ null outv chem 5", Error(RunError::NoTarg), failed},
        {"targ pntr outv chem 5", Error(RunError::NotCreature), failed},
    });
}

TEST_F(ChemistryCommandsTest, LookAtOrgansAndInjureThem) {
    Check({
        {"outv orgn", "2"},
        {"outv orgi 0 2 outv orgi 1 0 outv orgi 1 1 outv orgi 1 2", "1120"},
        {"outv orgi 2 0 outv orgi -1 0 outv orgi 0 3 outv orgf 0 10 outv orgf 2 0",
         "-1-1-1-1.000000-1.000000"},
        {"outv orgf 0 0 outv orgf 1 0 outv orgf 1 4", "0.5000000.2000001000000.000000"},
        {"injr 0 1 outv orgf 0 5 outv orgf 0 1 outv chem 127", "450000.0000000.9000000.100000"},
        // An organ that isn't there stands for any.
        {"injr 7 5 injr -1 5 doif orgf 0 5 < 450000 or orgf 1 5 < 1000000 outv 1 endi", "1"},
    });
}

TEST_F(ChemistryCommandsTest, ListWhatFairnessSuppresses) {
    Check({
        {"outv mets dbg: metl va00 outm va00", "0{}"},
        {"setv game \"engine_metabolic_fairness\" 1 outv mets dbg: metl va00 outm va00",
         "1{{\"kind\", \"reaction\", \"organ\", 0, \"index\", 0, \"reason\", "
         "\"fuel-free-atp-reaction\", \"inputs\", {{36, 1}}, \"outputs\", {{35, 1}}}}"},
        {"targ null dbg: metl va00", Error(RunError::NoTarg), failed},
    });
}

TEST_F(ChemistryCommandsTest, WatchACreature) {
    Check({
        {"outv mon: sesn mon: evnt 17 2048 mon: chem -1",
         "0MONEVT1|0|0|0|0|0|END|0|17|MONCHEM1|0|0|0|0|"},
        {"mon: evnt -1 10", Error(RunError::OutOfRange), failed},
        {"mon: evnt 0 -1", Error(RunError::OutOfRange), failed},
        {"mon: chem 256", Error(RunError::NoChemical), failed},
        {"mon: chem -2", Error(RunError::NoChemical), failed},
        {"mon: open setv va00 mon: sesn mon: open subv va00 mon: sesn outv va00", "0"},
        {"setv va00 mon: sesn mon: shut outv mon: sesn mon: open doif mon: sesn > va00 outv 1 endi",
         "01"},
    });
    // Who did it is known to the event and to the sum.
    const std::string tick = "|" + std::to_string(gameTime.tickCount) + "|";
    const RequestAnswer session = RunRequest("execute\n" + creature + "outv mon: sesn");
    Check(
        {{"chem 5 0.5 mon: evnt 0 2048",
          "MONEVT1|" + session.text + "|1|2|0" + tick + "1|0" + tick + "CHEM|9|0|0|0|0|0|" +
              std::to_string(creature.size()) + "|5|0.5|0.5|END|1|1|"},
         {"mon: chem 5", "MONCHEM1|" + session.text + "|0" + tick + "1|5|2|0|0|0|0|0.5|1" + tick}});
    // The chemistry tells what it does.
    Tick(8);
    const std::string sums = RunRequest("execute\n" + creature + "mon: chem 35").text;
    EXPECT_NE(sums.find("|35|9|0|0|0|0|-"), std::string::npos) << sums;
}

TEST_F(ChemistryCommandsTest, LookIntoTheBrain) {
    Check({
        {"outv ins# mon: insq", "1MONINSQ1|0|1|driv|1|1|****|0|-1|****|0|-1|2|3|1|"},
        {"mon: know", "MONKNOW1|2|-1|-1|0|-1|-1|0|"},
        {"spnl \"driv\" 1 0.5 spnl \"driv\" 2 1 spnl \"driv\" -1 1 spnl \"none\" 0 1", ""},
        {"targ null spnl \"driv\" 1 0.5", Error(RunError::NoTarg), failed},
    });
}
