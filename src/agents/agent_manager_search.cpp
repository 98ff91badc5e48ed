// Who is where, and who is what. Scripts see the order of the results.

#include <algorithm>
#include <cmath>
#include <iterator>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "agents/agent_spatial_index.h"
#include "agents/pointer_agent.h"
#include "map/map.h"

namespace {

// With zeros only at its end, a pattern stands for neighbours in the order of classes.
bool IsPrefix(const Classifier& pattern) {
    if (pattern.family == 0) return pattern.genus == 0 && pattern.species == 0;
    return pattern.genus != 0 || pattern.species == 0;
}

// The agents that the index holds near a point, also across the edge of a metaroom that wraps.
// False when it would be quicker to look at all.
bool CollectNeighbours(Vector2 centre, float reach, const Classifier& pattern,
                       std::vector<NearAgent>& near) {
    const AgentSpatialIndex& index = AgentSpatialIndex::Instance();
    if (!index.IsEnabled() || !IsPrefix(pattern) || !std::isfinite(centre.x + centre.y + reach)) {
        return false;
    }
    std::vector<float> offsets;
    const Map& map = *Map::Current();
    const int metaRoom = map.GetMetaRoomIDForPoint(centre);
    if (const MetaRoom* room = metaRoom >= 0 ? map.GetMetaRoom(metaRoom) : nullptr) {
        // An agent at its edge may have its centre outside.
        const float left = room->left - AgentSpatialIndex::largestReach;
        const float right = room->left + room->width + AgentSpatialIndex::largestReach;
        if (!map.GetWrapOffsets(metaRoom, centre.x - reach, centre.x + reach, left, right,
                                offsets)) {
            return false;
        }
    }
    if (std::find(offsets.begin(), offsets.end(), 0.0f) == offsets.end()) offsets.push_back(0);
    for (const float offset : offsets) {
        if (!index.CollectNear({centre.x + offset, centre.y}, reach, pattern, near)) return false;
    }
    return true;
}

}  // namespace

// The classes of a prefix, until the visitor has seen enough.
template <class Visit>
void AgentManager::VisitGroups(const Classifier& pattern, Visit visit) const {
    const Classifier first(pattern.family, pattern.genus, pattern.species);
    for (auto group = byClass.lower_bound(first);
         group != byClass.end() && group->first.Matches(pattern); ++group) {
        if (!visit(group->second)) return;
    }
}

template <class Visit>
void AgentManager::VisitMatches(const Classifier& pattern, Visit visit) const {
    if (!IsPrefix(pattern)) {
        for (std::size_t place = agents.size(); place > 0; --place) {
            auto* agent = static_cast<Agent*>(agents[place - 1].GetIdentity());
            if (agent && agent->GetClassifier().Matches(pattern)) visit(*agent);
        }
        return;
    }
    VisitGroups(pattern, [&](const ClassGroup& group) {
        for (Agent* agent : group.agents) {
            if (agent) visit(*agent);
        }
        return true;
    });
}

void AgentManager::FindByClassifier(const Classifier& pattern,
                                    std::vector<AgentHandle>& found) const {
    VisitMatches(pattern, [&](Agent& agent) { found.emplace_back(&agent); });
}

std::size_t AgentManager::CountByClassifier(const Classifier& pattern) const {
    std::size_t count = 0;
    if (IsPrefix(pattern)) {
        VisitGroups(pattern, [&count](const ClassGroup& group) {
            count += group.agents.size() - group.deadCount;
            return true;
        });
    } else {
        VisitMatches(pattern, [&count](Agent&) { ++count; });
    }
    return count;
}

AgentHandle AgentManager::GetByClassifier(const Classifier& pattern, std::size_t place) const {
    Agent* match = nullptr;
    const auto count = [&](Agent* agent) {
        if (agent && place-- == 0) match = agent;
    };
    if (!IsPrefix(pattern)) {
        VisitMatches(pattern, [&](Agent& agent) { count(&agent); });
        return match;
    }
    VisitGroups(pattern, [&](const ClassGroup& group) {
        const std::size_t size = group.agents.size() - group.deadCount;
        if (place >= size) {
            place -= size;
            return true;
        }
        if (group.deadCount == 0) {
            match = group.agents[place];
        } else {
            std::for_each(group.agents.begin(), group.agents.end(), count);
        }
        return false;
    });
    return match;
}

AgentHandle AgentManager::FindNextByClassifier(const AgentHandle& from, const Classifier& pattern,
                                               bool backwards) const {
    const auto* agent = static_cast<const Agent*>(from.GetIdentity());
    if (agent && agent->listSlot >= 0 && IsPrefix(pattern) &&
        agent->GetClassifier().Matches(pattern)) {
        // Most often it is a neighbour in the same class. Before the first place comes the largest
        // number, behind the last.
        const std::vector<Agent*>& group = agent->classGroup->agents;
        const std::size_t step = backwards ? std::size_t(-1) : 1;
        for (std::size_t place = agent->classSlot + step; place < group.size(); place += step) {
            if (group[place]) return group[place];
        }
    }
    Agent* first = nullptr;
    Agent* last = nullptr;
    Agent* before = nullptr;
    Agent* behind = nullptr;
    bool met = false;
    VisitMatches(pattern, [&](Agent& agent) {
        if (!first) first = &agent;
        if (met && !behind) behind = &agent;
        if (&agent == from.GetIdentity()) {
            met = true;
            before = last;
        }
        last = &agent;
    });
    if (!met) return first;
    if (backwards) return before ? before : last;
    return behind ? behind : first;
}

