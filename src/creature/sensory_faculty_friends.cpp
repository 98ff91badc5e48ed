// Whom a creature knows, and what it thinks of him.

#include <algorithm>

#include "agents/agent.h"
#include "agents/agent_categories.h"
#include "agents/agent_manager.h"
#include "agents/pointer_agent.h"
#include "creature/brain/brain.h"
#include "creature/kinship.h"
#include "creature/life_faculty.h"
#include "creature/linguistic_faculty.h"
#include "creature/sensory_faculty.h"
#include "foundation/catalogue.h"
#include "foundation/numbers.h"
#include "heredity/genome.h"
#include "world/world.h"

namespace {

// What the neurons of this lobe, one for each acquaintance, are told.
enum State { opinion = 0, secondOpinion = 2, isLearnt = 3, stranger = 4, isHere = 5, isNew = 7 };

void SetState(Brain& brain, const char* lobeToken, std::int32_t neuron, State state, float value) {
    Lobe& lobe = brain.GetLobeFromToken(lobeToken);
    if (lobe.HasNeuron(neuron)) lobe.State(neuron, state) = value;
}

}  // namespace

// The last neuron stands for nobody.
void SensoryFaculty::SizeFriendOrFoeTables() {
    const std::int32_t count = creature->GetBrain().GetLobeFromToken("forf").GetNeuronCount() - 1;
    if (count > 0) acquaintances.resize(static_cast<std::size_t>(count));
}

std::int32_t SensoryFaculty::FindAcquaintance(const AgentHandle& wanted) const {
    const auto found = std::ranges::find(acquaintances, wanted, &Acquaintance::agent);
    const bool isKnown = wanted.IsLive() && found != acquaintances.end();
    return isKnown ? static_cast<std::int32_t>(found - acquaintances.begin()) : -1;
}

std::pair<float, float> SensoryFaculty::GetFriendOrFoeOpinion(const AgentHandle& other) {
    const std::int32_t place = FindAcquaintance(other);
    const Lobe& lobe = creature->GetBrain().GetLobeFromToken("forf");
    if (!lobe.HasNeuron(place)) return {0, 0};
    return {lobe.State(place, opinion), lobe.State(place, secondOpinion)};
}

void SensoryFaculty::LearnAbout(const AgentHandle& known) {
    SetState(creature->GetBrain(), "forf", FindAcquaintance(known), isLearnt, 1);
}

// ---- Getting to know somebody -------------------------------------------------------------------

// With every update the brain is told anew who of them is there.
void SensoryFaculty::LoseSightOfAcquaintances() {
    Brain& brain = creature->GetBrain();
    for (std::int32_t place = 0; std::cmp_less(place, acquaintances.size()); ++place) {
        SetState(brain, "forf", place, isHere, 0);
        SetState(brain, "forf", place, isNew, 0);
    }
}

void SensoryFaculty::IntroduceToFriendOrFoe(const AgentHandle& met) {
    if (!met.IsLive() || !(met.GetIdentity()->GetTypeBits() & (creatureAgentBit | pointerAgentBit)))
        return;
    Brain& brain = creature->GetBrain();
    if (const std::int32_t place = FindAcquaintance(met); place >= 0) {
        return SetState(brain, "forf", place, isHere, 1);
    }
    const bool isCreature = met.GetIdentity()->HasType(creatureAgentBit);
    if (introducedThisUpdate ||
        (isCreature &&
         met.GetCreatureReference().GetLifeFaculty().GetState() == LifeFaculty::dead)) {
        return;
    }
    const std::int32_t place = FindFreeAcquaintance();
    if (place < 0) return;

    acquaintances[static_cast<std::size_t>(place)] = {
        met,
        isCreature ? met.GetCreatureReference().GetMoniker() : World::Current()->uniqueIdentifier,
        creature->GetLifeFaculty().ageInTicks};
    if (isCreature) {
        JudgeByKinship(place, met);
    } else {
        SetState(brain, "forf", place, stranger, -1);
    }
    SetState(brain, "forf", place, isNew, 1);
    ExpectGoodAndBad(GetCategoryIdOfAgent(met));
    introducedThisUpdate = true;
    SetState(brain, "forf", place, isHere, 1);
}

