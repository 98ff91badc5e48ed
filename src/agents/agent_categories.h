#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "foundation/agent_handle.h"
#include "script/classifier.h"

class Agent;

// How creatures sort the agents around them, by their classes. The catalogue lists them.
struct AgentCategories {
    struct Category {
        std::string name;
        Classifier classifier;
        std::int32_t choice;  // of the agent that stands for it: see SensoryFaculty::Choice
    };

    static const AgentCategories& Instance();
    static void Replace(std::vector<Category> categories);

    // The first category that takes agents of this class, or -1.
    std::int32_t FindCategory(const Classifier& type) const;
    bool HasCategory(std::int32_t category) const {
        return category >= 0 && static_cast<std::size_t>(category) < categories.size();
    }

    std::uint32_t edition = 0;  // goes up with every change, for what is remembered from here
    std::vector<Category> categories;
};

// What creatures take an agent for: the category that it was given, or else that of its class. -1
// for none. Those that scripts give may lie outside the table.
std::int32_t GetCategoryIdOfAgent(Agent& agent);
std::int32_t GetCategoryIdOfAgent(const AgentHandle& agent);
