#include "foundation/configurator.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>

#include "foundation/registry.h"
#include "support/environment_scope.h"
#include "support/temporary_folder.h"

namespace {

TEST(Configurator, UnderstandsItsFiles) {
    const struct {
        const char* text;
        bool valid;
        const char* written;  // what is written back
    } cases[] = {
        {"Title \"My Game\" # the name\r\nB 1\n\n# only a remark\nA\n", true,
         "A \nB 1\nTitle \"My Game\"\n"},
        {"\"a\"b", true, "a b\n"},
        {"a \"x\\\\y\\t\\\"\\n\\r\"", true, "a \"x\\\\y\\t\\\"\\n\\r\"\n"},
        {"a \"# 1\"\nb x#y\na 2 #\n", true, "a 2\nb x#y\n"},
        {"a \"never ends", true, "a \"never ends\"\n"},
        {"a \"b\\", true, "a b\n"},
        {"three bare words", false, ""},
        {"key # remark", false, ""},
        {"a \"\\q\"", false, ""},
        {"a \"b\"c", false, ""},
    };
    for (const auto& c : cases) {
        const TemporaryFolder folder;
        folder.Write("user.cfg", c.text);
        Configurator configurator;
        EXPECT_EQ(configurator.Read(folder.Path("User.cfg")), c.valid) << c.text;
        // Nothing has changed, so the player's remarks stay.
        configurator.Write();
        EXPECT_EQ(folder.Read("user.cfg"), c.text);
        configurator.Set("~", "new");
        configurator.Write();
        configurator.Remove("~");
        configurator.Write();
        EXPECT_EQ(folder.Read("user.cfg"), c.valid ? c.written : c.text);
    }
}

TEST(Configurator, GivesBackWhatItWrote) {
    const TemporaryFolder folder;
    const std::string texts[] = {"",      " ",         "#x",          "a\vb",
                                 "\f",    "q\"",       "back\\slash", "\r\n\t",
                                 "plain", "\xe9 \xfc", "a#b",         "C:\\x\\"};
    {
        Configurator configurator;
        configurator.Set("ignored", "without a file");
        configurator.Read(folder.Path("new.cfg"));
        EXPECT_FALSE(configurator.Contains("ignored"));
        for (const std::string& text : texts)
            configurator.Set("key " + text, text);
        configurator.Set("", "ignored");
    }
    Configurator configurator;
    ASSERT_TRUE(configurator.Read(folder.Path("new.cfg")));
    for (const std::string& text : texts) {
        EXPECT_TRUE(configurator.Contains("key " + text));
        EXPECT_EQ(configurator.GetString("key " + text), text);
    }
    EXPECT_FALSE(configurator.Contains(""));
}

// Names that the engine can't hold still lead to their folders.
TEST(Configurator, ReadsUtf8AndLeavesItInTheFile) {
    const TemporaryFolder folder;
    folder.Write("a.cfg", "\xEF\xBB\xBFGame Größe\nFolder \"/home/łódź\"\n");
    Configurator configurator;
    ASSERT_TRUE(configurator.Read(folder.Path("a.cfg")));
    EXPECT_EQ(configurator.GetString("Game"), "Gr\xf6\xdf\x65");
    EXPECT_EQ(configurator.GetString("Folder"), "/home/łódź");
    configurator.Set("Game", "Gr\xf6\xdf\x65");
    configurator.Set("New", "1");
    EXPECT_TRUE(configurator.Write());
    EXPECT_EQ(folder.Read("a.cfg"), "Folder /home/łódź\nGame Größe\nNew 1\n");
}

TEST(Configurator, ConvertsValuesAndKeepsDefaults) {
    const TemporaryFolder folder;
    folder.Write("a.cfg", "int \" 300x\"\nyes 1\nalso true\nno TRUE\nfloat 1,5\n");
    Configurator configurator;
    configurator.Read(folder.Path("a.cfg"));
    std::int32_t integer = 0;
    configurator.GetInteger("int", integer);
    EXPECT_EQ(integer, 300);
    configurator.GetInteger("missing", integer);
    EXPECT_EQ(integer, 300);
    std::uint8_t flag = 0;
    configurator.GetFlag("int", flag);
    EXPECT_EQ(flag, 44);
    bool yes = false, also = false, no = true, missing = true;
    configurator.GetBool("yes", yes);
    configurator.GetBool("also", also);
    configurator.GetBool("no", no);
    configurator.GetBool("missing", missing);
    EXPECT_TRUE(yes && also && !no && missing);
    float real = 0;
    configurator.GetFloat("float", real);
    EXPECT_EQ(real, 1.5f);
}

TEST(Configurator, KeepsWhatThePlayerEditsMeanwhile) {
    const TemporaryFolder folder;
    folder.Write("user.cfg", "a 1\nb 1\nc 1\nd 1\n");
    {
        Configurator configurator;
        configurator.Read(folder.Path("user.cfg"));
        configurator.Set("a", "1");
        configurator.Set("b", "2");
        configurator.Remove("c");
        folder.Write("user.cfg", "a 3\nb 3\nc 3\ne 3\n");
        EXPECT_TRUE(configurator.Write());
        EXPECT_EQ(folder.Read("user.cfg"), "a 3\nb 2\ne 3\n");
        EXPECT_EQ(configurator.GetString("d"), "1") << "edits count from the next start on";
        folder.Write("user.cfg", "b 4\n");
    }
    EXPECT_EQ(folder.Read("user.cfg"), "b 4\n") << "what was written isn't written again";
}

// The game writes the file at its end, and players mistype a line in the middle.
TEST(Configurator, NeverShortensAFileThatItDidNotUnderstand) {
    const TemporaryFolder folder;
    const std::string text = "a 1\nthree bare words\nb 2\n";
    folder.Write("user.cfg", text);
    {
        Configurator configurator;
        EXPECT_FALSE(configurator.Read(folder.Path("user.cfg")));
        EXPECT_EQ(configurator.GetString("a"), "1");
        configurator.Set("c", "3");
        EXPECT_FALSE(configurator.Write());
    }
    EXPECT_EQ(folder.Read("user.cfg"), text);
    {
        Configurator configurator;  // a folder stands for any file that is there but can't be read
        std::filesystem::create_directory(folder.Path("x.cfg"));
        EXPECT_FALSE(configurator.Read(folder.Path("x.cfg")));
    }
    EXPECT_TRUE(std::filesystem::is_directory(folder.Path("x.cfg")));
}

TEST(Configurator, SurvivesAKillAtAnyMoment) {
    const TemporaryFolder folder;
    for (int round = 0; round < 20; ++round) {
        const pid_t child = fork();
        if (child == 0) {
            Configurator configurator;
            configurator.Read(folder.Path("user.cfg"));
            for (int i = 0;; ++i) {
                for (int key = 0; key < 500; ++key) {
                    configurator.Set("key" + std::to_string(key), std::string(i % 50, 'x'));
                }
                configurator.Write();
            }
        }
        usleep(static_cast<useconds_t>(3000 + round * 731));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        const std::string found = folder.Read("user.cfg");
        ASSERT_TRUE(found.empty() || std::count(found.begin(), found.end(), '\n') == 500);
    }
}

class RegistryTest : public testing::Test {
protected:
    ~RegistryTest() override { Configurator::Machine().Clear(); }

