// What scripts see of a creature's brain, and what they can switch and change.

#include <cstring>

#include "creature/biochemistry/biochemistry.h"
#include "creature/brain/brain.h"
#include "creature/brain_genes.h"
#include "creature/creature_test.h"
#include "script/vexo_machine.h"

namespace {

using namespace BrainGenes;

// The creature has ten neurons in attn and four in decn, joined by one tract, so valid indices end
// at 9, 3 and 0. The tests below count on these sizes.
class BrainCommandsTest : public CreatureTest {
protected:
    BrainCommandsTest()
        : creature(
              Hatch("subject", Join(LobeText{"attn", 1, 10, 1, {{Op::Store, N(0)}, {Op::Compete}}},
                                    LobeText{"decn", 2, 4, 2, {{Op::Store, N(0)}, {Op::Compete}}},
                                    TractText{"attn", "decn", 0, 1, 0, {}, {}, true}))) {}

    // Each script begins with the creature as its TARG.
    void Check(std::vector<ScriptRow> rows) {
        // The rows are taken by value because their scripts are rewritten here. A script can still
        // choose another TARG, as those for the error cases do.
        for (ScriptRow& row : rows)
            row.script = "targ agnt " + std::to_string(creature.GetUniqueId()) + " " + row.script;
        CheckScripts(rows);
    }
    std::string Dump(const std::string& command) {
        return RunRequest("execute\ntarg agnt " + std::to_string(creature.GetUniqueId()) + " " +
                          command)
            .text;
    }
    static std::string Error(RunError error) { return VEXOMachine::RunErrorText(error); }

    Creature& creature;
};

}  // namespace

TEST_F(BrainCommandsTest, SwitchFaculties) {
    // MIND is the same switch as SOUL 1, and MOTR the same as SOUL 2. Anything but zero counts as
    // on, so 5 reads back as 1. Numbers outside the faculties read as -1, and setting or stepping
    // them does nothing.
    Check({{"soul 1 0 outv mind mind 5 outv soul 1", "01"},
           {"motr 0 outv soul 2 soul 2 1 outv motr", "01"},
           {"soul 9 0 soul -1 0 outv soul 9 outv soul -1 step 9 step -1", "-1-1"},
           {"targ null outv mind", Error(RunError::NoTarg), failed},
           {"targ pntr soul 1 0", Error(RunError::NotCreature), failed}});
    // Inputs wait in the lobe until the brain is updated. Both winners therefore still read 0
    // before STEP 1, and 7 and 2 after it.
    creature.GetBrain().AddLobeInput("attn", 7, 1);
    creature.GetBrain().AddLobeInput("decn", 2, 1);
    Check({{"outv brat outv brdc step 1 outv brat outv brdc", "0072"}});
}

TEST_F(BrainCommandsTest, AddInstinctsAndLetThemBeDreamt) {
    Check({{"adin 3 4 0.5 7", ""}});
    const Instinct& instinct = *creature.GetBrain().GetInstincts().at(0);
    EXPECT_EQ(instinct.decision, 3);
    EXPECT_EQ(instinct.inputs[0].lobeToken, "noun");
    EXPECT_EQ(instinct.inputs[0].neuron, 4);
    // The amount is kept with its sign turned.
    EXPECT_EQ(instinct.amount, -0.5f);
    EXPECT_EQ(instinct.drive, 7);
    // One instinct is already waiting, so 300 more would make 301; the queue stops at its maximum
    // without an error.
    Check({{"reps 300 adin 3 4 0.5 7 repe", ""}});
    EXPECT_EQ(creature.GetBrain().GetInstincts().size(), Brain::maxInstincts);
    Check({{"doin 0", ""}});
    EXPECT_EQ(creature.GetBrain().GetInstincts().size(), Brain::maxInstincts);
    Check({{"doin 5 outv chem 212 outv chem 213", "0.0000000.000000"}});
    EXPECT_EQ(creature.GetBrain().GetInstincts().size(), Brain::maxInstincts - 5);
    EXPECT_FALSE(creature.GetBrain().IsDreaming());
    // The count is far beyond the queue, so this also shows that DOIN ends once nothing is left to
    // do.
    Check({{"doin 2000000000 outv ins#", "0"}});
}

// Behind the last instinct and the last drive, it thinks on.
TEST_F(BrainCommandsTest, LetItThinkAsOftenAsTheyAsk) {
    // 10 / 248 is exactly the gene byte 10, so no rounding gets into the count. State 1 grows by
    // that much with each update.
    const Rule counts{{Op::Load, N(1)}, {Op::Add, 10 / 248.0}, {Op::Store, N(1)}};
    Creature& thinker = Hatch("thinker", LobeText{"driv", 1, 4, 1, counts});
    CheckScripts({{"targ mtoc \"thinker\" doin 11", ""}});
    // One update is already counted before the script runs, so DOIN 11 leaves 12 * 10 / 248, about
    // 0.484.
    constexpr int begin = 1;
    EXPECT_NEAR(thinker.GetBrain().GetLobeFromToken("driv").State(0, 1), (begin + 11) * 10 / 248.0f,
                1e-5);
}

