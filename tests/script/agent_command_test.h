#pragma once

#include <sstream>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "agents/pointer_agent.h"
#include "display/main_camera.h"
#include "foundation/archive.h"
#include "images/picture_files.h"
#include "map/map.h"
#include "script/install_script.h"
#include "script/plain_catalogue.h"
#include "script/request_table.h"
#include "support/game_folder.h"
#include "world/world.h"

// A world with one room of 1000 by 500 pixels, the pointer, and a sprite file "ball" with 12 images
// of 40 by 20 pixels. Scripts make the agents: "new: simp 2 1 1 \"ball\" 12 0 100".
class AgentCommandTest : public ::testing::Test {
protected:
    AgentCommandTest() {
        game.Write("Images/ball.s16", MakeS16(std::vector(12, Drawing(40, 20, 0xFF2040C0))));
        game.Write("Images/Hand.s16", MakeS16({Drawing(10, 10, 0xFFFFFFFF)}));
        PointerAgentHandle = AgentManager::Instance().CreatePointer();
        CheckScripts(
            {{"mapd 4000 4000 outv addm 0 0 1000 500 \"\" outv addr 0 0 1000 0 0 500 500", "00"}});
    }
    ~AgentCommandTest() override {
        AgentManager::Instance().KillAllAgents();
        MainCamera::Destroy();
    }

    static void Tick(int count = 1) {
        for (; count > 0; --count) {
            AgentManager::Instance().Update();
            World::Current()->DeliverMessages();
        }
    }

    static void SaveAndLoad() {
        std::stringstream saved;
        VivarionsArchive writer(saved, VivarionsArchive::currentVersion);
        AgentManager::Instance().Write(writer);
        writer.Finish();
        AgentManager::Instance().KillAllAgents();
        VivarionsArchive reader(saved);
        ASSERT_TRUE(AgentManager::Instance().Read(reader));
    }

    // What the scripts have made, oldest first.
    static std::vector<AgentHandle> FindBalls() {
        std::vector<AgentHandle> found;
        AgentManager::Instance().FindByClassifier({2, 7, 1}, found);
        return found;
    }

    GameFolder game;
    PlainCatalogue catalogue{
        "TAG \"Pointer Information\" \"2 1 1\" \"2 2\" \"hand\"\n"
        "TAG \"display_engine\" \"\" \"no gallery %s\" \"no file %s\"\n"
        "TAG \"Navigable CA Indices\" \"5\"\n"};
    World world;
};

// Each row is a script of its own: this makes the agent that it works on.
inline const std::string ball = "new: simp 2 7 1 \"ball\" 12 0 100 mvto 100 100 ";
