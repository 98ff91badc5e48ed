#include "agents/agent_categories.h"

#include <algorithm>
#include <utility>

#include "agents/agent.h"
#include "agents/agent_spatial_index.h"

static AgentCategories current;

const AgentCategories& AgentCategories::Instance() {
    return current;
}

void AgentCategories::Replace(std::vector<Category> categories) {
    ++current.edition;
    current.categories = std::move(categories);
    AgentSpatialIndex::Instance().CategoriesChanged();
}

std::int32_t AgentCategories::FindCategory(const Classifier& type) const {
    const auto found =
        std::find_if(categories.begin(), categories.end(),
                     [&](const Category& each) { return type.Matches(each.classifier); });
    return found == categories.end() ? -1 : static_cast<std::int32_t>(found - categories.begin());
}

std::int32_t GetCategoryIdOfAgent(const AgentHandle& handle) {
    return handle.IsLive() ? GetCategoryIdOfAgent(handle.GetAgentReference()) : -1;
}

std::int32_t GetCategoryIdOfAgent(Agent& agent) {
    if (const std::int32_t own = agent.GetCategoryOverride(); own >= 0) return own;
    if (agent.categoryEdition != current.edition) {
        agent.categoryEdition = current.edition;
        agent.cachedCategory = current.FindCategory(agent.GetClassifier());
    }
    return agent.cachedCategory;
}
