#include <sstream>

#include "agents/agent_world.h"
#include "display/main_camera.h"
#include "foundation/this_game.h"
#include "script/scriptorium.h"
#include "support/game_folder.h"

namespace {

void WriteTints(VivarionsArchive& archive) {
    archive.WriteInt(1);
    TintManager tint;
    tint.Write(archive);
}

void WriteNoObjects(VivarionsArchive& archive, int count) {
    for (; count > 0; --count)
        archive.WriteObject(nullptr);
}

// A world as engines of that version have left it, field by field. A message waits for the agent,
// which is due at tick 80.
std::string WriteOldWorld(int version, AgentWorld& here, const AgentHandle& agent) {
    std::ostringstream stream;
    VivarionsArchive archive(stream, version);
    const bool isVillage = thisGame.dialect == Dialect::Village;
    archive.WriteString("secret");
    archive.WriteInt(0);
    if (version >= 24) WriteTints(archive);
    Scriptorium::Current()->Write(archive);
    here.map.Write(archive);
    for (const int value : {5, 6, 7, 30, 79, 0})
        archive.WriteInt(value);
    if (version < 24 && isVillage) WriteTints(archive);
    WriteNoObjects(archive, version < 30 ? 3 : 1);

    archive.WriteInt(1);
    archive.WriteString("old");
    VEXOVar(3).Write(archive);
    archive.WriteInt(1);
    archive.WriteString("000 Switcher");
    if (version < 30) archive.WriteBytes(std::string(32, 'x').data(), 32);

    archive.WriteInt(1);
    if (version < 18) {
        WriteNoObjects(archive, 1);
    } else {
        VEXOVar(AgentHandle()).Write(archive);
    }
    archive.WriteObject(agent.GetIdentity());
    archive.WriteInt(9);
    VEXOVar(4).Write(archive);
    VEXOVar(5).Write(archive);
    archive.WriteInt(80);
    archive.WriteInt(0);

    archive.WriteInt(2);
    for (int emptyList = 0; emptyList < 4; ++emptyList)
        archive.WriteInt(0);
    archive.WriteString("identifier");
    archive.WriteInt(0);
    here.manager.Write(archive);
    if (version >= 58) archive.WriteInt(0);
    MainCamera::Instance().Write(archive);
    if (version < 24 && !isVillage) WriteTints(archive);
    if (version >= 17) archive.WriteString("");
    archive.Finish();
    return stream.str();
}

void SaveAndLoad(World& world) {
    std::ostringstream out;
    VivarionsArchive writer(out, VivarionsArchive::currentVersion);
    ASSERT_TRUE(world.Write(writer));
    writer.Finish();
    world.SetName("Startup");
    std::istringstream in(out.str());
    VivarionsArchive reader(in);
    ASSERT_TRUE(world.Read(reader, -1));
}

}  // namespace

TEST(WorldArchive, ReadsWorldsOfOlderEngines) {
    for (const Dialect dialect : {Dialect::Standard, Dialect::Village}) {
        for (const int version : {13, 16, 17, 18, 23, 24, 29, 30, 39, 57, 58, 66}) {
            SCOPED_TRACE(testing::Message()
                         << version << " of dialect " << static_cast<int>(dialect));
            const GameFolder game;
            thisGame.dialect = dialect;
            AgentWorld here;
            here.Tick();  // events that another test has left would be saved in today's form
            here.Install({2, 1, 1, 9}, "setv ov00 _p1_ setv ov01 _p2_");
            // Before version 21 agents had another record.
            const AgentHandle agent = version < 21 ? nullptr : here.Add({2, 1, 1});
            const std::string bytes = WriteOldWorld(version, here, agent);

            World& world = here.world;
            world.SetName("Startup");
            std::istringstream stream(bytes);
            VivarionsArchive archive(stream);
            ASSERT_TRUE(world.Read(archive, -1));
            EXPECT_EQ("secret", world.password);
            EXPECT_EQ("identifier", world.uniqueIdentifier);
            EXPECT_EQ(1u, world.tints.size());
            EXPECT_EQ(7, world.calendar.minutesPerDay);
            EXPECT_EQ(79u, world.GetTick());
            EXPECT_FALSE(world.paused);
            EXPECT_EQ(3, world.GetGameVar("old").GetInteger());
            EXPECT_EQ(1u, here.map.GetRoomIDs().size());
            EXPECT_TRUE(Scriptorium::Current()->Lookup({2, 1, 1, 9}));
            std::vector<AgentHandle> found;
            here.manager.FindByClassifier({2, 1, 1}, found);
            ASSERT_EQ(version < 21 ? 0u : 1u, found.size());
            if (found.empty()) continue;
            here.Tick();
            EXPECT_EQ(0, Variable(found[0], 0));
            world.AdvanceTime();
            here.Tick(2);
            EXPECT_EQ(4, Variable(found[0], 0));
            EXPECT_EQ(5, Variable(found[0], 1));
        }
    }
}

// A message ends with its sender, and a saved world can't bring it back.
TEST(WorldArchive, LeavesOutMessagesOfTheDead) {
    const GameFolder game;
    AgentWorld here;
    here.Install({2, 1, 1, 9}, "addv ov00 1");
    const AgentHandle sender = here.Add({2, 1, 2});
    const AgentHandle receiver = here.Add({2, 1, 1});
    for (const int delay : {0, 1})
        here.world.WriteMessage(sender, receiver, 9, VEXOVar(), VEXOVar(), delay);
    here.world.WriteMessage(nullptr, receiver, 9, VEXOVar(), VEXOVar(), 0);
    here.manager.KillAgent(sender);
    SaveAndLoad(here.world);
    std::vector<AgentHandle> found;
    here.manager.FindByClassifier({2, 1, 1}, found);
    ASSERT_EQ(1u, found.size());
    here.world.AdvanceTime();
    here.Tick(3);
    EXPECT_EQ(1, Variable(found[0], 0));
}

// A script may end its agent in the same moment in which the world is saved.
TEST(WorldArchive, RefersToTheDoomed) {
    const GameFolder game;
    AgentWorld here;
    const AgentHandle doomed = here.Add({2, 1, 1});
    doomed.GetAgentReference().markedForDeath = true;
    here.world.shaderEffects.push_back({doomed, {}});
    SaveAndLoad(here.world);
    ASSERT_EQ(1u, here.world.shaderEffects.size());
    EXPECT_FALSE(here.world.shaderEffects[0].owner.IsLive());
}
