#include "world/world.h"

#include "agents/agent_manager.h"
#include "agents/script_event.h"
#include "script/scriptorium.h"
#include "world/map.h"

GameVariables engineVariables;

World::World() : map(std::make_unique<Map>()), scriptorium(std::make_unique<Scriptorium>()) {
    current = this;
}

World::~World() {
    AgentManager::Instance().KillAllAgents();
    if (current == this) current = nullptr;
}

VEXOVar& World::GetGameVar(const std::string& name) {
    if (name.empty()) throw BasicException("Empty string GAME variables not allowed");
    return gameVariables[name];
}

void World::SetSelectedCreature(const AgentHandle& creature) {
    selectedCreature = creature;
    AgentManager::Instance().QueueGlobalEvent(ScriptEvent::selectedCreatureChanged, VEXOVar(),
                                              VEXOVar(selectedCreature), VEXOVar());
}
