#include "script/request_table.h"
#include "support/game_folder.h"

TEST(Worlds, AreAskedForAndServedByTheNextTick) {
    const GameFolder game;
    CheckScripts({{"load \"My Vale\"", ""}});
    EXPECT_EQ(appState.pendingWorldName, "My Vale");
    CheckScripts({{"load \"../Vale\" save quit", ""}});
    EXPECT_EQ(appState.pendingWorldName, "My Vale");
    EXPECT_TRUE(appState.saveRequested && appState.quitRequested);
}

// "" is the folder of all worlds, and ".." the game's.
TEST(Worlds, NothingElseIsDeletedWithThem) {
    const GameFolder game;
    CheckScripts({{"wrld \"New\" wrld \"a/b\" wrld \"..\\\\c\" outs fvwm \"a:b?c.\"", "a_b_c"}});
    EXPECT_TRUE(game.Has("My Worlds/New"));
    EXPECT_FALSE(game.Has("My Worlds/a") || game.Has("c"));
    game.Write("My Worlds/Vale/world", "");
    game.Write("My Worlds/file", "");
    CheckScripts(
        {{"delw \"\" delw \".\" delw \"..\" delw \"../Journal\" delw \"file\" delw \"none\"", ""}});
    EXPECT_TRUE(game.Has("My Worlds/Vale/world") && game.Has("Journal") &&
                game.Has("My Worlds/file"));
    CheckScripts({{"delw \"vale\"", ""}});
    EXPECT_FALSE(game.Has("My Worlds/Vale"));
    EXPECT_TRUE(game.Has("My Worlds/New"));
}
