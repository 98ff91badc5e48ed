#include <algorithm>
#include <cstdint>
#include <string>
#include <utility>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "agents/pointer_agent.h"
#include "agents/script_event.h"
#include "display/display_engine.h"
#include "display/main_camera.h"
#include "foundation/game_time.h"
#include "foundation/numbers.h"
#include "foundation/player_choices.h"
#include "map/map.h"
#include "world/world.h"

void World::AdvanceTime() {
    if (!paused) {
        constexpr int propertiesAtOnce = 13;
        if (tick++ % 2 == 1) {
            for (int i = 0; i < propertiesAtOnce; ++i)
                map->UpdateCAs();
        }
        gameTime.runTime += std::uint64_t(gameTime.tickLength);
    }
    if (tick == UINT32_MAX) tick = 0;
}

bool World::SetMetaRoom(int id, int transition, int x, int y, bool centre) {
    MainCamera& camera = MainCamera::Instance();
    const int previous = map->GetCurrentMetaRoom();
    if (MetaRoom* const left = map->GetMetaRoom(previous)) {
        const Point position = camera.GetPosition();
        left->cameraPosition = {float(position.x), float(position.y)};
    }
    MetaRoom* const room = map->GetMetaRoom(id);
    if (!room) return false;
    if (transition >= 1 && transition <= 6 && playerChoices.screenTransitions && !camera.disabled) {
        camera.UpdateView(false);
        DisplayEngine::Instance().CaptureTransitionFrame();
    }
    map->SetCurrentMetaRoom(id);
    if (!room->background.empty()) {
        if (x < 0 || y < 0) {
            x = ToInt32(room->cameraPosition.x);
            y = ToInt32(room->cameraPosition.y);
        }
        camera.MoveToMetaRoomWithTransition(room->background, room->GetShownArea(), x, y,
                                            transition, centre);
    }
    UpdateMusic(true);
    if (id != previous) {
        AgentManager::Instance().QueueGlobalEvent(ScriptEvent::metaRoomChanged, VEXOVar(),
                                                  VEXOVar(id), VEXOVar(previous));
    }
    return true;
}

// ---- What the cameras ask -----------------------------------------------------------------------

// Shaders belong to agents, and end with them.
std::optional<std::vector<ShaderCall>> World::TakeChangedShaders() {
    std::erase_if(shaderEffects, [](auto& effect) { return !effect.owner.IsValid(); });
    std::vector<ShaderPlace> places;
    for (const auto& effect : shaderEffects) {
        places.push_back({effect.owner.GetAgentReference().GetPlane(0),
                          effect.owner.GetIdentity()->GetUniqueId(), &effect.call});
    }
    std::sort(places.begin(), places.end());
    if (!std::exchange(shaderEffectsChanged, false) && places == shaderPlaces) return {};
    shaderPlaces = std::move(places);
    std::vector<ShaderCall> calls;
    for (const ShaderPlace& place : shaderPlaces)
        calls.push_back(*place.call);
    return calls;
}

// Scripts set it.
int World::GetNudgeBorder(char side) {
    const auto found = engineVariables.find(std::string("engine_nudge_border_") + side);
    const bool isSet = found != engineVariables.end() && found->second.IsNumber();
    return isSet ? found->second.GetInteger() : CameraWorld::GetNudgeBorder(side);
}

Vector2 World::GetCentre(const AgentHandle& agent) {
    return agent.GetAgentReference().GetCentre();
}

const EntityImage* World::GetMainImage(const AgentHandle& agent) {
    return agent.GetAgentReference().GetMainImage();
}

void World::PlaceFloatingAgents() {
    AgentManager::Instance().PlaceFloatingAgents();
}

void World::KeepFloatingAgentsInPlace() {
    AgentManager::Instance().KeepFloatingAgentsInPlace();
}

std::optional<Vector2> World::GetPointerPosition() {
    if (!PointerAgentHandle.IsValid()) return {};
    return PointerAgentHandle.GetAgentReference().GetPosition();
}

void World::DropCarried() {
    if (!PointerAgentHandle.IsPointerAgent()) return;
    PointerAgentHandle.GetPointerAgentReference().DropCarried();
}

void World::LetGoOfPictures(const Gallery& gallery) {
    AgentManager::Instance().RebindGalleryOnAllAgents(&gallery);
}

void World::FindPicturesAgain(Gallery& gallery) {
    AgentManager::Instance().GalleryReloaded(gallery);
}
