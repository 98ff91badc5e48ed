#include "creature/sensory_faculty.h"

#include "agents/agent_copy.h"
#include "creature/biochemistry/biochemistry.h"
#include "creature/brain/brain.h"
#include "creature/brain_genes.h"
#include "creature/creature_test.h"
#include "creature/motor_faculty.h"
#include "foundation/random.h"

namespace {

constexpr std::int32_t toys = 24;  // where balls belong, and mirls
constexpr std::int32_t mirls = 1;

// Creatures whose brains only listen: what the senses add stays in the inputs.
class SensoryFacultyTest : public CreatureTest {
protected:
    static std::string Lobes() {
        std::string genes;
        for (const auto& [token, neurons] : {std::pair{"situ", 9},
                                             {"detl", 11},
                                             {"driv", 20},
                                             {"smel", 40},
                                             {"visn", 40},
                                             {"elvn", 40},
                                             {"noun", 40},
                                             {"verb", 14},
                                             {"forf", 4},
                                             {"resp", 20},
                                             {"prox", 20}}) {
            genes += BrainGenes::LobeText{token, 0, neurons};
        }
        return BrainGenes::Join(genes, BrainGenes::LobeText{"comb", 0, 255});
    }
    static float GetInput(Creature& creature, std::string_view lobe, std::int32_t neuron) {
        return creature.GetBrain().GetLobeFromToken(lobe).GetInput(neuron);
    }
    static float GetState(Creature& creature, std::string_view lobe, std::int32_t neuron,
                          int state) {
        return creature.GetBrain().GetLobeFromToken(lobe).State(neuron, state);
    }
    AgentHandle AddBall(float x, float y = 200) {
        CheckScripts({{"new: simp 2 40 1 \"ball\" 12 0 100 mvto " + std::to_string(x) + " " +
                           std::to_string(y),
                       ""}});
        std::vector<AgentHandle> found;
        AgentManager::Instance().FindByClassifier({2, 40, 1}, found);
        return found.back();
    }