// Rather a place that was never taken than one whose owner has left.
std::int32_t SensoryFaculty::FindFreeAcquaintance() const {
    std::int32_t left = -1;
    for (std::int32_t place = 0; std::cmp_less(place, acquaintances.size()); ++place) {
        const Acquaintance& known = acquaintances[static_cast<std::size_t>(place)];
        if (known.agent.IsLive()) continue;
        if (known.name.empty()) return place;
        if (left < 0) left = place;
    }
    return left;
}

// Vorricks like only their family.
void SensoryFaculty::JudgeByKinship(std::int32_t place, const AgentHandle& met) {
    Brain& brain = creature->GetBrain();
    const CreatureFacultyInterface& other = met.GetCreatureReference();
    const Classifier& its = met.GetAgentReference().GetClassifier();
    if (IsParentOf(other, *creature) || IsParentOf(*creature, other)) {
        SetState(brain, "forf", place, opinion, 0.8f);
    } else if (AreSiblings(other, *creature)) {
        SetState(brain, "forf", place, opinion, 0.225f);
    } else if (std::cmp_equal(its.family, agent->GetFamily()) &&
               std::cmp_equal(its.genus, agent->GetGenus()) &&
               agent->GetGenus() != Genera::vorrick) {
        SetState(brain, "forf", place, opinion, 0.175f);
    } else {
        SetState(brain, "forf", place, stranger, -1);
    }
}

// The brain is to find out what comes of being good or bad to that category.
void SensoryFaculty::ExpectGoodAndBad(std::int32_t category) {
    const AgentCategories& known = AgentCategories::Instance();
    if (!known.HasCategory(category)) return;
    const Catalogue& catalogue = Catalogue::Instance();
    for (const char* tag : {"Bad Action Script", "Good Action Script"}) {
        const std::int32_t count = catalogue.GetCount(tag);
        for (std::int32_t i = 0; i < count; ++i) {
            const std::int32_t decision = ActionScriptToNeuron(ToInt32(catalogue.Get(tag, i)));
            if (decision < 0) continue;
            SetState(creature->GetBrain(), "comb",
                     category + decision * static_cast<std::int32_t>(known.categories.size()),
                     isNew, 1);
        }
    }
}

// ---- Parting and meeting again ------------------------------------------------------------------

void SensoryFaculty::ForgetDead(const AgentHandle& dead) {
    const std::int32_t place = FindAcquaintance(dead);
    if (place >= 0) acquaintances[static_cast<std::size_t>(place)] = {};
}

void SensoryFaculty::MeetAgain() {
    const std::int32_t age = creature->GetLifeFaculty().ageInTicks;
    for (Acquaintance& known : acquaintances) {
        if (known.agent.IsValid()) {
            // It was loaded together with those whom it knows.
            known.age = age;
            return;
        }
        if (known.name.empty()) continue;
        if (known.name == World::Current()->uniqueIdentifier) {
            known.agent = PointerAgentHandle;
            creature->GetLinguisticFaculty().LearnNameOfHand();
        } else {
            known.agent = AgentManager::Instance().FindCreatureByMoniker(known.name);
        }
        if (known.agent.IsLive()) known.age = age;
    }
    const AgentHandle self = agent->GetSelfHandle();
    const std::string moniker = creature->GetMoniker();
    if (moniker.empty()) return;  // it would be everybody's missing friend
    // A copy of somebody who is still there is nobody's friend yet.
    if (AgentManager::Instance().FindCreatureByMoniker(moniker).IsLive()) return;
    for (const AgentHandle& other : AgentManager::Instance().GetCreatures()) {
        if (!other.IsLive() || other == self) continue;
        CreatureFacultyInterface& friendOfIt = other.GetCreatureReference();
        for (Acquaintance& known : friendOfIt.GetSensoryFaculty().acquaintances) {
            if (known.name != moniker) continue;
            known.agent = self;
            known.age = friendOfIt.GetLifeFaculty().ageInTicks;
        }
    }
}
