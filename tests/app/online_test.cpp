// Two running games that meet at the online service.

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <random>

#include "service/stand_in_service.h"
#include "support/online_game.h"

namespace {

// An agent with a script for each command that waits, and for what comes from other users. Another
// one counts how often the link changes, since that event would end a waiting script.
const std::string listener = R"(
new: simp 2 45 1 "ball" 1 0 1 mvto 500 300 net: hear "garden"
new: simp 2 45 2 "ball" 1 0 1 mvto 600 300
scrp 2 45 1 1000
    setv game "erra" -1 net: line 1 setv game "erra" net: erra
endm
scrp 2 45 1 1001
    net: whon _p1_
endm
scrp 2 45 1 1002
    net: unik _p1_ va00 sets game "unik" va00
    net: ruso va00 sets game "ruso" va00
    net: stat va00 va01 va02 va03
    setv game "stat" va01 mulv game "stat" 1000 addv game "stat" va02 subv game "stat" va03
endm
scrp 2 45 1 1003
    sets game "heard" from adds game "heard" _p1_ adds game "heard" vtos _p2_
endm
scrp 2 45 2 128
    setv game "here at the start" totl 4 0 0
endm
scrp 2 45 2 135
    addv game "net online" 1
endm
scrp 2 45 2 136
    addv game "net offline" 1
endm
scrp 2 45 1 137
    sets game "friend" _p1_ adds game "friend" " on"
endm
scrp 2 45 1 138
    sets game "friend" _p1_ adds game "friend" " off"
endm
)";

class Player : public OnlineGame {
public:
    explicit Player(const StandInService& service) : OnlineGame(service.GetPort(), listener) {}
    void Run(int script, const std::string& parameter = "") {
        Ask("enum 2 45 1 mesg wrt+ targ " + std::to_string(script) + " \"" + parameter +
            "\" 0 0 next");
    }
    void LogIn(const std::string& name) {
        Ask("net: pass \"" + name + "\" \"secret\"");
        Run(1000);
        EXPECT_EQ(Await("outv game \"erra\"", "1\n"), "1\n");
    }
    // After the line has dropped. The service refuses who has just left, until it knows of that.
    void Return() {
        EXPECT_EQ(Await("outv net: line", "0\n"), "0\n");
        EXPECT_EQ(Await("enum 2 45 1 mesg writ targ 1000 next outv net: line", "1\n"), "1\n");
    }
    void StartAgain(const std::string& before, bool isDamaged = false) {
        Ask(before + "quit");
        EXPECT_EQ(End(0), 0);
        if (isDamaged) std::filesystem::resize_file(Path(archive), 1000);
        Start();
    }

    const std::string archive = "My Worlds/Startup/SpaceAndAllThatIsOutThere";
};

}  // namespace

TEST(Online, GamesTalkAndWatchEachOther) {
    StandInService service;
    Player ann(service), ben(service);
    ann.LogIn("Ann");
    EXPECT_EQ(ann.Ask("outs net: user outs \" \" outs net: pass outv net: line outv net: rawe"),
              "1+0 Ann10\n");
    EXPECT_EQ(ann.Await("outv game \"net online\"", "1\n"), "1\n");

    ann.Run(1001, "2+0");
    EXPECT_EQ(ann.Await("outs game \"friend\"", "2+0 off\n"), "2+0 off\n");
    ben.LogIn("Ben");
    EXPECT_EQ(ann.Await("outs game \"friend\"", "2+0 on\n"), "2+0 on\n");
    EXPECT_EQ(ben.Ask("outv net: ulin \"1+0\" outv net: ulin \"7+0\""), "10\n");

    ann.Run(1002, "2+0");
    // Two users, 400 bytes in and 300 out
    EXPECT_EQ(ann.Await("outv game \"stat\"", "2100\n"), "2100\n");
    EXPECT_EQ(ann.Ask("outs game \"unik\" outs game \"ruso\""), "Ben1+0\n");

    ann.Ask("net: writ \"2+0\" \"garden\" 1003 \" hello \" 42");
    EXPECT_EQ(ben.Await("outs game \"heard\"", "1+0 hello 42\n"), "1+0 hello 42\n");

    const std::string countUsers = "net: stat va00 va01 va02 va03 outv va01";
    ann.Ask(countUsers);  // and doesn't wait for the answer
    ben.Ask("net: line 0");
    EXPECT_EQ(ann.Await("outs game \"friend\"", "2+0 off\n"), "2+0 off\n");
    service.DropLines();
    // The first time was when the world began.
    EXPECT_EQ(ann.Await("outv game \"net offline\"", "2\n"), "2\n");
    EXPECT_EQ(ann.Ask(countUsers), "0\n");
}

