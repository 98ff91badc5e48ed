#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "creature/faculty.h"
#include "creature/stimulus.h"

// What a creature sees, feels and smells.
class SensoryFaculty : public Faculty {
public:
    PERSISTENT_MEMBERS(SensoryFaculty)

    // As what creatures take an agent: the one that it was given, or else that of its class. -1
    // for none. Those that scripts give may lie outside the table of categories.
    static std::int32_t GetCategoryIdOfAgent(const AgentHandle& agent);

    // The agent that the creature has in mind for a category, or null.
    AgentHandle GetAgentInMind(std::int32_t category) const {
        const auto place = static_cast<std::size_t>(category);
        return place < agentsInMind.size() ? agentsInMind[place] : AgentHandle();
    }

    std::vector<AgentHandle> agentsInMind;     // by category
    std::array<Stimulus, 99> stimulusTable;    // what each numbered stimulus does to this creature
    std::vector<std::int32_t> driveChemicals;  // by drive
};
