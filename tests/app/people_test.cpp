// The creatures of the starter game, left to themselves.

#include <gtest/gtest.h>

#include <iterator>
#include <set>
#include <sstream>

#include "pray/pray_file.h"
#include "pray/pray_manager.h"
#include "pray/string_int_group.h"
#include "support/full_disk.h"
#include "support/own_process.h"
#include "support/starter_world.h"
#include "world/world.h"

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
            "repe enum 2 2 1 setv ov00 1 setv ov04 1 next");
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

TEST(People, HatchWhenTheDiskHasRoomForTheirGenes) {
    InProcessOfItsOwn([] {
        const StarterWorld world(1);
        world.Ask("enum 2 2 1 setv ov00 1 next");
        {
            const FullDisk disk;
            world.Tick(minute / 2);
        }
        world.Tick(2 * minute);
        EXPECT_EQ("0 8", world.Ask("outv totl 2 2 1 outs \" \" outv totl 4 1 0"));
    });
}

// Everybody has a name that no one else has, and the player hears who was born, who died, and why
// an egg waits.
TEST(People, HaveNamesAndFamilies) {
    InProcessOfItsOwn([] {
        const StarterWorld world(1);
        const auto hear = [&](const std::string& script) {
            world.Ask(script);
            world.Tick(2);
            return world.Ask("outs game \"news\"");
        };
        // Two are grown up when they have hatched.
        world.Ask(
            "enum 2 2 1 doif ov03 eq 0 kill targ endi next enum 2 1 10 mesg writ targ 1000 next");
        world.Tick(15 * second);
        RunRequest("scrp 2 1 15 1000\ninst sets game \"news\" _p1_");
        RunRequest("scrp 2 1 1 2000\ninst enum 2 2 1 mesg writ targ 0 next");
        EXPECT_EQ("It isn't ripe yet", hear("new: simp 2 2 1 \"egg\" 5 0 450 mesg writ pntr 2000"));
        // The first two get other names from the player, and three eggs.
        world.Ask(
            "enum 2 2 1 kill targ next enum 4 1 0 doif spcs eq 2 seta va00 targ else seta va01 "
            "targ endi next targ va00 hist name gtos 0 \"Lila\" targ va01 hist name gtos 0 \"Tom\" "
            "reps 3 new: simp 2 2 1 \"egg\" 5 0 450 setv ov00 1 mvto 1100 800 "
            "gene cros targ 1 va00 0 va01 0 0 0 0 0 repe");
        const std::string forChild = "enum 4 1 0 doif cage eq 0 ";
        const std::string child = forChild + "outs hist name gtos 0 endi next";
        for (int wait = 0; wait < 10 && world.Ask(child).empty(); ++wait)
            world.Tick(second);
        const std::string name = world.Ask(child);
        EXPECT_EQ(name + " has hatched, a child of Lila and Tom", hear(""));
        world.Tick(10 * second);
        EXPECT_EQ("3", world.Ask("outv totl 4 1 0"));
        EXPECT_EQ("It waits until " + name + " is bigger", hear("mesg writ pntr 2000"));
        const auto askWho = [&](const std::string& forWhom) {
            return hear("rtar 2 1 14 seta va00 targ " + forWhom +
                        "mesg wrt+ va00 1004 targ 0 0 endi next");
        };
        const std::string who = askWho(forChild);
        EXPECT_TRUE(who.starts_with(name + ", Lila's child, a baby: ")) << who;
        EXPECT_EQ(name + " has died", hear(forChild + "dead endi next"));

        // In older worlds many have none, until the vale begins again.
        world.Ask(
            "enum 2 2 1 kill targ next reps 10 new: simp 2 2 1 \"egg\" 5 0 450 "
            "gene load targ 1 \"mirl coral\" seta va00 targ new: crea 4 va00 1 0 1 repe "
            "enum 2 1 14 kill targ next ject \"88 names.vxs\" 6");
        world.Tick(2);
        std::istringstream names(world.Ask("enum 4 1 0 outs hist name gtos 0 outs \" \" next"));
        const std::set<std::string> different{std::istream_iterator<std::string>(names), {}};
        EXPECT_EQ(13u, different.size());
        EXPECT_TRUE(different.contains("Lila") && different.contains("Tom"));

        const std::string forTom = "enum 4 1 0 sets va01 hist name gtos 0 doif va01 eq \"Tom\" ";
        world.Ask(forTom + "ages 3 endi next");
        world.Tick(10 * second);
        EXPECT_EQ("Tom: he is dead", askWho(forTom));
    });
}

