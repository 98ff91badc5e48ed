#include "world/world.h"

#include "agents/agent_manager.h"
#include "agents/script_event.h"
#include "display/camera_world.h"
#include "foundation/directory_manager.h"
#include "script/scriptorium.h"
#include "world/map.h"

GameVariables engineVariables;

World::World() : map(std::make_unique<Map>()), scriptorium(std::make_unique<Scriptorium>()) {
    current = this;
    cameraWorld.map = map.get();
    cameraWorld.setMetaRoom = [this](int id, int transition, int x, int y, bool centre) {
        SetMetaRoom(id, transition, x, y, centre);
    };
}

World::~World() {
    AgentManager::Instance().KillAllAgents();
    if (current != this) return;
    current = nullptr;
    DirectoryManager::SetCurrentWorld("");
    cameraWorld = {};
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
