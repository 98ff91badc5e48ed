#include "heredity/genome_store.h"

#include "agents/agent_copy.h"
#include "agents/agent_world.h"
#include "creature/genome_files.h"
#include "heredity/moniker.h"
#include "script/plain_catalogue.h"
#include "support/game_folder.h"

namespace {

// Two agents in a world of their own, and genomes called "first" and "second".
class GenomeStoreTest : public testing::Test {
protected:
    GenomeStoreTest() {
        here.world.SetName("Home");
        for (const char* moniker : {"first", "second"}) {
            game.Write("Genetics/" + std::string(moniker) + ".gen",
                       "dna3" + GenusGene(3) + std::string(GeneText{Genes::lobe, "data"}) + "gend");
        }
        store.SetSlot(1, "first");
    }

    std::string ReadGenome(const std::string& moniker) const {
        return game.Read(Genome::FileNameFromMoniker(moniker));
    }
    const CreatureHistory& History(const std::string& moniker) {
        return here.world.GetHistories().GetCreatureHistory(moniker);
    }

    GameFolder game;
    PlainCatalogue catalogue{
        "TAG \"Moniker Friendly Names\" \"gend\"\nTAG \"Moniker Friendly Names 4\" \"ab\"\n"};
    AgentWorld here;
    AgentHandle agent = here.Add({2, 1, 1});
    AgentHandle other = here.Add({2, 1, 1});
    GenomeStore& store = agent.GetAgentReference().GetGenomeStore();
    GenomeStore& otherStore = other.GetAgentReference().GetGenomeStore();
};

TEST_F(GenomeStoreTest, MovesMonikersBetweenSlots) {
    EXPECT_TRUE(otherStore.MoveSlot(5, store, 1));
    EXPECT_EQ(otherStore.GetMonikers(), (std::vector<std::string>{"", "", "", "", "", "first"}));
    EXPECT_EQ(store.GetSlot(1), "");
    EXPECT_TRUE(otherStore.MoveSlot(5, otherStore, 5)) << "onto itself";
    EXPECT_EQ(here.manager.FindAgentByMoniker("first"), other);
    for (const std::int32_t slot : {-1, 2000000000}) {
        EXPECT_EQ(store.GetSlot(slot), "");
        store.ClearSlot(slot);
        EXPECT_FALSE(store.SetSlot(slot, "second") || store.MoveSlot(slot, otherStore, 5) ||
                     store.CloneSlot(slot, "first"));
    }
    EXPECT_EQ(otherStore.GetSlot(5), "first");
    EXPECT_TRUE(otherStore.MoveSlot(5, store, 1)) << "an empty slot empties the other";
    EXPECT_FALSE(here.manager.FindAgentByMoniker("first").IsLive());
}

// What an agent carries is found while the agent lives, and no longer.
TEST_F(GenomeStoreTest, AgentsAreFoundByWhatTheyCarry) {
    EXPECT_EQ(here.manager.FindAgentByMoniker("first"), agent);
    EXPECT_FALSE(here.manager.FindCreatureByMoniker("first").IsLive()) << "it only carries it";
    here.manager.KillAgent(agent);
    EXPECT_FALSE(here.manager.FindAgentByMoniker("first").IsLive());
    EXPECT_FALSE(here.manager.FindAgentByMoniker("").IsLive());
}

TEST_F(GenomeStoreTest, CrossesAndClones) {
    store.SetSlot(2, "second");
    ASSERT_TRUE(otherStore.Crossover(1, {store, 1, {}}, {store, 2, {}}, true));
    const std::string child = otherStore.GetSlot(1);
    EXPECT_TRUE(child.starts_with("001-abab-")) << child;
    const std::string genome = ReadGenome(child);
    EXPECT_EQ(genome.substr(17, 64),
              "first" + std::string(27, '\0') + "second" + std::string(26, '\0'));
    ASSERT_EQ(History(child).events.size(), 1u);
    EXPECT_EQ(History(child).events[0].type, LifeEvent::conceived);
    EXPECT_EQ(History(child).genus, 3);
    EXPECT_EQ(History("first").events.back().type, LifeEvent::becamePregnant);
    EXPECT_EQ(History("second").events.back().moniker2, "first");
    EXPECT_FALSE(otherStore.Crossover(2, {store, 1, {}}, {store, 3, {}}, true)) << "no father";

    ASSERT_TRUE(store.CloneSlot(3, child));
    const std::string clone = store.GetSlot(3);
    EXPECT_TRUE(clone.starts_with("001-")) << clone;
    std::string orphan = genome;
    orphan[17] = orphan[49] = '\0';
    EXPECT_EQ(ReadGenome(clone), orphan);
    EXPECT_EQ(History(child).events.back().moniker1, clone);
    EXPECT_FALSE(store.CloneSlot(4, "nobody") || store.CloneSlot(4, ""));
}

// Monikers of strangers become names of files.
TEST_F(GenomeStoreTest, NoMonikerLeavesTheFolder) {
    game.Write("outside.gen", "dna3gend");
    for (const std::string moniker : {"../outside", "..\\outside", "a/b", "/outside", ""}) {
        EXPECT_FALSE(store.CloneSlot(2, moniker));
        store.SetSlot(2, moniker);
        store.ClearSlot(2);
        EXPECT_EQ(Genome::FileNameFromMoniker(moniker), "");
    }
    EXPECT_EQ(game.Read("outside.gen"), "dna3gend");
}

TEST_F(GenomeStoreTest, MonikersTellTheGeneration) {
    const struct {
        const char* mother;
        const char* father;
        const char* beginning;
    } rows[] = {{"004-aaaa-x", "002-bbbb-y", "005-abab-"},
                {"004-aaaa-x", "", "004-abab-"},
                {"", "", "001-abab-"},
                {"friend", "999-a", "1000-abab-"},
                {"-7", "99999999999", "2147483648-abab-"}};
    for (const auto& row : rows) {
        const std::string moniker = GenerateMoniker(row.mother, row.father, 3);
        EXPECT_TRUE(moniker.starts_with(row.beginning)) << moniker;
        EXPECT_EQ(moniker.size(), std::string(row.beginning).size() + 23);
        EXPECT_NE(moniker, GenerateMoniker(row.mother, row.father, 3));
    }
    EXPECT_TRUE(GenerateMoniker("", "", 0).starts_with("001-xxxx-"))
        << "a name that would end a gene";
}

// The copy of an agent must not share the genome of the original, which would go with it.
TEST_F(GenomeStoreTest, CopiesGetGenomesOfTheirOwn) {
    here.world.GetHistories().GetCreatureHistory("first").variant = 7;
    store.ReallocateMonikers();
    const std::string clone = store.GetSlot(1);
    EXPECT_NE(clone, "first");
    EXPECT_EQ(History(clone).variant, 7);
    EXPECT_TRUE(game.Has("Genetics/first.gen"));
}

}  // namespace