    const TemporaryFolder folder;
    const EnvironmentScope scope{"XDG_CONFIG_HOME", folder.Path()};
};

TEST_F(RegistryTest, WritesDefaultsOnlyIntoAKeyThatExists) {
    std::int32_t number = 5;
    {
        Registry registry;
        registry.SetApplication("Quayholm");
        EXPECT_FALSE(registry.GetInteger("Size", number));
    }
    EXPECT_FALSE(folder.Has("vivarions"));
    {
        Registry registry;
        registry.SetApplication("Quayholm");
        registry.StoreString("Name", std::string(1000, 'n'));
        EXPECT_FALSE(registry.GetInteger("Size", number));
    }
    Registry registry;
    registry.SetApplication("Quayholm");
    number = 0;
    std::string text;
    EXPECT_TRUE(registry.GetInteger("Size", number));
    EXPECT_EQ(number, 5);
    EXPECT_TRUE(registry.GetString("Name", text, false));
    EXPECT_EQ(text.size(), 1000u);
}

TEST_F(RegistryTest, SharesFoldersButNoEmptyTexts) {
    WorkingFolderScope scope(folder.Path());
    Configurator& machine = Configurator::Machine();
    machine.Read("machine.cfg");
    machine.Set("Images Directory", "Images");
    machine.Set("Sounds Directory", "/sounds/");
    Registry registry;
    registry.SetApplication("Orvanel");
    registry.StoreFullPath("Images Directory");
    registry.StoreFullPath("Sounds Directory");
    registry.StoreFullPath("Missing Directory");
    registry.StoreString("Language", "");
    machine.Set("Language", "de");
    registry.LoadIntoConfig("Language", machine);
    registry.LoadIntoMachineConfig("Images Directory", "Auxiliary 1 ");
    registry.LoadIntoMachineConfig("Missing Directory", "Auxiliary 1 ");
    EXPECT_EQ(machine.GetString("Language"), "de");
    EXPECT_EQ(machine.GetString("Auxiliary 1 Images Directory"), WorkingFolder() + "/Images/");
    EXPECT_FALSE(machine.Contains("Auxiliary 1 Missing Directory"));
    std::string text;
    EXPECT_TRUE(registry.GetString("Sounds Directory", text, false));
    EXPECT_EQ(text, "/sounds/");
}

}  // namespace
