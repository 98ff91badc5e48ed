// The first genome of the starter game, in a creature that has nothing to eat.

#include <array>
#include <set>

#include "agents/agent_copy.h"
#include "creature/biochemistry/biochemistry.h"
#include "creature/brain/brain.h"
#include "creature/brain/rule_program.h"
#include "creature/creature_test.h"
#include "foundation/random.h"
#include "platform/paths.h"

namespace {

constexpr int minute = 60 * 20;
constexpr std::int32_t store = 10;  // the chemical that food becomes

class FirstGenomeTest : public CreatureTest {
protected:
    FirstGenomeTest() {
        std::string genome;
        EXPECT_TRUE(
            ReadWholeFile(SourceFolder() + "/content/starter/Genetics/mirl coral.gen", genome));
        game.Write("Genetics/mirl.gen", genome);
        HatchMirl();
    }

    Brain& HatchMirl() {
        PointerAgentHandle.GetAgentReference().GetGenomeStore().SetSlot(1, "mirl");
        CheckScripts({{"new: crag 4 pntr 1 2 1 \"ball\" 12 0 100 mvto 200 200 born", ""}});
        return AgentManager::Instance()
            .GetCreatures()
            .back()
            .GetCreatureAgentReference()
            .GetBrain();
    }
};

}  // namespace

// Rules that make the body work faster don't make it starve sooner.
TEST_F(FirstGenomeTest, StarvesWithinMinutes) {
    for (const int fairness : {0, 1}) {
        World::Current()->GetGameVar("engine_metabolic_fairness").SetInteger(fairness);
        CheckScripts({{"enum 4 0 0 kill targ next", ""}});
        HatchMirl();
        Tick(5 * minute);
        CheckScripts({{"rtar 4 0 0 outv dead doif driv 1 > 0.2 and driv 1 < 1 outv 1 endi", "01"}});
        Tick(10 * minute);
        CheckScripts({{"rtar 4 0 0 outv dead doif driv 1 > 0.99 outv 1 endi", "11"}});
    }
}

// Mirls of older versions come to visit, and lack the genes that feed the body in fair worlds. A
// child with only some of them would starve sooner than either parent.
TEST_F(FirstGenomeTest, SharesChildrenWithOlderOnes) {
    std::string genes = game.Read("Genetics/mirl.gen");
    const Genome mirl = Genome::FromContent(genes, "mirl");
    constexpr std::size_t embers = 12;
    genes[genes.find({"gene\1\3", 6}) + GeneHeader::size + embers] = 0;
    for (const std::string_view newer : {"gene\3", "gene\1\2\144", "gene\1\2\145"}) {
        const std::size_t gene = genes.find(newer);
        genes.erase(gene, genes.find("gene", gene + 1) - gene);
    }
    const Genome older = Genome::FromContent(genes, "older");
    const auto lookForNewer = [&](Genome genome) {
        const auto count = [&](GeneKind kind) {
            int found = 0;
            for (genome.Rewind(); genome.SeekGene(kind, true);)
                ++found;
            return found;
        };
        const int organs = count(Genes::organ), reactions = count(Genes::reaction);
        genome.Rewind();
        genome.SeekGene(Genes::halfLives);
        genome.SetPlace(genome.GetPlace() + std::int32_t{embers});
        return std::array{organs, reactions, int{genome.ReadByte()}};
    };
    std::set<std::array<int, 3>> children;
    for (int child = 0; child < 500; ++child)
        children.insert(lookForNewer(Genome::Cross(mirl, older, {}, {})));
    EXPECT_EQ(children, (std::set{lookForNewer(mirl), lookForNewer(older)}));
}

