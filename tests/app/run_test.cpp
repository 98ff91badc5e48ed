#include <gtest/gtest.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <thread>

#include "display/display_fixture.h"
#include "platform/named_objects.h"
#include "support/await.h"
#include "support/environment_scope.h"
#include "support/game_with_room.h"

TEST(Program, ServesRequestsUntilItIsToldToEnd) {
    RunningGame game;
    game.Start();
    EXPECT_EQ("5\n", game.CallVexo({"outv 5"}));
    EXPECT_EQ("3\n", game.CallVexo({}, "outv 3"));
    EXPECT_EQ("", game.CallVexo({"setv va00 1"}));
    const std::string refusal = game.CallVexo({"outv bogus"});
    EXPECT_TRUE(refusal.starts_with("Expected a number")) << refusal;
    EXPECT_TRUE(refusal.ends_with(":1")) << refusal;

    EXPECT_EQ(0, game.End(SIGTERM)) << game.GetOutput();
    EXPECT_EQ("The game \"" + game.name + "\" is not running.\n:1", game.CallVexo({"outv 5"}));
    EXPECT_FALSE(SharedMemory::Exists(game.name + "_mem"));
    const std::string log = game.Read("vivarions_engine_logfile.txt");
    EXPECT_NE(std::string::npos, log.find("TheApp has shutdown...")) << log;
    EXPECT_NE(std::string::npos, log.find("LOG ENDED ")) << log;
}

TEST(Program, RunsOneCopyOfAGame) {
    RunningGame game;
    game.Start();
    EXPECT_EQ(0, game.RunToEnd());
    EXPECT_NE(std::string::npos, game.GetOutput().find(game.name + " ")) << game.GetOutput();
    // A screen saver has nobody to tell, and its preview shows nothing.
    EXPECT_EQ(255, game.RunToEnd({"/s", game.name}));
    EXPECT_EQ(std::string::npos, game.GetOutput().find(game.name + " ")) << game.GetOutput();
    EXPECT_EQ(0, game.RunToEnd({"/p"}));
    EXPECT_EQ("", game.GetOutput());
    // A game's name may begin with the letter of a switch, and no switch becomes its name.
    EXPECT_EQ(0, game.RunToEnd({"spring"}));
    std::filesystem::remove(game.Path("user.cfg"));
    const std::string settings = game.Read("machine.cfg");
    EXPECT_EQ(255, game.RunToEnd({"-s"}));
    EXPECT_EQ(settings, game.Read("machine.cfg"));
    EXPECT_EQ("5\n", game.Ask("outv 5"));
    // Another machine may have only the worlds in common with this one.
    RunningGame other;
    std::filesystem::create_directory_symlink(game.Path("My Worlds"), other.Path("My Worlds"));
    EXPECT_EQ(0, other.RunToEnd());
    EXPECT_NE(std::string::npos, other.GetOutput().find(other.name + " is running"))
        << other.GetOutput();
    EXPECT_EQ(-SIGKILL, game.End(SIGKILL));

    game.Start();
    EXPECT_EQ("5\n", game.Ask("outv 5"));
    EXPECT_EQ(0, game.End(SIGINT));
    for (const char* left : {"_mem", "_unique"})
        EXPECT_FALSE(SharedMemory::Exists(game.name + left)) << "also what was killed before";
}

// What lies on the view would stand at its old place until the next tick.
TEST(Program, TicksAtOnceInAWindowOfANewSize) {
    RunningGame game;
    game.Start();
    const std::string width = game.Ask("buzz 1000000 outv wndw");
    game.Ask("wdow");
    EXPECT_TRUE(Await([&] { return game.Ask("outv wndw") != width; }));
}

TEST(Program, TellsAgentsOnceOfEachNewSize) {
    GameWithRoom game(
        "new: simp 2 9 9 \"ball\" 1 0 1\nscrp 2 9 9 123\naddv game \"told\" 1\nendm\n");
    for (const std::string change : {"wdow", "uisc 2.0"}) {
        game.Ask("setv game \"told\" 0 " + change);
        const auto count = [&] { return game.Ask("outv game \"told\""); };
        EXPECT_TRUE(Await([&] { return count() != "0\n"; })) << change;
        std::this_thread::sleep_for(std::chrono::milliseconds(300));  // the window settles
        EXPECT_EQ("1\n", count()) << change;
    }
}

TEST(Program, ExplainsItselfInPlaceOfAGameOfThatName) {
    RunningGame game;
    for (const char* word : {"--help", "-h", "--autokill --verbose"}) {
        EXPECT_EQ(2, game.RunToEnd({word})) << word;
        EXPECT_NE(std::string::npos, game.GetOutput().find("vivarions [--autokill] [NAME]"))
            << word;
    }
    EXPECT_FALSE(game.Has("vivarions_engine_logfile.txt"));
}

// The hand takes the mouse along when a script moves it. Nobody has touched it then.
TEST(Program, ShowsTheScreenSaverThatMovesTheMouseItself) {
    GameWithRoom game(
        "targ pntr mvto 300 200 new: simp 2 7 7 \"ball\" 1 0 1 tick 15\nscrp 2 7 7 "
        "9\nquit\nendm\n");
    EXPECT_EQ(0, game.End(0));
    EXPECT_EQ(0, game.RunToEnd({"/s"}));
}

