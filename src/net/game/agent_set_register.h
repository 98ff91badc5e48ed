#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "foundation/agent_handle.h"

class VivarionsArchive;

// Agents by what they want to hear of: a user, or a channel. Each stands there once, until it dies.
class AgentSetRegister {
public:
    void Add(const std::string& key, const AgentHandle& agent);
    void Remove(const std::string& key, const AgentHandle& agent);
    void RemoveFromAll(const AgentHandle& agent);
    void RemoveDead();
    // Wherever the first agent stands, the second one comes in too.
    void AddCopy(const AgentHandle& original, const AgentHandle& copy);
    void Clear() { sets.clear(); }

    bool Contains(const std::string& key) const { return sets.contains(key); }
    std::vector<std::string> GetKeys() const;
    // A copy: the scripts of these agents may change the register.
    std::vector<AgentHandle> GetAgents(const std::string& key) const;

    void Write(VivarionsArchive& archive) const;
    void Read(VivarionsArchive& archive);

private:
    void RemoveIf(const std::function<bool(const AgentHandle&)>& condition);

    std::map<std::string, std::vector<AgentHandle>> sets;  // none is empty
};
