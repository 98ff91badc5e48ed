#pragma once

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>

// Runs a part of a test in a copy of this process, for what would leave the program in another
// state than it was.
template <class Life>
void InProcessOfItsOwn(Life life) {
    const pid_t child = fork();
    if (child == 0) {
        life();
        std::fflush(nullptr);
        _exit(testing::Test::HasFailure() ? 1 : 0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(0, status);
}
