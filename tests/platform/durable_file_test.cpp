#include "platform/durable_file.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>

#include "platform/paths.h"
#include "platform/system_files.h"
#include "support/failing_calls.h"
#include "support/temporary_folder.h"

namespace {

TEST(DurableFile, ReplacesTheWholeFileAndKeepsWhoMayReadIt) {
    const TemporaryFolder folder;
    folder.Write("Password.cfg", "a much longer old text");
    chmod(folder.Path("Password.cfg").c_str(), 0600);
    ASSERT_TRUE(ReplaceFile(folder.Path("password.cfg"), "new"));
    EXPECT_EQ(folder.Read("Password.cfg"), "new");
    struct stat status;
    ASSERT_EQ(stat(folder.Path("Password.cfg").c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);
    EXPECT_FALSE(folder.Has("Password.cfg.tmp"));
}

TEST(DurableFile, LeavesTheOldFileWithoutACommit) {
    const TemporaryFolder folder;
    folder.Write("a", "old");
    {
        DurableFile file(folder.Path("a"));
        EXPECT_TRUE(file.Write("new"));
    }
    EXPECT_EQ(folder.Read("a"), "old");
    EXPECT_FALSE(folder.Has("a.tmp"));
    EXPECT_FALSE(ReplaceFile(folder.Path("missing/a"), "new"));
}

// A friend's archive may bring a second name for what the player has, or a link to it.
TEST(DurableFile, WhoWritesInPlaceLeavesOthersAsTheyAre) {
    const TemporaryFolder folder;
    const std::filesystem::path name = folder.Path("name"), own = folder.Path("own");
    const std::pair<std::function<bool()>, const char*> writers[] = {
        {[&] { return bool(OpenOutput(name) << "new"); }, "new"},
        {[&] { return bool(OpenOutput(name, std::ios::app) << "new"); }, "oldnew"},
        {[&] { return AppendToFile(name.string(), "new"); }, "oldnew"},
        {[&] { return std::fclose(OpenFile(name.string(), "w")) == 0; }, ""},
    };
    folder.Write("own", "old");
    for (const bool isLink : {false, true}) {
        for (const auto& [write, expected] : writers) {
            std::filesystem::remove(name);
            isLink ? create_symlink(own, name) : create_hard_link(own, name);
            EXPECT_TRUE(write());
            EXPECT_EQ(folder.Read("name"), expected);
            EXPECT_EQ(folder.Read("own"), "old");
        }
    }
    folder.Write("huge", "");
    std::filesystem::resize_file(folder.Path("huge"), mostInPlace + 1);
    const std::function<void()> useless[] = {
        [&] { create_symlink(folder.Path("none"), name); },
        [&] { create_hard_link(folder.Path("huge"), name); },
        [&] { mkfifo(name.c_str(), 0600); },
    };
    for (const auto& lead : useless) {
        std::filesystem::remove(name);
        lead();
        EXPECT_TRUE(AppendToFile(name.string(), "new"));
        EXPECT_EQ(folder.Read("name"), "new");
    }
    EXPECT_FALSE(folder.Has("none"));
    // A player may have set these up.
    std::filesystem::create_symlink("/dev/null", folder.Path("nowhere"));
    for (const std::string& target : {folder.Path(), folder.Path("nowhere"),
                                      std::string("/dev/null"), std::string("/dev/stderr")}) {
        std::filesystem::remove(name);
        create_symlink(std::filesystem::path(target), name);
        OpenOutput(name, std::ios::app) << "new";  // the log of the tests is behind one of them
        EXPECT_EQ(read_symlink(name), target);
    }
}

TEST(DurableFile, OnlyFilesAreRead) {
    const TemporaryFolder folder;
    const std::string pipe = folder.Path("pipe");
    mkfifo(pipe.c_str(), 0600);
    std::string content;
    for (const std::string& name : {pipe, folder.Path(), std::string("/dev/zero")}) {
        EXPECT_FALSE(ReadWholeFile(name, content) || OpenInput(name) || OpenFile(name, "rb"));
    }
    EXPECT_TRUE(ReadWholeFile("/dev/null", content));
}

TEST(DurableFile, ServesDisksOfOtherSystems) {
    const TemporaryFolder folder;
    folder.Write("a", "old");
    folder.Write("private", "old");
    chmod(folder.Path("private").c_str(), 0600);
    FailingCall::RefuseLinksAndRights(true);
    EXPECT_TRUE(ReplaceFile(folder.Path("a"), "new"));
    EXPECT_TRUE(KeepUnderSecondName(folder.Path("a"), folder.Path("b")));
    // What only its owner may read isn't shown to others.
    EXPECT_FALSE(ReplaceFile(folder.Path("private"), "new"));
    EXPECT_FALSE(KeepUnderSecondName(folder.Path("private"), folder.Path("c")));
    FailingCall::RefuseLinksAndRights(false);
    EXPECT_EQ(folder.Read("a") + folder.Read("b") + folder.Read("private"), "newnewold");
    EXPECT_FALSE(folder.Has("c"));
}

// A limit on the size of files fails a write in its middle, as a full disk does.
TEST(DurableFile, LeavesTheOldFileWhenTheDiskIsFull) {
    const TemporaryFolder folder;
    folder.Write("a", "old");
    const pid_t child = fork();
    if (child == 0) {
        signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{1000, 1000};
        setrlimit(RLIMIT_FSIZE, &limit);
        _exit(ReplaceFile(folder.Path("a"), std::string(5000, 'x')) ? 1 : 0);
    }
    int status = 0;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == 0);
    EXPECT_EQ(folder.Read("a"), "old");
    EXPECT_FALSE(folder.Has("a.tmp"));
}

TEST(DurableFile, LeavesTheOldFileOrTheNewOneWhenKilled) {
    const TemporaryFolder folder;
    const std::string texts[] = {std::string(200'000, 'a'), std::string(300'000, 'b')};
    folder.Write("a", texts[0]);
    for (int round = 0; round < 30; ++round) {
        const pid_t child = fork();
        if (child == 0) {
            for (int i = 0;; ++i)
                ReplaceFile(folder.Path("a"), texts[i % 2]);
        }
        usleep(static_cast<useconds_t>(500 + round * 397));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        const std::string found = folder.Read("a");
        ASSERT_TRUE(found == texts[0] || found == texts[1]) << found.size();
    }
}

}  // namespace
