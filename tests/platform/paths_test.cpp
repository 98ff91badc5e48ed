#include "platform/paths.h"
#include "platform/durable_file.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "support/temporary_folder.h"

namespace {

std::string ListNames(const std::string& folder, const char* pattern) {
    std::vector<FolderEntry> entries;
    if (!ListFolder(folder, pattern, entries)) return "none";
    std::string names;
    for (const FolderEntry& entry : entries)
        names += entry.name + (entry.isFolder ? "/ " : " ");
    return names;
}

TEST(Paths, FindsFilesInAnyLetterCaseAndWithEitherSeparator) {
    const TemporaryFolder folder;
    folder.Write("Images/Sub Folder/Ball.S16", "x");
    const std::string wanted = folder.Path("Images/Sub Folder/Ball.S16");
    for (const char* name : {"Images/Sub Folder/Ball.S16", "images\\sub folder\\ball.s16",
                             "IMAGES//.\\SUB FOLDER/bALL.s16", "images/x/../sub folder/ball.s16"}) {
        EXPECT_EQ(ResolvePath(folder.Path(name)), wanted) << name;
        EXPECT_TRUE(FileExists(folder.Path(name))) << name;
        EXPECT_FALSE(FolderExists(folder.Path(name))) << name;
    }
    EXPECT_EQ(ResolvePath(folder.Path("images/new.s16")), folder.Path("Images/new.s16"));
    EXPECT_FALSE(PathExists(folder.Path("images/new.s16")));
    EXPECT_FALSE(PathExists(folder.Path("nowhere/ball.s16")));
    EXPECT_FALSE(PathExists(""));
}

TEST(Paths, PrefersTheExactSpelling) {
    const TemporaryFolder folder;
    folder.Write("a/File", "1");
    folder.Write("a/file", "2");
    folder.Write("a/FILE", "3");
    usleep(30'000);  // until the listing may be kept
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(ResolvePath(folder.Path("a/file")), folder.Path("a/file"));
        EXPECT_EQ(ResolvePath(folder.Path("a/fiLe")), folder.Path("a/FILE"));
    }
}

// Scripts have a byte for each letter. On the disk other programs have to read the names as well.
TEST(Paths, HaveAccentsAsTheSystemDoes) {
    const TemporaryFolder folder;
    folder.Write("K\xc3\xa4se/\xc3\x96l \xe2\x82\xac.s16", "x");
    folder.Write("\xfc", "named by an older engine");
    EXPECT_TRUE(FileExists(folder.Path("k\xe4se/\xd6L \xe2\x82\xac.S16")));
    EXPECT_TRUE(FileExists(folder.Path("\xfc")));
    EXPECT_FALSE(FileExists(folder.Path("\xfc\xfc")));
    EXPECT_EQ(GetFileStamp(folder.Path("K\xe4se/\xd6l \xe2\x82\xac.s16")).size, 1);
    EXPECT_TRUE(CreateFolder(folder.Path("N\xe4he/\xfc")));
    EXPECT_TRUE(std::filesystem::exists(folder.Path("N\xc3\xa4he/\xc3\xbc")));
    EXPECT_EQ(ListNames(folder.Path(""), "*"), "K\xe4se/ N\xe4he/ \xfc ");
    EXPECT_EQ(ListNames(folder.Path("k\xe4se"), "*"), "\xc3\x96l \xe2\x82\xac.s16 ");
}

// What was looked up before must not hide what has changed since, however soon.
TEST(Paths, NoticesEveryChange) {
    const TemporaryFolder folder;
    for (int i = 0; i < 200; ++i) {
        const std::string name = "f" + std::to_string(i);
        ASSERT_FALSE(FileExists(folder.Path("F" + std::to_string(i))));
        folder.Write(name, "");
        ASSERT_TRUE(FileExists(folder.Path("F" + std::to_string(i))));
        ASSERT_TRUE(DeleteOneFile(folder.Path(name)));
        ASSERT_FALSE(FileExists(folder.Path("F" + std::to_string(i))));
    }
    folder.Write("Old/x", "");
    EXPECT_TRUE(FileExists(folder.Path("old/X")));
    EXPECT_TRUE(RenameDurably(folder.Path("OLD"), folder.Path("New")));
    EXPECT_FALSE(FileExists(folder.Path("old/X")));
    EXPECT_TRUE(FileExists(folder.Path("new/X")));
}

TEST(Paths, LooksAtFoldersOnceWhileTheyRest) {
    const TemporaryFolder folder;
    folder.Write("a/old", "");
    {
        const FoldersAtRest rest;
        EXPECT_TRUE(FileExists(folder.Path("A/OLD")));
        folder.Write("a/new", "");
        EXPECT_FALSE(FileExists(folder.Path("a/new")));
        EXPECT_EQ(ResolvePath(folder.Path("A/new")), folder.Path("a/new"));
    }
    EXPECT_TRUE(FileExists(folder.Path("a/new")));
}

// A friend's world may come with links to what is the player's own, and with pipes that nobody
// writes.
TEST(Paths, OfForeignFoldersStayInThem) {
    const TemporaryFolder game, own;
    own.Write("diary.txt", "private");
    own.Write("Vale/Journal/note", "of a world on another disk");
    own.Write("Vale/save of today", "");
    own.Write("New/save", "");
    own.Write("scripts/start", "");
    own.Write("scripts/save/of a user", "");
    game.Write("Worlds/Gift/Journal/note", "");
    namespace fs = std::filesystem;
    const std::string gift = game.Path("Worlds/Gift/");
    fs::create_symlink(own.Path(), gift + "Images");
    fs::create_symlink(own.Path("diary.txt"), gift + "Journal/diary");
    fs::create_symlink(own.Path("new.txt"), gift + "Journal/new");
    fs::create_symlink("../..", gift + "Journal/up");
    fs::create_symlink("note", gift + "Journal/copy");
    for (const char* name : {"Vale", "New", "scripts"})
        fs::create_symlink(own.Path(name), game.Path("Worlds/") + name);
    fs::remove(own.Path("New/save"));
    ASSERT_EQ(0, mkfifo((gift + "archive").c_str(), 0600));
    SetForeignFolders({game.Path("worlds/")}, {"save"});
    EXPECT_EQ("Gift/ New/ Vale/ ", ListNames(game.Path("worlds"), "*"));
    for (const char* name : {"Vale", "New", "scripts"})
        EXPECT_TRUE(CreateFolder(game.Path("worlds/") + name + "/Images"));
    EXPECT_TRUE(own.Has("Vale/Images") && own.Has("New/Images"));
    EXPECT_FALSE(own.Has("scripts/Images")) << "what was there was no world";
    for (const char* there : {"Journal/note", "journal/COPY", "../Vale/Journal/note"})
        EXPECT_TRUE(FileExists(gift + there)) << there;
    for (const char* name :
         {"Images/diary.txt", "Journal/diary", "Journal/new", "Journal/up/x", "archive"}) {
        const std::string file = gift + name;
        EXPECT_FALSE(PathExists(file)) << name;
        EXPECT_FALSE(DeleteOneFile(file)) << name;
        CreateFolder(file.substr(0, file.rfind('/')));
        EXPECT_TRUE(ReplaceFile(file, "x")) << name;
        EXPECT_TRUE(FileExists(file)) << name;
    }
    EXPECT_EQ("private", own.Read("diary.txt"));
    EXPECT_FALSE(own.Has("new.txt") || game.Has("x"));
    SetForeignFolders({});
}

TEST(Paths, ListsByUpperCasedName) {
    const TemporaryFolder folder;
    // Whoever asked for the last one would get another.
    for (const char* name : {"b.vxs", "A.VXS", "_x.vxs", "Z.vxs", "c.txt", "..\\d.vxs"})
        folder.Write(name, "");
    folder.Write("D.vxs/inner", "");
    EXPECT_EQ(ListNames(folder.Path(), "*.vxs"), "A.VXS b.vxs D.vxs/ Z.vxs _x.vxs ");
    EXPECT_EQ(ListNames(folder.Path("missing"), "*"), "none");
}

// A friend's world may hold one that takes no room on the disk, and would fill the memory.
TEST(Paths, ReadsNoFileThatIsHugeOnPaper) {
    const TemporaryFolder folder;
    folder.Write("a", "text");
    std::string content;
    EXPECT_TRUE(ReadWholeFile(folder.Path("a"), content));
    std::filesystem::resize_file(folder.Path("a"), std::uintmax_t{2} << 30);
    EXPECT_FALSE(ReadWholeFile(folder.Path("a"), content));
}

TEST(Paths, MatchesPatterns) {
    const struct {
        const char* name;
        const char* pattern;
        bool matches;
    } cases[] = {{"a.b", "*.*", true},
                 {"plain", "*.*", true},
                 {"plain", "*", true},
                 {"Abc.TXT", "a?c.*", true},
                 {"ac.txt", "a?c.*", false},
                 {"[x]", "[x]", true},
                 {"x", "[x]", false},
                 {"aXbXc", "*x*x?", true},
                 {"", "*", true},
                 {"", "?", false},
                 {"abc.cataloguex", "*.catalogue", false}};
    for (const auto& c : cases) {
        EXPECT_EQ(MatchesPattern(c.name, c.pattern), c.matches) << c.name << " " << c.pattern;
    }
}

TEST(Paths, KnowsNamesThatLeaveTheirFolder) {
    using namespace std::string_view_literals;
    for (const auto name : {"a", "a/b", "a\\..\\b", "..x", "", "a/.."}) {
        EXPECT_TRUE(IsInnerName(name)) << name;
    }
    for (const auto name : {".."sv, "../a"sv, "a/../../b"sv, "\\a"sv, "/a"sv, "C:\\a"sv, "c:a"sv,
                            "a\\..\\..\\b"sv, "a\0../b"sv}) {
        EXPECT_FALSE(IsInnerName(name)) << name;
    }
}

TEST(Paths, KnowsNamesOfOneThing) {
    for (const auto name : {"My World", "a.b", "..x"})
        EXPECT_TRUE(IsPlainName(name)) << name;
    for (const auto name : {"", ".", "..", "a/b", "a\\b", "/", "a/.."}) {
        EXPECT_FALSE(IsPlainName(name)) << name;
    }
    EXPECT_TRUE(IsPlainName(std::string(127, '\xe9')));
    EXPECT_FALSE(IsPlainName(std::string(128, '\xe9'))) << "its letters take two bytes each";
}

TEST(Paths, DeletesFilesAndFoldersOnlyWhenTheyAreThat) {
    const TemporaryFolder folder;
    folder.Write("World/a/b", "");
    folder.Write("file", "");
    std::filesystem::create_directory(folder.Path("empty"));
    EXPECT_FALSE(DeleteOneFile(folder.Path("empty")));
    EXPECT_FALSE(DeleteFolderTree(folder.Path("file")));
    EXPECT_TRUE(folder.Has("empty") && folder.Has("file"));
    EXPECT_TRUE(DeleteFolderTree(folder.Path("world")));
    EXPECT_FALSE(folder.Has("World"));
}

}  // namespace
