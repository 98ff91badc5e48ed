#include <gtest/gtest.h>

#include <csignal>
#include <utility>

#include "support/await.h"
#include "support/starter_game.h"

TEST(StarterGame, LivesAndGoesOnWhereItWasSaved) {
    StarterGame game;
    game.Start();
    game.WaitUntil("wnam eq \"Vale\"");
    game.Ask("wspd 1");
    // Apples fall, and flowers grow from them.
    game.WaitUntil("totl 2 23 1 gt 6");
    const std::string flowers = game.Ask("wpau 1 setv game \"visits\" 1 outv totl 2 23 1");
    EXPECT_EQ("", game.Ask("save quit"));
    EXPECT_EQ(0, game.End(0)) << game.GetOutput();
    game.ExpectNoErrors();

    game.Start();
    game.WaitUntil("wnam eq \"Vale\"");
    EXPECT_EQ("1\n", game.Ask("outv game \"visits\""));
    EXPECT_EQ(flowers, game.Ask("outv totl 2 23 1"));
    game.Ask("wpau 0 setv game \"visits\" 2");
    // As when the player logs out: the scripts of the game save the world.
    EXPECT_EQ(0, game.End(SIGTERM)) << game.GetOutput();

    game.Start();
    game.WaitUntil("wnam eq \"Vale\"");
    EXPECT_EQ("2\n", game.Ask("outv game \"visits\""));
    EXPECT_EQ(0, game.End(SIGINT)) << game.GetOutput();
    game.ExpectNoErrors();
}

// Whoever logs out finds the world as it was, also when it stood still.
TEST(StarterGame, SavesAWorldThatIsHeld) {
    StarterGame game;
    int visits = 0;
    const char* const endless = "enum 2 1 16 mesg writ targ 1000 next dbg: paws dbg: tock";
    for (const std::string hold : {"dbg: paws", "buzz 1000000", endless}) {
        game.Start();
        game.WaitUntil("wnam eq \"Vale\"");
        game.CallVexo({"scrp", "2", "1", "16", "1000"},
                      "inst file oope 1 \"begun\" 0 loop doca 1000000000 ever");
        game.Ask("setv game \"visits\" " + std::to_string(++visits) + " " + hold);
        EXPECT_TRUE(Await([&] { return hold != endless || game.Has("Journal/begun"); }));
        EXPECT_EQ(0, game.End(SIGTERM)) << game.GetOutput();
        game.Start();
        game.WaitUntil("wnam eq \"Vale\"");
        EXPECT_EQ(std::to_string(visits) + "\n", game.Ask("outv game \"visits\"")) << hold;
        EXPECT_EQ(0, game.End(SIGTERM));
    }
}

// A ball rides down the well, and the world is saved when it is halfway.
TEST(StarterGame, TheLiftGoesOnAfterALoad) {
    const std::string ball = "rtar 2 99 1 ";
    const std::string lift = "rtar 3 1 1 ";
    StarterGame game;
    game.Start();
    game.WaitUntil("wnam eq \"Vale\"");
    game.Ask(
        "new: simp 2 99 1 \"ball\" 1 0 500 attr 195 mvto 2332 890 "
        "enum 3 3 1 doif ov00 eq 0 mesg writ targ 0 endi next");
    game.WaitUntil("post gt 1200 paus 1", lift);
    EXPECT_EQ("3\n", game.Ask(ball + "outv movs"));
    game.Ask("save quit");
    EXPECT_EQ(0, game.End(0)) << game.GetOutput();

    game.Start();
    game.WaitUntil("wnam eq \"Vale\"");
    EXPECT_EQ("3\n", game.Ask(ball + "outv movs"));
    game.Ask(lift + "paus 0 wspd 1");
    game.WaitUntil("movs eq 0", ball);
    EXPECT_EQ("1613.000000\n", game.Ask(lift + "outv post"));
    EXPECT_LT(1650, std::stof(game.Ask(ball + "outv posb")));
    EXPECT_EQ(0, game.End(SIGTERM)) << game.GetOutput();
    game.ExpectNoErrors();
}

// All that the player or a creature may do to a thing has a script that runs.
TEST(StarterGame, EverythingAnswers) {
    StarterGame game;
    game.Start();
    game.WaitUntil("wnam eq \"Vale\"");
    // Push, pull, hit and eat, by their permissions
    for (const auto& [permission, message] : {std::pair{1, 0}, {2, 1}, {8, 3}, {16, 12}}) {
        const std::string bit = std::to_string(permission);
        game.Ask("enum 0 0 0 setv va00 bhvr andv va00 " + bit + " doif va00 eq " + bit +
                 " mesg writ targ " + std::to_string(message) + " endi next");
    }
    // It needs a picture of the game.
    game.Ask("new: comp 2 99 1 \"ball\" 1 0 1 pat: char 1 kill targ");
    game.Ask("wspd 1 setv game \"done\" wtik addv game \"done\" 60");
    game.WaitUntil("wtik gt game \"done\"");
    EXPECT_EQ(0, game.End(SIGTERM)) << game.GetOutput();
    game.ExpectNoErrors();
}

