/*
 * Sends whole requests to RunRequest and checks the code and text that come back, for scripts that
 * run, scripts that are installed, messages to the player and answers that are too long. The first
 * line of a request decides what happens to the rest.
 */
#include "script/request.h"

#include <gtest/gtest.h>

#include "foundation/catalogue.h"
#include "script/scriptorium.h"
#include "support/game_folder.h"
#include "world/world.h"

TEST(Request, DoesWhatItsFirstLineSays) {
    World world;
    const struct {
        // One row has a nul inside, so it is built with an explicit length of 22; what stands
        // behind the nul is not run.
        std::string request;
        int code;
        std::string answer;
    } rows[] = {
        {"execute\noutv 1", 0, "1"},
        {"iscr\r\noutv 2", 0, "2"},
        {"execute\routv 3", 0, "3"},
        {"execute with more words\noutv 4", 0, "4"},
        {std::string("execute\noutv 5\0outv 6", 22), 0, "5"},
        {"execute", 0, ""},
        {"EXECUTE\noutv 1", 0, ""},
        {" execute\noutv 1", 0, ""},
        {"", 0, ""},
        // What was written before an error is dropped.
        {"execute\noutv 1 divv va00 0", 1, "Division by zero [outv 1 {@}divv va00 0]"},
    };
    for (const auto& row : rows) {
        const RequestAnswer answer = RunRequest(row.request);
        EXPECT_EQ(answer.code, row.code) << row.request;
        EXPECT_EQ(answer.text, row.answer) << row.request;
    }
    EXPECT_EQ(RunRequest("execute\noutv 1 outx 2").code, 1);
}

// Nobody looks at the game's window while he waits for an answer.
TEST(Request, TellsWhatTheGameWouldHaveShown) {
    const GameFolder game;
    World world;
    const RequestAnswer answer =
        RunRequest("execute\nouts \"before \" load \"../x\" outs \"after\"");
    EXPECT_EQ(answer.code, 1);
    // The refused load doesn't end the script, so both texts are there. The message follows on a
    // line of its own, and the code is 1 all the same.
    EXPECT_EQ(answer.text, "before after\n" + Catalogue::Instance().Get("archive_error", 4) + "\n");
}

TEST(Request, InstallsScripts) {
    World world;
    EXPECT_EQ(RunRequest("scrp 2 13 1000 9\noutv 1").code, 0);
    EXPECT_TRUE(Scriptorium::Current()->Lookup({2, 13, 1000, 9}));
    // A header with three numbers is refused, as is code that doesn't compile.
    EXPECT_EQ(RunRequest("scrp 2 13 1000\noutv 1").code, 1);
    EXPECT_EQ(RunRequest("scrp 2 13 1000 10\noutv").code, 1);
    EXPECT_FALSE(Scriptorium::Current()->Lookup({2, 13, 1000, 10}));
}

TEST(Request, RefusesAnswersThatNoToolCanTake) {
    // Sixteen characters doubled 16 times make 1048576, and writing them 17 times makes 17825792,
    // more than the limit of 16777215.
    const RequestAnswer answer = RunRequest(
        "execute\nsets va00 \"0123456789abcdef\" reps 16 adds va00 va00 repe reps 17 outs va00 "
        "repe");
    EXPECT_EQ(answer.code, 1);
    EXPECT_EQ(answer.text, "Error: response exceeded the 16777215 byte interface buffer");
}
