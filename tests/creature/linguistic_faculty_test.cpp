#include "creature/linguistic_faculty.h"

#include "creature/biochemistry/biochemistry.h"
#include "creature/brain/brain.h"
#include "creature/brain_genes.h"
#include "creature/creature_test.h"
#include "creature/motor_faculty.h"
#include "creature/sensory_faculty.h"
#include "creature/stimulus.h"
#include "creature/syntax.h"
#include "foundation/random.h"

namespace {

constexpr std::int32_t toys = 24;
constexpr std::int32_t hands = 0;

class LinguisticFacultyTest : public CreatureTest {
protected:
    LinguisticFacultyTest() {
        // Shows what creatures say.
        CheckScripts({{"new: simp 2 7 1 \"ball\" 12 0 100 mvto 900 400", ""}});
        InstallScript({2, 7, 1, 126}, "inst sets ov01 _p1_");
        listener = FindBalls().front();
        CheckScripts({{"setv game \"engine_dumb_vivarions\" 1", ""}});
    }

    // Praise relieves a drive by a half, and blame raises another.
    static std::string Genes() {
        std::string genes;
        for (const char* token : {"noun", "verb", "resp", "forf"})
            genes += BrainGenes::LobeText{token, 0, 40};
        for (const auto& [number, drive, amount] :
             {std::array<std::uint8_t, 3>{40, 13, 62}, {42, 0, 186}}) {
            const std::uint8_t data[] = {number, 0,   255, 0,   0,   drive, amount,
                                         255,    124, 255, 124, 255, 124};
            genes += GeneText{Genes::stimulus, std::string(std::begin(data), std::end(data))};
        }
        return genes;
    }
    // Somebody says it to the creature.
    void Tell(const std::string& sentence, const AgentHandle& speaker = PointerAgentHandle) {
        Stimulus stimulus;
        stimulus.deliveryMode = Stimulus::target;
        stimulus.from = speaker;
        stimulus.to = &creature;
        stimulus.sentence = sentence;
        DeliverStimulus(stimulus);
    }
    // What it says next, if it has anything to say.
    std::string Listen() { return Listen(language); }
    std::string Listen(LinguisticFaculty& speaker) {
        VEXOVar& heard = listener.GetAgentReference().objectVariables[1];
        heard.SetString("");
        for (int i = 0; i < 11 && heard.GetString().empty(); ++i) {
            // It would also speak of its own accord, now and then.
            RandomGenerator::Seed(1);
            speaker.Update();
            AgentManager::Instance().Update();
        }
        return heard.GetString();
    }
    float TakeInput(std::string_view lobe, std::int32_t neuron) {
        Lobe& asked = creature.GetBrain().GetLobeFromToken(lobe);
        const float input = asked.GetInput(neuron);
        asked.AddInput(neuron, -input);
        return input;
    }

