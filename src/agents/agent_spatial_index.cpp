#include "agents/agent_spatial_index.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <limits>

#include "agents/agent.h"
#include "agents/agent_categories.h"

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

NearAgent::NearAgent(Agent& itself)
    : agent(&itself),
      type(itself.GetClassifier()),
      centre(itself.GetCentre()),
      halfWidth(itself.GetWidth() / 2),
      category(GetCategoryIdOfAgent(itself)),
      isCreature(itself.HasType(creatureAgentBit)) {}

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
    if (!enabled || agent.cell) return;
    ++count;
    Insert(agent);
}

void AgentSpatialIndex::Insert(Agent& agent) {
    const std::uint64_t key = KeyOf(agent);
    agent.cell = &cells[key];
    agent.cell->key = key;
    agent.cellEntry = static_cast<std::uint32_t>(agent.cell->agents.size());
    agent.cell->agents.emplace_back(agent);
}

void AgentSpatialIndex::Move(Agent& agent) {
    if (!agent.cell) return;
    if (KeyOf(agent) == agent.cell->key) {
        NearAgent& entry = agent.cell->agents[agent.cellEntry];
        entry.centre = agent.GetCentre();
        entry.halfWidth = agent.width / 2;
    } else {
        Erase(agent);
        Insert(agent);
    }
}

void AgentSpatialIndex::Remove(Agent& agent) {
    if (!agent.cell) return;
    Erase(agent);
    agent.cell = nullptr;
    --count;
}

void AgentSpatialIndex::Erase(Agent& agent) {
    std::vector<NearAgent>& neighbours = agent.cell->agents;
    neighbours[agent.cellEntry] = neighbours.back();
    neighbours[agent.cellEntry].agent->cellEntry = agent.cellEntry;
    neighbours.pop_back();
    if (neighbours.empty()) cells.erase(std::uint64_t{agent.cell->key});
}

void AgentSpatialIndex::CategoryChanged(Agent& agent) {
    if (agent.cell) agent.cell->agents[agent.cellEntry] = NearAgent(agent);
}

void AgentSpatialIndex::CategoriesChanged() {
    for (auto& [key, cell] : cells) {
        for (NearAgent& entry : cell.agents)
            entry = NearAgent(*entry.agent);
    }
}

bool AgentSpatialIndex::CollectNear(Vector2 centre, float radius, const Classifier& pattern,
                                    std::vector<NearAgent>& found) const {
    const float reach = std::abs(radius) + 1;
    if (std::isnan(centre.x + centre.y + reach)) return false;
    const std::int32_t left = CellOf(centre.x - reach), right = CellOf(centre.x + reach);
    const std::int32_t top = CellOf(centre.y - reach), bottom = CellOf(centre.y + reach);
    const std::int64_t columns = std::int64_t{right} - left + 1;
    const std::int64_t rows = std::int64_t{bottom} - top + 1;
    if (columns * rows > static_cast<std::int64_t>(count)) return false;

    for (std::int32_t y = top; y <= bottom; ++y) {
        for (std::int32_t x = left; x <= right; ++x) {
            const auto cell = cells.find(MakeKey(x, y));
            if (cell == cells.end()) continue;
            for (const NearAgent& entry : cell->second.agents) {
                const Vector2 away = entry.centre - centre;
                if (std::abs(away.x) <= reach && std::abs(away.y) <= reach &&
                    entry.type.Matches(pattern)) {
                    found.push_back(entry);
                }
            }
        }
    }
    if (const auto cell = cells.find(everywhere); cell != cells.end()) {
        std::ranges::copy_if(cell->second.agents, std::back_inserter(found),
                             [&](const NearAgent& entry) { return entry.type.Matches(pattern); });
    }
    return true;
}
