// The command that builds and starts the game, with nothing to build.

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>

#include "support/places.h"
#include "support/temporary_folder.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

class Play : public testing::TestWithParam<bool> {};

}  // namespace

// Also where the first versions have laid the game, which listed only its scripts.
INSTANTIATE_TEST_SUITE_P(AfterAFirstVersion, Play, testing::Bool());

TEST_P(Play, LaysOfTheGameWhatItsVersionHasChanged) {
    const TemporaryFolder folder;
    fs::copy_file(SourceFolder() + "/play", folder.Path("play"));
    for (const char* program : {"tools/setup", "tools/build", "build/release/vivarions"}) {
        folder.Write(program, "#!/bin/sh\n");
        fs::permissions(folder.Path(program), fs::perms(0755));
    }
    const auto start = [&] {
        EXPECT_EQ(0, std::system((folder.Path("play") + " >" + folder.Path("output")).c_str()));
    };
    const auto longAgo = fs::file_time_type::clock::now() - 2h;
    for (const char* file : {"Images/ball.c16", "Images/hand.c16", "Images/sky.c16",
                             "Bootstrap/1 room/room.vxs", "Bootstrap/1 room/toys.vxs",
                             "Bootstrap/gone.vxs", "Bootstrap/gone too.vxs", "user.cfg"}) {
        const std::string path = std::string("content/starter/") + file;
        folder.Write(path, "FullScreen 0");
        fs::last_write_time(folder.Path(path), longAgo);
    }
    start();
    if (GetParam()) {
        fs::remove(folder.Path("play-data/.laid"));
        folder.Write("play-data/.scripts",
                     "./1 room/room.vxs\n./1 room/toys.vxs\n./gone.vxs\n./gone too.vxs\n");
        fs::last_write_time(folder.Path("play-data/.scripts"), longAgo + 1h);
    }
    // A gift, an author and a player change them, and so does a newer version of the game.
    folder.Write("play-data/Images/ball.c16", "gift");
    fs::remove(folder.Path("play-data/Images/hand.c16"));
    for (const char* file : {"1 room/room.vxs", "1 room/toys.vxs", "gone too.vxs", "own.vxs"})
        folder.Write(std::string("play-data/Bootstrap/") + file, "own");
    folder.Write("play-data/user.cfg", "FullScreen 1");
    folder.Write("content/starter/Bootstrap/1 room/room.vxs", "newer");
    folder.Write("content/starter/Images/sky.c16", "newer");
    fs::last_write_time(folder.Path("content/starter/Images/sky.c16"), longAgo);  // as when packed
    for (const char* file : {"gone.vxs", "gone too.vxs"})
        fs::remove(folder.Path(std::string("content/starter/Bootstrap/") + file));
    start();
    const struct {
        const char* file;
        const char* content;
    } rows[] = {{"Images/ball.c16", "gift"},
                {"Images/hand.c16", "FullScreen 0"},
                {"Images/sky.c16", "newer"},
                {"Images/sky.c16~", ""},
                {"Bootstrap/1 room/room.vxs", "newer"},
                {"Bootstrap/1 room/room.vxs~", "own"},
                {"Bootstrap/1 room/toys.vxs", "own"},
                {"Bootstrap/own.vxs", "own"},
                {"Bootstrap/gone.vxs", ""},
                {"Bootstrap/gone.vxs~", ""},
                {"Bootstrap/gone too.vxs", ""},
                {"Bootstrap/gone too.vxs~", "own"},
                {"user.cfg", "FullScreen 1\nSplitDirectory 0\n"}};
    for (const auto& row : rows)
        EXPECT_EQ(row.content, folder.Read(std::string("play-data/") + row.file)) << row.file;
}
