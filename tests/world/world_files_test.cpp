#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <functional>
#include <memory>

#include "agents/agent_copy.h"
#include "agents/agent_manager.h"
#include "agents/pointer_agent.h"
#include "display/main_camera.h"
#include "foundation/archive.h"
#include "foundation/error_message.h"
#include "map/map.h"
#include "script/orderiser.h"
#include "script/scriptorium.h"
#include "support/failing_calls.h"
#include "support/game_folder.h"
#include "support/places.h"
#include "world/world.h"

namespace {

constexpr const char* archiveName = "SpaceAndAllThatIsOutThere";

// A game whose scripts count in a GAME variable how often they ran.
class WorldFiles : public testing::Test {
protected:
    WorldFiles() {
        std::filesystem::create_directory(game.Path("Images"));
        std::filesystem::copy(SourceFolder() + "/content/starter/Images/hand.s32",
                              game.Path("Images/hand.s32"));
        game.Write("Bootstrap/000 Switcher/start.vxs", "setv game \"switcher\" 1");
        game.Write("Bootstrap/010 Vale/vale.vxs",
                   "addv game \"vale\" 1\nscrp 1 2 3 9\n setv va00 1\nendm\n");
    }
    ~WorldFiles() override {
        world.reset();
        MainCamera::Destroy();
    }

    bool Load(World::LoadOptions options = {}) {
        world.reset();
        world = std::make_unique<World>();
        world->Init();
        return world->Load("Home", options);
    }
    int Variable(const char* name) { return world->GetGameVar(name).GetInteger(); }
    static std::string File(const std::string& name) {
        return FilePath("Home", DirectoryKind::Worlds).GetLocation() + "/" + name;
    }