// The next script to ask gets an answer of its own.
TEST(Online, AQuestionEndsWithItsLine) {
    StandInService service;
    Player ann(service);
    ann.LogIn("Ann");
    service.mute = true;
    ann.Run(1002);
    EXPECT_TRUE(Await([&] { return service.CountUnanswered() == 1; }));
    // Another event ends the script that waits.
    ann.Run(1001, "nobody");
    EXPECT_EQ(ann.Await("outs game \"friend\"", "nobody off\n"), "nobody off\n");
    service.DropLines();
    service.mute = false;
    ann.Return();
    ann.Run(1002);
    EXPECT_EQ(ann.Await("outs game \"ruso\"", "1+0\n"), "1+0\n");
}

TEST(Online, ACreatureArrivesOnceWhateverFails) {
    StandInService service;
    Player ann(service), ben(service);
    ben.LogIn("Ben");
    ann.LogIn("Ann");
    ann.Ask("gene load pntr 1 \"mirl coral\" new: crea 4 pntr 1 1 1 attr 192 born mvft 300 400");
    ann.Run(1002, "1+0");
    EXPECT_EQ(ann.Await("outs game \"unik\"", "Ben\n"), "Ben\n");
    // It arrives, but Ann doesn't learn of it before the line drops.
    service.mute = true;
    EXPECT_EQ(ann.Ask("rtar 4 0 0 outv net: expo \"WARP\" \"1+0\" outv totl 4 0 0"), "00\n");
    const std::string look = "pray refr outv pray coun \"WARP\"";
    EXPECT_EQ(ben.Await(look, "1\n"), "1\n");
    EXPECT_EQ(ann.CountFiles("ann/Warp Out"), 1);
    service.mute = false;
    service.DropLines();
    ann.Return();
    ben.Return();
    // She sends it again, and he drops the second one.
    EXPECT_TRUE(Await([&] { return ann.CountFiles("ann/Warp Out") == 0; }));
    EXPECT_EQ(ben.Ask(look), "1\n");
    EXPECT_EQ(ben.Ask("outs net: from pray fore \"WARP\" \"\""), "2+0\n");
    EXPECT_EQ(ben.Ask("outv pray impo pray fore \"WARP\" \"\" 1 0 outv totl 4 0 0"), "01\n");
}

// It comes back with its sender. What a friend has put into the folder of a world has none,
// whatever it is called.
TEST(Online, NobodyComesUnderAFalseName) {
    StandInService service;
    Player ann(service), ben(service);
    ben.LogIn("Ben");
    ann.LogIn("Ann");
    ann.Ask("gene load pntr 1 \"mirl coral\" new: crea 4 pntr 1 1 1 attr 192 born mvft 300 400");
    EXPECT_EQ(ann.Ask("rtar 4 0 0 outv net: expo \"WARP\" \"1+0\" outv totl 4 0 0"), "00\n");
    EXPECT_EQ(ben.Await("pray refr outv pray coun \"WARP\"", "1\n"), "1\n");
    EXPECT_EQ(ben.Ask("outv pray impo pray fore \"WARP\" \"\" 1 0 quit"), "0\n");
    EXPECT_EQ(ben.End(0), 0);
    const std::string porch = ben.Path("My Worlds/Startup/Porch/");
    const std::string file = std::filesystem::directory_iterator(porch)->path().filename();
    const std::string forged = file.substr(0, file.rfind('-')) + "-7+0.warp";
    ben.Write("My Worlds/Startup/Porch/" + forged, ben.Read("My Worlds/Startup/Porch/" + file));

    ben.Start();
    ben.Ask("net: pass \"Ben\" \"secret\" pray refr");
    const std::string sender = "outs net: from pray fore \"WARP\" \"\"";
    EXPECT_EQ(ben.Ask(sender), "");
    EXPECT_TRUE(std::filesystem::remove(ben.Path("My Vivarions/" + forged + ".creature")));
    EXPECT_EQ(ben.Ask("pray refr " + sender), "2+0\n");

    // It may also wait where nobody has logged in, with a list that says nothing of senders.
    ben.Ask("quit");
    EXPECT_EQ(ben.End(0), 0);
    const std::string list = ben.Read("ben/Warp In/received.txt");
    ben.Write("ben/Warp In/received.txt", list.substr(0, list.rfind(' ') + 1) + "\n");
    std::filesystem::create_directories(ben.Path("None/Warp In"));
    std::filesystem::rename(ben.Path("ben/Warp In/" + file), ben.Path("None/Warp In/" + file));
    ben.Start();
    EXPECT_EQ(ben.Ask("net: pass \"Ben\" \"secret\" pray refr " + sender), "2+0\n");
}

