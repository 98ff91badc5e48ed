#include "platform/process.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

// It would keep the locks of the game, and so the next one from starting.
TEST(DialogScope, EndsTheDialogOfAGameThatWasKilled) {
    int ends[2];
    ASSERT_EQ(0, pipe(ends));
    const pid_t game = fork();
    if (game == 0) {
        const DialogScope scope;
        if (fork() == 0 && write(ends[1], "", 1) == 1) alarm(20);
        pause();
        _exit(0);
    }
    char shown = 0;
    ASSERT_EQ(1, read(ends[0], &shown, 1));
    close(ends[1]);
    kill(game, SIGKILL);
    waitpid(game, nullptr, 0);
    pollfd dialog{ends[0], POLLIN, 0};
    EXPECT_EQ(1, poll(&dialog, 1, 10'000));
    close(ends[0]);
}
