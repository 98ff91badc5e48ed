#include "foundation/game_time.h"
#include "foundation/player_choices.h"
#include "foundation/this_game.h"
#include "script/request_table.h"
#include "support/kept_state.h"

TEST(TimeAndSpeed, SettingsStayInTheirLimits) {
    const KeptState before;
    CheckScripts({
        {"buzz 0 outv buzz buzz -5 outv buzz buzz 40 outv buzz", "|1|1|40"},
        {"wspd 0 outv wspd wspd -3 outv wspd wspd 5000 outv wspd wspd 25 outv wspd",
         "|50|1|1000|25"},
        {"outv scol 0 5 [] [] outv scol -1 0 [] [] outv scol 4 1 [9] [7 8]", "555"},
        {"outv vmjr outv vmnr", "|2|296"},
    });
    EXPECT_EQ(playerChoices.scrollSpeedsUp, std::vector<std::uint8_t>{9});
    EXPECT_EQ(playerChoices.scrollSpeedsDown, (std::vector<std::uint8_t>{7, 8}));
    gameTime.tickDurations.fill(10);
    thisGame.name = "Quayholm";
    CheckScripts({{"outv pace outs gnam", "0.500000Quayholm"}});
}

TEST(TimeAndSpeed, TellsTheDate) {
    CheckScripts({
        {"outs rtif 86400 \"%Y %% %d\"", "1970 % 02"},
        {"outs rtif -1 \"%Y\"", "2106"},
        {"outs rtif 0 \"\"", ""},
        {"doif dayt ge 1 and dayt le 31 and mont ge 1 and mont le 12 and rtim gt 0 outs \"yes\" "
         "endi",
         "yes"},
    });
}
