#include "creature/creature_tables.h"

#include "agents/agent_copy.h"
#include "creature/creature_test.h"
#include "creature/linguistic_faculty.h"
#include "creature/sensory_faculty.h"

namespace {

class CreatureTablesTest : public CreatureTest {
protected:
    // The texts of the starter game with other categories.
    void Load(const std::string& names, const std::string& classifiers,
              const std::string& choices) {
        game.Write("Texts/other.catalogue",
                   "TAG OVERRIDE \"Agent Categories\" " + names +
                       "\nTAG OVERRIDE \"Agent Classifiers\" " + classifiers +
                       "\nTAG OVERRIDE \"Category Representative Algorithms\" " + choices +
                       "\nTAG \"creature_error\" \"\" \"They don't agree\"\n");
        Catalogue::Instance().Load({"Texts"}, "en");
        isLoaded = CreatureTables::Load();
    }
    bool isLoaded = false;
};

// The catalogue is read again with every world and whenever something is installed.
TEST_F(CreatureTablesTest, CreaturesLiveOnWithOtherCategories) {
    Creature& creature = Hatch("first");
    CheckScripts({{"new: simp 2 40 1 \"ball\" 12 0 100 mvto 220 200 outv cata", "24"}});
    auto& nouns = creature.GetLinguisticFaculty().vocabulary[LinguisticFaculty::nouns];
    nouns[1].word = "friend";
    creature.GetSensoryFaculty().Update();

    Load("\"toy\" \"mirl\"", "\"2 40 0\" \"4 1 0\"", "\"0\" \"2\"");
    EXPECT_TRUE(isLoaded);
    creature.GetSensoryFaculty().Update();
    creature.GetLinguisticFaculty().Update();
    CheckScripts(
        {{"enum 2 40 1 outv cata next", "0"},
         {"targ mtoc \"first\" doif seen 0 ne null outs \"seen\" endi outv calg 24", "seen-1"}});
    EXPECT_EQ(nouns.size(), 2u);
    const std::string copy = WriteAgentCopy(&creature, VivarionsArchive::ExportMode::CutOut);

    Load("\"toy\" \"mirl\" \"cloud\"", "\"2 40 0\" \"4 1 0\" \"2 9 0\"", "\"0\" \"2\" \"3\"");
    ASSERT_EQ(nouns.size(), 3u);
    EXPECT_EQ(nouns[1].word, "friend");
    EXPECT_NE(nouns[2].word, "") << "babble";
    EXPECT_EQ(creature.GetSensoryFaculty().categoryAlgorithms[2], 3);
    const auto read = [&]() -> std::string {
        try {
            ReadAgentCopy(copy, VivarionsArchive::ExportMode::CutOut);
            return "";
        } catch (const std::exception& error) {
            return error.what();
        }
    };
    const std::string complaint = "knows other categories of agents than the catalogue";
    EXPECT_NE(read().find(complaint), std::string::npos) << read();
    Load("\"toy\"", "\"2 40 0\"", "\"0\"");
    EXPECT_NE(read().find(complaint), std::string::npos) << read();

    Load("\"toy\" \"mirl\"", "\"2 40 0\"", "\"0\" \"0\"");
    EXPECT_FALSE(isLoaded) << "names and classifiers don't agree";
    EXPECT_EQ(nouns.size(), 1u);

    Creature& second = Hatch("second");
    EXPECT_THROW(Load("\"toy\" \"mirl\"", "\"2 40 0\" \"4 1 0\"",
                      "\"0\" \"2\"\nTAG OVERRIDE \"Default Mirl Speak\" \"no babble for nouns\""),
                 Catalogue::Err);
    for (Creature* each : {&creature, &second}) {
        EXPECT_EQ(each->GetSensoryFaculty().agentsInMind.size(), 2u);
        EXPECT_EQ(each->GetLinguisticFaculty().vocabulary[LinguisticFaculty::nouns].size(), 2u);
    }
}

}  // namespace
