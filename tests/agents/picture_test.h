#pragma once

#include <sstream>
#include <string>
#include <vector>

#include "agents/agent_world.h"
#include "display/main_camera.h"
#include "images/picture_files.h"
#include "images/shared_gallery.h"
#include "support/game_folder.h"

// Agents with pictures: image i of "ball" is 10 + i wide and 20 high, all of it solid.
class PictureTest : public testing::Test {
protected:
    PictureTest() {
        std::vector<Drawing> pictures;
        for (int i = 0; i < 6; ++i)
            pictures.emplace_back(10 + i, 20, 0xFF3060C0);
        for (const char* name : {"ball", "hand"})
            folder.Write(std::string("Images/") + name + ".s16", MakeS16(pictures));
        folder.Write("Images/small.s16", MakeS16({pictures[0], pictures[1]}));
    }
    ~PictureTest() override {
        world.manager.KillAllAgents();
        PointerAgentHandle = nullptr;
        MainCamera::Destroy();
        SharedGallery::DestroyAll();
    }

    static AgentHandle SaveAndLoad(Agent& agent, int version = 66) {
        std::ostringstream out;
        VivarionsArchive writer(out, version);
        writer.WriteObject(&agent);
        writer.Finish();
        std::istringstream in(out.str());
        VivarionsArchive reader(in);
        return reader.ReadObject<Agent>();
    }

    GameFolder folder;
    AgentWorld world;
};