    Creature& creature = Hatch("first", Genes());
    LinguisticFaculty& language = creature.GetLinguisticFaculty();
    AgentHandle listener;
};

TEST_F(LinguisticFacultyTest, WordsAreLearntStepByStep) {
    struct Row {
        const char* word;
        std::vector<const char*> steps;  // as it is said from the first hearing on
    };
    for (const Row& row : std::vector<Row>{{"ball", {"baba", "baba", "ball", "ball"}},
                                           {"that", {"tha", "tha", "dat", "dat", "dat", "that"}},
                                           {"ship", {"shi", "shi", "thip"}},
                                           {"apple", {"apap"}},
                                           {"strawberry", {"strastra"}},
                                           {"tree", {"tre"}},
                                           {"sh", {"shsh"}}}) {
        VocabularyWord word{"gu", "gu", 0};
        for (const char* step : row.steps) {
            word.Reinforce(row.word);
            EXPECT_EQ(word.learnedWord, step);
        }
    }
    VocabularyWord word;
    word.Set("ship", 1, false);
    EXPECT_EQ(word.learnedWord, "shi");
    word.Set("ship", 2, false);
    EXPECT_EQ(word.learnedWord, "thip");
    word.Reinforce("ship");
    EXPECT_EQ(word.learnedWord, "ship");
    for (int i = 0; i < 7; ++i)
        word.Reinforce("boat");
    EXPECT_EQ(word.word, "ship") << "not that soon";
    word.Reinforce("boat");
    EXPECT_EQ(word.learnedWord, "bobo");
}

// What the hand says to a creature that knows all words, and what comes of it.
TEST_F(LinguisticFacultyTest, ReactsToTheHand) {
    CheckScripts({{"rtar 4 0 0 vocb", ""}});
    language.SetVocabularyWord(LinguisticFaculty::names, 0, "Bob", true);
    struct Row {
        const char* sentence;
        const char* answer;
        float ball;  // what the lobes are told of the noun "ball"
        float push;  // and of the verb "push"
    };
    MotorFaculty& motor = creature.GetMotorFaculty();
    for (const Row& row : std::vector<Row>{{"push ball", "", .9f, .9f},
                                           {"  Push   BALL ", "", .9f, .9f},
                                           {"please push ball", "", 1.1f, 1.1f},
                                           {"maybe push ball", "", .3f, .3f},
                                           {"push", "", .9f, .9f},   // what it attends to
                                           {"push gate", "", 0, 0},  // when it attends to one
                                           {"ball push", "", 0, 0},
                                           {"bob push", "", .9f, .9f},
                                           {"football", "ball", .7f, 0},
                                           {"ball", "ball", .7f, 0},
                                           {"balloon", "", 0, 0},
                                           {"hungry", "bob extremely full", 0, 0},
                                           {"express", "bob express", 0, 0},
                                           {"what", "bob push ball", 0, 0},
                                           {"like", "", 0, 0}}) {
        motor.attention = toys;
        motor.decision = 1;
        Tell(row.sentence);
        EXPECT_NEAR(TakeInput("noun", toys), row.ball, 1e-6) << row.sentence;
        EXPECT_NEAR(TakeInput("verb", 1), row.push, 1e-6) << row.sentence;
        EXPECT_EQ(Listen(), row.answer) << row.sentence;
    }
    // The gate was left over.
    Tell("push gate");
    motor.attention = 31;
    language.Update();
    EXPECT_EQ(TakeInput("verb", 1), .9f);
}

TEST_F(LinguisticFacultyTest, TakesPraiseAndLooksWhereTheHandPoints) {
    language.LearnAllWords();
    language.SetVocabularyWord(LinguisticFaculty::names, 0, "bob", true);
    Tell("yes");
    EXPECT_EQ(TakeInput("resp", 13), -0.5f);
    Tell("bob no");
    EXPECT_EQ(TakeInput("resp", 0), 0.5f);
    Tell("bob");
    EXPECT_EQ(TakeInput("noun", hands), 0.7f);
    CheckScripts({{"new: simp 2 40 1 \"ball\" 12 0 100 mvto 300 200 targ pntr mvto 305 205", ""}});
    Tell("look");
    EXPECT_EQ(TakeInput("noun", toys), 0.7f);
}

TEST_F(LinguisticFacultyTest, LearnsFromThingsAndCreatures) {
    CheckScripts({{"new: simp 2 40 1 \"ball\" 12 0 100 mvto 220 200 ordr shou \"ball\"", ""}});
    EXPECT_EQ(language.vocabulary[LinguisticFaculty::nouns][toys].learnedWord, "baba");
    EXPECT_EQ(Listen(), "baba");
    Tell("ball");
    EXPECT_EQ(TakeInput("noun", toys), .7f * .28f) << "the more, the better it is known";
    Tell("fling");
    EXPECT_EQ(language.vocabulary[LinguisticFaculty::nouns][hands].strength, 0)
        << "the hand is no thing";

    Creature& teacher = Hatch("teacher");
    teacher.GetLinguisticFaculty().LearnAllWords();
    Stimulus remark;
    remark.deliveryMode = Stimulus::hearing;
    remark.from = &teacher;
    remark.sentence = "get nut";
    remark.verbId = 6;
    remark.nounId = 500;
    DeliverStimulus(remark);
    VocabularyWord& verb = language.vocabulary[LinguisticFaculty::verbs][6];
    EXPECT_EQ(verb.word, "get");
    // Nobody doubts what he knows as well.
    verb.Set("fetch", 0, true);
    DeliverStimulus(remark);
    EXPECT_EQ(verb.strength, 1);
}

TEST_F(LinguisticFacultyTest, TakesLessons) {
    CheckScripts({{"targ pntr ordr writ mtoc \"first\" \"Learn noun 24 ball\"", ""}});
    EXPECT_EQ(Listen(), "baba");
    Tell("perfect verb 1 push it");
    EXPECT_EQ(Listen(), "push it");
    for (const char* wrong : {"learn noun 40 nut", "learn nut 24 nut", "learn noun 24",
                              "learn noun 24x nut", "learn noun 99999999999 nut"}) {
        Tell(wrong);
        EXPECT_EQ(Listen(), "") << wrong;
    }
}

// Creatures answer each other, but not answers.
TEST_F(LinguisticFacultyTest, ReactsToCreatures) {
    language.LearnAllWords();
    Creature& other = Hatch("second");
    other.GetLinguisticFaculty().SetVocabularyWord(LinguisticFaculty::names, 0, "ann", true);
    creature.GetSensoryFaculty().NoticeAgent(&other);
    creature.GetBrain().GetLobeFromToken("forf").State(0, 0) = -0.8f;
    creature.GetBrain().GetLobeFromToken("forf").State(0, 2) = -0.8f;
    CheckScripts({{"setv game \"engine_chattiness_chance\" 1.0", ""}});
    Tell("bob like ann", &other);
    Tell("ann like hand", &other);
    EXPECT_EQ(Listen(), "me hate ann");
    CheckScripts({{"targ mtoc \"first\" like mtoc \"second\"", ""}});
    EXPECT_EQ(Listen(), "me hate ann");
    CheckScripts({{"targ mtoc \"first\" sayn", ""}});
    EXPECT_EQ(Listen(), "me express");
    constexpr std::size_t someAntigen = 85;
    for (const auto& [level, said] :
         {std::pair{0.25f, "me unwell"}, {0.6f, "me slightly unwell"}}) {
        creature.GetBiochemistry().levels[someAntigen] = level;
        CheckScripts({{"targ mtoc \"first\" sayn", ""}});
        EXPECT_EQ(Listen(), said);
    }
    CheckScripts({{"setv game \"engine_chattiness_chance\" 0.0", ""}});
    Tell("ann like ann", &other);
    EXPECT_EQ(Listen(), "");
    Tell("yes", &other);
    EXPECT_EQ(TakeInput("resp", 0), 0) << "praise is up to the hand";
    // Its name wakes it, said just so.
    language.SetVocabularyWord(LinguisticFaculty::names, 0, "bob", true);
    creature.GetLifeFaculty().SetAsleep(true);
    Tell("Bob", &other);
    EXPECT_EQ(creature.GetLifeFaculty().GetState(), LifeFaculty::asleep);
    Tell("bob", &other);
    EXPECT_EQ(creature.GetLifeFaculty().GetState(), LifeFaculty::alert);
}

// What a creature dreamt of, it advises others to do.
TEST_F(LinguisticFacultyTest, GivesAdvice) {
    using namespace BrainGenes;
    const Rule lastWins{{Op::Load, .9}, {Op::Store, N(0)}, {Op::Compete}};
    Creature& wise =
        Hatch("wise", Join(LobeText{"driv", 1, 20}, LobeText{"attn", 2, toys + 1, 1, lastWins},
                           LobeText{"decn", 3, 2, 2, lastWins}));
    wise.GetLinguisticFaculty().LearnAllWords();
    language.SetVocabularyWord(LinguisticFaculty::names, 0, "bob", true);
    CheckScripts({{"setv game \"engine_chattiness_chance\" 1.0", ""}});
    const auto ask = [&] {
        Stimulus request;
        request.deliveryMode = Stimulus::hearing;
        request.from = &creature;
        request.sentence = "bob hungry";
        DeliverStimulus(request);
        return Listen(wise.GetLinguisticFaculty());
    };
    EXPECT_EQ(ask(), "") << "it doesn't know yet";
    Brain& brain = wise.GetBrain();
    brain.SetDreaming(true);
    while (brain.IsDreaming())
        brain.Update();
    EXPECT_EQ(ask(), "please push ball bob");
}

TEST_F(LinguisticFacultyTest, SpeaksInTheOrderOfItsLanguage) {
    language.LearnAllWords();
    PlainCatalogue syntax{
        "TAG \"Base Syntax\" \"pvn\" \"vn\" \"n\" \"pqd\"\n"
        "TAG \"Localised Syntax\" \"pnv\" \"nv\" \"g\"\n"
        "TAG \"Learnt Personals\" \"me\"\n"};
    EXPECT_EQ(DelocaliseSyntax("nv"), "vn");
    EXPECT_EQ(LocaliseSyntax("pqd"), "pqd");
    Tell("yes");  // takes it for a noun, by the author's mistake
    EXPECT_EQ(Listen(), "");
}

// Whoever is named learns it like any word, by saying it.
TEST_F(LinguisticFacultyTest, LearnsItsOwnName) {
    CheckScripts({{"hist name \"first\" \"Bob\"", ""}});
    EXPECT_EQ(language.GetName().word, "bob");
    EXPECT_FALSE(language.GetName().IsKnown());
    CheckScripts({{"targ mtoc \"first\" sayn", ""}});
    EXPECT_TRUE(language.GetName().IsKnown());
}

TEST_F(LinguisticFacultyTest, TheHandHasAName) {
    language.LearnAllWords();
    Creature& stubborn = Hatch("second");
    CheckScripts({{"hand \"Paw\" outs hand", "Paw"}});
    EXPECT_EQ(language.vocabulary[LinguisticFaculty::nouns][hands].word, "paw");
    EXPECT_NE(stubborn.GetLinguisticFaculty().vocabulary[LinguisticFaculty::nouns][hands].word,
              "paw");
    CheckScripts({{"hand \"claw\"", ""}});
    EXPECT_EQ(language.vocabulary[LinguisticFaculty::nouns][hands].word, "claw");
}

}  // namespace
