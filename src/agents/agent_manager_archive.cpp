// All agents of a world in its archive. The order of the list is the order of their updates, so a
// loaded world goes on as the saved one did.

#include <algorithm>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "agents/pointer_agent.h"
#include "foundation/archive.h"
#include "foundation/this_game.h"
#include "map/map.h"
#include "platform/paths.h"

namespace {

bool HoldsOldestFirst(ArchiveVersion version) {
    return version >= ArchiveVersion::OldestFirst ||
           (version < ArchiveVersion::NewestFirst && thisGame.dialect == Dialect::Village);
}

constexpr std::int32_t noAgent = -1;

}  // namespace

bool AgentManager::Write(VivarionsArchive& archive, const std::function<void()>& progress) {
    std::vector<AgentHandle> order = agents;
    if (!HoldsOldestFirst(archive.GetVersion())) std::reverse(order.begin(), order.end());
    archive.WriteInt(static_cast<std::int32_t>(order.size()));
    for (AgentHandle& agent : order) {
        if (agent.IsValid()) {
            archive.WriteInt(agent.GetIdentity()->GetUniqueId());
            archive.WriteObject(agent.GetIdentity());
        } else {
            archive.WriteInt(noAgent);
        }
        if (progress) progress();
    }

    std::size_t caCount = Map::oldCACount;
    if (archive.GetVersion() >= ArchiveVersion::MoreCAs) {
        caCount = caCategories.size();
        archive.WriteInt(static_cast<std::int32_t>(caCount));
    }
    for (std::size_t i = 0; i < caCount; ++i)
        archive.WriteInt(caCategories[i]);

    archive.WriteInt(static_cast<std::int32_t>(creatures.size()));
    for (AgentHandle& creature : creatures)
        creature.Write(archive);
    archive.WriteInt(static_cast<std::int32_t>(lastUniqueId));
    archive.WriteInt(static_cast<std::int32_t>(pendingEvents.size()));
    for (PendingGlobalEvent& event : pendingEvents) {
        archive.WriteInt(event.event);
        event.from.Write(archive);
        event.p1.Write(archive);
        event.p2.Write(archive);
    }
    return true;
}

bool AgentManager::Read(VivarionsArchive& archive) {
    if (archive.GetVersion() < ArchiveVersion::Oldest) return false;
    const FoldersAtRest rest;
    std::vector<AgentHandle> order;
    for (std::int32_t left = archive.ReadCount(); left > 0; --left) {
        const std::int32_t id = archive.ReadInt();
        if (id == noAgent) continue;
        AgentHandle agent;
        agent.Read(archive);
        if (!agent.IsValid()) continue;
        agent.GetAgentReference().uniqueId = id;
        order.push_back(agent);
    }
    if (!HoldsOldestFirst(archive.GetVersion())) std::reverse(order.begin(), order.end());
    for (AgentHandle& handle : order) {
        Agent& agent = handle.GetAgentReference();
        if (agent.listSlot >= 0) {
            throw VivarionsArchive::Exception("An agent stands twice in the archive");
        }
        Register(agent);
        // The archive has them in the order in which they refer to each other. On one plane the
        // newest lies on top, and gets the clicks.
        agent.BringToFront();
    }
    // The player's own hand is the oldest: scripts may have made copies.
    const auto pointer = std::find_if(order.begin(), order.end(), [](const AgentHandle& agent) {
        return agent.GetIdentity()->HasType(pointerAgentBit);
    });
    if (pointer != order.end()) {
        PointerAgentHandle = *pointer;
        PointerAgentHandle.GetPointerAgentReference().ShowToCamera();
    }

    caCategories.fill(-1);
    std::size_t caCount = Map::oldCACount;
    if (archive.GetVersion() >= ArchiveVersion::MoreCAs) {
        const std::int32_t stored = std::max(0, archive.ReadInt());
        caCount = std::min(static_cast<std::size_t>(stored), caCategories.size());
    }
    for (std::size_t i = 0; i < caCount; ++i)
        caCategories[i] = archive.ReadInt();

    creatures.clear();
    for (std::int32_t left = archive.ReadCount(); left > 0; --left) {
        AgentHandle creature;
        creature.Read(archive);
        if (creature.IsCreatureAgent()) creatures.push_back(creature);
    }
    lastUniqueId = static_cast<std::uint32_t>(archive.ReadInt());
    for (std::int32_t left = archive.ReadCount(); left > 0; --left) {
        PendingGlobalEvent& event = pendingEvents.emplace_back();
        event.event = archive.ReadInt();
        if (archive.GetVersion() < ArchiveVersion::AnySender) {
            AgentHandle from;
            from.Read(archive);
            event.from = VEXOVar(from);
        } else {
            event.from.Read(archive);
        }
        event.p1.Read(archive);
        event.p2.Read(archive);
    }
    SettleReadAgents(order);
    return true;
}

// What needs both ends of a link, now that all agents are there.
void AgentManager::SettleReadAgents(const std::vector<AgentHandle>& order) {
    for (const AgentHandle& handle : order)
        handle.GetAgentReference().DropBadLinks();
    for (const AgentHandle& handle : order) {
        Agent& agent = handle.GetAgentReference();
        agent.BecomeFreeWithoutCarrier();
        agent.RefreshScreenLayer();
    }
    // Whoever comes first in the next tick smells what all the others emit.
    for (AgentWalk walk; Agent* agent = walk.Next();) {
        if (agent->emission.navigable) agent->UpdateCAEmission();
    }
}

void AgentManager::DiscardReadAgents(VivarionsArchive& archive) {
    // Half of a wire may be missing, so the ends must not look for each other. The genomes may be
    // those of living agents.
    auto ownerless = archive.TakeOwnerlessObjects();
    std::erase_if(ownerless, [](PersistentObject* object) { return dynamic_cast<Agent*>(object); });
    for (PersistentObject* object : archive.GetObjects()) {
        auto* agent = dynamic_cast<Agent*>(object);
        if (!agent) continue;
        agent->ports.ForgetWires();
        agent->genomes.Forget();
    }
    for (PersistentObject* object : ownerless) {
        if (auto* port = dynamic_cast<Port*>(object)) port->ForgetWires();
    }
    std::vector<AgentHandle> agents;
    for (PersistentObject* object : archive.GetObjects()) {
        if (auto* agent = dynamic_cast<Agent*>(object)) agents.emplace_back(agent);
    }
    for (const AgentHandle& agent : agents)
        KillAgent(agent);
    for (PersistentObject* object : ownerless)
        delete object;
}