    Creature& creature = Hatch("first", Lobes());
    SensoryFaculty& senses = creature.GetSensoryFaculty();
};

TEST_F(SensoryFacultyTest, TellsTheBrainHowThingsStand) {
    Creature& mate = Hatch("second", "", 2);
    Creature& rival = Hatch("third", "", 1);
    mate.MoveTo({300, 200});
    rival.MoveTo({210, 200});
    const AgentHandle ball = AddBall(264, 100);
    ball.GetAgentReference().SetEmission(3, 0.5f);
    creature.SetItAgent(ball);
    *creature.GetLocusAddress({LocusName::receptor, LocusName::creature, LocusName::drives, 10}) =
        0.75f;
    CheckScripts({{"prop 0 5 0.25 cacl 2 40 1 5", ""}});
    creature.GetBrain().enabled = true;
    senses.Update();
    EXPECT_FLOAT_EQ(GetInput(creature, "situ", 5), 0.8f) << "a mate at 100 of 500 pixels";
    EXPECT_EQ(GetInput(creature, "situ", 7), 0.75f);
    EXPECT_EQ(GetInput(creature, "driv", 10), 0.75f);
    EXPECT_FLOAT_EQ(GetInput(creature, "detl", 2), (255 - 2 * 64) / 255.0f);
    EXPECT_EQ(GetInput(creature, "detl", 9), 0.5f);
    EXPECT_EQ(GetInput(creature, "detl", 3), 0) << "it is no creature";
    EXPECT_EQ(GetInput(creature, "visn", toys), 64 / 512.0f);
    EXPECT_EQ(GetInput(creature, "elvn", toys), -100 / 512.0f);
    EXPECT_FLOAT_EQ(GetInput(creature, "smel", toys), 0.2f);
    EXPECT_FLOAT_EQ(creature.GetBiochemistry().levels[170], 0.2f) << "smells are chemicals too";
    EXPECT_EQ(senses.GetAgentInMind(mirls), &rival) << "the nearest";

    creature.GetLifeFaculty().SetState(LifeFaculty::asleep);
    creature.GetBiochemistry().levels[170] = 0;
    senses.Update();
    EXPECT_EQ(GetInput(creature, "driv", 10), 0.75f) << "nothing was added";
    EXPECT_EQ(creature.GetBiochemistry().levels[170], 0);

    creature.MoveTo({200, 501 - creature.GetHeight()});  // on the floor
    creature.GetLifeFaculty().SetState(LifeFaculty::alert);
    for (const auto& [seen, isOfOtherSex] : {std::pair{&rival, 0}, {&mate, 1}}) {
        creature.SetItAgent(seen);
        senses.Update();
        EXPECT_EQ(GetInput(creature, "detl", 7), isOfOtherSex);
    }
    EXPECT_FLOAT_EQ(creature.GetBiochemistry().levels[170], 0.2f) << "it smells its own room";
}

// Which of several balls stands for all of them. They are named by their x; the newest comes first.
TEST_F(SensoryFacultyTest, ChoosesWhatItHasInMind) {
    CheckScripts(
        {{"outv addm 0 600 1000 400 \"\" outv addr 1 0 300 600 600 1000 1000 "
          "outv addr 1 300 1000 600 600 1000 1000 door 1 2 100",
          "112"}});
    creature.MoveTo({200, 800});
    constexpr auto nothing = 0;
    struct Row {
        std::int32_t algorithm;
        std::vector<Vector2> balls;
        std::uint32_t seed;
        int chosen;
    };
    // With seed 1 the first draw is low, with seed 1000 high.
    for (const Row& row : std::vector<Row>{
             {0, {{150, 800}, {230, 800}, {400, 800}}, 1, 230},
             {0, {{230, 801}, {230, 800}}, 1, 230},
             {7, {{150, 800}, {230, 800}}, 1, 230},
             {1, {{150, 800}, {230, 800}}, 1, 230},
             {1, {{150, 800}, {230, 800}}, 1000, 150},
             {2, {{320, 800}, {100, 800}}, 1, 100},
             {2, {{320, 800}}, 1, nothing},
             {3, {{210, 700}, {400, 795}}, 1, 400},
             {4, {{150, 800}}, 1, 150},
             {4, {{150, 800}, {210, 800}}, 1, 150},  // the first one seen hardly ever counts
             {4, {{150, 800}, {120, 800}, {210, 800}}, 1000, 150}}) {
        std::vector<AgentHandle> balls;
        for (const Vector2 place : row.balls)
            balls.push_back(AddBall(place.x, place.y));
        senses.categoryAlgorithms[toys] = row.algorithm;
        RandomGenerator::Seed(row.seed);
        senses.Update();
        const AgentHandle chosen = senses.GetAgentInMind(toys);
        EXPECT_EQ(chosen.IsLive() ? chosen.GetAgentReference().GetPosition().x : nothing,
                  static_cast<float>(row.chosen))
            << "algorithm " << row.algorithm << ", " << balls.size() << " balls, seed " << row.seed;
        for (const AgentHandle& ball : balls)
            AgentManager::Instance().KillAgent(ball);
    }
}

TEST_F(SensoryFacultyTest, StaysWithWhatAttractsIt) {
    const AgentHandle far = AddBall(400);
    senses.Update();
    AddBall(250);
    float& attraction = creature.GetBrain().GetLobeFromToken("noun").State(toys, 0);
    attraction = 0.3f;
    senses.Update();
    EXPECT_EQ(senses.GetAgentInMind(toys), far);
    attraction = 0.1f;
    senses.Update();
    EXPECT_FALSE(senses.GetAgentInMind(toys) == far);
}

TEST_F(SensoryFacultyTest, ShowsAuthorsWhatItHasInMind) {
    const AgentHandle handle = AddBall(250);
    const Agent& ball = handle.GetAgentReference();
    CheckScripts({{"dsee 1", ""}});
    senses.Update();
    EXPECT_TRUE(ball.highlighted);
    CheckScripts({{"dsee 0", ""}});
    senses.Update();
    EXPECT_FALSE(ball.highlighted);
}

TEST_F(SensoryFacultyTest, KnowsFriendsAndFoes) {
    const std::string child = GeneText{
        Genes::genus, '\0' + std::string("first").append(27, '\0') + std::string(32, '\0')};
    Creature& daughter = Hatch("daughter", child);
    Creature& fellow = Hatch("fellow");
    daughter.MoveTo({230, 200});
    fellow.MoveTo({900, 200});
    senses.Update();
    ASSERT_EQ(senses.FindAcquaintance(&daughter), 0);
    EXPECT_EQ(senses.GetFriendOrFoeOpinion(&daughter).first, 0.8f);
    constexpr int isHere = 5, isNew = 7;
    EXPECT_EQ(GetState(creature, "forf", 0, isHere) + GetState(creature, "forf", 0, isNew), 2);
    EXPECT_EQ(GetState(creature, "comb", mirls + 40, 7), 1) << "what if it were pushed?";
    CheckScripts({{"targ mtoc \"first\" forf mtoc \"daughter\" forf mtoc \"fellow\"", ""}});
    EXPECT_EQ(GetState(creature, "forf", 0, 3), 1) << "it learns what it thinks of her";
    senses.NoticeAgent(&fellow);
    EXPECT_EQ(senses.FindAcquaintance(&fellow), -1) << "it can't be seen";
    fellow.MoveTo({210, 200});
    senses.Update();
    EXPECT_EQ(senses.GetFriendOrFoeOpinion(&fellow).first, 0.175f);
    EXPECT_EQ(GetState(creature, "forf", 0, isHere) + GetState(creature, "forf", 0, isNew), 0)
        << "the other one is nearer";

    // Who left may come back; who died won't.
    const std::string left = WriteAgentCopy(&daughter, VivarionsArchive::ExportMode::CutOut);
    AgentManager::Instance().KillAgent(&daughter);
    senses.Update();
    const AgentHandle returned = ReadAgentCopy(left, VivarionsArchive::ExportMode::CutOut);
    EXPECT_EQ(senses.FindAcquaintance(returned), 0);
    AgentManager::Instance().AddCreature(returned);
    const AgentHandle copy = ReadAgentCopy(left, VivarionsArchive::ExportMode::CutOut);
    EXPECT_EQ(senses.FindAcquaintance(returned), 0) << "a twin is somebody else";
    AgentManager::Instance().KillAgent(copy);
    fellow.GetLifeFaculty().Die();
    EXPECT_EQ(senses.FindAcquaintance(&fellow), -1);
    EXPECT_EQ(senses.acquaintances[1].name, "");
}

// As in a damaged file.
TEST_F(SensoryFacultyTest, IsNobodysOldFriendWithoutAName) {
    Creature& other = Hatch("second", Lobes());
    creature.GetGenomeStore().ClearSlot(0);
    senses.MeetAgain();
    EXPECT_EQ(other.GetSensoryFaculty().FindAcquaintance(&creature), -1);
}

// ---- Stimuli ------------------------------------------------------------------------------------

// Stimulus 7: about its sender, with noun, verb 2 and three chemicals of which one teaches nothing.
std::string StimulusGene(std::uint8_t number, std::uint8_t features) {
    const std::uint8_t data[] = {number, 51, 2, 255, features, 1, 248, 255, 0, 120, 155, 255, 0};
    return GeneText{Genes::stimulus, std::string(std::begin(data), std::end(data))};
}

TEST_F(SensoryFacultyTest, TakesWhatItsTableSays) {
    Creature& pupil = Hatch("pupil", Lobes() + StimulusGene(106, 4) + StimulusGene(7, 8 + 64));
    SensoryFaculty& table = pupil.GetSensoryFaculty();
    auto& levels = pupil.GetBiochemistry().levels;
    const AgentHandle ball = AddBall(250);
    table.SendStimulusFromTable(ball, 7);
    EXPECT_EQ(GetInput(pupil, "noun", toys), 0.2f);
    EXPECT_EQ(GetInput(pupil, "verb", 2), 1);
    EXPECT_EQ(levels[149], 1) << "drive 1";
    EXPECT_EQ(GetInput(pupil, "resp", 1), 1) << "and it learns from that";
    EXPECT_EQ(levels[13], 0.25f);

    levels.fill(0);
    table.SendStimulusFromTable(ball, 7, -1, 0.5f, true);
    EXPECT_EQ(levels[149], 0.5f);
    EXPECT_EQ(GetInput(pupil, "resp", 1), 1) << "not this time";
    for (const std::int32_t none : {-1, 99, 5})
        table.SendStimulusFromTable(ball, none);
    EXPECT_EQ(levels[149], 0.5f);

    // Sleepers take little notice.
    pupil.GetLifeFaculty().SetAsleep(true);
    levels.fill(0);
    table.SendStimulusFromTable(ball, 7);
    EXPECT_EQ(levels[149], 0);
}

// Where creatures learn only from what they do.
TEST_F(SensoryFacultyTest, LearnsFromItsOwnDoings) {
    CheckScripts({{"setv game \"engine_synchronous_learning\" 1", ""}});
    const AgentHandle ball = AddBall(250);
    const AgentHandle other = AddBall(260);
    creature.SetItAgent(ball);
    creature.GetMotorFaculty().decision = 1;
    struct Row {
        std::int32_t chemical;
        std::int32_t script;
        AgentHandle from;
        std::int32_t code;
    };
    for (const Row& row : std::vector<Row>{{149, 1, ball, 5},
                                           {149, 2, ball, 7},
                                           {149, 1, other, 8},
                                           {149, 2, other, 9},
                                           {149, 2, PointerAgentHandle, 5},
                                           {149, 1, nullptr, 4},
                                           {13, 1, ball, 3}}) {
        EXPECT_EQ(senses.ApplyDriveChange(row.chemical, 0.125f, row.script, row.from).code,
                  row.code);
    }
    EXPECT_EQ(GetInput(creature, "resp", 1), 0.25f);
    EXPECT_EQ(creature.GetBiochemistry().levels[149], 0.75f) << "the chemical changes all the same";
    World::Current()->GetGameVar("engine_synchronous_learning").SetBlob("a packed agent");
    EXPECT_EQ(senses.ApplyDriveChange(149, 0, 2, other).code, 5) << "no number is no wish";
    creature.GetLifeFaculty().SetAsleep(true);
    EXPECT_EQ(senses.ApplyDriveChange(149, -1, 1, ball).code, 6);
    EXPECT_EQ(GetInput(creature, "prox", 1), -1);
}

}  // namespace
