#pragma once

#include <cstddef>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "foundation/geometry.h"
#include "script/classifier.h"

class Agent;

// What searches look at first in an agent. These lie side by side in memory, so that most agents
// near a place are passed over without a look at themselves.
struct NearAgent {
    explicit NearAgent(Agent& itself);

    Agent* agent;
    Classifier type;
    Vector2 centre;
    float halfWidth;
    std::int32_t category;  // what creatures take it for, or -1
    bool isCreature;
};

struct AgentCell {
    std::uint64_t key = 0;
    std::vector<NearAgent> agents;
};

// Files every agent under the square of the world in which its centre lies, so that searches near a
// point need not look at all of them. The agent manager adds and removes agents; whatever moves or
// resizes one calls Move.
class AgentSpatialIndex {
public:
    static AgentSpatialIndex& Instance();

    // K7Q_SIM_INDEX=0 turns it off for the whole run. Callers then look at all agents.
    bool IsEnabled() const { return enabled; }
    void SetEnabled(bool on) { enabled = on; }  // only while there are no agents

    void Add(Agent& agent);
    void Move(Agent& agent);
    void Remove(Agent& agent);
    // After creatures have come to take agents for something else.
    void CategoryChanged(Agent& agent);
    void CategoriesChanged();

    // No agent reaches further from its centre, but for those that every search finds.
    static constexpr float largestReach = 256;

    // Adds all live agents of a pattern of classes with their centre in a square around the point,
    // and some outside it. The order says nothing: whoever needs one sorts by Agent::serial. False,
    // and nothing added, when it would be quicker to look at all agents.
    bool CollectNear(Vector2 centre, float radius, const Classifier& pattern,
                     std::vector<NearAgent>& found) const;

private:
    AgentSpatialIndex();
    static std::uint64_t KeyOf(const Agent& agent);
    void Insert(Agent& agent);
    void Erase(Agent& agent);

    std::unordered_map<std::uint64_t, AgentCell> cells;  // agents know the address of theirs
    std::size_t count = 0;
    bool enabled;
};
