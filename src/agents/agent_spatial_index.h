#pragma once

#include <cstddef>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "agents/classifier.h"
#include "foundation/geometry.h"

class Agent;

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

    // No agent reaches further from its centre, but for those that every search finds.
    static constexpr float largestReach = 256;

    // All live agents with their centre in a square around the point, and some outside it. The
    // order says nothing: whoever needs one sorts by Agent::serial.
    void Query(Vector2 centre, float radius, std::vector<Agent*>& found) const;
    // The same for a pattern of classes, and added to what was found before. False, and nothing
    // added, when it would be quicker to look at all agents.
    bool CollectNear(Vector2 centre, float radius, const Classifier& pattern,
                     std::vector<Agent*>& found) const;

private:
    struct Entry {
        Agent* agent;
        Classifier type;
    };
    using Cell = std::vector<Entry>;
    struct CellRange {
        std::int32_t left, right, top, bottom;
    };

    AgentSpatialIndex();
    static std::uint64_t KeyOf(const Agent& agent);
    void Insert(Agent& agent);
    void Erase(Agent& agent);
    bool FindCells(Vector2 centre, float radius, CellRange& range) const;

    std::unordered_map<std::uint64_t, Cell> cells;
    std::size_t count = 0;
    bool enabled;
};
