/*
 * Checks which file is chosen for a creature's body part when the exact look may have no picture.
 * The tests put empty files into a game folder, as the names alone decide, then ask for a look and
 * compare the name or path that comes back. The listings behind the answers are cached beyond a
 * single test, so the fixture clears them before and after each one, and a test that changes files
 * between two lookups clears them itself.
 */
#include "creature/body/body_part_files.h"

#include <gtest/gtest.h>

#include "support/environment_scope.h"
#include "support/game_folder.h"

namespace {

class BodyPartFilesTest : public testing::Test {
protected:
    BodyPartFilesTest() { BodyPartFiles::ClearCaches(); }
    ~BodyPartFilesTest() override { BodyPartFiles::ClearCaches(); }

    std::string Find(const PartLook& look, std::int32_t kind = DirectoryKind::Images,
                     std::optional<std::int32_t> clothes = {}) {
        std::string extension;
        // The search fills in the extension together with the key, so the name can only be put
        // together afterwards. An empty key gives an empty string.
        const BodyPartFileKey key =
            BodyPartFiles::FindBestMatchAmong(look, kind, extension, clothes);
        return key ? MakeBodyPartFileName(key, extension, clothes) : "";
    }

    GameFolder game;
};

TEST_F(BodyPartFilesTest, FindsWhatIsNearest) {
    struct Row {
        std::vector<std::string> files;
        PartLook wanted;
        std::string found;
    };
    // A look reads part, genus, gender, age, variant, so {0, 0, 1, 3, 5} asks for part a at age 3
    // with variant f. A lower variant wins even from farther off: a, five below f, beats h, two
    // above it. Part 28 wraps to 28 - 26 = 2, which is c.
    const Row rows[] = {
        // Lower variants and ages come before higher ones.
        {{"a03d", "a03h"}, {0, 0, 1, 3, 5}, "a03d.c16"},
        {{"a03h", "a03a"}, {0, 0, 1, 3, 5}, "a03a.c16"},
        {{"a03h", "a03j"}, {0, 0, 1, 3, 5}, "a03h.c16"},
        {{"a05a", "a01a"}, {0, 0, 1, 3, 0}, "a01a.c16"},
        {{"a04a", "a06a"}, {0, 0, 1, 3, 0}, "a04a.c16"},
        // Genus before variant before gender before age
        {{"b10a", "b43ff"}, {1, 0, 1, 0, 0}, "b43ff.c16"},
        {{"b03b", "b43a"}, {1, 0, 1, 3, 0}, "b43a.c16"},
        {{"b00a", "b43a"}, {1, 0, 1, 3, 0}, "b00a.c16"},
        {{"b03a", "b43a"}, {1, 0, 2, 3, 0}, "b43a.c16"},
        // Numbers wrap round.
        {{"c13s", "c03a"}, {28, 5, 7, 13, 274}, "c13s.c16"},
        // What is no such name doesn't count, and does no harm.
        {{"a0zzz", "a04zz", "a80a", "a0xa", "A04B", "a04b"}, {0, 0, 1, 4, 0}, "a04b.c16"},
        {{"a041a"}, {0, 0, 1, 4, 0}, "a041a.c16"},
        {{}, {0, 0, 1, 0, 0}, ""}};
    for (const Row& row : rows) {
        for (const std::string& file : row.files)
            game.Write("Images/" + file + ".c16", "");
        EXPECT_EQ(Find(row.wanted), row.found) << testing::PrintToString(row.files);
        for (const std::string& file : row.files)
            std::filesystem::remove(game.Path("Images/" + file + ".c16"));
        // Otherwise the next row could be answered from a listing of files that are gone.
        BodyPartFiles::ClearCaches();
    }
}

TEST_F(BodyPartFilesTest, PrefersPicturesOf32Bits) {
    game.Write("Images/a00c.c16", "");
    game.Write("Images/a00b.C16", "");
    game.Write("Images/a00b.s32", "");
    EXPECT_EQ(Find({.variant = 1}), "a00b.s32");
    // The variant outweighs the depth: a00c has only a .c16 here, yet it beats the .s32 of a00b.
    EXPECT_EQ(Find({.variant = 2}), "a00c.c16");
    // What is installed later is found when the installer says so.
    game.Write("Images/a00c.s32", "");
    EXPECT_EQ(Find({.variant = 2}), "a00c.c16");
    BodyPartFiles::ClearCaches();
    EXPECT_EQ(Find({.variant = 2}), "a00c.s32");
}

TEST_F(BodyPartFilesTest, FindsClothesByTheirGallery) {
    game.Write("Overlay Data/over_a00a.c16", "");
    game.Write("Overlay Data/over0_a00a.s32", "");
    game.Write("Overlay Data/over3_a00b.s32", "");
    EXPECT_EQ(Find({}, DirectoryKind::OverlayData, 0), "over_a00a.c16");
    EXPECT_EQ(Find({}, DirectoryKind::OverlayData, 3), "over3_a00b.s32");
    // No other gallery stands in for one without files.
    EXPECT_EQ(Find({}, DirectoryKind::OverlayData, 1), "");
    thisGame.dialect = Dialect::Village;
    EXPECT_EQ(Find({}, DirectoryKind::OverlayData, 0), "over0_a00a.s32");
}

TEST_F(BodyPartFilesTest, FindsClothesAmongThePlayersFiles) {
    const TemporaryFolder home;
    // The variable has to be set before the configuration is read below, as the folders are worked
    // out from it.
    const EnvironmentScope scope("XDG_DATA_HOME", home.Path());
    home.Write("Vivarions//Overlay Data/over_a00a.c16", "");
    Configurator::User().Set("SplitDirectory", "1");
    ASSERT_TRUE(DirectoryManager::ReadFromConfigurationFiles());
    EXPECT_EQ(Find({}, DirectoryKind::OverlayData, 0), "over_a00a.c16");
}

TEST_F(BodyPartFilesTest, TellsWhereAFileIs) {
    // The last number counts variants from zero, so 1 becomes the letter b.
    const BodyPartFileKey key{'a', '0', '3', 1};
    EXPECT_EQ(FindBodyPartFile(key, "att", DirectoryKind::BodyData), "./Body Data/a03b.att");
    std::filesystem::create_directories(game.Path("My Worlds/Vale/Body Data"));
    game.Write("My Worlds/Vale/Body Data/a03b.att", "");
    DirectoryManager::SetCurrentWorld("Vale");
    BodyPartFiles::ClearCaches();
    EXPECT_EQ(FindBodyPartFile(key, "att", DirectoryKind::BodyData),
              "./My Worlds/Vale/Body Data/a03b.att");
}

}  // namespace