// The player writes a word while a creature looks at a ball.
TEST(StarterGame, CreaturesLearnWhatThePlayerSays) {
    StarterGame game;
    game.Start();
    game.WaitUntil("wnam eq \"Vale\"");
    game.Ask("enum 2 2 1 kill targ next enum 4 1 0 kill targ next");
    game.Ask(
        "rtar 2 40 1 mvsf 860 700 setv va01 posl new: simp 2 1 99 \"apple\" 1 0 0 attr 16 "
        "gene load targ 1 \"mirl coral\" seta va00 targ new: crea 4 va00 1 1 1 subv va01 60 "
        "mvsf va01 700 attr 192 cmrp 860 700 0");
    // The word is for what the creature looks at in that moment.
    const auto teach = [&](int times, const std::string& answer) {
        for (; times > 0; --times) {
            game.WaitUntil(
                "attn eq 24 and iitt ne null rtar 2 1 12 part 1 ptxt \"ball\" mesg writ targ 1000",
                "rtar 4 0 0 urge writ targ 24 2.0 -1 0.0 ");
        }
        game.WaitUntil("ptxt eq \"" + answer + "\"",
                       "rtar 2 1 13 doif targ eq null stop endi part 1 ");
    };
    teach(1, "baba");
    teach(3, "ball");
    // Seen from near, it has its name above it when there is no room below.
    game.Ask("rtar 4 1 0 aslp 1 wzom 4.0 -1 -1 setv va00 posb subv va00 80 cmrp posx va00 0");
    game.WaitUntil("post lt va01",
                   "rtar 4 1 0 seta va00 targ setv va01 post rtar 2 1 14 "
                   "mesg wrt+ targ 1001 va00 0 0 doif show eq 0 stop endi ");
    game.ExpectNoErrors();
}

// Nobody has to end the game for that.
TEST(StarterGame, SavesItselfNowAndThen) {
    StarterGame game;
    game.Start();
    game.WaitUntil("wnam eq \"Vale\" and totl 2 1 18 eq 1");
    EXPECT_EQ("3600\n", game.Ask("rtar 2 1 18 outv tick"));
    game.Ask("setv game \"visits\" 1 rtar 2 1 18 mesg writ targ 9");
    EXPECT_TRUE(Await([&] { return game.Has("My Worlds/Vale/SpaceAndAllThatIsOutThere"); }));
    game.End(SIGKILL);
    game.Start();
    game.WaitUntil("wnam eq \"Vale\"");
    EXPECT_EQ("1\n", game.Ask("outv game \"visits\""));
    EXPECT_EQ(0, game.End(SIGTERM)) << game.GetOutput();
}

// A world from before that folder was there, and one from before a script was changed. In both a
// parcel has played a joke.
TEST(StarterGame, EachStartBringsBackWhatIsMissing) {
    StarterGame game;
    const auto move = [&](const std::string& from, const std::string& to) {
        std::filesystem::rename(game.Path(from), game.Path(to));
    };
    const std::string folder = "Bootstrap/020 Each start";
    move(folder, "later");
    game.Start();
    game.WaitUntil("wnam eq \"Vale\"");
    const std::string ring = game.Ask("outs sorc 2 42 1 1");
    const std::string names = "sets game \"loaded\" \"\" sets game \"scripts\" \"\" ";
    const std::string all = "enum 2 1 0";
    for (const std::string& joke : {all, names + "enum 2 1 16 kill targ next enum 2 1 11", all}) {
        game.CallVexo({"scrp", "2", "42", "1", "1"}, "stop");
        EXPECT_NE(ring, game.Ask("outs sorc 2 42 1 1"));
        game.Ask("setv game \"scripts\" 0 targ pntr paus 1 " + joke + " kill targ next save quit");
        EXPECT_EQ(0, game.End(0)) << game.GetOutput();
        if (game.Has("later")) move("later", folder);
        game.Start();
        game.WaitUntil("game \"scripts\" gt 0");
        EXPECT_EQ(ring, game.Ask("outs sorc 2 42 1 1"));
        EXPECT_EQ("041\n", game.Ask("targ pntr outv paus outv totl 2 1 11 outv totl 3 1 2"));
    }
    // Somebody listens to Escape again.
    EXPECT_EQ(0, game.End(SIGTERM)) << game.GetOutput();
    game.ExpectNoErrors();
}
