#include <cmath>
#include <limits>
#include <random>
#include <sstream>

#include "creature/brain_fixture.h"
#include "creature/brain_genes.h"
#include "creature/monitor.h"
#include "script/plain_catalogue.h"
#include "support/opened_archive.h"

namespace {

using namespace BrainGenes;

std::string Save(Brain& brain, int version = VivarionsArchive::currentVersion) {
    std::ostringstream out;
    VivarionsArchive archive(out, version);
    archive.WriteObject(&brain);
    archive.Finish();
    return out.str();
}

std::unique_ptr<Brain> Load(const std::string& saved, bool isForeign = false) {
    std::istringstream in(saved);
    VivarionsArchive archive(in);
    if (isForeign) archive.SetExportMode(VivarionsArchive::ExportMode::CutOut);
    try {
        return archive.ReadOwnObject<Brain>();
    } catch (...) {
        for (PersistentObject* object : archive.TakeOwnerlessObjects())
            delete object;
        throw;
    }
}

std::string InstinctGene(const std::vector<std::pair<int, int>>& inputs, int action, int drive,
                         int amount) {
    std::string data;
    for (std::size_t i = 0; i < 3; ++i) {
        const auto [tissue, neuron] = i < inputs.size() ? inputs[i] : std::pair(-1, 0);
        data += {static_cast<char>(tissue + 1), static_cast<char>(neuron)};
    }
    data += {static_cast<char>(action), static_cast<char>(drive), static_cast<char>(amount)};
    return GeneText{.kind = Genes::instinct, .data = data};
}

std::string Events(const CreatureMonitor& monitor) {
    std::ostringstream text;
    monitor.WriteEvents(text, 0, 100000);
    return text.str();
}

}  // namespace

// A genome of some kilobytes could ask for gigabytes, and for seconds of every thought.
TEST_F(BrainTest, IsNoLargerThanAGameCanBear) {
    std::string lobe = LobeText{.token = "huge", .time = 1, .neurons = 255};
    lobe[GeneHeader::size + 11] = '\xFF';  // rows
    std::string genes;
    for (int i = 0; i < 255; ++i)
        genes += Join(lobe, TractText{"huge", "huge", 2, 255, 255});
    Brain brain;
    Grow(brain, genes);
    EXPECT_LT(brain.CountParts(), 2 * Brain::maxParts);
    EXPECT_FALSE(brain.GetLobes().empty());
    Brain whole;
    Grow(whole, WholeBrain());
    EXPECT_LT(100 * whole.CountParts(), Brain::maxParts);
}

TEST_F(BrainTest, GrowsWithEveryStageOfLifeAndKeepsWhatItHas) {
    const Rule count = {{Op::Load, N(1)}, {Op::Add, .25}, {Op::Store, N(1)}};
    const std::string genes = Join(
        LobeText{.token = "late", .time = 1, .neurons = 2, .tissue = 7, .stage = 1},
        LobeText{
            .token = "driv", .time = 2, .neurons = 3, .tissue = 7, .update = count, .init = count},
        LobeText{.token = "none", .neurons = 0},
        LobeText{.token = "driv", .time = 0, .neurons = 4, .tissue = 8, .init = count},
        TractText{.source = "driv", .destination = "gone"});
    Brain brain;
    Grow(brain, genes);
    ASSERT_EQ(brain.GetLobes().size(), 2u);  // those that make no sense are left out
    EXPECT_TRUE(brain.GetTracts().empty());
    Lobe& drives = brain.GetLobeFromToken("driv");
    EXPECT_EQ(drives.GetNeuronCount(), 3);  // the first of its name
    brain.Update();
    EXPECT_EQ(drives.State(0, 1), 0.5f);

    Grow(brain, genes, 1);
    ASSERT_EQ(brain.GetLobes().size(), 3u);
    EXPECT_EQ(brain.GetLobes()[2]->id, 2);
    EXPECT_EQ(drives.State(0, 1), 0.5f);

    const auto locus = [&](int organ, int tissue, int number) {
        return brain.GetLocusAddress({LocusName::receptor, organ, tissue, number});
    };
    EXPECT_EQ(locus(0, 7, 7),
              &brain.GetLobeFromToken("late").State(1, 3));  // the last of its tissue
    for (const auto& [organ, tissue, number] :
         {std::array{0, 7, 8}, {0, 7, -1}, {0, 9, 0}, {1, 7, 0}}) {
        EXPECT_EQ(locus(organ, tissue, number), nullptr);
    }
    brain.AddLobeInput("driv", 3, 1);
    brain.AddLobeInput("nobody", 0, 1);
}