    // What it returns there, or -1 when the child ends before.
    static int InChild(const std::function<int()>& step) {
        const pid_t child = fork();
        if (child == 0) _exit(step());
        int status = 0;
        waitpid(child, &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

    GameFolder game;
    std::unique_ptr<World> world;
};

TEST_F(WorldFiles, BeginsSavesAndComesBack) {
    ASSERT_TRUE(Load());
    EXPECT_EQ("", Map::Current()->GetMetaRoom(0)->background) << "a picture that isn't there";
    EXPECT_EQ(0, Variable("switcher"));
    EXPECT_EQ(1, Variable("vale"));
    EXPECT_TRUE(Scriptorium::Current()->Lookup({1, 2, 3, 9}));
    world->SetTick(77);
    world->GetGameVar("text") = VEXOVar("hello");
    world->WriteMessage(nullptr, PointerAgentHandle, 5, VEXOVar(1), VEXOVar(2), 10);
    Map::Current()->AddMetaRoom(1000, 0, 500, 400, "");
    world->GetHistories().GetCreatureHistory("fern").AddEvent(LifeEvent::engineered, "", "");
    const std::string identifier = world->uniqueIdentifier;
    ASSERT_TRUE(world->Save());
    EXPECT_FALSE(game.Has(File(std::string(archiveName) + ".bak")));

    ASSERT_TRUE(Load());
    EXPECT_EQ(77u, world->GetTick());
    EXPECT_EQ(1, Variable("vale")) << "the folder ran again";
    EXPECT_EQ("hello", world->GetGameVar("text").GetString());
    EXPECT_EQ(identifier, world->uniqueIdentifier);
    EXPECT_EQ(HistoryStore::unreferenced, world->GetHistories().GetMonikerStatus("fern"));
    EXPECT_EQ(2u, Map::Current()->GetMetaRoomIDs().size());
    EXPECT_TRUE(Scriptorium::Current()->Lookup({1, 2, 3, 9}));
    EXPECT_TRUE(PointerAgentHandle.IsPointerAgent());
    EXPECT_EQ(1u, AgentManager::Instance().GetAgentCount());
}

// Where the engine wants a number, scripts may have put anything.
TEST_F(WorldFiles, ComesBackWithOddVariables) {
    ASSERT_TRUE(Load());
    for (const char* name : {"engine_LengthOfDayInMinutes", "engine_mute", "engine_mute_options",
                             "engine_volume", "engine_metabolic_fairness"}) {
        world->GetGameVar(name).SetBlob("a packed agent");
    }
    for (const Dialect dialect : {Dialect::Standard, Dialect::Village}) {
        thisGame.dialect = dialect;
        ASSERT_TRUE(world->Save() && Load());
    }
    EXPECT_EQ(0, world->GetMetabolicFairness());
}

// The first save after a load keeps what was loaded, later ones leave that alone.
TEST_F(WorldFiles, KeepsABackup) {
    ASSERT_TRUE(Load() && world->Save() && Load());
    const std::string loaded = game.Read(File(archiveName));
    const std::string backup = File(std::string(archiveName) + ".bak");
    for (const int tick : {5, 6}) {
        world->SetTick(tick);
        ASSERT_TRUE(world->Save());
        EXPECT_EQ(loaded, game.Read(backup));
    }
    ASSERT_TRUE(Load({.useBackup = true}));
    EXPECT_EQ(0u, world->GetTick());
    ASSERT_TRUE(Load());
    EXPECT_EQ(6u, world->GetTick());

    game.Write(File(archiveName), "damaged");
    EXPECT_FALSE(Load());
    ASSERT_TRUE(Load({.useBackup = true}) && world->Save());
    EXPECT_EQ(loaded, game.Read(backup)) << "what is damaged doesn't take its place";
    std::filesystem::remove(game.Path(File(archiveName)));
    EXPECT_TRUE(Load()) << "only the backup is left";
}

// It may be whole: made by a newer version, or on a disk that failed for a moment. With it stay the
// files that an older state knows nothing of.
TEST_F(WorldFiles, KeepTheNewestStateThatNobodyCanRead) {
    const std::string live = File(archiveName), unread = live + ".unread";
    ASSERT_TRUE(Load() && world->Save() && Load());
    game.Write(File("Genetics/born.gen"), "dna3gend");
    world->MarkFileCreated({"born.gen", DirectoryKind::Genetics});
    world->SetTick(5);
    ASSERT_TRUE(world->Save());
    const std::string newest = game.Read(live);
    for (const std::string& place : {unread, unread + "2"}) {
        game.Write(live, "from the future");
        EXPECT_FALSE(Load());
        GatheredErrors errors;
        ASSERT_TRUE(Load({.useBackup = true}));
        EXPECT_NE(std::string::npos, errors.text.find(place.substr(1) + "\n")) << errors.text;
        for (const FailingCall::Kind kind :
             {FailingCall::Kind::refused, FailingCall::Kind::killed}) {
            for (int call = 1, isReached = true; isReached != 0; ++call) {
                isReached = InChild([&] {
                    FailingCall::Arm(call, kind);
                    world->Save();
                    return FailingCall::WasReached();
                });
                EXPECT_TRUE(game.Read(live) == "from the future" ||
                            game.Read(place) == "from the future")
                    << call;
                game.Write(live, "from the future");
            }
        }
        ASSERT_TRUE(world->Save() && world->Save());
        EXPECT_EQ("from the future", game.Read(place));
        ASSERT_TRUE(Load());
        EXPECT_EQ(0u, world->GetTick());
    }
    game.Write(live, newest);
    ASSERT_TRUE(Load());
    EXPECT_EQ(5u, world->GetTick());
    EXPECT_TRUE(game.Has(File("Genetics/born.gen")));
}

// For players who go back to an older engine.
TEST_F(WorldFiles, SavesInTheOlderForm) {
    Configurator::User().Set("CompatibleSaves", "1");
    ASSERT_TRUE(Load());
    world->SetTick(7);
    world->GetGameVar("text") = VEXOVar("hello");
    ASSERT_TRUE(world->Save() && Load());
    EXPECT_EQ(ArchiveVersion{VivarionsArchive::compatibleVersion}, world->archiveVersion);
    EXPECT_EQ(7u, world->GetTick());
    EXPECT_EQ("hello", world->GetGameVar("text").GetString());
    EXPECT_TRUE(PointerAgentHandle.IsPointerAgent());
}

TEST_F(WorldFiles, MayBeOfAnotherDialect) {
    Configurator::User().Set("CompatibleSaves", "1");
    thisGame.dialect = Dialect::DirectDisplay;
    ASSERT_TRUE(Load() && world->Save());
    thisGame.dialect = Dialect::Standard;
    GatheredErrors errors;
    EXPECT_FALSE(Load());
    EXPECT_NE(std::string::npos, errors.text.find("This game has dialect 0")) << errors.text;
}

TEST_F(WorldFiles, DoesNotReplaceADamagedWorld) {
    game.Write(File(archiveName), "damaged");
    EXPECT_FALSE(Load());
    EXPECT_FALSE(Load({.useBackup = true}));
    EXPECT_EQ("damaged", game.Read(File(archiveName)));
}

// The leak checker looks for scripts that were read before the end.
TEST_F(WorldFiles, LeavesNothingOfAWorldThatBreaksOff) {
    ASSERT_TRUE(Load());
    std::string source;
    for (int i = 0; i < 1000; ++i)
        source += "setv va00 " + std::to_string(i * i) + " ";
    Scriptorium::Current()->InstallScript(Orderiser().OrderFromVXS(source));
    ASSERT_TRUE(world->Save());
    const std::string saved = game.Read(File(archiveName));
    for (std::size_t part = 1; part < 20; ++part) {
        game.Write(File(archiveName), saved.substr(0, saved.size() * part / 20));
        EXPECT_FALSE(Load());
    }
}

TEST_F(WorldFiles, TakesOverTheOlderName) {
    ASSERT_TRUE(Load());
    world->SetTick(9);
    ASSERT_TRUE(world->Save());
    const std::string older = File(WorldFile::olderArchive);
    std::filesystem::rename(game.Path(File(archiveName)), game.Path(older));
    ASSERT_TRUE(Load());
    EXPECT_EQ(9u, world->GetTick());
    ASSERT_TRUE(world->Save());
    EXPECT_TRUE(game.Has(File(archiveName)));
    EXPECT_TRUE(game.Has(File(std::string(archiveName) + ".bak")));
    EXPECT_FALSE(game.Has(older));
}

TEST_F(WorldFiles, RunsFoldersThatAreAddedLater) {
    ASSERT_TRUE(Load());
    ASSERT_TRUE(world->Save());
    // A copy of the game may have changed the letter case of its folders.
    std::filesystem::rename(game.Path("Bootstrap/000 Switcher"),
                            game.Path("Bootstrap/000 switcher"));
    std::filesystem::rename(game.Path("Bootstrap/010 Vale"), game.Path("Bootstrap/010 VALE"));
    game.Write("Bootstrap/005 New/new.vxs", "addv game \"new\" 1");
    ASSERT_TRUE(Load());
    EXPECT_EQ(1, Variable("new"));
    EXPECT_EQ(1, Variable("vale"));
}

// The world goes on while the disk is at work.
TEST_F(WorldFiles, SavesWhatItIsAtThatMoment) {
    ASSERT_TRUE(Load());
    world->SetTick(5);
    ASSERT_TRUE(world->BeginSave());
    world->SetTick(6);
    ASSERT_TRUE(world->FinishSave() && Load());
    EXPECT_EQ(5u, world->GetTick());
}

// Each call that changes a file is refused once, and once the last of the game. A whole world is on
// the disk each time, and the new one when it was said to be there.
TEST_F(WorldFiles, AreWholeAtEveryMoment) {
    constexpr int oldTick = 1, newTick = 2, notSaved = 0, saved = 1, untried = 2;
    ASSERT_TRUE(Load());
    world->SetTick(oldTick);
    ASSERT_TRUE(world->Save() && Load());
    const std::string good = game.Read(File(archiveName));
    const std::string backup = File(std::string(archiveName) + ".bak");
    for (const FailingCall::Kind kind : {FailingCall::Kind::refused, FailingCall::Kind::killed}) {
        int outcome = notSaved;
        for (int call = 1; outcome != untried; ++call) {
            outcome = InChild([&] {
                world->SetTick(newTick);
                FailingCall::Arm(call, kind);
                const bool isSaved = world->Save();
                return !FailingCall::WasReached() ? untried : isSaved ? saved : notSaved;
            });
            const int tick = InChild([&] { return Load() ? int(world->GetTick()) : -1; });
            EXPECT_TRUE(tick == newTick || (tick == oldTick && outcome == notSaved))
                << "call " << call << " gives " << outcome << " and tick " << tick;
            EXPECT_TRUE(!game.Has(backup) || game.Read(backup) == good) << call;
            std::filesystem::remove(game.Path(backup));
            game.Write(File(archiveName), good);
        }
    }
}

TEST_F(WorldFiles, TellWhyTheyCannotBeSaved) {
    ASSERT_TRUE(Load());
    GatheredErrors errors;
    FailingCall::Arm(1, FailingCall::Kind::refused);
    EXPECT_FALSE(world->Save());
    EXPECT_NE(errors.text.find("Input/output error"), std::string::npos) << errors.text;
}

// A disk that is full after any number of bytes, and a directory in the way of every rename.
TEST_F(WorldFiles, SurvivesEveryFailingStep) {
    ASSERT_TRUE(Load());
    world->SetTick(1);
    ASSERT_TRUE(world->Save());
    ASSERT_TRUE(Load());
    const std::string good = game.Read(File(archiveName));
    for (std::size_t limit = 0; limit < good.size(); limit += good.size() / 7) {
        const pid_t child = fork();
        if (child == 0) {
            std::signal(SIGXFSZ, SIG_IGN);
            const rlimit bytes{limit, limit};
            setrlimit(RLIMIT_FSIZE, &bytes);
            world->SetTick(2);
            _exit(world->Save() ? 1 : 0);
        }
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_EQ(0, status) << limit;
        EXPECT_EQ(good, game.Read(File(archiveName))) << limit;
        EXPECT_FALSE(game.Has(File(std::string(archiveName) + ".tmp")));
    }
    for (const char* ending : {".tmp", ".bak"}) {
        const std::string inTheWay = File(std::string(archiveName) + ending + "/file");
        game.Write(inTheWay, "");
        EXPECT_FALSE(world->Save());
        EXPECT_EQ(good, game.Read(File(archiveName)));
        std::filesystem::remove_all(std::filesystem::path(game.Path(inTheWay)).parent_path());
    }
    world->SetTick(3);
    EXPECT_TRUE(world->Save());
    EXPECT_TRUE(Load());
    EXPECT_EQ(3u, world->GetTick());
}

// A photograph that was never saved with its world goes to the basement; one that was given up
// before a save goes to the attic at the second load.
TEST_F(WorldFiles, FilesFollowTheSavedState) {
    std::filesystem::create_directory(game.Path("Genetics"));
    std::filesystem::copy(SourceFolder() + "/content/starter/Genetics/mirl coral.gen",
                          game.Path("Genetics/mirl.gen"));
    ASSERT_TRUE(Load());
    const auto make = [&](const char* name) {
        game.Write(File("Images/" + std::string(name)), "picture");
        const FilePath file(name, DirectoryKind::Images);
        world->MarkFileCreated(file);
        return file;
    };
    const auto conceive = [&] {
        GenomeStore& store = PointerAgentHandle.GetAgentReference().GetGenomeStore();
        EXPECT_TRUE(store.LoadSlot(1, {"mirl.gen", DirectoryKind::Genetics}));
        return File("Genetics/" + store.GetSlot(1) + ".gen");
    };
    const FilePath kept = make("kept.s16");
    const std::string child = conceive();
    FailingCall::ForgetFlushed();
    ASSERT_TRUE(world->Save());
    for (const std::string& file : {child, File(archiveName)})
        EXPECT_TRUE(FailingCall::IsOnDisk(game.Path(file))) << file;
    make("lost.s16");
    const std::string lostChild = conceive();
    ASSERT_TRUE(Load());
    EXPECT_TRUE(game.Has(child));
    EXPECT_FALSE(game.Has(lostChild));
    EXPECT_TRUE(game.Has(File("Images/kept.s16")));
    EXPECT_FALSE(game.Has(File("Images/lost.s16")));
    EXPECT_TRUE(game.Has(File("Basement/lost.s16")));

    world->MarkFileForBasement(kept);
    // This one was taken again in other colours.
    world->MarkFileForBasement(make("again.s16"));
    DeleteOneFile(File("Images/again.s16"));
    make("again.s32");
    // This one is in a life, whoever has given it up.
    world->GetHistories().GetCreatureHistory("fern").events.emplace_back().photo = "Portrait";
    world->MarkFileForBasement(make("portrait.s16"));
    ASSERT_TRUE(world->Save());
    for (int load = 0; load < 2; ++load) {
        EXPECT_TRUE(game.Has(File("Images/kept.s16")));
        ASSERT_TRUE(Load());
        ASSERT_TRUE(world->Save());
    }
    EXPECT_TRUE(game.Has(File("Attic/kept.s16")));
    EXPECT_TRUE(game.Has(File("Images/again.s32")));
    EXPECT_TRUE(game.Has(File("Images/portrait.s16")));
}

// A long session makes thousands of genomes, and lists them in several files.
TEST_F(WorldFiles, ManyNewFilesFollowTheSavedState) {
    const auto make = [&](const std::string& name) {
        game.Write(File("Genetics/" + name), "genome");
        world->MarkFileCreated({name, DirectoryKind::Genetics});
    };
    ASSERT_TRUE(Load());
    constexpr int saved = 250, all = 650;
    for (int i = 0; i < all; ++i) {
        if (i == saved) world->Save();
        make(std::to_string(i) + ".gen");
    }
    const std::string secondList = File("Basement/ClimbingOutOfTheBasement2");
    const std::string left = game.Read(secondList);
    ASSERT_TRUE(Load());
    for (int i = 0; i < all; ++i) {
        const std::string folder = i < saved ? "Genetics/" : "Basement/";
        EXPECT_TRUE(game.Has(File(folder + std::to_string(i) + ".gen"))) << i;
    }
    const std::filesystem::directory_iterator basement(game.Path(File("Basement")));
    EXPECT_EQ(all - saved, std::distance(begin(basement), end(basement))) << "a list is left";

    // An older engine has read the first list only.
    ASSERT_TRUE(world->Save());
    game.Write(secondList, left);
    make("new.gen");
    ASSERT_TRUE(Load());
    EXPECT_FALSE(game.Has(File("Genetics/new.gen")));
    EXPECT_TRUE(game.Has(File("Genetics/" + std::to_string(saved - 1) + ".gen")));
}

// Its lists may name anything.
TEST_F(WorldFiles, AStrangersWorldMovesOnlyItsOwnFiles) {
    const FilePath others[] = {{"Mine/SpaceAndAllThatIsOutThere", DirectoryKind::Worlds},
                               {"Mine/Images/photo.s16", DirectoryKind::Worlds},
                               {"../Mine/Images/photo.s16", DirectoryKind::Images},
                               {"hand.s32", DirectoryKind::Images},
                               {game.Path("machine.cfg"), -1}};
    for (const char* file : {"SpaceAndAllThatIsOutThere", "Images/photo.s16"})
        game.Write("My Worlds/Mine/" + std::string(file), "mine");
    ASSERT_TRUE(Load());
    for (const FilePath& file : others)
        world->MarkFileForBasement(file);
    ASSERT_TRUE(world->Save() && Load() && world->Save() && Load());
    for (const FilePath& file : others)
        world->MarkFileCreated(file);
    ASSERT_TRUE(Load());
    for (const char* file : {"My Worlds/Mine/SpaceAndAllThatIsOutThere",
                             "My Worlds/Mine/Images/photo.s16", "Images/hand.s32", "machine.cfg"}) {
        EXPECT_TRUE(game.Has(file)) << file;
    }
}

// A genome goes with the agent that carries it, and not with a copy that couldn't be read.
TEST_F(WorldFiles, GenomesGoWithTheirAgents) {
    ASSERT_TRUE(Load());
    game.Write(File("Genetics/first.gen"), "dna3gend");
    const AgentHandle agent = new Agent;
    AgentManager::Instance().AddAgent(agent);
    agent.GetAgentReference().GetGenomeStore().SetSlot(1, "first");
    using Mode = VivarionsArchive::ExportMode;
    const std::string copy = WriteAgentCopy(agent, Mode::CutOut);
    constexpr std::size_t checksum = 8;  // which nobody reads
    for (std::size_t size = 1; size + checksum < copy.size(); ++size)
        EXPECT_ANY_THROW(ReadAgentCopy(copy.substr(0, size), Mode::CutOut));
    const auto loadTwice = [this] { return world->Save() && Load() && world->Save() && Load(); };
    ASSERT_TRUE(loadTwice());
    EXPECT_TRUE(game.Has(File("Genetics/first.gen")));

    AgentManager::Instance().KillAgent(AgentManager::Instance().FindAgentByMoniker("first"));
    ASSERT_TRUE(loadTwice());
    EXPECT_TRUE(game.Has(File("Attic/first.gen")));
}

}  // namespace
