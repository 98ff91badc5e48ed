#include "platform/request_block.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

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

TEST(RequestBlock, IsRemovedAfterItsEngineWasKilled) {
    const std::string game = OwnName();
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
    RequestBlock tool;
    EXPECT_TRUE(tool.Open(game));
    tool.Close();
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    EXPECT_TRUE(SharedMemory::Exists(game + "_mem"));
    EXPECT_FALSE(tool.Open(game));
    EXPECT_FALSE(SharedMemory::Exists(game + "_mem"));

    RequestBlock next;
    EXPECT_TRUE(next.Create(game));
}