TEST(Online, ABackupBringsNobodyBackWhoHasLeft) {
    StandInService service;
    Player ann(service), ben(service);
    ben.StartAgain("save ");
    ben.LogIn("Ben");
    ann.Ask("gene load pntr 1 \"mirl coral\" new: crea 4 pntr 1 1 1 attr 192 born mvft 300 400");
    ann.StartAgain("save ");
    ann.LogIn("Ann");
    EXPECT_EQ(ann.Ask("rtar 4 0 0 outv net: expo \"WARP\" \"1+0\" outv totl 4 0 0"), "00\n");
    EXPECT_EQ(ben.Await("pray refr outv pray coun \"WARP\"", "1\n"), "1\n");
    EXPECT_TRUE(Await([&] { return ann.CountFiles("ann/Warp Out") == 0; }));
    ann.StartAgain("save ");
    ann.StartAgain("");
    ann.StartAgain("", true);
    EXPECT_EQ(ann.Ask("outs wnam outv game \"here at the start\" outv totl 4 0 0 outv totl 2 45 0"),
              "Startup002\n");

    // Ben's backup doesn't know of her, so that the file in which she came returns to his inbox.
    EXPECT_EQ(ben.Ask("outv pray impo pray fore \"WARP\" \"\" 1 0 save"), "0\n");
    EXPECT_TRUE(Await([&] { return ben.Has(ben.archive + ".bak"); }));
    EXPECT_EQ(ben.Ask("rtar 4 0 0 outv net: expo \"WARP\" \"2+0\""), "0\n");
    ben.StartAgain("", true);
    EXPECT_EQ(ben.Ask("outv totl 4 0 0"), "0\n");
    EXPECT_EQ(ben.CountFiles("ben/Warp In"), 0);
}

// In one place: either the backup has her, or the file in which she came waits for it.
TEST(Online, ABackupKeepsWhoHasComeHome) {
    const struct {
        const char* beforeRestart;  // while she is away
        const char* hereAndWaiting;
    } cases[] = {{nullptr, "10\n"}, {"", "10\n"}, {"save ", "01\n"}};
    for (const auto& [beforeRestart, hereAndWaiting] : cases) {
        StandInService service;
        Player ann(service), ben(service);
        ben.LogIn("Ben");
        ann.Ask(
            "gene load pntr 1 \"mirl coral\" new: crea 4 pntr 1 1 1 attr 192 born mvft 300 400");
        ann.StartAgain("save ");
        ann.LogIn("Ann");
        const auto send = [](Player& from, Player& to, const std::string& user) {
            EXPECT_EQ(from.Ask("rtar 4 0 0 outv net: expo \"WARP\" \"" + user + "\""), "0\n");
            EXPECT_EQ(to.Await("pray refr outv pray coun \"WARP\"", "1\n"), "1\n");
            EXPECT_EQ(to.Ask("outv pray impo pray fore \"WARP\" \"\" 1 0"), "0\n");
        };
        send(ann, ben, "1+0");
        if (beforeRestart) {
            ann.StartAgain(beforeRestart);
            ann.LogIn("Ann");
        }
        send(ben, ann, "2+0");
        ann.StartAgain("save ");
        ann.StartAgain("", true);
        ann.LogIn("Ann");
        EXPECT_EQ(ann.Ask("outv totl 4 0 0 pray refr outv pray coun \"WARP\""), hereAndWaiting);
    }
}

