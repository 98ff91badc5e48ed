#include "creature/genome_files.h"
#include "script/agent_command_test.h"

namespace {

using namespace std::string_literals;

// An egg and a nest, and two genomes that somebody has written.
class GenomeCommandTest : public AgentCommandTest {
protected:
    GenomeCommandTest() {
        world.SetName("Home");
        for (const char* name : {"mirl coral", "mirl violet"}) {
            std::string gene = GenusGene(0);
            gene.replace(13, 6, "parent");
            game.Write("Genetics/" + std::string(name) + ".gen", "dna3" + gene + "gend");
        }
        CheckScripts({{ball + "seta game \"egg\" targ " + ball + "seta game \"nest\" targ", ""}});
    }

    std::string GetSlot(const std::string& agent, std::int32_t slot) {
        Agent& carrier = world.GetGameVar(agent).GetAgent().GetAgentReference();
        return carrier.GetGenomeStore().GetSlot(slot);
    }
    const LifeEvent& GetOrigin(const std::string& moniker) {
        return world.GetHistories().GetCreatureHistory(moniker).events.at(0);
    }

    PlainCatalogue names{"TAG \"Moniker Friendly Names\" \"fern\"\n"};
};

// The agents as operands
const std::string egg = "game \"egg\" ";
const std::string nest = "game \"nest\" ";

TEST_F(GenomeCommandTest, FillAndEmptySlots) {
    CheckScripts({
        {"gene load " + egg + "1 \"mirl*\" gene load " + egg + "2 \"mirl viole?\"", ""},
        {"gene cros " + nest + "1 " + egg + "1 " + egg + "2 0 0 255 255", ""},
        {"gene clon " + egg + "3 " + nest + "1", ""},
    });
    const std::string loaded = GetSlot("egg", 2);
    EXPECT_EQ(game.Read(Genome::FileNameFromMoniker(loaded)).substr(16, 7), "\0\0arent"s);
    EXPECT_EQ(GetOrigin(loaded).type, LifeEvent::engineered);
    EXPECT_EQ(GetOrigin(loaded).moniker2, "mirl violet.gen");
    EXPECT_EQ(GetOrigin(GetSlot("nest", 1)).type, LifeEvent::spliced);
    EXPECT_EQ(GetOrigin(GetSlot("nest", 1)).moniker2, loaded);
    EXPECT_EQ(GetOrigin(GetSlot("egg", 3)).moniker1, GetSlot("nest", 1));

    const std::string first = GetSlot("egg", 1);
    CheckScripts({{"gene move " + nest + "2 " + egg + "1 gene kill " + egg + "2", ""}});
    EXPECT_EQ(GetSlot("egg", 1) + GetSlot("egg", 2), "");
    EXPECT_EQ(GetSlot("nest", 2), first);
    CheckScripts({{"outv ooww \"" + loaded + "\" outv ooww \"" + first + "\" doif mtoa \"" + first +
                       "\" eq " + nest + "and mtoc \"" + first + "\" eq null outs \"found\" endi",
                   "71found"}});
}

TEST_F(GenomeCommandTest, RefuseWhatMakesNoSense) {
    const std::string noSlot = "error 91";
    CheckScripts({
        {"gene load " + egg + "0 \"mirl coral\"", noSlot, failed},
        {"gene load " + egg + "1 \"nobody\"", "error 93", failed},
        {"gene load " + egg + "1 \"../Genetics/mirl coral\"", "error 93", failed},
        {"gene cros " + nest + "0 " + egg + "1 " + egg + "2 0 0 0 0", noSlot, failed},
        {"gene cros " + nest + "1 " + egg + "1 " + egg + "2 0 256 0 0", "error 74", failed},
        {"gene cros " + nest + "1 " + egg + "1 " + egg + "2 0 0 0 -1", "error 74", failed},
        {"gene cros " + nest + "1 " + egg + "1 " + egg + "2 0 0 0 0", noSlot, failed},
        {"gene move " + nest + "1 " + egg + "0", noSlot, failed},
        {"gene kill " + egg + "0", noSlot, failed},
        {"gene clon " + nest + "1 " + egg + "-1", noSlot, failed},
        {"gene clon " + nest + "1 " + egg + "7", noSlot, failed},
        {"gene kill null 1", "AHE0001", failed},
        {"doif mtoc \"\" eq null and mtoa \"nobody\" eq null outs \"none\" endi", "none"},
    });
}

// The copy of an egg hatches another creature.
TEST_F(GenomeCommandTest, CopiesOfAgentsGetTheirOwn) {
    CheckScripts({
        {"gene load " + egg + "1 \"mirl coral\" seta game \"twin\" twin " + egg +
             "0 tobl game "
             "\"blob\" " +
             egg + "seta game \"third\" frbl game \"blob\"",
         ""},
    });
    const std::string original = GetSlot("egg", 1);
    EXPECT_EQ(GetOrigin(GetSlot("twin", 1)).moniker1, original);
    EXPECT_EQ(GetOrigin(GetSlot("third", 1)).moniker1, original);
    CheckScripts({{"kill game \"twin\" outv ooww \"" + original + "\"", "1"}});
    EXPECT_EQ(AgentManager::Instance().FindAgentByMoniker(original),
              world.GetGameVar("egg").GetAgent());
}

}  // namespace