// Who logs out often loses the screen before the game is asked to end.
TEST(GPUProgram, SavesTheWorldWhenTheScreenGoes) {
    if (!HasGraphicsCard()) GTEST_SKIP() << "needs a window on a real or virtual screen";
    RunningGame game;
    game.videoDriver = "x11";
    game.Write("Bootstrap/000 Switcher/start.vxs", "load \"Home\"");
    game.Start();
    EXPECT_TRUE(Await([&] { return game.Ask("outs wnam") == "Home\n"; }));
    // A new window is laid out within a tick, when the world can't be saved.
    EXPECT_TRUE(Await([&] { return game.Ask("doif wtik gt 20 outv 1 endi") == "1\n"; }));
    const std::string archive = "My Worlds/Home/SpaceAndAllThatIsOutThere";
    EXPECT_FALSE(game.Has(archive));
    EXPECT_EQ(0, std::system(("xdotool search --name '" + game.name + "' windowkill").c_str()));
    EXPECT_EQ(1, game.End(0));
    EXPECT_TRUE(game.Has(archive)) << game.GetOutput();
}

// What a request does wrong is told to who made it, and nowhere else.
TEST(Program, AnswersRequestsWithTheirErrors) {
    RunningGame game;
    game.Write("Bootstrap/010/toys.vxs", "* A comment\n\nscrp 2 13 7 1\n\toutv 1\n\toutv\nendm\n");
    game.Start();
    const struct {
        std::vector<std::string> words;
        const char* answer;
    } cases[] = {
        {{"new: simp 2 13 7 \"nowhere\" 1 0 0"}, "nowhere.s16\" can't be loaded"},
        {{"outs \"open"}, "closing quote, at '\"open"},
        {{"ject \"toys.vxs\" 2"}, "\nLine 5\n"},
        {{"scrp", "2", "13", "1000", "x"}, "needs four numbers"},
        {{"toys/toys.vxs"}, "vexo < toys/toys.vxs"},
    };
    for (const auto& c : cases) {
        const std::string answer = game.CallVexo(c.words);
        EXPECT_NE(std::string::npos, answer.find(c.answer)) << answer;
    }
    EXPECT_EQ("1\n", game.CallVexo({}, "\xEF\xBB\xBFoutv 1"));
    // One foreign sign garbles no others.
    EXPECT_EQ("\xe9 - l\n", game.CallVexo({"outs \"é – ł\""}));
    // Of several games, it takes the one in whose folder it is called, though that lies in another.
    const EnvironmentScope inside("TMPDIR", game.Path());
    RunningGame other;
    other.Start();
    const std::string call = "cd '" + other.Path("Images") + "' && " + VexoProgram() + " outs gnam";
    EXPECT_EQ(0, std::system((call + " >answer").c_str()));
    EXPECT_EQ(other.name + "\n", other.Read("Images/answer"));
}

// A gift may say what a newer version of the game says as well. One of former times lies among the
// game's own files.
TEST(Program, StartsWithoutTheTextsThatDoNotFit) {
    RunningGame game;
    game.Write("user.cfg", game.Read("user.cfg") + "SplitDirectory 1\n");
    game.Write("Catalogue/new.catalogue", "TAG \"balloon\" \"up\"\n");
    game.Write("Bootstrap/000 Switcher/start.vxs", "load \"Home\"");
    game.home.Write("data/Vivarions/" + game.name + "/Catalogue/gift.catalogue",
                    "TAG \"balloon\" \"away\" TAG \"kite\" \"up\"\n");
    game.Write("Catalogue/old.catalogue", "TAG \"vexo\" \"another\" TAG \"drum\" \"Home\"\n");
    game.Start();
    EXPECT_TRUE(Await([&] { return game.Ask("outs wnam") == "Home\n"; }));
    EXPECT_EQ("Homeupup120\n", game.Ask("outs read \"drum\" 0 outs read \"balloon\" 0 "
                                        "outs read \"kite\" 0 outv rean \"vexo\""));
    const std::string output = game.GetOutput();
    const std::size_t first = output.find("CLE0006");
    EXPECT_NE(std::string::npos, first) << output;
    EXPECT_EQ(first, output.rfind("CLE0006")) << output;
}

TEST(Program, BeginsInNoWorldOfAFriend) {
    RunningGame game;
    const std::string archive = "/SpaceAndAllThatIsOutThere";
    game.Write("Bootstrap/000 Switcher/start.vxs", "");
    game.Write("My Worlds/Startup" + archive, "a friend's");
    game.Write("My Worlds/Home" + archive, "one's own");
    game.Start();
    EXPECT_EQ("Startup\n", game.Ask("outs wnam save quit"));
    EXPECT_EQ(0, game.End(0));
    EXPECT_EQ("a friend's", game.Read("My Worlds/Startup 2" + archive));
    game.Start();
    EXPECT_TRUE(game.Has("My Worlds/Startup" + archive)) << "the player has saved it himself";
}

TEST(Program, TellsWhyItCannotStart) {
    const struct {
        const char* file;
        const char* content;
        const char* message;
    } cases[] = {
        {"user.cfg", "FullScreen 0\nthree bare words\n", "NLE0015: "},
        {"user.cfg", "FullScreen 0\nthree bare words\n", "Line 2 of user.cfg "},
        {"machine.cfg", "\"Game Name\" Lost\n", "NLE0001: 'Main Directory' setting not found."},
        {"machine.cfg", "\"Main Directory\" nowhere\n", "NLE0002: "},
        {"engine-other.dll", "", "\"engine-other.dll\" doesn't belong to this engine"},
        {"My Worlds/Startup/SpaceAndAllThatIsOutThere", "no world", "both main and backup"},
    };
    for (const auto& c : cases) {
        RunningGame game;
        game.Write(c.file, c.content);
        EXPECT_EQ(0, game.RunToEnd());
        EXPECT_NE(std::string::npos, game.GetOutput().find(c.message)) << c.message << "\n"
                                                                       << game.GetOutput();
    }
}
