#include "display/input_event_queue.h"
#include "foundation/configurator.h"
#include "platform/dialogs.h"
#include "script/agent_command_test.h"

TEST(Worlds, AreAskedForAndServedByTheNextTick) {
    const GameFolder game;
    CheckScripts({{"load \"My Vale\"", ""}});
    EXPECT_EQ(appRequests.pendingWorldName, "My Vale");
    for (const std::string& name : {std::string("../Vale"), std::string(300, 'x')}) {
        CheckScripts({{"load \"" + name + "\" save quit", "The world can't be read", failed}});
    }
    EXPECT_EQ(appRequests.pendingWorldName, "My Vale");
    EXPECT_TRUE(appRequests.saveRequested && appRequests.quitRequested);
}

// A joke in a gift may end each start of the game after half a second.
TEST(Worlds, NobodyHasToLiveWithAGameThatEndsByItself) {
    const GameFolder game;
    enum Answer { end, goOn };
    const struct {
        bool playerActs;
        int asked;
        Answer answer;
        bool ends;
    } runs[] = {
        {false, 0, end, true}, {false, 1, goOn, false}, {false, 1, end, true},
        {true, 0, end, true},  {false, 0, end, true},   {true, 0, end, true},
    };
    static int asked;
    static Answer answer;
    SetDialogAnswers([](const Dialog&) {
        ++asked;
        return int(answer);
    });
    for (const auto& run : runs) {
        appRequests.unwantedQuit.clear();
        appRequests.quitRequested = false;
        inputEventQueue = {};
        inputEventQueue.hasPlayerActed = run.playerActs;
        asked = 0;
        answer = run.answer;
        CheckScripts({{"quit quit", ""}});
        EXPECT_EQ(run.asked, asked);
        EXPECT_EQ(run.ends, appRequests.quitRequested);
    }
}

// A name that ends like settings is as good as any. What an auxiliary game has stays out of it.
TEST(Worlds, LieInTheFolderOfTheirGame) {
    const GameFolder game("\"Main Directory\" .\n\"Auxiliary 1 Worlds Directory\" Other\n");
    game.Write("Other/Vale/world", "of another game");
    DirectoryManager::ReadFromConfigurationFiles();
    CheckScripts({{"wrld \"Vale\" wrld \"My.cfg\"", ""}});
    for (const char* name : {"Vale", "My.cfg"}) {
        World world;
        world.Init();
        EXPECT_TRUE(world.Load(name, {}) && world.Save());
        EXPECT_TRUE(
            game.Has("My Worlds/" + std::string(name) + "/" + World::GetWorldArchiveName()));
    }
    CheckScripts({{"delw \"Vale\"", ""}, {"delw \"Vale\"", "The world can't be deleted", failed}});
    EXPECT_EQ("of another game", game.Read("Other/Vale/world"));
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
        {{"delw \"\" delw \".\" delw \"..\" delw \"../Journal\" delw \"file\" delw \"none\"",
          "The world can't be deleted", failed}});
    EXPECT_TRUE(game.Has("My Worlds/Vale/world") && game.Has("Journal") &&
                game.Has("My Worlds/file"));
    CheckScripts({{"delw \"vale\"", ""}});
    EXPECT_FALSE(game.Has("My Worlds/Vale"));
    EXPECT_TRUE(game.Has("My Worlds/New"));
}

// A friend may hand over a "world" that is a link to what is the game's.
TEST(Worlds, AreNothingElseThatTheGameHas) {
    const GameFolder game;
    World world;
    world.SetName("Vale");
    world.GetGameVar("engine_other_world") = VEXOVar("Scripts");
    game.Write("Bootstrap/start.vxs", "");
    std::filesystem::create_directory_symlink("../Bootstrap", game.Path("My Worlds/Scripts"));
    std::filesystem::create_directory_symlink("Startup", game.Path("My Worlds/Lagoon"));
    CheckScripts({{"file oope 2 \"x.vxs\" 0 outs \"quit\" file oclo", ""},
                  {"load \"Lagoon\"", "The world can't be read", failed},
                  {"wrld \"Startup\" load \"Lagoon\"", ""}});
    EXPECT_FALSE(game.Has("Bootstrap/Journal"));
    EXPECT_EQ("Startup", appRequests.pendingWorldName) << "it never keeps a save of the player";
}

TEST(Worlds, AreListedByName) {
    const GameFolder game;
    World world;
    world.SetName("Beta");
    world.uniqueIdentifier = "vale-1";
    for (const char* name : {"Startup", "alpha", "Beta", "startup"}) {
        std::filesystem::create_directory(game.Path("My Worlds/") + name);
    }
    CheckScripts({
        {"outv nwld outs wrld 0 outs wrld 1 outv wnti \"alpha\" outv wnti \"Alpha\"",
         "2Betaalpha1-1"},
        {"outs wrld -1", "GeneralHandlers::StringRV_WRLD\n\nThere is no world of this number",
         failed},
        {"outs wrld nwld", "GeneralHandlers::StringRV_WRLD\n\nThere is no world of this number",
         failed},
        {"outs wnam outs wuid wpau 1 outv wpau wpau 2 outv wpau", "Betavale-110"},
    });
}

TEST(Worlds, TellTheirPasswords) {
    const GameFolder game;
    World world;
    world.SetName("A");
    world.password = "mine";
    for (const char* name : {"A", "B", "C", "D", "E"}) {
        std::filesystem::create_directory(game.Path("My Worlds/") + name);
    }
    {
        std::ofstream stream(game.Path("My Worlds/B/") + World::GetWorldArchiveName());
        VivarionsArchive archive(stream, VivarionsArchive::currentVersion);
        archive.WriteString("stored");
    }
    // It may come from anybody, and runs when the player goes there.
    game.Write("My Worlds/C/magic.vxs",
               "setv game \"joke\" 1 sets game \"engine_password\" \"made\"");
    std::filesystem::resize_file(game.Path("My Worlds/C/magic.vxs"), std::uintmax_t(1) << 40);
    game.Write("My Worlds/D/magic.vxs", "setv va00 1");
    game.Write(std::string("My Worlds/E/") + WorldFile::olderArchive, "damaged");
    world.GetGameVar("engine_password") = VEXOVar("kept");
    CheckScripts({
        {"outs pswd -1 outs pswd 0 outs pswd 1 outs pswd 2 outs pswd 3 outs pswd 4 outs pswd 5",
         "minestoredmade\nCRA0002", failed},
        {"pswd \"next\"", ""},
    });
    EXPECT_EQ(world.GetGameVar("engine_password").GetString(), "kept");
    EXPECT_EQ(world.GetGameVar("joke").GetInteger(), 0);
    EXPECT_EQ(World::passwordOfNextWorld, "next");
    World::passwordOfNextWorld.reset();
}

// The joke tries again when the player has begun to play.
TEST_F(AgentCommandTest, LetThePlayerPlayOnWhenHeHasSaidSo) {
    Configurator::User().Set("EndedByItself", "1");
    SetDialogAnswers([](const Dialog&) { return 1; });
    inputEventQueue = {};
    InstallScript({2, 7, 1, 100}, "quit");
    CheckScripts({{ball, ""}});
    for (int i = 0; i < 2; ++i) {
        FindBalls()[0].GetAgentReference().ExecuteOwnEvent(100);
        Tick();
        EXPECT_FALSE(appRequests.quitRequested);
        inputEventQueue.hasPlayerActed = true;
    }
    CheckScripts({{"quit", ""}});
    EXPECT_TRUE(appRequests.quitRequested) << "what else he does may still end it";
}