// Adds those that pass the test, of which none may lie further from the point, in the order in
// which VisitMatches comes to them.
template <class Test>
void AgentManager::FindNear(Vector2 centre, float reach, const Classifier& pattern, Test test,
                            std::vector<AgentHandle>& found) const {
    static std::vector<NearAgent> near;  // keeps its memory from call to call
    near.clear();
    if (!CollectNeighbours(centre, reach, pattern, near)) {
        VisitMatches(pattern, [&](Agent& agent) {
            if (test(agent)) found.emplace_back(&agent);
        });
        return;
    }
    const auto before = [](const NearAgent& a, const NearAgent& b) {
        const auto order = a.type <=> b.type;
        return order != 0 ? order < 0 : a.agent->serial < b.agent->serial;
    };
    std::sort(near.begin(), near.end(), before);
    const Agent* last = nullptr;
    for (const NearAgent& each : near) {
        if (each.agent != last && test(*each.agent)) found.emplace_back(each.agent);
        last = each.agent;
    }
}

void AgentManager::FindByClassifierInRect(const Classifier& pattern, const Box& box,
                                          std::vector<AgentHandle>& found) const {
    const Vector2 centre{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
    const float size = std::max(std::abs(box.right - box.left), std::abs(box.bottom - box.top));
    const auto overlaps = [&box](const Agent& agent) { return agent.OverlapsRect(box); };
    FindNear(centre, size / 2 + AgentSpatialIndex::largestReach, pattern, overlaps, found);
}

void AgentManager::CollectNearAgents(const Agent& viewer, std::vector<NearAgent>& near) const {
    near.clear();
    if (CollectNeighbours(viewer.GetCentre(), std::abs(viewer.GetRange()), {}, near)) return;
    near.clear();
    VisitMatches({}, [&](Agent& agent) { near.emplace_back(agent); });
}

void AgentManager::FindVisibleAgents(const AgentHandle& viewer, std::vector<AgentHandle>& found,
                                     const Classifier& pattern) const {
    Agent& eye = viewer.GetAgentReference();
    const auto isSeen = [&eye](Agent& agent) { return eye.CanSee(&agent); };
    FindNear(eye.GetCentre(), std::abs(eye.GetRange()), pattern, isSeen, found);
}

AgentHandle AgentManager::FindTopmostAgentAt(Vector2 point, const AgentHandle& asker,
                                             std::int32_t mask, std::int32_t value,
                                             bool includeClickThrough) const {
    const bool forPointer = asker.IsLive() && asker == PointerAgentHandle;
    const Vector2 screenPoint =
        forPointer ? asker.GetPointerAgentReference().GetInterfaceHotspot() : point;
    Agent* best = nullptr;
    std::int32_t bestPlane = 0;
    const auto look = [&](Agent& agent) {
        if (&agent == asker.GetIdentity() || agent.TestAttributes(mask) != value) return;
        // A second hand is in front of everything, and would catch every click.
        if (agent.HasType(pointerAgentBit)) return;
        if (forPointer && !includeClickThrough && agent.TestAttributes(Attribute::clickThrough)) {
            return;
        }
        // On the same plane the newest one is in front.
        const std::int32_t plane = agent.GetPlane(0);
        if (plane < bestPlane || (best && plane == bestPlane && agent.serial <= best->serial)) {
            return;
        }
        if (agent.HitTest(agent.screenLayer == ScreenLayer::Screen ? screenPoint : point, false)) {
            best = &agent;
            bestPlane = plane;
        }
    };

    static std::vector<NearAgent> near;  // keeps its memory from call to call
    near.clear();
    constexpr float reach = AgentSpatialIndex::largestReach;
    if (CollectNeighbours(point, reach, {}, near) &&
        (screenPoint == point || CollectNeighbours(screenPoint, reach, {}, near))) {
        for (const NearAgent& each : near)
            look(*each.agent);
        for (Agent* agent : sprawling)
            look(*agent);
    } else {
        VisitMatches({}, look);
    }
    return best;
}

std::vector<Agent*> AgentManager::FindVehicles() const {
    std::vector<Agent*> vehicles;
    std::ranges::copy_if(sprawling, std::back_inserter(vehicles),
                         [](const Agent* agent) { return agent->HasType(vehicleBit); });
    return vehicles;
}

AgentHandle AgentManager::FindAgentByUniqueId(std::uint32_t id) const {
    const auto found = byId.find(id);
    return found != byId.end() ? AgentHandle(found->second) : AgentHandle();
}

// A moniker may be there twice while an agent is copied. The oldest creature counts, and the newest
// agent.
AgentHandle AgentManager::FindCreatureByMoniker(const std::string& moniker) const {
    Agent* oldest = nullptr;
    const auto [first, last] = byMoniker.equal_range(moniker);
    for (auto entry = first; entry != last; ++entry) {
        Agent* agent = entry->second;
        if (!agent->HasType(creatureAgentBit) || agent->genomes.GetSlot(0) != moniker) continue;
        if (!oldest || agent->serial < oldest->serial) oldest = agent;
    }
    return oldest;
}

AgentHandle AgentManager::FindAgentByMoniker(const std::string& moniker) const {
    Agent* newest = nullptr;
    const auto [first, last] = byMoniker.equal_range(moniker);
    for (auto entry = first; entry != last; ++entry) {
        if (!newest || entry->second->serial > newest->serial) newest = entry->second;
    }
    return newest;
}
