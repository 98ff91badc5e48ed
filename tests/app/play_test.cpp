// The command that builds and starts the game, with nothing to build.

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>

#include "support/places.h"
#include "support/temporary_folder.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

class Play : public testing::Test {
protected:
    Play() {
        for (const char* program : {"tools/setup", "tools/build", "build/release/vivarions"})
            WriteProgram(program, "");
        for (const char* program : {"play", "tools/lay"})
            fs::copy_file(SourceFolder() + "/" + program, folder.Path(program));
    }
    void WriteProgram(const std::string& name, const std::string& script) const {
        folder.Write(name, "#!/bin/sh\n" + script);
        fs::permissions(folder.Path(name), fs::perms(0755));
    }
    bool Start() const {
        const std::string command = folder.Path("play") + " >" + folder.Path("output") + " 2>&1";
        return std::system(command.c_str()) == 0;
    }

    const TemporaryFolder folder;
};

}  // namespace

TEST_F(Play, LaysOfTheGameWhatItsVersionHasChanged) {
    const auto longAgo = fs::file_time_type::clock::now() - 2h;
    for (const char* file :
         {"Images/ball.c16", "Images/hand.c16", "Images/sky.c16", "Bootstrap/1 room/room.vxs",
          "Bootstrap/1 room/toys.vxs", "Bootstrap/1 room/eggs.vxs", "Bootstrap/gone.vxs",
          "Bootstrap/gone too.vxs", "machine.cfg", "user.cfg"}) {
        const std::string path = std::string("content/starter/") + file;
        folder.Write(path, "FullScreen 0");
        fs::last_write_time(folder.Path(path), longAgo);
    }
    EXPECT_TRUE(Start());
    folder.Write("play-data/.laid", folder.Read("play-data/.laid") + "1 2");  // damaged
    // A gift, an author and a player change them, and so does a newer version of the game.
    folder.Write("play-data/Images/ball.c16", "gift");
    fs::remove(folder.Path("play-data/Images/hand.c16"));
    for (const char* file : {"1 room/room.vxs", "1 room/toys.vxs", "gone too.vxs", "own.vxs"})
        folder.Write(std::string("play-data/Bootstrap/") + file, "own");
    folder.Write("play-data/Bootstrap/1 room/eggs.vxs", "");  // does without it
    folder.Write("play-data/user.cfg", "FullScreen 1");
    folder.Write("play-data/machine.cfg", "");  // as a full disk has left it
    folder.Write("content/starter/Bootstrap/1 room/room.vxs", "newer");
    folder.Write("content/starter/Images/sky.c16", "newer");
    fs::last_write_time(folder.Path("content/starter/Images/sky.c16"), longAgo);  // as when packed
    for (const char* file : {"gone.vxs", "gone too.vxs"})
        fs::remove(folder.Path(std::string("content/starter/Bootstrap/") + file));
    EXPECT_TRUE(Start());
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
                {"Bootstrap/1 room/eggs.vxs", ""},
                {"Bootstrap/own.vxs", "own"},
                {"Bootstrap/gone.vxs", ""},
                {"Bootstrap/gone.vxs~", ""},
                {"Bootstrap/gone too.vxs", ""},
                {"Bootstrap/gone too.vxs~", "own"},
                {"machine.cfg", "FullScreen 0"},
                {"user.cfg", "FullScreen 1\nSplitDirectory 0\n"}};
    for (const auto& row : rows)
        EXPECT_EQ(row.content, folder.Read(std::string("play-data/") + row.file)) << row.file;
    EXPECT_NE(std::string::npos,
              folder.Read("output").find("play-data/Bootstrap/1 room/room.vxs~"));
}

TEST_F(Play, KeepsWorldsOnAnotherDisk) {
    folder.Write("content/starter/user.cfg", "");
    folder.Write("disk/data/file", "");
    fs::create_directory_symlink("disk/data", folder.Path("play-data"));
    EXPECT_TRUE(Start());
}

TEST_F(Play, StartsTheGameAsItWasWhenItCannotBeBuilt) {
    folder.Write("content/starter/user.cfg", "");
    for (const bool isLaid : {false, true}) {
        WriteProgram("tools/build", "exit 1");
        EXPECT_EQ(isLaid, Start());
        WriteProgram("tools/build", "");
        EXPECT_TRUE(Start());
    }
}

TEST_F(Play, TellsThatItWaitsForAnotherStart) {
    folder.Write("content/starter/user.cfg", "");
    // What outlives the build, as a compiler cache's server does, isn't waited for.
    for (const bool isWaiting : {false, true}) {
        WriteProgram(isWaiting ? "tools/setup" : "tools/build",
                     "for i in $(seq 100); do grep -q Another output && break; sleep 0.1; done &");
        EXPECT_TRUE(Start());
        EXPECT_TRUE(Start());
        EXPECT_EQ(isWaiting, folder.Read("output").find("Another") != std::string::npos);
    }
}

TEST_F(Play, EndsWhenItIsInterruptedWhileAToolEndsWell) {
    WriteProgram("tools/lay", "mkdir play-data; kill -INT $PPID");
    EXPECT_FALSE(Start());
}

// What a power cut has emptied is no program, and nothing was written after now.
TEST_F(Play, BuildsAnewWhatOnlyLooksFinished) {
    fs::copy_file(SourceFolder() + "/tools/build", folder.Path("tools/build"),
                  fs::copy_options::overwrite_existing);
    WriteProgram("bin/cmake", "");
    folder.Write("build/release/vivarions", "");
    folder.Write("src/main.cpp", "source");
    folder.Write("play-data/world", "player's");
    const auto now = fs::file_time_type::clock::now();
    for (const char* file : {"src/main.cpp", "play-data/world"})
        fs::last_write_time(folder.Path(file), now + 2h);
    EXPECT_EQ(0, std::system(("cd " + folder.Path("") + " && PATH=" + folder.Path("bin") +
                              ":$PATH tools/build release")
                                 .c_str()));
    EXPECT_FALSE(fs::exists(folder.Path("build/release/vivarions")));
    EXPECT_LT(fs::last_write_time(folder.Path("src/main.cpp")), now + 1h);
    EXPECT_GT(fs::last_write_time(folder.Path("play-data/world")), now + 1h);
}
