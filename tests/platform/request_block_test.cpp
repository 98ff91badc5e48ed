#include "platform/request_block.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <cstring>
#include <thread>
#include <vector>

namespace {

std::string OwnName() {
    return "request_block_test_" + std::to_string(ProcessNumber());
}

}  // namespace

TEST(RequestBlock, BelongsToOneEngineAndGoesWithIt) {
    const std::string game = OwnName() + "/with a slash";
    RequestBlock engine, second, tool;
    EXPECT_FALSE(tool.Open(game));
    ASSERT_TRUE(engine.Create(game));
    EXPECT_FALSE(second.Create(game));
    ASSERT_TRUE(tool.Open(game));
    EXPECT_EQ(0, std::string(tool.GetHeader().magic, 4).compare("k7q@"));
    EXPECT_EQ(ProcessNumber(), tool.GetHeader().process);
    EXPECT_EQ(0x1000000u, tool.GetHeader().textSize);

    // The mutex is free, and free once only.
    EXPECT_TRUE(tool.mutex.Take(0));
    EXPECT_FALSE(tool.mutex.Take(0));
    tool.request.Send();
    tool.request.Send();
    EXPECT_TRUE(engine.request.Take(0));
    EXPECT_FALSE(engine.request.Take(0));

    EXPECT_TRUE(tool.memory.OwnerLives());
    engine.Close();
    EXPECT_FALSE(tool.memory.OwnerLives());
    EXPECT_FALSE(SharedMemory::Exists(game + "_mem"));
}

// A vexo may be killed at any moment, and leaves an answer that isn't meant for the next one.
TEST(RequestBlock, GivesNobodyTheAnswerOfAnother) {
    const std::string game = OwnName();
    RequestBlock engine;
    ASSERT_TRUE(engine.Create(game));
    enum Moment { sent, running, answered };
    for (const Moment moment : {sent, running, answered}) {
        std::optional<RequestBlock::Request> first;
        RequestBlock killed, next;
        ASSERT_TRUE(killed.Open(game) && killed.SendRequest("first"));
        if (moment != sent) first = engine.TakeRequest();
        if (moment == answered) engine.Answer(*first, 0, "late");
        killed.Close();

        ASSERT_TRUE(next.Open(game) && next.SendRequest("second"));
        if (moment == running) engine.Answer(*first, 0, "late");
        const auto second = engine.TakeRequest();
        ASSERT_TRUE(second);
        EXPECT_EQ("second", second->text);
        engine.Answer(*second, 1, "in time");
        std::string answer;
        EXPECT_EQ(1, next.WaitForAnswer(answer));
        EXPECT_EQ("in time", answer);
    }

    // Other tools know nothing of all that.
    RequestBlock other;
    ASSERT_TRUE(other.Open(game) && other.mutex.Take(0));
    other.result.Take(0);
    std::strcpy(other.GetText(), "third");
    const auto third = engine.TakeRequest();
    ASSERT_TRUE(third);
    engine.Answer(*third, 0, "third answer");
    EXPECT_TRUE(other.result.Take(0));
    EXPECT_STREQ("third answer", other.GetText());
    EXPECT_EQ(13, other.GetHeader().length);
}

TEST(RequestBlock, TakesGamesOfAnyName) {
    const std::string game(400, 'x');
    RequestBlock engine, tool;
    EXPECT_TRUE(engine.Create(OwnName() + game));
    EXPECT_TRUE(tool.Open(OwnName() + game));
}

// Nobody can use or remove what another user has, be it left over from a crash.
TEST(RequestBlock, ServesEachUserOfTheMachine) {
    if (UserNumber() != 0) GTEST_SKIP() << "Only root can be two users.";
    const std::string game = OwnName();
    RequestBlock others;
    ASSERT_TRUE(others.Create(game));
    const pid_t child = fork();
    if (child == 0) {
        if (seteuid(12345) != 0) _exit(1);
        RequestBlock engine, second, tool;
        const bool isServed = !tool.Open(game) && engine.Create(game) && !second.Create(game) &&
                              tool.Open(game) && tool.GetHeader().process == ProcessNumber();
        engine.Close();
        _exit(isServed ? 0 : 2);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
}

// Each of them removes what it takes for a left-over.
TEST(RequestBlock, CanBeMadeWhileToolsLookForIt) {
    const std::string game = OwnName();
    std::atomic<bool> isOver = false;
    std::vector<std::thread> tools;
    for (int i = 0; i < 8; ++i) {
        tools.emplace_back([&] {
            while (!isOver)
                RequestBlock().Open(game);
        });
    }
    int made = 0;
    for (int i = 0; i < 20; ++i)
        made += RequestBlock().Create(game);
    isOver = true;
    for (std::thread& tool : tools)
        tool.join();
    EXPECT_EQ(made, 20);
}

// By the next vexo or the next engine. Who still waits for the dead one must not take another for
// it.
TEST(RequestBlock, IsRemovedAfterItsEngineWasKilled) {
    const std::string game = OwnName();
    for (const bool startsAgain : {false, true}) {
        int ready[2];
        ASSERT_EQ(0, pipe(ready));
        const pid_t child = fork();
        if (child == 0) {
            RequestBlock engine;
            const char made = engine.Create(game);
            if (write(ready[1], &made, 1) == 1) pause();
            _exit(1);
        }
        char made = 0;
        ASSERT_EQ(1, read(ready[0], &made, 1));
        ASSERT_TRUE(made);
        RequestBlock waiting;
        EXPECT_TRUE(waiting.Open(game));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        EXPECT_TRUE(SharedMemory::Exists(game + "_mem"));
        RequestBlock next;
        EXPECT_EQ(startsAgain ? next.Create(game) : next.Open(game), startsAgain);
        EXPECT_FALSE(waiting.memory.OwnerLives());
        EXPECT_EQ(SharedMemory::Exists(game + "_mem"), startsAgain);
    }
}
