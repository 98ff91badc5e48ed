#pragma once

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "creature/creature.h"
#include "creature/creature_tables.h"
#include "heredity/genome_store.h"
#include "support/game_folder.h"
#include "support/places.h"
#include "world/world.h"

// The starter game's pictures and first genome, and an agent that is its creatures' egg.
class Nursery {
public:
    Nursery() {
        const std::filesystem::path content = SourceFolder() + "/content/starter";
        std::filesystem::copy(content / "Images", "Images");
        CreatureTables::Load();
        world.SetName("Vale");
        std::ostringstream text;
        text << std::ifstream(content / "Genetics/mirl coral.gen", std::ios::binary).rdbuf();
        genome = text.str();
        AgentManager::Instance().AddAgent(egg);
    }
    ~Nursery() { AgentManager::Instance().KillAllAgents(); }

    // A genome is shorter by the genes that make the brain: those of type 0.
    void LeaveOutBrain() {
        std::string kept = genome.substr(0, 4);
        for (std::size_t gene = 4; gene < genome.size();) {
            const std::size_t next = std::min(genome.find("gene", gene + 4), genome.size());
            if (genome[gene + 4] != 0) kept += genome.substr(gene, next - gene);
            gene = next;
        }
        genome = kept;
    }

    void Fill(const char* moniker) { egg->GetGenomeStore().SetSlot(1, moniker); }
    AgentHandle Hatch() {
        const AgentHandle creature =
            AgentManager::Instance().CreateCreatureAgent({4, egg, 1, 1, 1}, "snail", 0, 0, 100);
        AgentManager::Instance().AddCreature(creature);
        return creature;
    }

    GameFolder game;
    World world;
    Agent* egg = new Agent;
    std::string genome;
};
