#include "script/request_table.h"
#include "support/game_folder.h"
#include "world/calendar.h"
#include "world/world.h"

TEST(GameVariables, AreMadeListedAndDeletedByName) {
    World world;
    CheckScripts({
        {"outs gamn \"\" outv game \"x\" setv game \"X\" 2 outs gamn \"\" outs gamn \"X\" outs "
         "gamn "
         "\"x\" outs gamn \"none\"",
         "0Xx"},
        {"delg \"x\" delg \"x\" outs gamn \"X\"", ""},
        {"setv game \"\" 1", "Empty string GAME variables not allowed", failed},
        {"setv zida \"\" 1", "Empty string ZIDA variables not allowed", failed},
        {"setm zida \"l\" {1 2} outv elem zida \"l\" 1 outs eamn \"\" dele \"l\" outs eamn \"\"",
         "2l"},
    });
}

// It decides on the world's music from when it is there: 0 turned the moods off.
TEST(GameVariables, ToLookAtTheMusicsMoodChangesNothing) {
    const GameFolder game("\"Main Directory\" .\n", "SplitDirectory 0\nMusicMoodTracking 5\n");
    World world;
    CheckScripts({{"outv game \"engine_music_mood\" outv game \"engine_mute\"", "50"}});
}

TEST(Calendar, CountsDaysSeasonsAndYears) {
    const struct {
        std::uint32_t tick;
        int time, day, season, year;
    } rows[] = {{0, 0, 0, 0, 0},      {4799, 0, 0, 0, 0},   {4800, 1, 0, 0, 0},
                {19200, 4, 0, 0, 0},  {24000, 0, 1, 0, 0},  {72000, 0, 0, 1, 0},
                {287999, 4, 2, 3, 0}, {288000, 0, 0, 0, 1}, {4294967295, 4, 0, 0, 14913}};
    const Calendar calendar;
    for (const auto& row : rows) {
        EXPECT_EQ(calendar.GetTimeOfDay(row.tick, 50), row.time) << row.tick;
        EXPECT_EQ(calendar.GetDay(row.tick, 50), row.day) << row.tick;
        EXPECT_EQ(calendar.GetSeason(row.tick, 50), row.season) << row.tick;
        EXPECT_EQ(calendar.GetYear(row.tick, 50), row.year) << row.tick;
    }
    // Lengths with which nothing can be counted
    EXPECT_EQ(calendar.GetYear(1000000, 2000), 0);
    EXPECT_EQ(calendar.GetTimeOfDay(1000000, 0), 0);
    const Calendar timeless{.seasonsPerYear = 0, .daysPerSeason = 0, .daysPerYear = 0};
    EXPECT_EQ(timeless.GetSeason(1000000, 50) + timeless.GetDay(1000000, 50), 0);
}
