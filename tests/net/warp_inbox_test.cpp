#include "net/game/warp_inbox.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "pray/pray_file.h"
#include "support/failing_calls.h"
#include "support/temporary_folder.h"

namespace {

const std::string creature = "PRAYGLST and so on";

int CountFiles(const TemporaryFolder& folder) {
    int count = 0;
    for (const auto& file : std::filesystem::directory_iterator(folder.Path()))
        count += file.path().extension() == ".warp";
    return count;
}

// Stores it in a process of its own, in which one call fails. True when it says that it has.
bool StoreWithFailure(const TemporaryFolder& folder, int call, FailingCall::Kind kind,
                      bool& reached) {
    const pid_t child = fork();
    if (child == 0) {
        WarpInbox inbox(folder.Path() + "/");
        FailingCall::Arm(call, kind);
        const bool stored = inbox.Store({1, 0}, creature);
        FailingCall::Disarm();
        _exit(1 + stored + 2 * !FailingCall::WasReached());
    }
    int status = 0;
    waitpid(child, &status, 0);
    const int code = WEXITSTATUS(status);
    reached = code < 3;
    return code == 2 || code == 4;
}

}  // namespace

// The service sends a creature until it hears that it was stored, and once more if it doesn't hear
// that. In between the game lets it in, and takes the file away.
TEST(Inbox, HasACreatureOnceWhateverFails) {
    for (const auto kind : {FailingCall::Kind::refused, FailingCall::Kind::killed}) {
        bool reached = true;
        for (int call = 1; reached; ++call) {
            const TemporaryFolder folder;
            const bool stored = StoreWithFailure(folder, call, kind, reached);
            WarpInbox inbox(folder.Path() + "/");
            EXPECT_TRUE(!stored || CountFiles(folder) == 1) << call;
            EXPECT_TRUE(inbox.Store({1, 0}, creature));
            EXPECT_EQ(CountFiles(folder), 1) << call;
            for (const auto& file : std::filesystem::directory_iterator(folder.Path()))
                if (file.path().extension() == ".warp") std::filesystem::remove(file);
            EXPECT_TRUE(WarpInbox(folder.Path() + "/").Store({1, 0}, creature));
            EXPECT_EQ(CountFiles(folder), 0) << call;
        }
    }
    const TemporaryFolder folder;
    WarpInbox inbox(folder.Path() + "/");
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(inbox.Store({1, 0}, "PRAYAGNT and so on"));
    EXPECT_EQ(CountFiles(folder), 2) << "an agent may come as often as it likes";
}

// His broken files take room as well: nobody else removes them.
TEST(Inbox, HasRoomForOthersWhateverOneSends) {
    const TemporaryFolder folder;
    const std::string large = "1T1-1+0.warp.detected_broken";
    folder.Write(large, "");
    std::filesystem::resize_file(folder.Path(large), 1 << 30);
    WarpInbox inbox(folder.Path() + "/");
    EXPECT_FALSE(inbox.Store({1, 0}, creature));
    EXPECT_TRUE(inbox.Store({11, 0}, creature));
    std::filesystem::remove(folder.Path(large));
    EXPECT_TRUE(inbox.Store({1, 0}, creature + "!"));

    std::string zeros = "PRAY";
    const std::string chunk = PackPrayChunk("zeros", "ABCD", std::string(64 << 20, '\0'));
    for (int count = 0; count < 4; ++count)
        zeros += chunk;
    folder.Write("1T2-1+0.warp", zeros);
    EXPECT_FALSE(inbox.Store({1, 0}, creature + "?")) << "it is small only as long as it is packed";
}