// Bored, with only a thistle and a ball to see, it tries everything with both. It soon leaves alone
// what hurts.
TEST_F(FirstGenomeTest, LearnsWhatHurts) {
    constexpr std::int32_t hurt = 0, bored = 11;
    constexpr std::int32_t thorn = 18, ball = 24;
    constexpr std::int32_t push = 1, eat = 12, hit = 13;
    const AgentHandle creature = AgentManager::Instance().GetCreatures().back();
    Brain& brain = creature.GetCreatureAgentReference().GetBrain();
    RandomGenerator::Seed(1);
    const auto countTouches = [&](float pain) {
        int touches = 0;
        for (int pass = 0; pass < 2000; ++pass) {
            for (const std::int32_t seen : {thorn, ball})
                brain.AddLobeInput("visn", seen, 0.1f);
            brain.AddLobeInput("driv", bored, 0.5f);
            const std::int32_t decision = brain.GetLobeFromToken("decn").GetWinner();
            const bool acts = decision == push || decision == eat || decision == hit;
            if (pass % 10 == 0 && acts && brain.GetLobeFromToken("attn").GetWinner() == thorn) {
                brain.AddLobeInput("resp", hurt, pain);
                ++touches;
            }
            brain.Update();
        }
        return touches;
    };
    const int careless = countTouches(0);
    countTouches(0.4f);
    EXPECT_LT(countTouches(0.4f) * 5, careless);
}

// Chance must not decide what a newborn knows.
TEST_F(FirstGenomeTest, LearnsAllItsInstincts) {
    for (int newborn = 0; newborn < 10; ++newborn) {
        Brain& brain = HatchMirl();
        brain.SetDreaming(true);
        while (!brain.GetInstincts().empty()) {
            const std::int32_t action = brain.GetInstincts().back()->decision;
            brain.Update();
            EXPECT_EQ(brain.GetLobeFromToken("decn").GetWinner(), action);
        }
    }
}

// Ten strokes for walking left make it do so more often, but not for ever.
TEST_F(FirstGenomeTest, PraiseWearsOff) {
    constexpr std::int32_t friendly = 13, ball = 24, left = 10;
    constexpr int day = 20 * 60 * 5;  // in passes of the brain
    Brain& brain = HatchMirl();
    RandomGenerator::Seed(1);
    const auto countSteps = [&](int strokes) {
        int steps = 0;
        for (int pass = 0; pass < day; ++pass) {
            brain.AddLobeInput("visn", ball, 0.1f);
            brain.AddLobeInput("driv", friendly, 0.3f);
            if (brain.GetLobeFromToken("decn").GetWinner() == left) {
                ++steps;
                if (pass % 10 == 0 && strokes-- > 0) brain.AddLobeInput("resp", friendly, -0.3f);
            }
            brain.Update();
        }
        return steps;
    };
    const int before = countSteps(0);
    EXPECT_GT(countSteps(10), before * 3 / 2);
    countSteps(0);
    EXPECT_LT(countSteps(0), before * 3 / 2);
}

// What isn't saved, above all chance, begins alike in both.
TEST_F(FirstGenomeTest, GoesOnAlikeFromOneRecord) {
    Tick(2 * minute);
    const AgentHandle original = AgentManager::Instance().GetCreatures().back();
    const std::string record = WriteAgentCopy(original, VivarionsArchive::ExportMode::CutOut);
    AgentManager::Instance().KillAgent(original);
    Tick();
    const auto live = [&] {
        const AgentHandle copy = ReadAgentCopy(record, VivarionsArchive::ExportMode::CutOut);
        Creature& creature = copy.GetCreatureAgentReference();
        RandomGenerator::Seed(1);
        RuleContext::scratch = {};
        for (int tick = 0; tick < 10000; ++tick) {
            if (tick % minute == 0) creature.GetBiochemistry().Adjust(store, 0.5f);
            creature.Update();
        }
        EXPECT_NE(creature.GetLifeFaculty().GetState(), LifeFaculty::dead);
        std::ostringstream brain;
        VivarionsArchive archive(brain, VivarionsArchive::currentVersion);
        archive.WriteObject(&creature.GetBrain());
        archive.Finish();
        const auto levels = creature.GetBiochemistry().levels;
        AgentManager::Instance().KillAgent(copy);
        Tick();
        return std::pair(levels, brain.str());
    };
    EXPECT_EQ(live(), live());
}
