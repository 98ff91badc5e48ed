// A creature goes from the world into a file and back. Whatever fails on the way, and whenever the
// game is killed, it is in one of the two, and never twice in the world.

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>

#include "agents/agent_manager.h"
#include "agents/pointer_agent.h"
#include "creature/creature.h"
#include "creature/creature_tables.h"
#include "creature/genome_files.h"
#include "heredity/genome_store.h"
#include "images/picture_files.h"
#include "pray/pray_manager.h"
#include "script/request.h"
#include "support/failing_calls.h"
#include "support/game_folder.h"
#include "support/places.h"
#include "world/world.h"

namespace {

constexpr const char* moniker = "001-fern";

std::string Ask(const std::string& script) {
    return RunRequest("execute\n" + script).text;
}

// Each step plays in a process of its own, which may die. What it leaves on the disk counts.
class HandOver : public testing::Test {
protected:
    HandOver() {
        game.Write("Images/ball.s16", MakeS16(std::vector(12, Drawing(40, 20, 0xFF2040C0))));
        game.Write("Images/hand.s32", "");
        std::filesystem::copy_file(SourceFolder() + "/content/starter/Images/hand.s32",
                                   game.Path("Images/hand.s32"),
                                   std::filesystem::copy_options::overwrite_existing);
        game.Write("Bootstrap/010 Home/start.vxs",
                   "mapd 4000 4000 setv va00 addm 0 0 1000 500 \"\"");
        game.Write("Genetics/" + std::string(moniker) + ".gen", "dna3" + GenusGene(0) + "gend");
    }

    enum Outcome { fine, notReached, lost, twice, withoutGenome, wrongResult, failedToStart };

    // Plays in the world as it was last saved.
    static Outcome Play(const std::function<Outcome(World&)>& step) {
        const pid_t child = fork();
        if (child == 0) {
            PrayManager& files = PrayManager::Instance();
            files.extensions = {"creature"};
            files.FindFolders();
            World world;
            world.Init();
            if (!CreatureTables::Load() || !world.Load("Home", {})) _exit(failedToStart);
            files.RescanFolders();
            _exit(step(world));
        }
        int status = 0;
        waitpid(child, &status, 0);
        return WIFEXITED(status) ? static_cast<Outcome>(WEXITSTATUS(status)) : failedToStart;
    }

    static Outcome Hatch(World& world) {
        PointerAgentHandle.GetAgentReference().GetGenomeStore().SetSlot(1, moniker);
        Ask("new: crag 4 pntr 1 1 1 \"ball\" 12 0 100 mvto 200 200 born");
        return CountFerns() == 1 && world.Save() ? fine : lost;
    }

    static int CountFerns() {
        int count = 0;
        for (const AgentHandle& creature : AgentManager::Instance().GetCreatures())
            count += creature.GetCreatureAgentReference().GetMoniker() == moniker;
        return count;
    }

    // Brings it back from its file, if there is one, and looks who is there.
    static Outcome FindCreature(World&) {
        const bool wasThere = !AgentManager::Instance().GetCreatures().empty();
        const bool wasItself = CountFerns() == 1;
        const bool hasFile = Ask("outv pray test \"001-fern\"") != "0";
        if (!wasThere && !hasFile) return lost;
        if (hasFile && Ask("outv pray impo \"001-fern\" 1 0") != (wasItself ? "1" : "0"))
            return wrongResult;
        for (const AgentHandle& creature : AgentManager::Instance().GetCreatures()) {
            if (!Genome::FilePathFromMoniker(creature.GetCreatureAgentReference().GetMoniker())
                     .Exists()) {
                return withoutGenome;
            }
        }
        return CountFerns() > 1 ? twice : fine;
    }

    static void Copy(const std::string& from, const std::string& to) {
        for (const auto& entry : std::filesystem::directory_iterator(to))
            std::filesystem::remove_all(entry);
        std::filesystem::copy(from, to, std::filesystem::copy_options::recursive);
    }

    // Tries the script with every call that fails, and killed at every call. The game goes on after
    // a failure, and is saved.
    void TryEveryMoment(const std::string& script) {
        const TemporaryFolder start;
        Copy(game.Path(), start.Path());
        for (const FailingCall::Kind kind :
             {FailingCall::Kind::refused, FailingCall::Kind::killed}) {
            Outcome outcome = fine;
            for (int call = 1; outcome != notReached; ++call) {
                outcome = Play([&](World& world) {
                    FailingCall::Arm(call, kind);
                    Ask(script);
                    FailingCall::Disarm();
                    world.Save();
                    return FailingCall::WasReached() ? fine : notReached;
                });
                EXPECT_TRUE(outcome == fine || outcome == notReached) << outcome;
                EXPECT_EQ(Play(FindCreature), fine)
                    << script << (kind == FailingCall::Kind::killed ? ", killed at " : ", refused ")
                    << call;
                Copy(start.Path(), game.Path());
            }
        }
    }

    const GameFolder game;
};

}  // namespace

// As long as the world isn't saved, its last file counts, however often the creature has travelled.
TEST_F(HandOver, ComesBackAfterManyJourneys) {
    ASSERT_EQ(Play(Hatch), fine);
    const std::string leave = "rtar 4 0 0 outv pray expo \"\"";
    const std::string arrive = "outv pray impo \"001-fern\" 1 0";
    ASSERT_EQ(Play([&](World& world) {
                  for (int journey = 0; journey < 2; ++journey) {
                      if (Ask(leave) != "0" || !world.Save()) return lost;
                      if (Ask(arrive) != "0") return wrongResult;
                      if (journey == 0 && !world.Save()) return lost;
                  }
                  return fine;
              }),
              fine);
    EXPECT_EQ(Play(FindCreature), fine);
}

// Before the game ends without a save, somebody has put another player's file there.
TEST_F(HandOver, AnotherFileOfItsNameIsNotInTheWay) {
    const std::string file = "My Vivarions/001_fern.creature";
    ASSERT_EQ(Play(Hatch), fine);
    ASSERT_EQ(Play([](World& world) {
                  return Ask("rtar 4 0 0 outv pray expo \"\"") == "0" && world.Save() ? fine : lost;
              }),
              fine);
    ASSERT_EQ(Play([](World&) {
                  return Ask("outv pray impo \"001-fern\" 1 0") == "0" ? fine : wrongResult;
              }),
              fine);
    const std::string other = "PRAY" + PackPrayChunk("002-moss", "EXPC", "");
    game.Write(file, other);
    EXPECT_EQ(Play(FindCreature), fine);
    EXPECT_EQ(game.Read(file), other);
}

TEST_F(HandOver, LosesNobody) {
    ASSERT_EQ(Play(Hatch), fine);
    TryEveryMoment("rtar 4 0 0 outv pray expo \"\"");
    ASSERT_EQ(Play([](World& world) {
                  return Ask("rtar 4 0 0 outv pray expo \"\"") == "0" && world.Save() ? fine : lost;
              }),
              fine);
    // Elsewhere they don't have its genome yet.
    std::filesystem::remove(game.Path("Genetics/" + std::string(moniker) + ".gen"));
    TryEveryMoment("outv pray impo \"001-fern\" 1 0");
    TryEveryMoment("setv zida \"engine_clone_upon_import\" 1 outv pray impo \"001-fern\" 1 0");
}
