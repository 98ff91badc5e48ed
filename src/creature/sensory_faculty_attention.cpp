// What a creature has in mind of all that it sees.

#include <algorithm>
#include <cmath>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "creature/brain/brain.h"
#include "creature/creature_tables.h"
#include "creature/life_faculty.h"
#include "creature/sensory_faculty.h"
#include "foundation/app_state.h"
#include "foundation/random.h"
#include "map/map.h"
#include "world/world.h"

// ---- Categories ---------------------------------------------------------------------------------

std::int32_t SensoryFaculty::GetCategoryIdOfAgent(const AgentHandle& handle) {
    return handle.IsLive() ? GetCategoryIdOfAgent(handle.GetAgentReference()) : -1;
}

std::int32_t SensoryFaculty::GetCategoryIdOfAgent(Agent& agent) {
    if (agent.categoryOverride >= 0) return agent.categoryOverride;
    const CreatureTables& tables = CreatureTables::Instance();
    if (agent.categoryEdition != tables.edition) {
        agent.categoryEdition = tables.edition;
        agent.cachedCategory = tables.FindCategory(agent.GetClassifier());
    }
    return agent.cachedCategory;
}

void SensoryFaculty::FitCategories() {
    const auto& categories = CreatureTables::Instance().categories;
    agentsInMind.resize(categories.size());
    for (std::size_t i = categoryAlgorithms.size(); i < categories.size(); ++i)
        categoryAlgorithms.push_back(categories[i].choice);
    categoryAlgorithms.resize(categories.size());
}

// ---- Seeing -------------------------------------------------------------------------------------

void SensoryFaculty::LookAround() {
    const CreatureTables& tables = CreatureTables::Instance();
    seenAgents.clear();
    for (Agent* near : nearAgents) {
        const std::int32_t category = GetCategoryIdOfAgent(*near);
        if (!tables.HasCategory(category) || !agent->CanSee(near)) continue;
        seenAgents.push_back({category, near->serial, near});
    }
    const auto isBefore = [](const SeenAgent& a, const SeenAgent& b) {
        return a.category != b.category ? a.category < b.category : a.serial > b.serial;
    };
    std::sort(seenAgents.begin(), seenAgents.end(), isBefore);
    const auto isSame = [](const SeenAgent& a, const SeenAgent& b) { return a.agent == b.agent; };
    seenAgents.erase(std::unique(seenAgents.begin(), seenAgents.end(), isSame), seenAgents.end());
}

void SensoryFaculty::ChooseAgentsInMind() {
    Seen rest = seenAgents;
    for (std::int32_t category = 0; std::cmp_less(category, agentsInMind.size()); ++category) {
        const auto end = std::ranges::find_if(
            rest, [&](const SeenAgent& seen) { return seen.category != category; });
        const auto count = static_cast<std::size_t>(end - rest.begin());
        ChooseAgentInMind(category, rest.first(count));
        rest = rest.subspan(count);
    }
    // What it has in its hand it can't overlook.
    const AgentHandle carried = agent->GetCarried();
    const std::int32_t category = GetCategoryIdOfAgent(carried);
    if (CreatureTables::Instance().HasCategory(category) &&
        !carried.GetAgentReference().TestAttributes(Attribute::invisible)) {
        agentsInMind[static_cast<std::size_t>(category)] = carried;
    }
}

void SensoryFaculty::ChooseAgentInMind(std::int32_t category, Seen seen) {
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
    if (seen.empty()) return;
    switch (categoryAlgorithms[static_cast<std::size_t>(category)]) {
        case anyOne:
            inMind = ChooseAnyOne(seen, before);
            break;
        case nearestInRoom:
            inMind = ChooseNearestInRoom(seen);
            break;
        case nearestToGround:
            inMind = ChooseNearestToGround(seen);
            break;
        case anyNear:
            inMind = ChooseAnyNear(seen, before);
            break;
        default:
            inMind = ChooseNearest(seen);
    }
    IntroduceToFriendOrFoe(inMind);
}

