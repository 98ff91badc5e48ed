#include <gtest/gtest.h>

#include <chrono>
#include <csignal>
#include <thread>

#include "support/await.h"
#include "support/game_with_room.h"

namespace {

// A game that goes to a world of its own, where nothing happens but what the test does.
class GameWithWorld : public RunningGame {
public:
    GameWithWorld() {
        Write("Bootstrap/000 Switcher/start.vxs", "load \"Home\"");
        Write("Bootstrap/010 Home/start.vxs", "setv game \"count\" 0");
    }
    void Enter() {
        Start();
        ASSERT_TRUE(Await([&] { return Ask("outs wnam") == "Home\n"; })) << GetOutput();
    }
    int GetCount() { return std::stoi(Ask("outv game \"count\"")); }
    static void Pause(int milliseconds) {
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    }
};

}  // namespace

TEST(WorldLife, GoesOnWhereItWasSaved) {
    GameWithWorld game;
    game.Enter();
    game.Ask("setv game \"count\" 7 save quit");
    EXPECT_EQ(0, game.End(0)) << game.GetOutput();
    game.Enter();
    EXPECT_EQ(7, game.GetCount());
    game.Ask("setv game \"count\" 8 quit");
    game.End(0);
    game.Enter();
    EXPECT_EQ(7, game.GetCount());
    // Nothing in this game does anything when it is told to end.
    game.Ask("setv game \"count\" 9");
    EXPECT_EQ(0, game.End(SIGTERM)) << game.GetOutput();
    game.Enter();
    EXPECT_EQ(9, game.GetCount());
}

TEST(WorldLife, ComesBackToADiskThatLostIt) {
    GameWithWorld game;
    game.Enter();
    game.Ask("setv game \"count\" 5 save quit");
    game.End(0);
    game.Enter();
    std::filesystem::remove_all(game.Path("My Worlds"));
    game.Ask("save quit");
    EXPECT_EQ(0, game.End(0)) << game.GetOutput();
    game.Enter();
    EXPECT_EQ(5, game.GetCount());
}

// Each time its file has the same name.
TEST(WorldLife, ACrashLosesNobodyWhoIsBackAgain) {
    GameWithRoom game;
    const std::string leave = "rtar 4 0 0 outv pray expo \"\" ";
    const std::string comeBack = "pray refr outv pray impo pray fore \"EXPC\" \"\" 1 0 ";
    game.Ask("gene load pntr 1 \"mirl coral\" new: crea 4 pntr 1 1 1 attr 192 born mvft 300 400");
    EXPECT_EQ(game.Ask(leave + comeBack + "save"), "00\n");
    EXPECT_TRUE(Await([&] { return game.Has("My Worlds/Startup/SpaceAndAllThatIsOutThere"); }));
    EXPECT_EQ(game.Ask(leave + "save quit"), "0\n");
    EXPECT_EQ(game.End(0), 0);
    game.Start();
    EXPECT_EQ(game.Ask(comeBack), "0\n");
    game.End(SIGKILL);
    game.Start();
    EXPECT_EQ(game.Ask(comeBack + "outv totl 4 0 0"), "01\n");
}

// What is asked for with a save would lose what can't be saved.
TEST(WorldLife, GoesOnWhenItCannotBeSaved) {
    GameWithWorld game;
    game.Enter();
    game.Write("My Worlds/Home/SpaceAndAllThatIsOutThere/file", "");  // its last step fails
    const std::string complaint = "World save failed for 'Home'";
    for (const char* wish : {"quit", "load \"Other\""}) {
        game.Ask("setv game \"count\" 3 save " + std::string(wish));
        const auto isTold = [&] {
            const std::string log = game.Read("vivarions_engine_logfile.txt");
            const std::size_t first = log.find(complaint);
            return wish[0] == 'q' ? first != log.npos : first != log.rfind(complaint);
        };
        while (!isTold())
            GameWithWorld::Pause(10);
        const int ticks = std::stoi(game.Ask("outv wtik"));
        while (std::stoi(game.Ask("outv wtik")) < ticks + 3)
            GameWithWorld::Pause(10);
        EXPECT_EQ("Home\n", game.Ask("outs wnam"));
        EXPECT_EQ(3, game.GetCount());
    }
    game.End(SIGKILL);
}

// At every moment the disk holds the world as it was saved last or the time before.
TEST(WorldLife, SurvivesKillsWhileItIsSaved) {
    GameWithWorld game;
    int count = 0;
    for (int i = 1; i <= 8; ++i) {
        game.Enter();
        const int kept = game.GetCount();
        EXPECT_TRUE(kept == count || kept == count - 1) << kept << " of " << count;
        count = kept + 1;
        game.Ask("setv game \"count\" " + std::to_string(count) + " save");
        GameWithWorld::Pause(i * 7 % 40);
        game.End(SIGKILL);
        EXPECT_EQ(std::string::npos, game.GetOutput().find("World")) << game.GetOutput();
    }
}

// The older one is lost, and what was taken in its place must not be moved away.
TEST(WorldLife, KeepsAPhotographThatWasTakenAgainBeforeAKill) {
    GameWithWorld game;
    game.Enter();
    game.Ask("snap \"vale\" 100 100 20 20 0 save quit");
    EXPECT_EQ(0, game.End(0)) << game.GetOutput();
    game.Enter();
    game.Ask("sn32 \"vale\" 100 100 20 20 0");
    game.End(SIGKILL);
    game.Enter();
    EXPECT_EQ("1\n", game.Ask("outv snax \"vale\""));
    game.End(SIGKILL);
}

// Each is saved, and read, inside the one that refers to it.
TEST(WorldLife, HoldsALongRowOfAgents) {
    GameWithWorld game;
    game.Enter();
    EXPECT_EQ("5000\n", game.Ask("seta va01 null reps 5000 new: simp 2 7 1 \"progress\" 1 0 100 "
                                 "seta va00 targ doif va01 <> null targ va01 seta ov00 va00 endi "
                                 "seta va01 va00 repe outv totl 2 7 1 save quit"));
    EXPECT_EQ(0, game.End(0)) << game.GetOutput();
    game.Enter();
    EXPECT_EQ("5000\n", game.Ask("outv totl 2 7 1"));
    game.End(SIGKILL);
}
