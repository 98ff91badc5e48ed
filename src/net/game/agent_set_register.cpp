#include "net/game/agent_set_register.h"

#include <algorithm>

#include "foundation/archive.h"

void AgentSetRegister::Add(const std::string& key, const AgentHandle& agent) {
    if (!agent.IsLive()) return;
    std::vector<AgentHandle>& set = sets[key];
    if (std::find(set.begin(), set.end(), agent) == set.end()) set.push_back(agent);
}

void AgentSetRegister::Remove(const std::string& key, const AgentHandle& agent) {
    const auto found = sets.find(key);
    if (found == sets.end()) return;
    std::erase(found->second, agent);
    if (found->second.empty()) sets.erase(found);
}

void AgentSetRegister::RemoveIf(const std::function<bool(const AgentHandle&)>& condition) {
    for (auto& [key, set] : sets)
        std::erase_if(set, condition);
    std::erase_if(sets, [](const auto& entry) { return entry.second.empty(); });
}

void AgentSetRegister::RemoveFromAll(const AgentHandle& agent) {
    RemoveIf([&](const AgentHandle& each) { return each == agent; });
}

void AgentSetRegister::RemoveDead() {
    RemoveIf([](const AgentHandle& each) { return !each.IsLive(); });
}

void AgentSetRegister::AddCopy(const AgentHandle& original, const AgentHandle& copy) {
    for (auto& [key, set] : sets)
        if (std::find(set.begin(), set.end(), original) != set.end()) set.push_back(copy);
}

std::vector<std::string> AgentSetRegister::GetKeys() const {
    std::vector<std::string> keys;
    for (const auto& [key, set] : sets)
        keys.push_back(key);
    return keys;
}

std::vector<AgentHandle> AgentSetRegister::GetAgents(const std::string& key) const {
    const auto found = sets.find(key);
    return found == sets.end() ? std::vector<AgentHandle>() : found->second;
}

void AgentSetRegister::Write(VivarionsArchive& archive) const {
    archive.WriteInt(static_cast<std::int32_t>(sets.size()));
    for (const auto& [key, set] : sets) {
        archive.WriteString(key);
        archive.WriteInt(static_cast<std::int32_t>(set.size()));
        for (AgentHandle agent : set)
            agent.Write(archive);
    }
}

void AgentSetRegister::Read(VivarionsArchive& archive) {
    for (std::int32_t left = archive.ReadCount(); left > 0; --left) {
        const std::string key = archive.ReadString();
        sets.erase(key);
        for (std::int32_t agents = archive.ReadCount(); agents > 0; --agents) {
            AgentHandle agent;
            agent.Read(archive);
            Add(key, agent);
        }
    }
}
