#include "foundation/game_time.h"
#include "script/agent_command_test.h"

namespace {

using LifeHistoryCommandTest = AgentCommandTest;

TEST_F(LifeHistoryCommandTest, RecordAndReadEvents) {
    world.SetName("Home");
    world.uniqueIdentifier = "id";
    world.SetTick(70);
    CheckScripts({
        {"hist evnt \"fern\" 100 \"a\" \"b\" hist evnt \"fern\" 4 \"\" \"\" hist evnt \"fern\" 100 "
         "\"\" \"\" hist evnt \"\" 100 \"\" \"\"",
         ""},
        {"outv hist coun \"fern\" outv hist coun \"\" outv hist coun \"moss\" outs hist next \"\"",
         "300fern"},
        {"outv hist type \"fern\" 1 outv hist wtik \"fern\" 1 outv hist tage \"fern\" 1 outv hist "
         "cage \"fern\" 1 outs hist mon1 \"fern\" 0 outs hist mon2 \"fern\" 0",
         "470-1-1ab"},
        {"outs hist wnam \"fern\" 0 outs hist wuid \"fern\" 0 outs hist netu \"fern\" 0 doif hist "
         "rtim \"fern\" 0 gt 1000000000 outs \"now\" endi",
         "Homeidnow"},
        {"hist utxt \"fern\" 2 \"text\" outs hist utxt \"fern\" 2 outs hist utxt \"fern\" 0",
         "text"},
        {"outv hist type \"fern\" 3", "error 96", failed},
        {"outv hist type \"fern\" -1", "error 96", failed},
        {"outv hist type \"\" 0", "error 96", failed},
        {"hist utxt \"fern\" 3 \"\"", "error 96", failed},
        {"outv hist find \"fern\" 100 -7 outv hist find \"fern\" 100 0 outv hist find \"fern\" 100 "
         "2 "
         "outv hist find \"fern\" 100 2147483647",
         "02-1-1"},
        {"outv hist finr \"fern\" 100 -1 outv hist finr \"fern\" 100 1000 outv hist finr \"fern\" "
         "100 2 outv hist finr \"fern\" 100 0",
         "220-1"},
    });
}

TEST_F(LifeHistoryCommandTest, TellAboutCreatures) {
    CheckScripts({
        {"outv hist gnus \"moss\" outv hist gend \"moss\" outv hist vari \"moss\" outv hist mute "
         "\"moss\" outv hist cros \"moss\" outv hist wvet \"moss\" outv hist coun \"moss\"",
         "0-1-1-1-100"},
        {"hist name \"fern\" \"Fern\" outs hist name \"fern\" outs hist name \"moss\"", "Fern"},
        // Whoever is asked about has a history from then on.
        {"outs hist next \"\" outs hist next \"fern\" outs hist next \"moss\" outs hist next \"?\" "
         "outs hist prev \"\" outs hist prev \"moss\" outs hist prev \"fern\" outs hist prev \"?\"",
         "fernmossfernmossfernmoss"},
        {"hist wipe \"fern\" hist wipe \"nobody\" hist wipe \"\" outs hist next \"\"", "moss"},
    });
}

// An egg keeps the history of its genome.
TEST_F(LifeHistoryCommandTest, AreWipedOnlyBehindTheGone) {
    game.Write("Images/photo.s16", "");
    CheckScripts({{ball + "hist evnt \"fern\" 2 \"\" \"\" hist foto \"fern\" 0 \"photo\" outs hist "
                          "foto \"fern\" 0",
                   "photo"}});
    GenomeStore& genomes = FindBalls().front().GetAgentReference().GetGenomeStore();
    genomes.SetSlot(1, "fern");
    CheckScripts({{"outv ooww \"fern\"", "1"}, {"hist wipe \"fern\"", "error 98", failed}});
    genomes.ClearSlot(1);
    CheckScripts({{"outv ooww \"fern\" hist wipe \"fern\" outv ooww \"fern\"", "70"}});
}

// Scripts set the length of ticks and of days to anything.
TEST_F(LifeHistoryCommandTest, CountDaysWhateverTheirLength) {
    const std::string now =
        "outv hist time 4800 outv hist sean 72000 outv hist date 24000 outv "
        "hist year 288000";
    CheckScripts({{now, "1111"},
                  {"outv hist time -1 outv hist sean -1 outv hist date -1 outv hist year -1",
                   "|4|0|0|14913"}});
    for (const std::int32_t length : {-2147483647 - 1, -1, 0, 1, 1001, 2147483647}) {
        for (std::uint32_t* part : {&world.calendar.seasonsPerYear, &world.calendar.daysPerSeason,
                                    &world.calendar.minutesPerDay, &world.calendar.daysPerYear}) {
            const std::uint32_t before = *part;
            *part = static_cast<std::uint32_t>(length);
            EXPECT_EQ(RunRequest("execute\n" + now).code, 0);
            *part = before;
        }
        gameTime.tickLength = length;
        EXPECT_EQ(RunRequest("execute\n" + now).code, 0);
        gameTime.tickLength = 50;
    }
}

}  // namespace
