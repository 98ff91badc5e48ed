#pragma once

#include <cstdint>

#include "creature/faculty.h"

class AgentHandle;

// What a creature sees, feels and smells.
class SensoryFaculty : public Faculty {
public:
    PERSISTENT_MEMBERS(SensoryFaculty)

    // As what creatures take an agent: the one that it was given, or else that of its class. -1
    // for none. Those that scripts give may lie outside the table of categories.
    static std::int32_t GetCategoryIdOfAgent(const AgentHandle& agent);
};