// Two doors, of which the second one is rewarded for a while.
TEST_F(BrainTest, LearnsWhatIsRewardedAndForgetsItSlowly) {
    constexpr int reward = 200;
    const Operand chemical{SVRule::Operand::GeneByte, reward};
    const std::string genes = Join(LobeText{"driv", 1, 1, 1, {{Op::Store, N(0)}}},
                                   LobeText{"decn",
                                            3,
                                            2,
                                            2,
                                            {{Op::Load, N(1)},
                                             {Op::Store, N(0)},
                                             {Op::DisturbNeuron, .3},
                                             {Op::Clear, N(1)},
                                             {Op::Clear, N(2)},
                                             {Op::Compete}}},
                                   TractText{"driv",
                                             "decn",
                                             2,
                                             1,
                                             2,
                                             {{Op::Multiply, D(0)},
                                              {Op::AddAndStore, N(1)},
                                              {Op::Load, SVRule::Operand::Zero},
                                              {Op::SetTendRate, .996},
                                              {Op::TendAndStore, D(0)}},
                                             {{Op::FirstThreshold, SVRule::Operand::Zero},
                                              {Op::FirstRate, .2},
                                              {Op::FirstChemical, chemical}}});
    Brain brain;
    std::array<float, 256> chemicals{};
    brain.SetChemicals(chemicals.data());
    Grow(brain, genes);
    const auto chooseSecond = [&](int tries, bool rewarded) {
        int chosen = 0;
        for (int i = 0; i < tries; ++i) {
            brain.AddLobeInput("driv", 0, 1);
            brain.Update();
            const int choice = brain.GetLobeFromToken("decn").GetWinner();
            chemicals[reward] = rewarded && choice == 1;
            chosen += choice;
        }
        return 100 * chosen / tries;
    };
    EXPECT_NEAR(chooseSecond(300, false), 50, 10);
    chooseSecond(300, true);
    EXPECT_GT(chooseSecond(100, true), 90);
    EXPECT_GT(chooseSecond(100, false), 80);
    chooseSecond(2000, false);
    EXPECT_NEAR(chooseSecond(300, false), 50, 12);
}

// Ten neurons lead to one that is rewarded. The monitor hears of the eight most active ones.
TEST_F(BrainTest, TellsTheMonitorWhatRewardsChange) {
    constexpr int reward = 200, count = 10;
    Brain brain;
    std::array<float, 256> chemicals{};
    chemicals[reward] = 1;
    brain.SetChemicals(chemicals.data());
    Grow(brain, Join(LobeText{"driv", 1, count, 1, {{Op::Store, N(2)}}},
                     LobeText{"decn", 3, 1, 2, {{Op::Load, 1.0}, {Op::Store, N(2)}}},
                     TractText{"driv",
                               "decn",
                               2,
                               1,
                               1,
                               {},
                               {{Op::FirstThreshold, .5},
                                {Op::FirstRate, 1.0},
                                {Op::FirstChemical, {SVRule::Operand::GeneByte, reward}}}}));
    CreatureMonitor monitor;
    brain.monitor = &monitor;
    for (int update = 0; update < 2; ++update) {
        for (int i = 0; i < count; ++i)
            brain.AddLobeInput("driv", i, static_cast<float>(i * 7 % count) / 16);
        brain.Update();
    }
    const std::string text = Events(monitor);
    EXPECT_NE(text.find("|0|0|200|1|0.5|1|10|5|8|7|7|0|0.5625|0|0.5|4|4|0|0.5|0|0.5|"),
              std::string::npos)
        << text;
    EXPECT_TRUE(text.ends_with("|6|6|0|0.125|0|0.5|END|1|1|")) << text;
}

