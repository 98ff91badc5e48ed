#include "creature/stimulus.h"

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "map/map.h"
#include "world/world.h"

namespace {

bool Hears(const Agent& listener, const Agent& source) {
    const Map& map = World::Current()->GetMap();
    const Vector2 ear = listener.GetCentre();
    Vector2 mouth = source.GetCentre();
    int here = -1;
    int there = -1;
    if (!map.GetMetaRoomIDForPoint(ear, here) || !map.GetMetaRoomIDForPoint(mouth, there) ||
        here != there) {
        return false;
    }
    mouth.x = ear.x + map.GetWrappedDeltaX(here, ear.x, mouth.x);
    return (mouth - ear).SquaredLength() <= listener.GetRange() * listener.GetRange();
}

bool Receives(Agent& creature, const Stimulus& stimulus) {
    switch (stimulus.deliveryMode) {
        case Stimulus::hearing:
            return stimulus.from.GetIdentity() != &creature &&
                   Hears(creature, stimulus.from.GetAgentReference());
        case Stimulus::seeing:
            return creature.CanSee(stimulus.from);
        case Stimulus::touching:
            return creature.IsTouching(stimulus.from);
        case Stimulus::target:
            return stimulus.to.GetIdentity() == &creature;
        default:
            return false;
    }
}

}  // namespace

void DeliverStimulus(const Stimulus& stimulus) {
    // What a creature does about it may end or make others.
    const std::vector<AgentHandle> creatures = AgentManager::Instance().GetCreatures();
    for (const AgentHandle& creature : creatures) {
        if (!creature.IsLive()) continue;
        Agent& receiver = creature.GetAgentReference();
        if (Receives(receiver, stimulus)) receiver.ReceiveStimulus(stimulus);
    }
}
