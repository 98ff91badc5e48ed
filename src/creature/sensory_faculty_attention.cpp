// What a creature has in mind of all that it sees.

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>

#include "agents/agent.h"
#include "agents/agent_categories.h"
#include "agents/agent_manager.h"
#include "agents/agent_spatial_index.h"
#include "creature/brain/brain.h"
#include "creature/creature_tables.h"
#include "creature/life_faculty.h"
#include "creature/sensory_faculty.h"
#include "foundation/debug_aids.h"
#include "foundation/random.h"
#include "map/map.h"

// ---- Categories ---------------------------------------------------------------------------------

std::int32_t SensoryFaculty::FindSmellOfCategory(std::int32_t category) {
    const auto& smells = AgentManager::Instance().caCategories;
    const auto found = std::ranges::find(smells, category);
    return category < 0 || found == smells.end()
               ? -1
               : static_cast<std::int32_t>(found - smells.begin());
}

void SensoryFaculty::FitCategories() {
    const auto& categories = AgentCategories::Instance().categories;
    agentsInMind.resize(categories.size());
    for (std::size_t i = categoryAlgorithms.size(); i < categories.size(); ++i)
        categoryAlgorithms.push_back(categories[i].choice);
    categoryAlgorithms.resize(categories.size());
}

// ---- Seeing -------------------------------------------------------------------------------------

// Whether it can see them is asked later, and only of those that would be chosen.
void SensoryFaculty::SortNearAgents() {
    nearByCategory.resize(agentsInMind.size());
    for (std::vector<const NearAgent*>& group : nearByCategory)
        group.clear();
    for (const NearAgent& near : nearAgents) {
        if (AgentCategories::Instance().HasCategory(near.category))
            nearByCategory[static_cast<std::size_t>(near.category)].push_back(&near);
    }
}

void SensoryFaculty::ChooseAgentsInMind() {
    for (std::int32_t category = 0; std::cmp_less(category, agentsInMind.size()); ++category)
        ChooseAgentInMind(category, nearByCategory[static_cast<std::size_t>(category)]);
    // What it has in its hand it can't overlook.
    const AgentHandle carried = agent->GetCarried();
    const std::int32_t category = GetCategoryIdOfAgent(carried);
    if (AgentCategories::Instance().HasCategory(category) &&
        !carried.GetAgentReference().TestAttributes(Attribute::invisible)) {
        agentsInMind[static_cast<std::size_t>(category)] = carried;
    }
}

void SensoryFaculty::ChooseAgentInMind(std::int32_t category, Near near) {
    AgentHandle& inMind = agentsInMind[static_cast<std::size_t>(category)];
    if (inMind.IsValid()) {
        inMind.GetAgentReference().SetHighlight(false, 255, 255, 255);
        constexpr float attracts = 0.2f;
        const Lobe& nouns = creature->GetBrain().GetLobeFromToken("noun");
        if (nouns.HasNeuron(category) && nouns.State(category, 0) > attracts &&
            agent->CanSee(inMind)) {
            return IntroduceToFriendOrFoe(inMind);
        }
    }
    const AgentHandle before = std::exchange(inMind, nullptr);
    if (near.empty()) return;
    switch (categoryAlgorithms[static_cast<std::size_t>(category)]) {
        case anyOne:
            inMind = ChooseAnyOne(FindSeen(near), before);
            break;
        case nearestInRoom:
            inMind = ChooseNearestInRoom(near);
            break;
        case nearestToGround:
            inMind = ChooseNearestToGround(near);
            break;
        case anyNear:
            inMind = ChooseAnyNear(FindSeen(near), before);
            break;
        default:
            inMind = ChooseNearest(near);
    }
    IntroduceToFriendOrFoe(inMind);
}

SensoryFaculty::Seen SensoryFaculty::FindSeen(Near near) const {
    seenAgents.clear();
    for (const NearAgent* each : near) {
        if (agent->CanSee(each->agent)) seenAgents.push_back(each->agent);
    }
    std::ranges::sort(seenAgents, std::greater(), &Agent::serial);
    seenAgents.erase(std::unique(seenAgents.begin(), seenAgents.end()), seenAgents.end());
    return seenAgents;
}

// ---- Ways to choose one of several --------------------------------------------------------------

namespace {

// The one that is least far away and in sight; the newest of several.
class Nearest {
public:
    explicit Nearest(AgentFacultyInterface& looking) : viewer(looking) {}

    bool IsBeaten(float distance) const { return best && distance > least; }
    void Consider(Agent& candidate, float distance) {
        const bool isBetter =
            !best || distance < least || (distance == least && candidate.serial > best->serial);
        if (!isBetter || !viewer.CanSee(&candidate)) return;
        best = &candidate;
        least = distance;
    }
    Agent* Get() const { return best; }

private:
    AgentFacultyInterface& viewer;
    Agent* best = nullptr;
    float least = 0;
};

}  // namespace

Agent* SensoryFaculty::ChooseNearest(Near near) const {
    Nearest nearest(*agent);
    for (const NearAgent* each : near) {
        if (!nearest.IsBeaten(GetLeastWidthTo(*each)))
            nearest.Consider(*each->agent, creature->DistanceToAgent(each->agent));
    }
    return nearest.Get();
}