TEST_F(BrainTest, DreamsItsInstinctsAndThenKnowsWhatToDo) {
    constexpr int driv = 2, attn = 7;
    struct Lesson {
        int drive, kind, action;
    };
    const Lesson lessons[] = {{1, 11, 12}, {5, 20, 9}, {6, 30, 1}, {7, 36, 2}};
    constexpr int unheardOf = 99;
    std::string genes = WholeBrain();
    genes += LobeText{.token = "forf", .neurons = 2};
    for (const Lesson& lesson : lessons) {
        genes += InstinctGene({{driv, lesson.drive}, {attn, lesson.kind}}, lesson.action,
                              lesson.drive, 0);
    }
    genes += InstinctGene({{driv, 2}, {attn, 3}}, unheardOf, 2, 0);
    Brain brain;
    std::array<float, 256> chemicals{};
    brain.SetChemicals(chemicals.data());
    Grow(brain, genes);
    ASSERT_EQ(brain.GetInstincts().size(), std::size(lessons) + 1);
    EXPECT_EQ(brain.GetInstincts()[0]->inputs[1].lobeToken, "noun");

    CreatureMonitor monitor;
    brain.monitor = &monitor;
    brain.GetLobeFromToken("forf").State(1, 0) = 0.5f;
    brain.SetDreaming(true);
    EXPECT_EQ(chemicals[212], 1);
    EXPECT_EQ(chemicals[213], 0);
    int updates = 0;
    for (; brain.IsDreaming() && updates < 1000; ++updates)
        brain.Update();
    EXPECT_EQ(updates, 5 + 20);  // an instinct each, then a drive each
    EXPECT_EQ(brain.GetLobeFromToken("forf").State(1, 0), 0.5f) << "a friend stays one";
    for (const Lesson& lesson : lessons)
        EXPECT_EQ(brain.GetKnowledge()[lesson.drive].decision, lesson.action);
    // The last instinct comes first, and was obeyed.
    const std::string text = Events(monitor);
    const std::string noScript = "|-1|-1|-1|-1|0|-1|";
    for (const std::string& event :
         {"INST|21" + noScript + "driv|7|7|noun|36|36|****|0|-1|2|7|-1|1|2|3|",
          "INST|21" + noScript + "driv|1|1|noun|11|11|****|0|-1|12|1|-1|1|12|0|",
          "INST|21" + noScript + "driv|2|2|noun|3|3|****|0|-1|-1|2|-1|0|1|4|",
          "KNOW|10" + noScript + "5|20|9|"}) {
        EXPECT_NE(text.find(event), std::string::npos) << event << " in " << text;
    }
}

// Two copies of a saved brain, and the one that was saved, go on alike.
TEST_F(BrainTest, GoesOnAlikeWhenItIsLoaded) {
    std::string genes = WholeBrain();
    genes += TractText{.source = "visn",
                       .destination = "decn",
                       .time = 12,
                       .sourceCount = 3,
                       .destinationCount = 0,
                       .update = {{Op::Multiply, .1}, {Op::Store, D(0)}},
                       .migrates = true};
    Brain brain;
    Grow(brain, genes);
    const auto live = [&](Brain& one, int updates) {
        BeginAgain(7);
        std::minstd_rand random(3);
        for (int i = 0; i < updates; ++i) {
            for (const char* lobe : {"driv", "visn", "resp", "elvn"})
                one.AddLobeInput(lobe, random() % 20, static_cast<float>(random() % 100) / 100);
            one.Update();
        }
        return Save(one);
    };
    live(brain, 500);
    const std::string saved = Save(brain);
    const std::unique_ptr<Brain> first = Load(saved);
    const std::unique_ptr<Brain> second = Load(saved);
    EXPECT_EQ(Save(*first), saved);
    const std::string after = live(brain, 10000);
    EXPECT_EQ(live(*first, 10000), after);
    EXPECT_EQ(live(*second, 10000), after);
}

