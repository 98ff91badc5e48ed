#include "pray/install/pending_updates.h"

#include <gtest/gtest.h>

#include "pray/install/newer_versions.h"
#include "support/game_folder.h"

namespace {

constexpr const char* folder = "Journal/Pending Asset Updates/";

class PendingUpdates : public testing::Test {
protected:
    PendingUpdates() { PendingAssetUpdates::deferredTargets.clear(); }

    std::size_t CountWaitingFiles() const {
        std::size_t count = 0;
        for ([[maybe_unused]] const auto& file :
             std::filesystem::directory_iterator(game.Path(folder)))
            ++count;
        return count;
    }
    void WriteManifest(const std::string& lines) const {
        game.Write(folder + std::string("pending.manifest"), lines);
    }

    const GameFolder game;
};

constexpr const char* firstLine = "k7q pending asset updates 1\n";

TEST_F(PendingUpdates, WaitForTheNextStart) {
    game.Write("Images/a.bmp", "old");
    constexpr auto all = std::filesystem::perms(0666);
    std::filesystem::permissions(game.Path("Images/a.bmp"), all);
    ASSERT_TRUE(PendingAssetUpdates::Defer({{"Images/a.bmp", "newer"}}));
    ASSERT_TRUE(PendingAssetUpdates::Defer({{"Images/a.bmp", "new"}, {"Images/a.hed", "head"}}));
    ASSERT_TRUE(PendingAssetUpdates::Defer({{"Sounds/b.wav", "sound"}}));
    EXPECT_EQ(CountWaitingFiles(), 4u) << "the first one is superseded";
    EXPECT_EQ(PendingAssetUpdates::deferredTargets.size(), 3u);
    EXPECT_EQ(game.Read("Images/a.bmp"), "old");
    game.Write(folder + std::string("tmp1.rollback"), "left by a crash");
    PendingAssetUpdates::ApplyAtStartup();
    EXPECT_EQ(game.Read("Images/a.bmp"), "new");
    EXPECT_EQ(std::filesystem::status(game.Path("Images/a.bmp")).permissions(), all);
    EXPECT_EQ(game.Read("Images/a.hed"), "head");
    EXPECT_EQ(game.Read("Sounds/b.wav"), "sound");
    EXPECT_FALSE(game.Has("Images/a.bmp.assetupdate.bak"));
    EXPECT_EQ(CountWaitingFiles(), 0u);
}

// The files of a group change all or not at all, and wait for another start.
TEST_F(PendingUpdates, AreTakenBackTogether) {
    game.Write("Images/a.bmp", "old");
    game.Write("Images/b.bmp/in the way", "");
    ASSERT_TRUE(PendingAssetUpdates::Defer(
        {{"Images/a.bmp", "new"}, {"Images/c.bmp", "new"}, {"Images/b.bmp", "new"}}));
    ASSERT_TRUE(PendingAssetUpdates::Defer({{"Images/d.bmp", "new"}}));
    PendingAssetUpdates::ApplyAtStartup();
    EXPECT_EQ(game.Read("Images/a.bmp"), "old");
    EXPECT_FALSE(game.Has("Images/c.bmp"));
    EXPECT_EQ(game.Read("Images/d.bmp"), "new");
    EXPECT_EQ(CountWaitingFiles(), 4u);
    std::filesystem::remove_all(game.Path("Images/b.bmp"));
    PendingAssetUpdates::ApplyAtStartup();
    for (const char* name : {"Images/a.bmp", "Images/b.bmp", "Images/c.bmp"})
        EXPECT_EQ(game.Read(name), "new");
}

// A start that was stopped anywhere between its steps is completed by the next one.
TEST_F(PendingUpdates, GoOnAfterACrash) {
    const std::string group = "1_a\nImages/a.bmp\nkey\n2_b\nImages/b.bmp\nkey\n";
    WriteManifest(firstLine + group);
    game.Write("Images/a.bmp", "new");  // in place already
    game.Write("Images/a.bmp.assetupdate.bak", "old");
    game.Write("Images/b.bmp.assetupdate.bak", "old");  // its target had only been moved away
    game.Write(folder + std::string("2_b"), "new");
    game.Write("Images/c.bmp/in the way", "");
    PendingAssetUpdates::ApplyAtStartup();
    EXPECT_EQ(game.Read("Images/a.bmp") + game.Read("Images/b.bmp"), "newnew");
    EXPECT_FALSE(game.Has("Images/a.bmp.assetupdate.bak"));
    EXPECT_FALSE(game.Has("Images/b.bmp.assetupdate.bak"));

    // What an earlier start has finished stays, though a later file of the group fails.
    WriteManifest(firstLine + group + "3_c\nImages/c.bmp\nkey\n");
    game.Write(folder + std::string("3_c"), "new");
    PendingAssetUpdates::ApplyAtStartup();
    EXPECT_EQ(game.Read("Images/a.bmp") + game.Read("Images/b.bmp"), "newnew");
    EXPECT_TRUE(game.Has(folder + std::string("3_c")));
}

TEST_F(PendingUpdates, ListsAreReadWithCare) {
    game.Write(folder + std::string("1_a"), "new");
    WriteManifest("1_a\r\nImages/old form.bmp\r\n\r\nImages/x.bmp\r\nhalf");
    PendingAssetUpdates::ApplyAtStartup();
    EXPECT_EQ(game.Read("Images/old form.bmp"), "new");
    game.Write("Journal/secret", "secret");
    WriteManifest(std::string(firstLine) + "../secret\nImages/stolen.bmp\nkey\n");
    PendingAssetUpdates::ApplyAtStartup();
    EXPECT_FALSE(game.Has("Images/stolen.bmp"));
    // Both lists may have come with an add-on.
    const TemporaryFolder own;
    own.Write("diary", "mine");
    game.Write(folder + std::string("1_a"), "new");
    WriteManifest("1_a\n" + own.Path("diary") + "\n");
    PendingAssetUpdates::ApplyAtStartup();
    EXPECT_TRUE(game.Has(folder + std::string("1_a"))) << "its disk may be back the next time";
    // Who replaces a link leaves alone what it leads to.
    std::filesystem::create_symlink(own.Path("diary"), game.Path("Images/link.bmp"));
    ASSERT_TRUE(PendingAssetUpdates::Defer({{"Images/link.bmp", "new"}}));
    PendingAssetUpdates::ApplyAtStartup();
    EXPECT_EQ(game.Read("Images/link.bmp"), "new");
    game.Write("Images/a.bmp", "");
    game.Write("newer_versions.txt", own.Path("diary") + "\nImages/a.bmp\nanother\n");
    NewerVersions::DropOutdated();
    EXPECT_EQ(own.Read("diary"), "mine");
    // A name must not bring lines of its own.
    EXPECT_FALSE(PendingAssetUpdates::Defer({{"Images/a\nuser.cfg\nb.bmp", "new"}}));

    // Another folder in the place of this one keeps its files.
    std::filesystem::remove_all(game.Path(folder));
    create_directory_symlink(std::filesystem::path(own.Path("")),
                             game.Path("Journal/Pending Asset Updates"));
    PendingAssetUpdates::ApplyAtStartup();
    EXPECT_EQ(own.Read("diary"), "mine");

    // An unreadable list must not cost the files that it names.
    std::filesystem::remove_all(game.Path(folder));
    game.Write(folder + std::string("1_a"), "new");
    std::filesystem::create_symlink("pending.manifest",
                                    game.Path(folder + std::string("pending.manifest")));
    PendingAssetUpdates::ApplyAtStartup();
    EXPECT_TRUE(game.Has(folder + std::string("1_a")));
    EXPECT_FALSE(PendingAssetUpdates::Defer({{"Images/a.bmp", "new"}}));
}

}  // namespace