TEST(Online, AgentsSayWhomTheyWantToHear) {
    StandInService service;
    Player ann(service);
    ann.LogIn("Ann");
    for (const std::string user : {"2+0", "3+0"}) {
        ann.Run(1001, user);
        EXPECT_EQ(ann.Await("outs game \"friend\"", user + " off\n"), user + " off\n");
    }
    const struct {
        const char* script;
        const char* answer;
    } cases[] = {
        {"rtar 2 45 1 net: whod", "2 users in agent WWR\n2+0: targ \n3+0: targ \n"},
        {"rtar 2 45 2 net: whod", "2 users in agent WWR\n2+0: someone \n3+0: someone \n"},
        {"rtar 2 45 2 net: whof \"2+0\" net: whoz rtar 2 45 1 net: whof \"2+0\" net: whod",
         "1 users in agent WWR\n3+0: targ \n"},
        {"rtar 2 45 1 net: whoz net: whod", "0 users in agent WWR\n"},
        {"rtar 2 45 2 net: hear \"attic\" net: head",
         "2 channels\nattic: targ \ngarden: someone \n"},
    };
    for (const auto& [script, answer] : cases)
        EXPECT_EQ(ann.Ask(script), answer) << script;
    // Nobody wants to hear of Ben any more.
    ann.Ask("sets game \"friend\" \"\"");
    Player ben(service);
    ben.LogIn("Ben");
    EXPECT_EQ(ben.Ask("outv net: ulin \"1+0\""), "1\n");
    EXPECT_EQ(ann.Ask("outs game \"friend\""), "");
}

TEST(Online, AGiftIsSentAsSoonAsTheLinkStands) {
    StandInService service;
    Player ann(service), ben(service);
    EXPECT_EQ(ann.Ask("outv net: make 1 \"nothing\" \"2+0\" va00").substr(0, 1), "1");
    EXPECT_EQ(ann.Ask("outv net: make 1 \"pinwheel.txt\" \"Ben\" va00").substr(0, 25),
              "'Ben' is not a user's id ");
    EXPECT_EQ(ann.Ask("outv net: make 1 \"pinwheel.txt\" \"1+0\" va00"), "0\n");
    ben.LogIn("Ben");
    ann.LogIn("Ann");
    EXPECT_EQ(ben.Await("pray refr outs net: from \"Pinwheel\"", "2+0\n"), "2+0\n");
    std::filesystem::remove(ben.Path("Images/pinwheel.s32"));
    EXPECT_EQ(ben.Ask("outv pray injt \"Pinwheel\" 1 va00"), "0\n");
    EXPECT_TRUE(ben.Has("Images/pinwheel.s32"));
}

TEST(Online, WhatNobodyCanGetStaysWithItsSender) {
    StandInService service;
    Player ann(service);
    ann.LogIn("Ann");
    // It would not fit into a message.
    std::string noise(17 << 20, ' ');
    std::generate(noise.begin(), noise.end(), std::mt19937());
    ann.Write("Journal/noise", noise);
    ann.Write("Journal/large.txt", "\"en\" inline FILE \"noise\" \"noise\"");
    EXPECT_EQ(ann.Ask("outv net: make 1 \"large.txt\" \"1+0\" va00"), "1\n");
    // Nobody has this number.
    ann.Ask("gene load pntr 1 \"mirl coral\" new: crea 4 pntr 1 1 1 attr 192 born mvft 300 400");
    EXPECT_EQ(ann.Ask("rtar 4 0 0 outv net: expo \"WARP\" \"9+0\" outv totl 4 0 0"), "00\n");
    EXPECT_EQ(ann.Await("pray refr outs net: from pray fore \"WARP\" \"\"", "1+0\n"), "1+0\n");
    EXPECT_EQ(ann.Ask("outv pray impo pray fore \"WARP\" \"\" 1 0 outv totl 4 0 0"), "01\n");
}

