#include "creature/stimulus.h"

#include <algorithm>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "creature/biochemistry/biochemistry.h"
#include "creature/heard_sentence.h"
#include "foundation/record.h"
#include "map/map.h"

namespace {

bool Hears(const Agent& listener, const Agent& source) {
    const Map& map = *Map::Current();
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
    HeardSentence sentence(stimulus.sentence);
    for (const AgentHandle& creature : creatures) {
        if (!creature.IsLive()) continue;
        Agent& receiver = creature.GetAgentReference();
        if (Receives(receiver, stimulus)) receiver.ReceiveStimulus(stimulus, sentence);
    }
}

std::int32_t ChemicalFromGeneByte(std::int32_t number) {
    constexpr auto fromDrivesOn = std::int32_t{Chemicals::count} - Chemicals::firstDrive;
    const std::int32_t chemical =
        number < fromDrivesOn ? number + Chemicals::firstDrive : number - fromDrivesOn + 1;
    return number != 255 && Chemicals::Exists(chemical) ? chemical : 0;
}

template <class Record>
void Stimulus::Describe(Record& r) {
    r.Int(stimulusNumber);
    r.Short(deliveryMode);
    r.Int(scriptNumber);
    r.Value(from);
    r.Value(to);
    r.FiniteFloat(nounStim);
    r.FiniteFloat(verbStim);
    r.Int(nounId);
    r.Int(verbId);
    r.Text(sentence);
    r.Byte(features);
    for (std::size_t i = 0; i < chemical.size(); ++i) {
        r.Int(chemical[i]);
        r.FiniteFloat(amount[i]);
    }
    r.FiniteFloat(strength);
    r.Int(noLearning);
    if constexpr (Record::Reading()) {
        if (!(features & hasVerb)) verbStim = 0;
        if (!std::ranges::all_of(chemical, Chemicals::Exists))
            throw VivarionsArchive::Exception("A creature in the archive has a damaged stimulus");
    }
}
template void Stimulus::Describe(SaveRecord&);
template void Stimulus::Describe(LoadRecord&);
