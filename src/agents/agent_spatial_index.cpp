#include "agents/agent_spatial_index.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "agents/agent.h"

namespace {

// Of agents that every search finds: the largest, and those whose place is no number. No real cell
// has this key.
constexpr std::uint64_t everywhere = 0x8000000080000000u;

// Cells are 256 pixels wide.
std::int32_t CellOf(float coordinate) {
    const float floor = std::floor(coordinate);
    if (floor >= 2147483648.0f) return std::numeric_limits<std::int32_t>::max() >> 8;
    if (floor < -2147483648.0f) return std::numeric_limits<std::int32_t>::min() >> 8;
    return static_cast<std::int32_t>(floor) >> 8;
}

std::uint64_t MakeKey(std::int32_t x, std::int32_t y) {
    return static_cast<std::uint64_t>(static_cast<std::uint32_t>(x)) << 32 |
           static_cast<std::uint32_t>(y);
}

}  // namespace

AgentSpatialIndex& AgentSpatialIndex::Instance() {
    static AgentSpatialIndex index;
    return index;
}

AgentSpatialIndex::AgentSpatialIndex() {
    const char* setting = std::getenv("K7Q_SIM_INDEX");
    enabled = !setting || setting[0] != '0';
}

std::uint64_t AgentSpatialIndex::KeyOf(const Agent& agent) {
    const Vector2 centre = agent.GetCentre();
    const float reach = std::max(std::abs(agent.width), std::abs(agent.height)) / 2;
    if (std::isnan(centre.x) || std::isnan(centre.y) || reach > largestReach) return everywhere;
    return MakeKey(CellOf(centre.x), CellOf(centre.y));
}

void AgentSpatialIndex::Add(Agent& agent) {
    if (!enabled || agent.indexed) return;
    agent.indexed = true;
    ++count;
    Insert(agent);
}

void AgentSpatialIndex::Insert(Agent& agent) {
    agent.cellKey = KeyOf(agent);
    Cell& cell = cells[agent.cellKey];
    agent.cellEntry = static_cast<std::uint32_t>(cell.size());
    cell.push_back({&agent, agent.GetClassifier()});
}

void AgentSpatialIndex::Move(Agent& agent) {
    if (!agent.indexed || KeyOf(agent) == agent.cellKey) return;
    Erase(agent);
    Insert(agent);
}

void AgentSpatialIndex::Remove(Agent& agent) {
    if (!agent.indexed) return;
    Erase(agent);
    agent.indexed = false;
    --count;
}

void AgentSpatialIndex::Erase(Agent& agent) {
    const auto found = cells.find(agent.cellKey);
    Cell& cell = found->second;
    cell[agent.cellEntry] = cell.back();
    cell[agent.cellEntry].agent->cellEntry = agent.cellEntry;
    cell.pop_back();
    if (cell.empty()) cells.erase(found);
}

bool AgentSpatialIndex::FindCells(Vector2 centre, float radius, CellRange& range) const {
    const float reach = std::abs(radius) + 1;
    if (std::isnan(centre.x + centre.y + reach)) return false;
    range = {CellOf(centre.x - reach), CellOf(centre.x + reach), CellOf(centre.y - reach),
             CellOf(centre.y + reach)};
    const std::int64_t columns = std::int64_t{range.right} - range.left + 1;
    const std::int64_t rows = std::int64_t{range.bottom} - range.top + 1;
    return columns * rows <= static_cast<std::int64_t>(count);
}

void AgentSpatialIndex::Query(Vector2 centre, float radius, std::vector<Agent*>& found) const {
    found.clear();
    if (!CollectNear(centre, radius, {}, found)) {
        for (const auto& [key, cell] : cells) {
            for (const Entry& entry : cell)
                found.push_back(entry.agent);
        }
    }
}

bool AgentSpatialIndex::CollectNear(Vector2 centre, float radius, const Classifier& pattern,
                                    std::vector<Agent*>& found) const {
    CellRange range;
    if (!FindCells(centre, radius, range)) return false;
    const auto collect = [&](std::uint64_t key) {
        const auto cell = cells.find(key);
        if (cell == cells.end()) return;
        for (const Entry& entry : cell->second) {
            if (entry.type.Matches(pattern)) found.push_back(entry.agent);
        }
    };
    for (std::int32_t y = range.top; y <= range.bottom; ++y) {
        for (std::int32_t x = range.left; x <= range.right; ++x)
            collect(MakeKey(x, y));
    }
    collect(everywhere);
    return true;
}
