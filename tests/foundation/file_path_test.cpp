#include "foundation/file_path.h"

#include <gtest/gtest.h>

#include <sstream>

#include "foundation/archive.h"
#include "foundation/error_message.h"
#include "support/environment_scope.h"
#include "support/game_folder.h"

namespace {

constexpr const char* twoGames =
    "\"Main Directory\" .\n\"Auxiliary 1 Sounds Directory\" Aux1\\\n"
    "\"Auxiliary 2 Sounds Directory\" Aux2\n\"Auxiliary 1 Images Directory\" Missing\n"
    "\"Auxiliary 2 Images Directory\" Aux1\n";

TEST(DirectoryManager, FillsItsTables) {
    TemporaryFolder outside;
    GameFolder game;
    using DM = DirectoryManager;
    EXPECT_EQ(DM::GetDirectory(DirectoryKind::Main, 0, false), "./");
    EXPECT_EQ(DM::GetDirectory(DirectoryKind::Sounds, 0, true), "./Sounds/");
    EXPECT_EQ(DM::GetDirectory(DirectoryKind::Users, 0, false), "./");
    EXPECT_TRUE(game.Has("My Worlds") && game.Has("Shaders"));
    EXPECT_EQ(DM::GetDirectory(16, 0, false), "");
    EXPECT_EQ(DM::GetDirectory(-1, 0, false), "");
    EXPECT_EQ(DM::GetDirectory(DirectoryKind::Sounds, 1, false), "");

    game.Write("Aux1/x", "");
    game.Write("aux2/x", "");
    game.Write("machine.cfg", twoGames);
    Configurator::Machine().Read("machine.cfg");
    ASSERT_TRUE(DM::ReadFromConfigurationFiles());
    EXPECT_EQ(DM::GetSetCount(DirectoryKind::Sounds), 3);
    EXPECT_EQ(DM::GetDirectory(DirectoryKind::Sounds, 2, false), "./Aux2/");
    EXPECT_EQ(DM::GetSetCount(DirectoryKind::Images), 1);  // a missing folder ends the list

    Configurator::Machine().Set("Sounds Directory", "Nowhere");
    EXPECT_FALSE(DM::ReadFromConfigurationFiles());
}

TEST(DirectoryManager, KeepsThePlayersDataApart) {
    const TemporaryFolder home;
    std::filesystem::create_directory(home.Path("Documents"));
    const EnvironmentScope place("HOME", home.Path());
    const GameFolder game("\"Main Directory\" .\n\"Game Name\" Quayholm\n", "SplitDirectory 1\n");
    const std::string root = home.Path("Documents/Vivarions/Quayholm/");
    using DM = DirectoryManager;
    EXPECT_EQ(DM::GetUserDataRoot(), root);
    EXPECT_EQ(DM::GetDirectory(DirectoryKind::Images, 0, false), "./Images/");
    EXPECT_EQ(DM::GetDirectory(DirectoryKind::Images, 0, true), root + "Images/");
    EXPECT_EQ(DM::GetDirectory(DirectoryKind::Worlds, 0, false), root + "My Worlds/");
    EXPECT_EQ(DM::GetDirectory(DirectoryKind::Bootstrap, 0, true), "./Bootstrap/");
    EXPECT_EQ(DM::GetDirectory(DirectoryKind::Users, 0, true), root + "Users/");

    const FilePath picture("ball.s16", DirectoryKind::Images);
    EXPECT_EQ(picture.GetLocation(), root + "Images/ball.s16");
    game.Write("Images/ball.s16", "");
    EXPECT_EQ(picture.GetLocation(), "./Images/ball.s16");
    home.Write("Documents/Vivarions/Quayholm/Images/ball.s16", "");
    EXPECT_EQ(picture.GetLocation(), root + "Images/ball.s16");

    // As in an installation that lacks the folder and can't be written.
    std::filesystem::remove(game.Path("Shaders"));
    game.Write("Shaders", "");
    EXPECT_TRUE(DM::ReadFromConfigurationFiles());
    EXPECT_EQ(DM::GetDirectory(DirectoryKind::Shaders, 0, false), root + "Shaders/");
}

// As on a server, in an installation that only its owner may write.
TEST(DirectoryManager, KeepsWorldsWhereTheyCanBeWritten) {
    const TemporaryFolder home;
    const EnvironmentScope place("HOME", home.Path()), data("XDG_DATA_HOME", home.Path("data"));
    const GameFolder game;
    const std::string root = home.Path("data/Vivarions//");
    using DM = DirectoryManager;
    EXPECT_EQ(DM::GetUserDataRoot(), "");
    std::filesystem::remove_all(game.Path("My Worlds"));
    game.Write("My Worlds", "");
    EXPECT_TRUE(DM::ReadFromConfigurationFiles());
    EXPECT_EQ(DM::GetDirectory(DirectoryKind::Worlds, 0, false), root + "My Worlds/");
    // He who has worlds on a disk that isn't there is told that he gets others.
    std::filesystem::remove(game.Path("My Worlds"));
    std::filesystem::create_symlink("/no disk", game.Path("My Worlds"));
    GatheredErrors errors;
    EXPECT_TRUE(DM::ReadFromConfigurationFiles());
    EXPECT_NE(errors.text.find(game.Path("My Worlds")), std::string::npos) << errors.text;
    EXPECT_NE(errors.text.find(home.Path("data/Vivarions/My Worlds")), std::string::npos);
}

// Places come and go: a disk in the network, or the right to write in the game's folder.
// Each start tries whether worlds can be written, before it knows which folders are foreign.
TEST(DirectoryManager, IsNotLedOutOfAFriendsWorld) {
    const GameFolder game;
    game.Write("diary.txt", "mine");
    std::filesystem::create_directories(game.Path("My Worlds/Friend"));
    std::filesystem::create_symlink("../../diary.txt",
                                    game.Path("My Worlds/Friend/split_install_test.tmp"));
    EXPECT_TRUE(DirectoryManager::ReadFromConfigurationFiles());
    EXPECT_EQ("mine", game.Read("diary.txt"));
    EXPECT_EQ("", DirectoryManager::GetUserDataRoot());
}

TEST(DirectoryManager, FindsTheWorldsAgain) {
    const TemporaryFolder home;
    const EnvironmentScope place("HOME", home.Path()), data("XDG_DATA_HOME", home.Path("data")),
        settings("XDG_CONFIG_HOME", home.Path(".config"));
    const GameFolder game("\"Main Directory\" .\n", "");
    const std::string inData = home.Path("data/Vivarions//");
    const std::string inDocuments = home.Path("Documents/Vivarions//");
    const GatheredErrors errors;
    const auto findRoot = [] {
        EXPECT_TRUE(DirectoryManager::ReadFromConfigurationFiles());
        return DirectoryManager::GetUserDataRoot();
    };
    EXPECT_EQ(findRoot(), "");
    home.Write("data/Vivarions/My Worlds/Vale/x", "");
    EXPECT_EQ(findRoot(), inData);
    std::filesystem::create_directory(home.Path("Documents"));
    EXPECT_EQ(findRoot(), inData);
    home.Write("Documents/Vivarions/My Worlds/Vale/x", "");
    EXPECT_EQ(findRoot(), inDocuments);
    // What the desktop writes when somebody logs in while that disk isn't there.
    home.Write(".config/user-dirs.dirs", "XDG_DOCUMENTS_DIR=\"$HOME/\"\n");
    home.Write("Vivarions/My Worlds/Vale/x", "");
    EXPECT_EQ(findRoot(), inDocuments);
    std::filesystem::remove(home.Path(".config/user-dirs.dirs"));
    game.Write("My Worlds/Vale/x", "");
    EXPECT_EQ(findRoot(), "");
    // They are another player's. Rights don't stop an administrator, who may run these tests: the
    // name of the file that tries them does.
    const auto close = [](const TemporaryFolder& folder, const std::string& worlds) {
        folder.Write(worlds + "/Vale/split_install_test.tmp/x", "");
    };
    close(game, "My Worlds");
    EXPECT_EQ(findRoot(), inDocuments);
    close(home, "Documents/Vivarions/My Worlds");
    EXPECT_EQ(findRoot(), inData);
}

TEST(DirectoryManager, FindsAWorldsOwnFolders) {
    const GameFolder game;
    using DM = DirectoryManager;
    std::string path;
    EXPECT_FALSE(DM::GetWorldDirectoryFor(DirectoryKind::Sounds, path, true));
    EXPECT_EQ(path, "./My Worlds/Sounds/");
    EXPECT_FALSE(DM::GetWorldDirectoryFor(DirectoryKind::Sounds, path, false, "Vale"));
    EXPECT_TRUE(DM::GetWorldDirectoryFor(DirectoryKind::Sounds, path, true, "Vale"));
    EXPECT_EQ(path, "./My Worlds/Vale/Sounds/");
    EXPECT_TRUE(game.Has("My Worlds/Vale/Sounds"));
    DM::SetCurrentWorld("Vale");
    EXPECT_TRUE(DM::GetWorldDirectoryFor(DirectoryKind::Sounds, path, false));
}

TEST(FilePath, LooksInEachPlaceInOrder) {
    GameFolder game;
    game.Write("Aux1/one.wav", "");
    game.Write("Aux1/both.wav", "");
    game.Write("Aux2/Two.wav", "");
    game.Write("Sounds/both.wav", "");
    game.Write("machine.cfg", twoGames);
    Configurator::Machine().Read("machine.cfg");
    ASSERT_TRUE(DirectoryManager::ReadFromConfigurationFiles());
    const char* sounds[][2] = {{"both.wav", "./Sounds/both.wav"},
                               {"one.wav", "./Aux1/one.wav"},
                               {"two.WAV", "./Aux2/two.WAV"},
                               {"new.wav", "./Sounds/new.wav"}};
    for (const auto& [name, location] : sounds) {
        EXPECT_EQ(FilePath(name, DirectoryKind::Sounds).GetLocation(), location);
    }
    EXPECT_TRUE(FilePath("two.WAV", DirectoryKind::Sounds).Exists());

    game.Write("Images/a.c16", "");
    game.Write("Images/a.s32", "");
    game.Write("Images/b.s32", "");
    const char* images[][2] = {{"a.s16", "./Images/a.c16"}, {"b.s16", "./Images/b.s32"}};
    for (const auto& [name, location] : images) {
        EXPECT_EQ(FilePath(name, DirectoryKind::Images).GetLocation(), location);
    }
}

// The auxiliary game has some kinds of folders, and the main one has them all.
TEST(FilePath, TakesWhatAnAuxiliaryGameLacksFromTheMainOne) {
    const GameFolder game;
    game.Write("Aux1/both.wav", "");
    game.Write("Aux2/x", "");
    game.Write("Sounds/both.wav", "");
    game.Write("machine.cfg", std::string(twoGames) + "\"Main Auxiliary\" 1\n");
    Configurator::Machine().Read("machine.cfg");
    using DM = DirectoryManager;
    ASSERT_TRUE(DM::ReadFromConfigurationFiles());
    EXPECT_EQ(DM::GetFolders(DirectoryKind::Sounds),
              (std::vector<std::string>{"./Aux1/", "./Sounds/", "./Aux2/"}));
    EXPECT_EQ(DM::GetHome(DirectoryKind::Worlds), "./My Worlds/");
    EXPECT_EQ(FilePath("both.wav", DirectoryKind::Sounds).GetLocation(), "./Aux1/both.wav");
    std::string path;
    EXPECT_TRUE(DM::GetWorldDirectoryFor(DirectoryKind::Images, path, true, "Vale"));
    EXPECT_EQ(path, "./My Worlds/Vale/Images/");
}

// Names come from scripts and from agents that other people made.
TEST(FilePath, NamesNothingOutsideItsFolder) {
    const GameFolder game;
    game.Write("secret.txt", "");
    for (const char* name :
         {"..\\secret.txt", "../secret.txt", "x/../../secret.txt", "/etc/passwd"}) {
        const FilePath path(name, DirectoryKind::Journal);
        EXPECT_FALSE(path.Exists()) << name;
        EXPECT_EQ(path.GetLocation(), "") << name;
    }
    game.Write("Journal/sub/a", "");
    EXPECT_TRUE(FilePath("Sub\\A", DirectoryKind::Journal).Exists());
    for (const std::string& mainFolder : {std::string("./"), game.Path()}) {
        Configurator::Machine().Set("Images Directory", mainFolder);
        ASSERT_TRUE(DirectoryManager::ReadFromConfigurationFiles());
        const FilePath inMainFolder("secret.txt", DirectoryKind::Images);
        EXPECT_TRUE(inMainFolder.Exists());
        EXPECT_EQ(inMainFolder.GetPlaceForNewer(), mainFolder + "Images/secret.txt");
        EXPECT_EQ(FilePath("new", DirectoryKind::Images).GetPlaceForNewer(),
                  mainFolder + "Images/new");
        EXPECT_FALSE(FilePath("Machine.CFG", DirectoryKind::Images).Exists());
    }
}

// A friend's world may name any file of the player. Games also move, with their worlds.
TEST(FilePath, OutsideTheGameIsLookedForInIt) {
    const TemporaryFolder own;
    own.Write("private.s16", "");
    own.Write("ball.s16", "");
    const GameFolder game;
    game.Write("Images/ball.s16", "");
    std::filesystem::create_directory(game.Path("My Worlds/Gift"));
    std::filesystem::create_symlink(own.Path("private.s16"), game.Path("My Worlds/Gift/x.s16"));
    const std::string inItself =
        "../" + game.Path().substr(own.Path().rfind('/', own.Path().size() - 2) + 1);
    const struct {
        std::string name, location;
    } rows[] = {{own.Path("private.s16"), "./Images/private.s16"},
                {own.Path("ball.s16"), "./Images/ball.s16"},
                {"Images/../../x.s16", "./Images/x.s16"},
                {inItself + "My Worlds/Gift/x.s16", "./Images/x.s16"},
                {game.Path("images/BALL.s16"), game.Path("images/BALL.s16")}};
    std::stringstream stream;
    {
        VivarionsArchive archive(stream, VivarionsArchive::currentVersion);
        for (const auto& row : rows)
            FilePath(row.name, -1).Write(archive);
        archive.Finish();
    }
    VivarionsArchive archive(stream);
    for (const auto& row : rows) {
        FilePath read;
        read.Read(archive);
        EXPECT_EQ(row.location, read.GetLocation()) << row.name;
    }
}

TEST(FilePath, ComparesAndComesBackFromAnArchive) {
    const GameFolder game;
    game.Write("Images/here.s16", "");
    const FilePath here("here.s16", DirectoryKind::Images);
    const FilePath forced("gone.s16", DirectoryKind::Images, true);
    EXPECT_TRUE(here == FilePath("HERE.s16", DirectoryKind::Images));
    EXPECT_FALSE(here == FilePath("here.s16", DirectoryKind::Sounds));
    EXPECT_FALSE(forced == FilePath("gone.s16", DirectoryKind::Images));
    std::stringstream stream;
    {
        VivarionsArchive archive(stream, VivarionsArchive::currentVersion);
        forced.Write(archive);
        FilePath("/etc/passwd", -1).Write(archive);
        archive.Finish();
    }
    VivarionsArchive archive(stream);
    archive.SetExportMode(VivarionsArchive::ExportMode::CutOut);
    FilePath read;
    read.Read(archive);
    EXPECT_TRUE(read == FilePath("gone.s16", DirectoryKind::Images));
    read.Read(archive);
    EXPECT_FALSE(read.Exists());
}

}  // namespace