TEST(People, HaveNoChildrenWithBrothersAndSisters) {
    InProcessOfItsOwn([] {
        const StarterWorld world(1);
        const std::string makeCouple =
            "enum 4 1 0 kill targ next setv va02 1 loop new: simp 2 2 7 \"egg\" 1 0 0 "
            "gene load targ 1 \"mirl coral\" new: crea 4 targ 1 va02 1 mvsf 960 800 born ages 4 "
            "doif va02 eq 1 seta va00 targ else seta va01 targ endi addv va02 1 untl va02 eq 3 ";
        const std::string makeChildren =
            "setv va02 1 loop new: simp 2 2 7 \"egg\" 1 0 0 gene cros targ 1 va01 0 va00 0 0 0 0 0 "
            "new: crea 4 targ 1 va02 1 mvsf 960 800 born ages 4 addv va02 1 untl va02 eq 3 "
            "targ va00 kill targ targ va01 kill targ";
        const std::string countMothers =
            "setv va00 0 enum 4 1 0 doif hist find gtos 0 8 -1 ge 0 addv va00 1 endi next outv "
            "va00";
        world.Ask("enum 2 2 1 kill targ next");
        for (const auto& [children, mothers] : {std::pair{"", "1"}, {makeChildren.c_str(), "0"}}) {
            world.Ask(makeCouple + children);
            world.Tick(10 * second);
            // All that he wants is to court her.
            world.Ask("enum 4 1 0 urge writ targ 1 2 1 2 next");
            world.Tick(minute);
            EXPECT_EQ(mothers, world.Ask(countMothers)) << children;
        }
    });
}

// A click on the balloon sends away who was led to its basket, and the next one brings him back.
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
        const auto leadThere = [&](const std::string& who = "rtar 4 1 0") {
            world.Ask(who + " motr 0 mesg writ targ 13");
            world.Tick(second / 2);
            world.Ask(who + " mvsf 1650 900 mesg writ targ 14");
            world.Tick(second / 4);
        };
        EXPECT_EQ("10", click()) << "whoever passes by stays";
        leadThere();
        // A friend's vale may be older.
        world.Ask("rtar 4 1 0 aslp 1 setv name \"led\" 1000000");
        const auto readAnswer = [&] {
            return world.Ask("rtar 2 1 15 doif type ov07 eq 2 outs ov07 endi");
        };
        // As on a full disk: nobody leaves, and nobody is said to.
        const std::filesystem::path folder = world.game.Path("My Vivarions");
        std::filesystem::remove(folder);
        world.game.Write("My Vivarions", "");
        EXPECT_EQ("10", click());
        EXPECT_EQ(std::string::npos, readAnswer().find("flies"));
        std::filesystem::remove(folder);
        std::filesystem::create_directory(folder);
        App::SaveWorld();
        world.Ask("rtar 3 4 1 mesg writ targ 0");
        world.Tick(second / 4);
        EXPECT_EQ("01", click()) << "a double click doesn't bring him back";
        App::DoLoadWorld("Vale");  // as after a power cut
        world.Tick(second);
        EXPECT_EQ("0", world.Ask("outv totl 4 1 0")) << "nobody is in two places";
        world.game.Write("My Vivarions/0.creature", "PRAY" + PackPrayChunk("0", "EXPC", ""));
        world.Ask("pray refr");
        EXPECT_EQ("11", click()) << "nobody is in that file";
        std::filesystem::remove(world.game.Path("My Vivarions/0.creature"));
        EXPECT_EQ("01", world.Ask("rtar 4 1 0 outv aslp motr 0 seta va00 targ "
                                  "rtar 3 4 1 outv touc targ va00"))
            << "he stands at the basket, awake";
        world.Tick(second / 4);
        EXPECT_EQ("10", click()) << "whoever has just come stays";
        // The player keeps a copy of the file there.
        const auto leaveAgain = [&] {
            leadThere();
            return click();
        };
        EXPECT_EQ("01", leaveAgain());
        std::filesystem::copy(std::filesystem::directory_iterator(folder)->path(),
                              folder / "copy.creature");
        EXPECT_EQ("11", click());
        EXPECT_EQ("11", leaveAgain());
        EXPECT_NE(std::string::npos, readAnswer().find("already")) << readAnswer();
        world.Ask("rtar 4 1 0 mvsf 900 800");
        world.Tick(6 * second);
        world.Ask("rtar 4 1 0 mvsf 1590 900");
        EXPECT_EQ("20", click()) << "a guest comes, whoever passes by";
        EXPECT_EQ(std::string::npos, readAnswer().find("Somebody")) << "a clone has a name, too";
        leadThere("enum 4 1 0 seta va00 targ next targ va00");
        leadThere("seta va00 null enum 4 1 0 doif va00 eq null seta va00 targ endi next targ va00");
        EXPECT_EQ("11", click());
        EXPECT_EQ("02", click()) << "who was led there before goes next";
        EXPECT_EQ("11", click());
        leadThere();
        world.Ask("rtar 4 1 0 dead");
        world.Tick(second);
        EXPECT_EQ("20", click()) << "the dead stay";
    });
}

