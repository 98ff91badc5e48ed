// What a creature lives through, as scripts see it.

#include <algorithm>
#include <set>

#include "creature/creature_agent.h"
#include "creature/creature_test.h"
#include "creature/motor_faculty.h"
#include "creature/reproductive_faculty.h"
#include "foundation/random.h"
#include "script/install_script.h"

namespace {

class LifeTest : public CreatureTest {
protected:
    // All events of a life by their types, each with the stage of life.
    static std::string Events(const std::string& moniker) {
        return RunRequest("execute\nsetv va00 0 reps hist coun \"" + moniker +
                          "\" outv hist type \"" + moniker +
                          "\" va00 outs \":\" outv hist cage \"" + moniker +
                          "\" va00 outs \" \" addv va00 1 repe")
            .text;
    }
};

// Scripts begin with this to work on a creature.
std::string With(const Creature& creature) {
    return "targ agnt " + std::to_string(creature.GetUniqueId()) + " ";
}

TEST_F(LifeTest, FromConceptionToDeath) {
    Creature& mother = Hatch("mother", "", 2);
    Creature& father = Hatch("father");
    for (Creature* parent : {&mother, &father})
        CheckScripts({{With(*parent) + "ages 4 loci 0 1 2 0 1.0 loci 0 1 2 1 1.0", ""}});
    Tick(4);
    father.SetItAgent(&mother);
    CheckScripts({{With(father) + "mate", ""}});
    EXPECT_FALSE(father.GetReproductiveFaculty().fertile);
    Tick(4);
    CheckScripts({{With(mother) + "outv loci 1 1 2 1 outv loci 1 1 2 0", "1.0000001.000000"}});
    EXPECT_EQ(Events("mother"), "4:1 4:2 4:3 4:4 8:4 ");
    EXPECT_EQ(Events("father"), "4:1 4:2 4:3 4:4 9:4 ");

    const std::string moniker = mother.GetGenomeStore().GetSlot(1);
    father.SetItAgent(&mother);
    father.GetReproductiveFaculty().fertile = mother.GetReproductiveFaculty().fertile = true;
    CheckScripts({{With(mother) + "loci 0 1 2 1 1.0 " + With(father) + "mate", ""}});
    EXPECT_EQ(mother.GetGenomeStore().GetSlot(1), moniker) << "she was pregnant";
    Creature& stranger = Hatch("stranger", "", 2, 1);
    father.SetItAgent(&stranger);
    father.GetReproductiveFaculty().fertile = stranger.GetReproductiveFaculty().fertile = true;
    CheckScripts({{With(stranger) + "loci 0 1 2 1 1.0 " + With(father) + "mate", ""}});
    EXPECT_EQ(stranger.GetGenomeStore().GetSlot(1), "") << "she is of another genus";
    CheckScripts({{With(mother) + "new: crag 4 targ 1 2 8 \"ball\" 12 0 100 mvto 100 100", ""}});
    Creature& child = AgentManager::Instance().GetCreatures().back().GetCreatureAgentReference();
    EXPECT_EQ(child.GetMoniker(), moniker);
    Tick(8);
    CheckScripts({{With(child) + "outv tage born", "0"},
                  {With(child) + "born", "error 95", failed},
                  {With(child) + "outv bvar outv spcs", "82"}});
    Tick(8);
    CheckScripts({{With(child) + "outv tage outv dead", "80"}});
    // The chemistry ends one stage after the other.
    for (int stage = 0; stage < 7; ++stage) {
        CheckScripts({{With(child) + "outv cage loci 0 1 0 " + std::to_string(stage) + " 0.5",
                       std::to_string(stage)}});
        Tick(4);
    }
    CheckScripts({{With(child) + "outv dead outv tage", "|1|36"}});
    Tick(8);
    CheckScripts({{With(child) + "outv tage", "36"}});
    EXPECT_EQ(Events(moniker), "0:-1 3:0 4:1 4:2 4:3 4:4 4:5 4:6 4:7 7:7 ");
    EXPECT_EQ(Events("mother"), "4:1 4:2 4:3 4:4 8:4 10:4 ");
}

TEST_F(LifeTest, GenesWaitForTheirStage) {
    GeneText gene{Genes::initialConcentration, "\x28\xff"};
    gene.stage = 1;
    const Creature& child = Hatch("child", gene);
    CheckScripts(
        {{With(child) + "outv chem 40 ages 1 outs \" \" outv chem 40", "0.000000 1.000000"}});
}

TEST_F(LifeTest, TwinsAreConceivedAsTheGameAllows) {
    const struct {
        int most;
        const char* first;
        const char* next;
        const char* identical;
        std::size_t children;
    } rows[] = {{0, "1.0", "1.0", "0.0", 1},
                {3, "0.0", "1.0", "0.0", 1},
                {3, "1.0", "0.0", "0.0", 2},
                {3, "1.0", "1.0", "1.0", 3}};
    for (const auto& row : rows) {
        Creature& mother = Hatch("mother", "", 2);
        Creature& father = Hatch("father");
        father.SetItAgent(&mother);
        father.GetReproductiveFaculty().fertile = mother.GetReproductiveFaculty().fertile = true;
        CheckScripts(
            {{"setv game \"engine_multiple_birth_maximum\" " + std::to_string(row.most) +
                  " setv game \"engine_multiple_birth_first_chance\" " + row.first +
                  " setv game \"engine_multiple_birth_subsequent_chance\" " + row.next +
                  " setv game \"engine_multiple_birth_identical_chance\" " + row.identical + " " +
                  With(mother) + "loci 0 1 2 1 1.0 " + With(father) + "mate",
              ""}});
        EXPECT_EQ(mother.GetGenomeStore().GetMonikers().size(), row.children + 1);
        AgentManager::Instance().KillAgent(&mother);
        AgentManager::Instance().KillAgent(&father);
    }
}

// All genes of these children come from one parent, and only his change much.
TEST_F(LifeTest, GenesMutateAsTheirParentSays) {
    const auto gene = [](char letter) {
        return GeneText{Genes::pose, std::string(200, letter), 0, 0, GeneHeader::isMutable};
    };
    RandomGenerator::Seed(1);
    Creature& mother = Hatch("mother", gene('m'), 2);
    Creature& father = Hatch("father", gene('f'));
    father.SetItAgent(&mother);
    father.GetReproductiveFaculty().fertile = mother.GetReproductiveFaculty().fertile = true;
    CheckScripts(
        {{"setv game \"engine_multiple_birth_maximum\" 8 "
          "setv game \"engine_multiple_birth_first_chance\" 1.0 "
          "setv game \"engine_multiple_birth_subsequent_chance\" 1.0 " +
              With(mother) + "loci 0 1 2 1 1.0 " + With(father) + "loci 0 1 2 2 1.0 mate",
          ""}});
    std::set<bool> parents;
    for (int child = 1; child <= 8; ++child) {
        const std::string& moniker = mother.GetGenomeStore().GetSlot(child);
        const std::string genes = game.Read(Genome::FileNameFromMoniker(moniker));
        const bool isHis = std::ranges::count(genes, 'f') > std::ranges::count(genes, 'm');
        EXPECT_EQ(isHis, std::ranges::count(genes, isHis ? 'f' : 'm') < 198);
        parents.insert(isHis);
    }
    EXPECT_EQ(2u, parents.size());
}

TEST_F(LifeTest, SleepsFaintsAndWakes) {
    const std::string states = " outv aslp outv drea outv uncs outv zomb outv dead";
    const std::string creature = With(Hatch("first"));
    CheckScripts({
        {creature + states, "00000"},
        {creature + "aslp 1" + states, "10000"},
        {creature + "drea -1" + states, "11000"},
        {creature + "drea 0" + states, "10000"},
        {creature + "drea 1 aslp 0" + states, "00000"},
        {creature + "uncs 1" + states, "00100"},
        {creature + "aslp 0" + states, "00100"},
        {creature + "uncs 0" + states, "00000"},
        {creature + "zomb 1 aslp 1 drea 1 uncs 1" + states, "00010"},
        {creature + "zomb 0" + states, "00000"},
        {creature + "dead dead zomb 1 aslp 1" + states, "00001"},
        {"new: simp 2 7 1 \"ball\" 1 0 1 aslp 1", "error 62", failed},
        {"aslp 1", "error 7", failed},
    });
    EXPECT_EQ(Events("first"), "7:0 ");
}

// The script of the last moments may do what it likes.
TEST_F(LifeTest, ADeathScriptMayEndTheCreature) {
    InstallScript({4, 1, 0, 72}, "inst kill ownr");
    CheckScripts({{With(Hatch("first")) + "dead", ""}});
    EXPECT_EQ(Events("first"), "7:0 ");
    Hatch("second").GetLocusAddress(
        {LocusName::receptor, LocusName::creature, LocusName::immune, 0})[0] = 1;
    Tick(8);
    EXPECT_TRUE(AgentManager::Instance().GetCreatures().empty());
}

// Its faculties are at work while that happens.
TEST_F(LifeTest, AnyOfItsScriptsMayEndTheCreature) {
    const struct {
        std::uint32_t event;
        const char* locus;
    } rows[] = {{160, "0 1 0 0"}, {66, "0 1 4 2"}, {72, "0 1 3 0"}, {16, "0 1 1 0"}};
    for (const auto& row : rows) {
        InstallScript({4, 1, 0, row.event}, "inst kill ownr");
        CheckScripts({{With(Hatch("first")) + "loci " + row.locus + " 1.0", ""}});
        Tick(8);
        EXPECT_TRUE(AgentManager::Instance().GetCreatures().empty()) << row.event;
    }
}

TEST_F(LifeTest, WhatADyingCreatureCarriesStillMeetsItWhole) {
    Creature& creature = Hatch("first");
    CheckScripts({{ball, ""}});
    creature.PickUp(FindBalls().back());
    InstallScript({2, 7, 1, 5}, "inst targ from ages 1 setv game \"stage\" cage");
    AgentManager::Instance().KillAgent(&creature);
    CheckScripts({{"outv game \"stage\"", "1"}});
}

TEST_F(LifeTest, TheBodyActsByItself) {
    Creature& creature = Hatch("first");
    InstallScript({4, 1, 0, 66}, "addv ov00 1");
    CheckScripts(
        {{With(creature) + "loci 0 1 4 2 1.0 loci 0 1 4 3 1.0 outv loci 1 1 4 16", "1.000000"},
         {With(creature) + "outv loci 1 1 4 -2147483648", "error 82", failed}});
    Tick(4);
    CheckScripts({{With(creature) + "outv ov00 outv invo", "12"}});
    // One whose script is missing is nothing to be busy with.
    CheckScripts(
        {{With(creature) + "ltcy 2 3 3", ""}, {With(creature) + "ltcy 8 3 3", "error 86", failed}});
    Tick(12);
    CheckScripts({{With(creature) + "outv ov00 outv invo", "1-1"}});
    Tick(4);
    CheckScripts({{With(creature) + "outv ov00", "2"}});
}

class Faulty : public CreatureAgent {
public:
    using CreatureAgent::CreatureAgent;
    bool PrepareGalleryForStage(std::int32_t) override { throw BasicException("no pictures"); }
};

TEST_F(LifeTest, AFaultCostsNoCreature) {
    game.Write("Genetics/first.gen", "dna3" + GenusGene(0) + "gend");
    PointerAgentHandle.GetAgentReference().GetGenomeStore().SetSlot(1, "first");
    const AgentHandle handle = AgentManager::Instance().MakeCreature(
        {4, PointerAgentHandle, 1, 1, 1}, [](std::uint32_t) { return new Faulty; }, "");
    AgentManager::Instance().AddCreature(handle);
    Creature& creature = handle.GetCreatureAgentReference();
    CheckScripts({{With(creature) + "born loci 0 1 0 0 1.0 tick 1", ""}});
    InstallScript({4, 1, 0, 9}, "addv ov00 1");
    Tick(20);
    CheckScripts({{With(creature) + "outv ov00 outv tage outv cage", "|20|20|0"}});
}

}  // namespace