TEST_F(BrainCommandsTest, DumpAndChangeBrains) {
    using namespace std::string_literals;
    // The tract's wiring isn't fixed by the gene alone, so sizes are worked out from the dendrites
    // it has now, 44 bytes for each.
    const std::size_t dendrites = creature.GetBrain().GetTracts().at(0)->GetDendrites().size();
    // The pieces are separate literals because "\0" followed by a digit would be read as one
    // longer octal escape. The suffix s keeps the zero bytes, where a plain literal would end at
    // the first.
    EXPECT_EQ(Dump("brn: dmpb"), "2\0"s + "1\0"s + "961\0"s + "721\0"s +
                                     std::to_string(553 + 44 * dendrites) + "\0END DUMP V1.1"s);
    const std::string end = "\0END DUMP"s;
    const std::string lobe = Dump("brn: setn 1 3 7 1 brn: setl 1 16 -0.25 brn: dmpl 1");
    // A lobe takes 48 bytes, two rules of 256, 40 for each neuron and a closing byte: 48 + 512 + 4
    // * 40 + 1 = 721.
    ASSERT_EQ(lobe.size(), 721 + end.size());
    EXPECT_EQ(lobe.substr(721), end);
    EXPECT_EQ(lobe.substr(8, 4), "decn");
    const auto floatAt = [](const std::string& bytes, std::size_t place) {
        float value = 0;
        std::memcpy(&value, bytes.data() + place, sizeof value);
        return value;
    };
    EXPECT_EQ(floatAt(lobe, 720 - 4), 1);             // the last neuron's last state
    EXPECT_EQ(floatAt(lobe, 48 + 256 + 12), -0.25f);  // the second rule's first value
    EXPECT_EQ(Dump("brn: dmpt 0").size(), 553 + 44 * dendrites + end.size());
    EXPECT_EQ(Dump("brn: dmpn 1 3"), lobe.substr(720 - 40, 40) + end);
    // A dendrite's states begin at byte 12, so state 1 lies at 12 + 4 = 16.
    EXPECT_EQ(floatAt(Dump("brn: setd 0 2 1 0.5 brn: dmpd 0 2"), 16), 0.5f);
    // Most of these are one step past the end: lobe 2 of two, state 8 of eight, rule entry 32 of
    // two times sixteen, neuron 4 of four.
    Check({{"brn: setn 2 0 0 0", Error(RunError::CantSetNeuron), failed},
           {"brn: setn 0 0 8 0", Error(RunError::CantSetNeuron), failed},
           {"brn: setn 0 0 0 1.0001", Error(RunError::CantSetNeuron), failed},
           {"brn: setd 0 -1 0 0", Error(RunError::CantSetDendrite), failed},
           {"brn: setl 0 32 0", Error(RunError::CantSetLobeRule), failed},
           {"brn: sett 1 0 0", Error(RunError::CantSetTractRule), failed},
           {"brn: dmpl 2", Error(RunError::NoLobe), failed},
           {"brn: dmpt 1", Error(RunError::NoTract), failed},
           {"brn: dmpn 1 4", Error(RunError::NoNeuron), failed},
           {"brn: dmpd 0 1000", Error(RunError::NoDendrite), failed}});
}

TEST_F(BrainCommandsTest, KeepWhatWasLearntInAFile) {
    const std::size_t dendrites = creature.GetBrain().GetTracts().at(0)->GetDendrites().size();
    const std::size_t chemistry = 2057;
    // With 0 the brain is kept as well as the chemistry; with another number, the chemistry alone.
    // The path in the name is made harmless to the folder structure: "../a b" becomes "_a b" in
    // the Journal.
    Check({{"brn: setd 0 1 0 0.5 chem 9 0.5 plmd 0 \"../a b\" plmd 7 \"chemistry\"", ""},
           {"brn: setd 0 1 0 0.25 chem 9 -1 plmu 0 \"../a b\" outv chem 9", "0.500000"},
           {"chem 9 -1 plmu 3 \"chemistry\" outv chem 9", "0.500000"}});
    // It was 0.25 before the file was read, so the dendrites came back too.
    EXPECT_EQ(creature.GetBrain().GetTracts()[0]->GetStates().At(1, 0), 0.5f);
    EXPECT_EQ(std::filesystem::file_size("Journal/chemistry"), chemistry);
    EXPECT_EQ(std::filesystem::file_size("Journal/_a b"), 4 + 44 * dendrites + 9 + chemistry);
    // Older ones lie in the main folder.
    std::filesystem::rename("Journal/_a b", "_a b");
    Check({{"chem 9 -1 plmu 0 \"../a b\" outv chem 9", "0.500000"}});
    // A file that isn't whole or isn't there changes nothing, and the player is told.
    std::filesystem::resize_file("_a b", 4 + 44 * dendrites + 9 + chemistry / 2);
    // The first file has its brain part whole and ends within the chemistry. Each script lowers
    // chemical 9 from 0.5 to 0.25, sees it stay there after the failed reading, and puts it back
    // for the next round.
    for (const std::string file : {"_a b", "none"}) {
        Check(
            {{"chem 9 -0.25 plmu 0 \"" + file + "\" outv chem 9 chem 9 0.25", "0.250000", failed}});
    }
}
