#pragma once

#include <gtest/gtest.h>

#include <string>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "foundation/random.h"
#include "map/map.h"
#include "script/install_script.h"
#include "world/world.h"

// A world with one room of 1000 by 500 pixels, and agents without pictures.
class AgentWorld {
public:
    AgentWorld() {
        map.SetSize(2000, 2000, 100);
        const int metaRoom = map.AddMetaRoom(0, 0, 1000, 500, "");
        map.AddRoom(metaRoom, 0, 1000, 0, 0, 500, 500);
    }
    ~AgentWorld() { manager.KillAllAgents(); }

    AgentHandle Add(const Classifier& type, Vector2 place = {100, 100}, float size = 20) {
        Agent* agent = new Agent;
        agent->classifier = type;
        agent->SetWidth(size);
        agent->SetHeight(size);
        agent->MoveTo(place);
        agent->notYetPlaced = false;
        manager.AddAgent(agent);
        return agent;
    }

    void Install(const Classifier& key, const std::string& source) { InstallScript(key, source); }

    void Tick(int count = 1) {
        for (; count > 0; --count) {
            manager.Update();
            world.DeliverMessages();
        }
    }

    World world;
    Map& map = *Map::Current();
    AgentManager& manager = AgentManager::Instance();
};

inline int Variable(const AgentHandle& agent, int number) {
    return agent.GetAgentReference().objectVariables[static_cast<std::size_t>(number)].GetInteger();
}