// Games may want nerves to stay where they are.
TEST_F(BrainTest, DoesWithoutMigration) {
    for (const char* parameters : {"\"0\" \"0\"", "\"10\" \"8\""}) {
        const PlainCatalogue catalogue("TAG \"Brain Parameters\" \"212\" \"213\"\n" +
                                       std::string("TAG \"Migration Parameters\" ") + parameters);
        Brain brain;
        Grow(brain, Join(LobeText{"driv", 1, 3}, LobeText{"decn", 3, 2},
                         TractText{.source = "driv",
                                   .destination = "decn",
                                   .time = 2,
                                   .sourceCount = 1,
                                   .destinationCount = 0,
                                   .migrates = true}));
        const std::vector<Tract::Dendrite> before = brain.GetTracts().front()->GetDendrites();
        brain.Update();
        brain.Update();
        EXPECT_EQ(brain.GetTracts().front()->GetDendrites(), before);
    }
}

// Each of the two numbers may be sound, but together they would lead far out of the lobe.
TEST_F(BrainTest, RefusesATractThatEndsBeforeItBegins) {
    Brain brain;
    Grow(brain, Join(LobeText{"driv", 1, 9}, LobeText{"decn", 3, 2}, TractText{"driv", "decn", 2}));
    OpenedArchive saved(Save(brain));
    const auto bytesOf = [](std::array<std::int32_t, 2> range) {
        return std::string(reinterpret_cast<const char*>(range.data()), sizeof range);
    };
    const std::size_t place = saved.values.find(bytesOf({0, 255}));
    ASSERT_NE(place, std::string::npos);
    saved.values.replace(place, 8, bytesOf({5, std::numeric_limits<std::int32_t>::min()}));
    EXPECT_THROW(Load(saved.Close()), VivarionsArchive::Exception);
}

// Damaged anywhere, it is refused or thinks on.
TEST_F(BrainTest, SurvivesAnyDamage) {
    const Rule some = {
        {Op::Multiply, D(0)},         {Op::AddAndStore, N(1)},   {Op::Go, 2.0}, {Op::Learn, I(0)},
        {Op::FetchNeuronState, I(1)}, {Op::FirstChemical, I(0)}, {Op::Compete}};
    const std::string genes = Join(LobeText{"driv", 1, 3, 1, some}, LobeText{"decn", 3, 2, 2, some},
                                   TractText{"driv", "decn", 2, 1, 2, some, some},
                                   TractText{.source = "decn",
                                             .destination = "driv",
                                             .time = 2,
                                             .sourceCount = 1,
                                             .destinationCount = 0,
                                             .update = some,
                                             .migrates = true},
                                   InstinctGene({{1, 0}}, 1, 1, 0));
    Brain brain;
    Grow(brain, genes);
    brain.Update();
    const OpenedArchive good(Save(brain));
    std::minstd_rand random(1);
    const std::int32_t values[] = {-1,
                                   0,
                                   1,
                                   7,
                                   1000,
                                   std::numeric_limits<std::int32_t>::max(),
                                   std::numeric_limits<std::int32_t>::min(),
                                   0x7fc00000,
                                   0x7f800000,
                                   0x4f000000};
    int loaded = 0;
    for (std::size_t place = OpenedArchive::versionSize; place + 4 < good.values.size(); ++place) {
        OpenedArchive bad = good;
        std::memcpy(&bad.values[place], &values[random() % std::size(values)], 4);
        try {
            const std::unique_ptr<Brain> read = Load(bad.Close(), true);
            if (!read) continue;
            const StateTable& weights = read->GetTracts().at(0)->GetStates();
            for (std::size_t state = 0; state < SVRule::states; ++state)
                ASSERT_LE(std::abs(weights.At(0, state)), 1) << place;
            for (int i = 0; i < 3; ++i)
                read->Update();
            read->SetDreaming(true);
            for (int i = 0; i < 3; ++i)
                read->Update();
            ++loaded;
        } catch (const BasicException&) {
        }
    }
    EXPECT_GT(loaded, 3000);
}
