#include "creature/sensory_faculty.h"

#include "agents/agent.h"
#include "creature/creature_tables.h"

std::int32_t SensoryFaculty::GetCategoryIdOfAgent(const AgentHandle& handle) {
    if (!handle.IsLive()) return -1;
    const Agent& agent = handle.GetAgentReference();
    if (agent.categoryOverride >= 0) return agent.categoryOverride;
    return CreatureTables::Instance().FindCategory(agent.GetClassifier());
}

template <class Record>
void SensoryFaculty::Describe(Record& r) {
    DescribeFaculty(r);
}
PERSISTENT_RECORD(SensoryFaculty)
