/*
 * Runs InitInstance against throwaway game folders and checks which game it settles on, which
 * settings it reads, imports or fills in, and when it refuses to start. The fixture makes separate
 * folders for the game and for XDG_CONFIG_HOME and works from inside the game's folder. A test
 * lays down files or puts a wanted name into thisGame.name, calls Start, then reads thisGame, the
 * two Configurators or the files on disk. Both Configurators and thisGame are shared by the whole
 * process, so they are emptied between starts and between tests.
 */
#include "app/config_start.h"

#include <gtest/gtest.h>

#include "foundation/registry.h"
#include "support/environment_scope.h"
#include "support/game_folder.h"

namespace {

class ConfigStartTest : public testing::Test {
protected:
    ConfigStartTest() : scope(folder.Path()) {
        std::filesystem::create_directories(folder.Path("settings"));
        std::filesystem::create_directories(folder.Path("game"));
        ChangeWorkingFolder("game");
        // A name left here by an earlier start would count as the game that is asked for.
        thisGame.name.clear();
    }
    // This body runs before the members are destroyed, so the Configurators are emptied while the
    // temporary folder still exists.
    ~ConfigStartTest() override {
        Configurator::Machine().Clear();
        Configurator::User().Clear();
    }
    // Empties the settings first, so a second start in the same test can't pass on values that the
    // first one read. It leaves thisGame.name alone, as that is how a test asks for a game by
    // name.
    bool Start() {
        Configurator::Machine().Clear();
        Configurator::User().Clear();
        return InitInstance();
    }

    // Must stay the first member: scope and settings take their paths from it, and being destroyed
    // last it outlives them.
    const TemporaryFolder folder;
    WorkingFolderScope scope;
    const EnvironmentScope settings{"XDG_CONFIG_HOME", folder.Path("settings")};
    const KeptState stateBefore;
};

TEST_F(ConfigStartTest, RecognisesAGameByItsBootstrapFolder) {
    const struct {
        const char* marker;
        const char* game;
        Dialect dialect;
        const char* worlds;
        const char* resources;
    } cases[] = {
        {"010 Quayholm/x", "Quayholm", Dialect::Standard, "My Worlds", "My Agents"},
        {"001 World/x", "Orvanel", Dialect::Standard, "My Worlds", "My Agents"},
        {"glimmermap.2er", "Glimmerkin", Dialect::DirectDisplay, "My Worlds", "Resource Files"},
        {"001 Main/x", "Brindlewick", Dialect::Village, "Worlds", "Resource Files"},
        {"other", "", Dialect::Standard, "", ""}};
    for (const auto& c : cases) {
        // Takes the marker of the previous case away. The working folder goes with it, hence the
        // absolute path below.
        std::filesystem::remove_all(folder.Path("game"));
        // All four folders exist in each case, so the game that was recognised decides between
        // them, not what happens to be there. Brindlewick gets "Worlds" although "My Worlds" lies
        // beside it.
        for (const char* name : {"Worlds/x", "My Worlds/x", "Resource Files/x", "My Agents/x"}) {
            folder.Write(std::string("game/") + name, "");
        }
        folder.Write(std::string("game/Bootstrap/") + c.marker, "");
        ChangeWorkingFolder(folder.Path("game"));
        thisGame.name.clear();
        ASSERT_TRUE(Start());
        EXPECT_EQ(thisGame.name, c.game);
        EXPECT_EQ(thisGame.dialect, c.dialect) << c.game;
        EXPECT_EQ(Configurator::GetMachineString("Worlds Directory"), c.worlds) << c.game;
        EXPECT_EQ(Configurator::GetMachineString("Resource Files Directory"), c.resources);
        EXPECT_EQ(Configurator::User().GetString("LockResolution"),
                  c.dialect == Dialect::DirectDisplay ? "1" : "");
    }
}

TEST_F(ConfigStartTest, TellsOtherGamesAndIsFoundByName) {
    // No marker file here: the dialect comes from the number in the file, and the player's
    // LockResolution 0 must win over the 1 that such a game otherwise gets.
    folder.Write("game/machine.cfg", "\"Game Name\" Fenmarrow\n\"Main Directory\" .\nDialect 2\n");
    folder.Write("game/user.cfg", "LockResolution 0\n");
    ASSERT_TRUE(Start());
    EXPECT_EQ(thisGame.dialect, Dialect::DirectDisplay);
    EXPECT_EQ(Configurator::User().GetString("LockResolution"), "0");
    const std::string game = WorkingFolder();

    // Started elsewhere with its name, the game is found; its friend borrows its folders.
    ChangeWorkingFolder(folder.Path());
    thisGame.name = "Fenmarrow";
    ASSERT_TRUE(Start());
    EXPECT_EQ(WorkingFolder(), game);
    folder.Write("friend/machine.cfg", "\"Win32 Auxiliary Game Name 1\" Fenmarrow\n");
    Registry registry;
    registry.SetApplication("Fenmarrow");
    registry.StoreString("Sounds Directory", "/sounds/");
    registry.SetApplication("other");
    thisGame.name.clear();
    ChangeWorkingFolder(folder.Path("friend"));
    ASSERT_TRUE(Start());
    EXPECT_EQ(Configurator::GetMachineString("Auxiliary 1 Sounds Directory"), "/sounds/");
    EXPECT_EQ(thisGame.name, "");
}

TEST_F(ConfigStartTest, ImportsOldSettingsOnTheFirstRun) {
    {
        Registry registry;
        registry.SetApplication("Orvanel");
        // The 7 arrives in user.cfg as 1, and the three values are divided between the player's
        // file and the machine's.
        registry.StoreString("FullScreen", "7");
        registry.StoreString("Language", "de");
        registry.StoreString("Sounds Directory", "Snd");
    }
    thisGame.name = "Orvanel";
    ASSERT_TRUE(Start());
    EXPECT_EQ(thisGame.name, "Orvanel");
    EXPECT_EQ(folder.Read("game/user.cfg"), "FullScreen 1\nLanguage de\n");
    EXPECT_EQ(folder.Read("game/machine.cfg"), "\"Game Name\" Orvanel\n\"Sounds Directory\" Snd\n");
}

TEST_F(ConfigStartTest, MakesNoGameOfAMisspeltName) {
    // The empty text stands for a folder without settings, where no game results. In the second
    // round the folder's own Orvanel wins over the wrong name.
    for (const char* settings : {"", "\"Game Name\" Orvanel\n"}) {
        if (*settings) folder.Write("game/machine.cfg", settings);
        thisGame.name = "Orvnael";
        testing::internal::CaptureStderr();
        ASSERT_TRUE(Start());
        // Writes out what is in memory, so a misspelt name that had stuck there would show in the
        // file.
        Configurator::Machine().Write();
        EXPECT_EQ(folder.Read("game/machine.cfg"), settings);
        EXPECT_NE(testing::internal::GetCapturedStderr().find("\"Orvnael\""), std::string::npos);
        EXPECT_EQ(thisGame.name, *settings ? "Orvanel" : "");
    }
    EXPECT_FALSE(folder.Has("settings/vivarions/Orrindale Development/Orvnael.cfg"));
}

TEST_F(ConfigStartTest, RefusesAFileThatItDoesNotUnderstand) {
    // This file is in order, so the refusal can come only from the line in user.cfg.
    folder.Write("game/machine.cfg", "\"Game Name\" Orvanel\n");
    folder.Write("game/user.cfg", "three bare words\n");
    EXPECT_FALSE(Start());
}

}  // namespace
