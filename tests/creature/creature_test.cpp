#include "creature/creature_test.h"

#include "agents/agent_copy.h"
#include "script/install_script.h"

namespace {

TEST_F(CreatureTest, IsWhatItsGenomeSays) {
    Creature& creature =
        Hatch("first", GeneText{Genes::genus, '\2' + std::string("mother").append(26, '\0') +
                                                  std::string("father").append(26, '\0')});
    EXPECT_EQ(creature.GetClassifier(), Classifier(4, 1, 1));
    EXPECT_EQ(creature.GetMoniker(), "first");
    EXPECT_EQ(creature.GetMotherMoniker(), "mother") << "the last such gene counts";
    EXPECT_EQ(creature.GetFatherMoniker(), "father");
    EXPECT_EQ(PointerAgentHandle.GetAgentReference().GetGenomeStore().GetSlot(1), "");
    const CreatureHistory& history = world.GetHistories().GetCreatureHistory("first");
    EXPECT_EQ(history.gender, 1);
    EXPECT_EQ(history.variant, 1);
}

TEST_F(CreatureTest, AllAreToldWhoIsSelectedAndWhoWas) {
    InstallScript(
        {2, 7, 1, 120},
        "inst sets va00 \"\" doif _p1_ <> null targ _p1_ adds va00 gtos 0 endi adds va00 \"<\" "
        "doif _p2_ <> null targ _p2_ adds va00 gtos 0 endi targ ownr sets name \"told\" va00");
    Creature& anna = Hatch("anna");
    Creature& bert = Hatch("bert");
    CheckScripts({{ball + "seta game \"listener\" targ", ""}});
    const auto select = [&](const std::string& who) {
        CheckScripts({{"mirl " + who, ""}});
        Tick(2);
        return RunRequest("execute\ntarg game \"listener\" outs name \"told\"").text;
    };
    const auto name = [](const Creature& creature) {
        return "agnt " + std::to_string(creature.GetUniqueId());
    };
    EXPECT_EQ("anna<", select(name(anna)));
    EXPECT_EQ("bert<anna", select(name(bert)));
    EXPECT_EQ("<bert", select("null"));
}

// What can't be hatched stays in its egg.
TEST_F(CreatureTest, GenomesThatCantBeReadStayWhereTheyAre) {
    game.Write("More texts/a.catalogue", "TAG \"genome_error\" \"no %s\"\n");
    Catalogue::Instance().AddDir("More texts", "en");
    GenomeStore& egg = PointerAgentHandle.GetAgentReference().GetGenomeStore();
    egg.SetSlot(1, "lost");
    CheckScripts({{"new: crag 4 pntr 1 1 1 \"ball\" 12 0 100", "Genome::Genome\n\nno ", failed},
                  {"new: crag 4 pntr 0 1 1 \"ball\" 12 0 100", "error 91", failed},
                  {"new: crag 4 pntr 2 1 1 \"ball\" 12 0 100", "error 91", failed},
                  {"new: crag 4 null 1 1 1 \"ball\" 12 0 100", "error 9", failed}});
    EXPECT_EQ(egg.GetSlot(1), "lost");
    EXPECT_TRUE(AgentManager::Instance().GetCreatures().empty());
}

TEST_F(CreatureTest, ComesBackFromAnArchive) {
    Creature& creature = Hatch("first");
    *creature.GetLocusAddress({LocusName::receptor, LocusName::creature, LocusName::drives, 3}) =
        0.25f;
    creature.GetLifeFaculty().ageInTicks = 77;
    const std::string copy = WriteAgentCopy(&creature, VivarionsArchive::ExportMode::CutOut);
    AgentManager::Instance().KillAgent(&creature);
    const AgentHandle loaded = ReadAgentCopy(copy, VivarionsArchive::ExportMode::CutOut);
    Creature& again = loaded.GetCreatureAgentReference();
    EXPECT_EQ(again.GetDriveLevel(3), 0.25f);
    EXPECT_EQ(again.GetLifeFaculty().ageInTicks, 77);
    EXPECT_EQ(again.GetMoniker(), "first");
    AgentManager::Instance().AddCreature(loaded);
    Tick(8);
}

TEST_F(CreatureTest, ATwinLivesALifeOfItsOwn) {
    Creature& creature = Hatch("first");
    CheckScripts({{"targ agnt " + std::to_string(creature.GetUniqueId()) +
                       " ages 2 targ twin targ 1 outv cage outv crea targ outv totl 4 1 1 ages 1 "
                       "outv cage",
                   "2123"}});
    Tick(8);
    const auto& creatures = AgentManager::Instance().GetCreatures();
    ASSERT_EQ(creatures.size(), 2u);
    EXPECT_NE(creatures[1].GetCreatureReference().GetMoniker(), "first");
    EXPECT_EQ(creature.GetLifeFaculty().GetStage(), 2);
}

}  // namespace