Agent* SensoryFaculty::ChooseNearestInRoom(Near near) const {
    std::int32_t room = -1;
    if (!agent->FindCurrentRoom(room)) return nullptr;
    std::vector<const NearAgent*> here;
    std::ranges::copy_if(near, std::back_inserter(here), [room](const NearAgent* each) {
        std::int32_t its = -1;
        return each->agent->FindCurrentRoom(its) && its == room;
    });
    return ChooseNearest(here);
}

Agent* SensoryFaculty::ChooseNearestToGround(Near near) const {
    const float ground = agent->GetPosition().y + agent->GetHeight();
    Nearest nearest(*agent);
    for (const NearAgent* each : near)
        nearest.Consider(*each->agent, std::abs(ground - each->agent->GetBottomCentre().y));
    return nearest.Get();
}

// While the creature is at something, it stays with what it had in mind.
Agent* SensoryFaculty::ChooseAnyOne(Seen seen, const AgentHandle& before) const {
    if (seen.empty()) return nullptr;
    if (!agent->IsRunningScript()) {
        return seen[static_cast<std::size_t>(
            RandomGenerator::Below(static_cast<std::int32_t>(seen.size())))];
    }
    const auto same = std::ranges::find(seen, before.GetIdentity());
    return same == seen.end() ? seen.front() : *same;
}

// One of the nearest, but the first one seen is taken only when there is no other. Games have their
// categories tuned to that.
Agent* SensoryFaculty::ChooseAnyNear(Seen seen, const AgentHandle& before) const {
    if (seen.empty()) return nullptr;
    if (agent->IsRunningScript()) {
        const auto same = std::ranges::find(seen, before.GetIdentity());
        if (same != seen.end()) return *same;
    }
    constexpr std::size_t most = 5;
    constexpr float asGoodAsThere = 2.56f;
    struct Near {
        Agent* agent;
        float distance;
    };
    std::vector<Near> nearest;
    for (Agent* each : seen.subspan(1)) {
        const float distance = creature->DistanceToAgent(each);
        const auto farther = std::ranges::find_if(
            nearest, [distance](const Near& other) { return other.distance > distance; });
        if (farther != nearest.end() || nearest.size() < most)
            nearest.insert(farther, {each, distance});
    }
    while (!nearest.empty()) {
        const std::int32_t pick = RandomGenerator::Below(static_cast<std::int32_t>(nearest.size()));
        const auto picked = nearest.begin() + pick;
        if (pick == 0 || picked->distance <= asGoodAsThere) return picked->agent;
        nearest.erase(picked);
    }
    return seen.front();
}

// ---- Telling the brain --------------------------------------------------------------------------

void SensoryFaculty::AddDirectionInputs(std::int32_t category) {
    constexpr float farthest = 512;
    Agent& there = agentsInMind[static_cast<std::size_t>(category)].GetAgentReference();
    if (debugAids.attentionHighlight) there.SetHighlight(true, 255, 255, 255);
    const Vector2 from = agent->GetCentre();
    const Vector2 to = there.GetCentre();
    const float right = Map::Current()->ShortestDeltaX(from, to, from.x, to.x);
    Brain& brain = creature->GetBrain();
    brain.AddLobeInput("visn", category, std::clamp(right / farthest, -1.0f, 1.0f));
    brain.AddLobeInput("elvn", category, std::clamp((to.y - from.y) / farthest, -1.0f, 1.0f));
}

std::int32_t SensoryFaculty::NoticeAgent(const AgentHandle& noticed) {
    if (!CanNotice(noticed)) return -1;
    const std::int32_t category = GetCategoryIdOfAgent(noticed);
    if (TakeInMind(category, noticed)) {
        IntroduceToFriendOrFoe(noticed);
        AddDirectionInputs(category);
    }
    return category;
}

std::int32_t SensoryFaculty::TurnAttentionToSpeaker(const AgentHandle& speaker) {
    if (!CanNotice(speaker) || !speaker.GetIdentity()->HasType(creatureAgentBit)) return -1;
    const std::int32_t category = GetCategoryIdOfAgent(speaker);
    if (TakeInMind(category, speaker)) {
        AddDirectionInputs(category);
        Lobe& nouns = creature->GetBrain().GetLobeFromToken("noun");
        if (nouns.HasNeuron(category)) nouns.State(category, 0) = 0;
    }
    return category;
}

bool SensoryFaculty::CanNotice(const AgentHandle& noticed) const {
    return noticed.IsLive() && creature->GetLifeFaculty().GetState() == LifeFaculty::alert &&
           agent->CanSee(noticed);
}

bool SensoryFaculty::TakeInMind(std::int32_t category, const AgentHandle& noticed) {
    if (!AgentCategories::Instance().HasCategory(category)) return false;
    AgentHandle& inMind = agentsInMind[static_cast<std::size_t>(category)];
    return !(std::exchange(inMind, noticed) == noticed);
}
