#include "app/main_folder.h"

#include <gtest/gtest.h>

#include <map>

#include "support/game_folder.h"
#include "support/game_with_room.h"
#include "world/world.h"

namespace {

// As the engine itself has written them for a game that lacked the folders.
std::string PutEverythingIntoMainFolder() {
    std::string settings = "\"Main Directory\" .\n";
    for (std::int32_t kind = DirectoryKind::Sounds; kind < DirectoryKind::Count; ++kind)
        settings += std::string("\"") + DirectoryManager::GetOption(kind) + "\" .\n";
    return settings;
}

using Files = std::map<std::string, std::string>;

Files ReadAll(const TemporaryFolder& folder) {
    Files files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder.Path())) {
        const std::string name = std::filesystem::relative(entry, folder.Path());
        if (entry.is_regular_file()) files[name] = folder.Read(name);
    }
    return files;
}

}  // namespace

// Whatever a gift's scripts write, the game is there as before, and so it is after the next start.
TEST(MainFolder, BelongsToTheEngine) {
    GameWithRoom game;
    game.End(SIGTERM);
    for (const char* folder : {"Images", "Body Data", "Genetics", "Catalogue", "Bootstrap"})
        for (const auto& entry : std::filesystem::directory_iterator(game.Path(folder)))
            std::filesystem::rename(entry, game.Path(entry.path().filename().string()));
    for (const char* folder : {"Images", "Catalogue", "Journal", "My Worlds", "My Agents"})
        std::filesystem::remove_all(game.Path(folder));
    game.Write("machine.cfg",
               "\"Game Name\" \"" + game.name + "\"\n" + PutEverythingIntoMainFolder());
    game.Write("server.cfg", "secret");
    game.Start();
    const Files before = ReadAll(game);

    const std::string ball = "new: simp 2 9 1 \"ball\" 1 0 1 ";
    const std::string mirl = "rtar 4 0 0 ";
    game.Ask("gene load pntr 1 \"mirl coral\" new: crea 4 pntr 1 1 1 attr 192 born mvft 300 400");
    const struct {
        std::string script, answer, made;
    } rows[] = {
        {"file oope 1 \"server.cfg\" 0 outs \"x\"", "", "Journal/server.cfg"},
        {"file jdel 1 \"machine.cfg\" file iope 1 \"machine.cfg\" outv inok", "0", ""},
        {"file oope 0 \"machine.cfg\" 0 outs \"x\"", "", "My Worlds/Startup/Journal/machine.cfg"},
        {mirl + "plmd -1 \"user.cfg\"", "", "Journal/user.cfg"},
        {"snap \"ball\" 300 300 20 20 100", "", "My Worlds/Startup/ball.s16"},
        {"sn32 \"hand\" 300 300 20 20 100", "", "My Worlds/Startup/hand.s32"},
        {ball + "imge \"new\" gall \"new\" 0 outs gall", "new", "Images/new.c16"},
        {ball + "imge \"egg\" gall \"egg\" 0 outs gall", "egg", "My Worlds/Startup/egg.c16"},
        {ball + "pngs 0 \"icon\"", "", "My Worlds/Startup/Journal/icon.png"},
        {"delw \"010\" wrld \"New\" outv nwld", "1", "My Worlds/New"},
        {mirl + "outv pray expo \"\"", "0", ""},
        {"load \"startup\"", "", ""},
        {"save outs wnam", "Startup", ""},
    };
    for (const auto& row : rows) {
        const std::string answer = game.Ask(row.script);
        EXPECT_TRUE(answer.starts_with(row.answer)) << row.script << ": " << answer;
        EXPECT_TRUE(game.Has(row.made)) << row.script;
    }
    for (const bool isStartedAgain : {false, true}) {
        if (isStartedAgain) {
            game.End(SIGTERM);
            game.Start();
        }
        EXPECT_EQ("Startup\n", game.Ask("outs wnam"));
        const Files after = ReadAll(game);
        for (const auto& [name, content] : before) {
            if (name.ends_with("txt") || name == "user.cfg") continue;
            EXPECT_TRUE(after.contains(name) && after.at(name) == content) << name;
        }
    }
}

TEST(MainFolder, GivesAwayWhatIsThePlayers) {
    const GameFolder game(PutEverythingIntoMainFolder());
    const std::string archive = World::GetWorldArchiveName();
    game.Write("Vale/" + archive, "world");
    game.Write("Vale/diary", "of the vale");
    game.Write("Vale/photo.s16", "");
    game.Write("New/engine_no_auxiliary_bootstrap_0", "0");
    game.Write("My Worlds/Vale/x", "not in use");
    game.Write("Pat.creature", "");
    game.Write("notes", "of a script");
    game.Write("server.cfg", "secret");
    game.Write("tool", std::string("\0program", 8));
    EmptyMainFolder();
    for (const auto& [name, content] : Files{{"My Worlds/Vale/" + archive, "world"},
                                             {"My Worlds/Vale/Journal/diary", "of the vale"},
                                             {"My Worlds/older Vale/x", "not in use"},
                                             {"Journal/notes", "of a script"}})
        EXPECT_EQ(content, game.Read(name)) << name;
    for (const char* name :
         {"My Worlds/Vale/photo.s16", "My Worlds/New", "My Vivarions/Pat.creature"})
        EXPECT_TRUE(game.Has(name)) << name;
    for (const char* name : {"Journal/server.cfg", "Journal/tool", "Vale", "New", "Pat.creature"})
        EXPECT_FALSE(game.Has(name)) << name;
    // A script has read its notes and deletes them.
    std::filesystem::remove(game.Path("Journal/notes"));
    ASSERT_TRUE(DirectoryManager::ReadFromConfigurationFiles());
    EmptyMainFolder();
    EXPECT_FALSE(game.Has("Journal/notes"));
    EXPECT_EQ("./Journal/", DirectoryManager::GetHome(DirectoryKind::Journal));
}