// ---- Ways to choose one of several --------------------------------------------------------------

namespace {

// The first of those that are least far away.
template <class Seen, class Distance>
Agent* FindLeast(Seen seen, Distance distance) {
    Agent* best = nullptr;
    float least = 0;
    for (const auto& each : seen) {
        const float far = distance(*each.agent);
        if (best && !(far < least)) continue;
        best = each.agent;
        least = far;
    }
    return best;
}

}  // namespace

Agent* SensoryFaculty::ChooseNearest(Seen seen) const {
    if (seen.size() == 1) return seen.front().agent;
    return FindLeast(seen, [this](Agent& each) { return creature->DistanceToAgent(&each); });
}

Agent* SensoryFaculty::ChooseNearestInRoom(Seen seen) const {
    std::int32_t room = -1;
    if (!agent->FindCurrentRoom(room)) return nullptr;
    std::vector<SeenAgent> here;
    for (const SeenAgent& each : seen) {
        std::int32_t its = -1;
        if (each.agent->FindCurrentRoom(its) && its == room) here.push_back(each);
    }
    return ChooseNearest(here);
}

Agent* SensoryFaculty::ChooseNearestToGround(Seen seen) const {
    const float ground = agent->GetPosition().y + agent->GetHeight();
    return FindLeast(
        seen, [ground](const Agent& each) { return std::abs(ground - each.GetBottomCentre().y); });
}

// While the creature is at something, it stays with what it had in mind.
Agent* SensoryFaculty::ChooseAnyOne(Seen seen, const AgentHandle& before) const {
    if (!agent->IsRunningScript()) {
        return seen[static_cast<std::size_t>(
                        RandomGenerator::Below(static_cast<std::int32_t>(seen.size())))]
            .agent;
    }
    const auto same = std::ranges::find(seen, before.GetIdentity(), &SeenAgent::agent);
    return (same == seen.end() ? seen.begin() : same)->agent;
}

// One of the nearest, but the first one seen is taken only when there is no other. Games have their
// categories tuned to that.
Agent* SensoryFaculty::ChooseAnyNear(Seen seen, const AgentHandle& before) const {
    if (agent->IsRunningScript()) {
        const auto same = std::ranges::find(seen, before.GetIdentity(), &SeenAgent::agent);
        if (same != seen.end()) return same->agent;
    }
    constexpr std::size_t most = 5;
    constexpr float asGoodAsThere = 2.56f;
    struct Near {
        Agent* agent;
        float distance;
    };
    std::vector<Near> nearest;
    for (const SeenAgent& each : seen.subspan(1)) {
        const float distance = creature->DistanceToAgent(each.agent);
        const auto farther = std::ranges::find_if(
            nearest, [distance](const Near& other) { return other.distance > distance; });
        if (farther != nearest.end() || nearest.size() < most)
            nearest.insert(farther, {each.agent, distance});
    }
    while (!nearest.empty()) {
        const std::int32_t pick = RandomGenerator::Below(static_cast<std::int32_t>(nearest.size()));
        const auto picked = nearest.begin() + pick;
        if (pick == 0 || picked->distance <= asGoodAsThere) return picked->agent;
        nearest.erase(picked);
    }
    return seen.front().agent;
}

// ---- Telling the brain --------------------------------------------------------------------------

void SensoryFaculty::AddDirectionInputs(std::int32_t category) {
    constexpr float farthest = 512;
    Agent& there = agentsInMind[static_cast<std::size_t>(category)].GetAgentReference();
    if (appState.attentionHighlight) there.SetHighlight(true, 255, 255, 255);
    const Vector2 from = agent->GetCentre();
    const Vector2 to = there.GetCentre();
    const float right = World::Current()->GetMap().ShortestDeltaX(from, to, from.x, to.x);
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
    if (!CreatureTables::Instance().HasCategory(category)) return false;
    AgentHandle& inMind = agentsInMind[static_cast<std::size_t>(category)];
    return !(std::exchange(inMind, noticed) == noticed);
}
