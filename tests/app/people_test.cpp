// The creatures of the starter game, left to themselves.

#include <gtest/gtest.h>

#include "pray/pray_manager.h"
#include "support/own_process.h"
#include "support/starter_world.h"

namespace {

constexpr int second = 20;
constexpr int minute = 60 * second;

}  // namespace

TEST(People, LiveFromOneGenerationToTheNext) {
    InProcessOfItsOwn([] {
        const StarterWorld world(1);
        // All hatch soon, and are grown up at once, as the first two are anyway.
        world.Ask("enum 2 2 1 addv va00 5 setv ov00 va00 next");
        world.Tick(3 * minute);
        EXPECT_EQ(
            "80",
            world.Ask(
                "enum 4 1 0 doif cage lt 4 ages 4 endi next outv totl 4 1 0 outv totl 2 2 1"));
        // Without food they would be dead by the end of this.
        world.Tick(14 * minute);
        EXPECT_GE(std::stoi(world.Ask("outv totl 4 1 0")), 6);
        // Eggs that wait, and children. Most have had some by now.
        const std::string countYoung =
            "setv va00 totl 2 2 1 enum 4 1 0 doif cage lt 4 addv va00 1 endi next outv va00";
        for (int wait = 0; wait < 30 && world.Ask(countYoung) == "0"; ++wait)
            world.Tick(minute);
        EXPECT_NE("0", world.Ask(countYoung));
        EXPECT_EQ("", world.game.Read("vivarions_engine_logfile.txt"));
    });
}

// Also when all eggs are ready at the same moment. The dead make room, whoever touches them.
TEST(People, HatchWhileThereIsRoom) {
    InProcessOfItsOwn([] {
        const StarterWorld world(1);
        world.Ask(
            "reps 12 new: simp 2 2 1 \"egg\" 5 0 450 gene load targ 1 \"mirl coral\" mvto 1000 800 "
            "repe enum 2 2 1 setv ov00 1 next");
        world.Tick(minute);
        EXPECT_EQ("15", world.Ask("outv totl 4 1 0"));
        world.Ask("enum 4 1 0 chem 127 1 next");
        world.Tick(10 * second);
        const std::string countDead =
            "setv va00 0 enum 4 1 0 mesg writ targ 0 addv va00 dead next outv va00";
        EXPECT_EQ("15", world.Ask(countDead));
        world.Tick(minute);
        EXPECT_EQ("0", world.Ask(countDead));
        EXPECT_EQ("5", world.Ask("outv totl 4 1 0"));
    });
}

// A click on the balloon sends away who stands at its basket, and the next one brings him back.
TEST(People, TravelByBalloon) {
    InProcessOfItsOwn([] {
        const StarterWorld world(1);
        PrayManager::Instance().extensions = {"creature"};
        PrayManager::Instance().FindFolders();
        const auto click = [&] {
            world.Ask("rtar 3 4 1 mesg writ targ 0");
            world.Tick(second);
            return world.Ask("outv totl 4 1 0 outv pray coun \"EXPC\"");
        };
        EXPECT_EQ("", world.Ask("enum 4 1 0 kill targ next enum 2 2 1 kill targ next "
                                "new: simp 2 2 7 \"egg\" 1 0 0 gene load targ 1 \"mirl coral\" "
                                "new: crea 4 targ 1 1 1 "
                                "mvsf 1590 900 born motr 0"));
        world.Tick(second);
        world.Ask("rtar 4 1 0 aslp 1");
        EXPECT_EQ("01", click());
        EXPECT_EQ("10", click());
        EXPECT_EQ("0", world.Ask("rtar 4 1 0 outv aslp motr 0"));
        EXPECT_EQ("10", click()) << "whoever has just come stays";
        world.Ask("rtar 4 1 0 dead");
        EXPECT_EQ("10", click()) << "the dead stay";
    });
}

// What comes in a newer version lies on the shelf again.
TEST(People, UnpackParcels) {
    InProcessOfItsOwn([] {
        const StarterWorld world(1);
        PrayManager::Instance().extensions = {"agent"};
        PrayManager::Instance().FindFolders();
        const std::string shelf = "rtar 2 62 1 ";
        for (const int version : {0, 2}) {
            if (version > 0) {
                world.game.Write(
                    "Journal/new.txt",
                    "\"en\"\ngroup AGNT \"Pinwheel\"\n\"Version\" 2\n\"Agent Type\" 0\n"
                    "\"Dependency Count\" 0\n\"Script Count\" 1\n\"Script 1\" \"stop\"\n");
                std::filesystem::remove(world.game.Path("My Agents/pinwheel.agent"));
                EXPECT_EQ("0", world.Ask("outv pray make 1 \"new.txt\" 0 \"new.agent\" va00"));
            }
            world.Tick(3 * second);
            EXPECT_EQ("1", world.Ask(shelf + "outv pose mesg writ targ 0")) << version;
            world.Tick(3 * second);
            EXPECT_EQ("0", world.Ask(shelf + "outv pose")) << version;
        }
        // Time to end the game without saving
        EXPECT_EQ("18000", world.Ask("rtar 2 1 18 outv tick"));
    });
}

// They roll through an arch, and come to rest beside the other one.
TEST(People, LoseNoBallBetweenTheArches) {
    InProcessOfItsOwn([] {
        const StarterWorld world(1);
        world.Ask("enum 2 2 1 kill targ next enum 2 40 1 kill targ next");
        for (int speed = 4; speed <= 16; speed += 4) {
            world.Ask("new: simp 2 40 1 \"ball\" 1 0 500 mvto 250 760 velo " +
                      std::to_string(speed) + " 0");
        }
        world.Tick(10 * second);
        EXPECT_EQ("", world.Ask("enum 2 40 1 doif velx ne 0 or vely ne 0 outv posx endi next"));
    });
}