TEST(Online, TheServiceHearsOfALifeOnceAndThenWhatIsNew) {
    StandInService service;
    Player ann(service);
    ann.LogIn("Ann");
    ann.Ask("gene load pntr 1 \"mirl coral\" new: crea 4 pntr 1 1 1 attr 192 born mvft 300 400");
    const std::string line = ann.Ask("rtar 4 0 0 outs gtos 0 setv va00 net: expo \"WARP\" \"2+0\"");
    const std::string moniker = line.substr(0, line.size() - 1);
    const auto await = [&](std::size_t count) {
        Await([&] { return service.GetHistories().size() == count; });
        return service.GetHistories();
    };
    const std::string start = std::string{char(moniker.size()), 0, 0, 0} + moniker;
    std::vector<std::string> records = await(1);
    ASSERT_EQ(records.size(), 1);
    EXPECT_EQ(records[0].substr(0, start.size() + 1), start + '\1');
    // It was made, born, and has left.
    EXPECT_EQ(records[0].substr(start.size() + 21, 4), std::string("\3\0\0\0", 4));

    // A name is told with the next event, or alone. So is what somebody writes about an event.
    ann.Ask("hist name \"" + moniker + "\" \"Fern\" hist evnt \"" + moniker + "\" 9 \"\" \"\"");
    records = await(2);
    ASSERT_EQ(records.size(), 2);
    EXPECT_EQ(records[1].substr(0, start.size() + 5), start + std::string("\0\1\0\0\0", 5));
    EXPECT_TRUE(records[1].ends_with(std::string("\4\0\0\0Fern\0\0\0\0", 12)));
    ann.Ask("hist name \"" + moniker + "\" \"Moss\"");
    ASSERT_EQ(await(3).size(), 3);
    ann.Ask("hist utxt \"" + moniker + "\" 1 \"hello\"");
    records = await(4);
    ASSERT_EQ(records.size(), 4);
    const std::string noEvents = start + std::string(5, '\0');
    EXPECT_EQ(records[2], noEvents + std::string("\4\0\0\0Moss\0\0\0\0", 12));
    EXPECT_EQ(records[3], noEvents + std::string("\0\0\0\0\1\0\0\0\5\0\0\0hello\1\0\0\0", 21));

    // The service takes 64 KiB at once.
    ann.Ask("inst setv va00 0 loop addv va00 1 hist evnt \"" + moniker +
            "\" 9 \"\" \"\" untl va00 eq 1000");
    records = await(6);
    ASSERT_EQ(records.size(), 6);
    const auto countEvents = [&](const std::string& record) {
        return std::uint8_t(record[start.size() + 1]) + 256 * record[start.size() + 2];
    };
    EXPECT_EQ(countEvents(records[4]) + countEvents(records[5]), 1000);
}

TEST(Online, AWorldRemembersItsUser) {
    StandInService service;
    Player ann(service);
    ann.Ask("setv game \"engine_dodurovid_save_passwords\" 1");
    ann.LogIn("Ann");
    ann.Run(1001, "2+0");
    EXPECT_EQ(ann.Await("outs game \"friend\"", "2+0 off\n"), "2+0 off\n");
    ann.Ask("save");
    ann.Ask("quit");
    EXPECT_EQ(ann.End(0), 0);
    ann.Start();
    EXPECT_EQ(
        ann.Ask("outs net: pass outs net: user outv net: line rtar 2 45 1 net: whod net: head"),
        "Ann1+001 users in agent WWR\n2+0: targ \n1 channels\ngarden: targ \n");
    ann.Run(1000);
    // The friend's event may end the script that waits for the line.
    EXPECT_EQ(ann.Await("outv net: line", "1\n"), "1\n");
}

TEST(Online, AServiceThatNeverAnswersHoldsUpNothing) {
    StandInService service;
    Player ann(service);
    service.stalled = true;
    ann.Ask("net: pass \"Ann\" \"secret\"");
    const auto start = std::chrono::steady_clock::now();
    ann.Run(1000);
    EXPECT_TRUE(Await([&] { return service.CountLogins() == 1; }));
    EXPECT_EQ(ann.Ask("outv game \"erra\" outv net: line"), "-10\n");
    EXPECT_EQ(ann.Ask("rtar 2 45 2 net: whon \"2+0\"").substr(0, 24), "This command has to wait")
        << "nobody knows yet whether he is online";
    EXPECT_EQ(ann.End(SIGTERM), 0);
    // Whoever waits for the answer to a login does so for half a minute.
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(30));
}

TEST(Online, PasswordsAreKeptSealed) {
    StandInService service;
    Player ann(service);
    ann.Write("password.cfg", "\"Password Old\" \"clearly\"\n");
    ann.Ask("setv game \"engine_dodurovid_save_passwords\" 1 net: pass \"Ann\" \"secret\"");
    ann.Ask("net: pass \"Old\" \"\"");
    const std::string saved = ann.Read("password.cfg");
    EXPECT_NE(saved.find("Password Ann"), saved.npos);
    EXPECT_EQ(saved.find("secret"), saved.npos);
    EXPECT_EQ(saved.find("clearly"), saved.npos);
    for (const char* file : {"password.cfg", "password.key"}) {
        EXPECT_EQ(std::filesystem::status(ann.Path(file)).permissions(),
                  std::filesystem::perms::owner_read | std::filesystem::perms::owner_write)
            << file;
    }
    // The first login tells the service the password, the second must give the same.
    ann.LogIn("Ann");
    ann.Ask("net: line 0 net: pass \"Ann\" \"\"");
    ann.Run(1000);
    EXPECT_EQ(ann.Await("outv game \"erra\"", "1\n"), "1\n");
    EXPECT_EQ(ann.Ask("net: line 0 net: pass \"\" \"\" net: line 1").substr(0, 10), "Set a user");
}