// What comes in a newer version lies on the shelf again.
TEST(People, UnpackParcels) {
    InProcessOfItsOwn([] {
        const StarterWorld world(1);
        PrayManager::Instance().extensions = {"agent", "warp"};
        PrayManager::Instance().FindFolders("./ann/Warp In/");
        const std::string shelf = "rtar 2 62 1 ";
        // A damaged one isn't unpacked, so that a sound one lies there when it comes.
        const std::string file = "My Agents/pinwheel.agent";
        const std::string sound = world.game.Read(file);
        for (const std::size_t place : {std::size_t{300}, sound.size() / 2}) {
            std::filesystem::remove(world.game.Path(file));
            world.game.Write(file, std::string(sound).replace(place, 9, "scratched"));
            world.Tick(3 * second);
            world.Ask(shelf + "mesg writ targ 0");
            world.Tick(3 * second);
            EXPECT_FALSE(world.game.Has(file));
        }
        world.game.Write(file, sound);
        for (const int version : {0, 2}) {
            if (version > 0) {
                world.game.Write(
                    "Journal/new.txt",
                    "\"en\"\ngroup AGNT \"Pinwheel\"\n\"Version\" 2\n\"Agent Type\" 0\n"
                    "\"Dependency Count\" 0\n\"Script Count\" 1\n\"Script 1\" \"stop\"\n");
                std::filesystem::remove(world.game.Path(file));
                EXPECT_EQ("0", world.Ask("outv pray make 1 \"new.txt\" 0 \"new.agent\" va00"));
            }
            world.Tick(3 * second);
            EXPECT_EQ("1", world.Ask(shelf + "outv pose mesg writ targ 0")) << version;
            world.Tick(3 * second);
            EXPECT_EQ("0", world.Ask(shelf + "outv pose")) << version;
        }
        // What somebody else has sent is no parcel.
        world.game.Write("ann/Warp In/1T1-2+0.warp",
                         "PRAY" + PackPrayChunk("Sweets", "AGNT", StringIntGroup().Write()));
        world.Tick(3 * second);
        EXPECT_EQ("20", world.Ask("outv pray coun \"AGNT\" " + shelf + "outv pose"));
        // One that can't be unpacked leaves the others their turn.
        const std::string parcel =
            "\"Agent Type\" 0\n\"Script Count\" 1\n\"Script 1\" \"stop\"\n\"Dependency Count\" ";
        world.game.Write("Journal/two.txt",
                         "\"en\"\ngroup AGNT \"Bad\"\n" + parcel +
                             "1\n\"Dependency 1\" \"none.s32\"\n\"Dependency Category 1\" 2\n"
                             "group AGNT \"Good\"\n" +
                             parcel + "0\n");
        EXPECT_EQ("0", world.Ask("outv pray make 1 \"two.txt\" 0 \"two.agent\" va00"));
        for (int clicks = 0; clicks < 2; ++clicks) {
            world.Tick(3 * second);
            world.Ask(shelf + "mesg writ targ 0");
        }
        world.Tick(second);
        EXPECT_EQ("01", world.Ask("outv game \"unpacked Bad\" outv game \"unpacked Good\""));
        // The player has three minutes to end the game without saving, also when he unpacks more.
        const std::string archive = "My Worlds/Vale/SpaceAndAllThatIsOutThere";
        for (const bool isSaved : {false, true}) {
            world.Ask("rtar 2 1 18 mesg writ targ 1000");
            world.Tick(100 * second);
            EXPECT_TRUE(World::Current()->FinishSave());
            EXPECT_EQ(isSaved, world.game.Has(archive));
        }
    });
}

// An angry one flies far, and the way into the hill begins beside the hive.
TEST(People, MeetButterfliesAndBeesAboveTheGround) {
    InProcessOfItsOwn([] {
        const StarterWorld world(1);
        world.Ask("enum 2 30 1 mvto 700 1500 next enum 2 32 1 mvto 700 1500 next");
        world.Tick(5 * second);
        EXPECT_EQ("", world.Ask("enum 2 30 0 doif posy gt 1150 outv gnus endi next "
                                "enum 2 32 0 doif posy gt 1150 outv gnus endi next"));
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
