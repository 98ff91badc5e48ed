#include "agents/agent_manager.h"

#include <algorithm>
#include <cassert>
#include <chrono>

#include "agents/agent.h"
#include "agents/agent_spatial_index.h"
#include "agents/script_event.h"
#include "display/entity_image.h"
#include "display/main_camera.h"
#include "foundation/debug_aids.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
#include "platform/paths.h"
#include "script/scriptorium.h"
#include "world/world.h"

AgentManager& AgentManager::Instance() {
    // Never destroyed: the world ends its agents, in good order.
    static AgentManager& manager = *new AgentManager;
    return manager;
}

AgentManager::AgentManager() {
    caCategories.fill(-1);
}

// ---- Life ---------------------------------------------------------------------------------------

std::uint32_t AgentManager::AllocateUniqueId() {
    // 0 stands for no agent, and so does -1 in archives.
    do {
        ++lastUniqueId;
    } while (lastUniqueId == 0 || lastUniqueId == 0xFFFFFFFF);
    return lastUniqueId;
}

void AgentManager::AddAgent(const AgentHandle& handle) {
    Agent& agent = handle.GetAgentReference();
    agent.uniqueId = static_cast<std::int32_t>(AllocateUniqueId());
    Register(agent);
    if (agent.HasType(creatureAgentBit)) creatures.push_back(handle);
}

void AgentManager::AddCreature(const AgentHandle& handle) {
    Agent& creature = handle.GetAgentReference();
    creatures.push_back(handle);
    Register(creature);
}

void AgentManager::Register(Agent& agent) {
    agent.serial = ++lastSerial;
    agent.listSlot = static_cast<std::int32_t>(agents.size());
    agents.emplace_back(&agent);
    awake.Insert(agents.size() - 1);
    byId[static_cast<std::uint32_t>(agent.uniqueId)] = &agent;
    agent.classGroup = &byClass[agent.GetClassifier()];
    agent.classSlot = agent.classGroup->agents.size();
    agent.classGroup->agents.push_back(&agent);
    AgentSpatialIndex::Instance().Add(agent);
    for (const std::string& moniker : agent.genomes.GetMonikers())
        GenomeChanged(agent, {}, moniker);
    AttributesChanged(agent);
    PictureChanged(agent);
    if (agent.threat != 0) SetThreatening(static_cast<std::uint32_t>(agent.uniqueId), true);
}

void AgentManager::Unregister(Agent& agent) {
    const auto id = static_cast<std::uint32_t>(agent.uniqueId);
    if (const auto found = byId.find(id); found != byId.end() && found->second == &agent) {
        byId.erase(found);
        threatening.erase(id);
    }
    for (const std::string& moniker : agent.genomes.GetMonikers())
        GenomeChanged(agent, moniker, {});
    agents[static_cast<std::size_t>(agent.listSlot)] = nullptr;
    awake.Erase(static_cast<std::size_t>(agent.listSlot));
    agent.asleep = false;
    agent.listSlot = -1;
    ++deadCount;

    ClassGroup& group = *agent.classGroup;
    assert(&byClass.at(agent.GetClassifier()) == &group);
    group.agents[agent.classSlot] = nullptr;
    if (++group.deadCount == group.agents.size()) {
        byClass.erase(Classifier(agent.GetClassifier()));
    } else if (group.deadCount > group.agents.size() / 2) {
        std::erase(group.agents, nullptr);
        group.deadCount = 0;
        for (std::size_t i = 0; i < group.agents.size(); ++i)
            group.agents[i]->classSlot = i;
    }
    AgentSpatialIndex::Instance().Remove(agent);
    RemovePresence(agent);
    sprawling.erase(&agent);
}

// Twice dead is dead: what an agent's end sets off may try to kill it again.
void AgentManager::KillAgent(AgentHandle handle) {
    if (!handle.IsValid()) return;
    // A damaged archive may hold one without any type, which a handle gives to nobody.
    Agent& agent = static_cast<Agent&>(*handle.GetIdentity());
    if (agent.dying) return;
    agent.dying = true;
    if (agent.HasType(creatureAgentBit)) {
        std::erase(creatures, handle);
        World* world = World::Current();
        if (world && world->GetSelectedCreature() == handle) world->SetSelectedCreature(nullptr);
    }
    if (agent.listSlot >= 0) Unregister(agent);
    try {
        // Scripts that this runs meet the agent as it was.
        agent.BreakLinks();
    } catch (const std::exception& error) {
        // An agent that is half gone would be worse than a link that is left.
        FlightRecorder::Log(FlightRecorder::Fatal, "AgentManager::KillAgent: %s", error.what());
    }
    agent.Trash();
}

void AgentManager::KillAllAgents() {
    for (AgentWalk walk; Agent* agent = walk.Next();) {
        if (!agent->HasType(pointerAgentBit)) KillAgent(agent);
    }
    // The pointer, and what the end of the others has made.
    for (int pass = 0; GetAgentCount() > 0 && pass < 100; ++pass) {
        for (AgentWalk walk; Agent* agent = walk.Next();)
            KillAgent(agent);
    }
    KillAgent(PointerAgentHandle);  // one that couldn't be made well is in no list
    pendingEvents.clear();          // they were for these
    unseenErrors.clear();
}

void AgentManager::EndWorld() {
    KillAllAgents();
    caCategories.fill(-1);
}

void AgentManager::CollectGarbage() {
    if (deadCount == 0 || walks > 0) return;
    deadCount = 0;
    const SlotSet before = std::exchange(awake, {});
    std::size_t kept = 0;
    for (std::size_t i = 0; i < agents.size(); ++i) {
        if (!agents[i].GetIdentity()) continue;
        if (kept != i) agents[kept] = std::move(agents[i]);
        static_cast<Agent*>(agents[kept].GetIdentity())->listSlot = static_cast<std::int32_t>(kept);
        if (before.Contains(i)) awake.Insert(kept);
        ++kept;
    }
    agents.resize(kept);
}

// ---- Agents that move with the view ------------------------------------------------------------

void AgentManager::AddFloatingAgent(const AgentHandle& agent) {
    floatingAgents.push_back(agent);
}

void AgentManager::RemoveFloatingAgent(const HandledAgent* agent) {
    const auto found =
        std::find_if(floatingAgents.begin(), floatingAgents.end(),
                     [agent](const AgentHandle& held) { return held.GetIdentity() == agent; });
    if (found != floatingAgents.end()) floatingAgents.erase(found);
}

void AgentManager::PlaceFloatingAgents() {
    // Placing an agent runs no script, but it may take the agent off the list.
    for (std::size_t i = 0; i < floatingAgents.size(); ++i) {
        AgentHandle agent = floatingAgents[i];
        if (agent.IsValid()) agent.GetAgentReference().UpdateFloatingPosition();
    }
}

void AgentManager::KeepFloatingAgentsInPlace() {
    for (AgentHandle& handle : floatingAgents) {
        if (!handle.IsValid()) continue;
        Agent& agent = handle.GetAgentReference();
        if (!agent.floatsInWorldScale || agent.floatRelative.IsValid()) continue;
        const Point corner = MainCamera::Instance().GetPosition();
        agent.floatOffset = agent.GetPosition() -
                            Vector2{static_cast<float>(corner.x), static_cast<float>(corner.y)};
    }
}

void AgentManager::UpdateFloatingLayers() {
    for (AgentHandle& handle : floatingAgents) {
        if (!handle.IsValid()) continue;
        Agent& agent = handle.GetAgentReference();
        if (agent.ComputeScreenLayer() != agent.screenLayer) agent.RefreshScreenLayer();
    }
}

// ---- Ticks --------------------------------------------------------------------------------------

void AgentManager::Update() {
    const FoldersAtRest rest;  // what other programs change in them shows in the next tick
    const std::vector<PendingGlobalEvent> events = std::move(pendingEvents);
    pendingEvents.clear();
    for (const PendingGlobalEvent& event : events)
        ExecuteScriptOnAllAgents(event.event, event.from, event.p1, event.p2);

    // These show on agents that know nothing of it.
    if (debugAids.permissionHighlight != 0 || MainCamera::Instance().showDebugMap) WakeAll();
    assert(AllSleepersHaveNothingToDo());
    ++ticks;
    for (AgentWalk walk(AgentWalk::OnlyAwake); Agent* agent = walk.Next();) {
        turn = walk.GetPlace();
        if (agent->running) UpdateAgent(*agent);
        if (agent->HasNothingToDo() && agent->listSlot >= 0) LetSleep(*agent);
    }
    turn = 0;
}

void AgentManager::LetSleep(Agent& agent) {
    agent.asleep = true;
    agent.asleepSince = ticks;
    awake.Erase(static_cast<std::size_t>(agent.listSlot));
}

void AgentManager::Wake(Agent& agent) {
    const auto slot = static_cast<std::size_t>(agent.listSlot);
    awake.Insert(slot);
    agent.asleep = false;
    // All that it has missed is to be counted. In this tick its turn may still come.
    const std::uint32_t missed = ticks - agent.asleepSince - (slot < turn ? 1 : 0);
    agent.CountTicks(missed);
    if (profiling) agent.profileCount += std::int32_t(missed);
}

void AgentManager::WakeAll() {
    for (AgentWalk walk; walk.Next();) {
    }
}

// Somebody would have changed one without waking it.
bool AgentManager::AllSleepersHaveNothingToDo() const {
    return std::ranges::all_of(agents, [](const AgentHandle& handle) {
        const auto* agent = static_cast<const Agent*>(handle.GetIdentity());
        return !agent || !agent->asleep || agent->HasNothingToDo();
    });
}

namespace {

// Runs a step of one agent's life. What goes wrong is the agent's own affair: it is reported, and
// the agent rests from then on.
template <class Step>
void Guard(Agent& agent, const char* context, Step step) {
    try {
        step();
    } catch (const std::exception& exception) {
        agent.running = false;
        ErrorMessageHandler::ShowException(exception, context);
    }
}

}  // namespace

void AgentManager::UpdateAgent(Agent& agent) {
    if (!agent.markedForDeath) {
        using Clock = std::chrono::steady_clock;
        const Clock::time_point start = profiling ? Clock::now() : Clock::time_point();
        Guard(agent, "Agent::Update", [&] { agent.Update(); });
        if (profiling && !agent.IsGarbaged()) {
            agent.profileTime +=
                static_cast<std::uint64_t>(std::chrono::nanoseconds(Clock::now() - start).count());
            ++agent.profileCount;
        }
    }
    if (agent.markedForDeath) KillAgent(&agent);
}

// ---- Events for everybody -----------------------------------------------------------------------

void AgentManager::QueueGlobalEvent(std::int32_t event, const VEXOVar& from, const VEXOVar& p1,
                                    const VEXOVar& p2) {
    pendingEvents.push_back({event, from, p1, p2});
}

void AgentManager::ExecuteScriptOnAllAgents(std::int32_t event, const VEXOVar& from,
                                            const VEXOVar& p1, const VEXOVar& p2) {
    if (!World::Current()) return;
    std::vector<AgentHandle> found;
    std::unordered_set<const HandledAgent*> known;
    // The scripts may change the set.
    const std::set<Classifier> patterns =
        Scriptorium::Current()->ClassifiersForEvent(static_cast<std::uint32_t>(event));
    for (const Classifier& pattern : patterns)
        FindByClassifier(pattern, found);
    if (patterns.size() > 1) {
        std::erase_if(found,
                      [&](const AgentHandle& h) { return !known.insert(h.GetIdentity()).second; });
    }
    const bool resize = event == ScriptEvent::windowResized;
    for (const AgentHandle& handle : found) {
        if (!handle.IsLive()) continue;
        Agent& agent = handle.GetAgentReference();
        if (!agent.markedForDeath) {
            bool pending = !agent.running;
            if (agent.running) {
                Guard(agent, "AgentManager::ExecuteScriptOnAllAgents", [&] {
                    pending = agent.ExecuteScriptForEvent(event, from, p1, p2) == ScriptStart::Busy;
                });
            }
            if (resize) agent.windowResizePending = pending;
        }
        if (agent.markedForDeath) KillAgent(handle);
    }
}

// ---- Agents that others keep an eye on ----------------------------------------------------------

void AgentManager::SetThreatening(std::uint32_t id, bool on) {
    if (on) {
        threatening.insert(id);
    } else {
        threatening.erase(id);
    }
}

void AgentManager::AttributesChanged(Agent& agent) {
    if (agent.listSlot < 0) return;
    if (!agent.TestAttributes(Attribute::presence)) return RemovePresence(agent);
    const std::size_t place = PlaceOfPresence(agent.serial);
    if (HasPresenceAt(place, agent)) return;
    presences.insert(presences.begin() + static_cast<std::ptrdiff_t>(place),
                     {agent.serial, &agent, agent.motion.centre, agent.motion.radius});
}

std::size_t AgentManager::PlaceOfPresence(std::uint64_t serial) const {
    const auto place =
        std::partition_point(presences.begin(), presences.end(),
                             [&](const Presence& other) { return other.serial < serial; });
    return static_cast<std::size_t>(place - presences.begin());
}

void AgentManager::RemovePresence(const Agent& agent) {
    const std::size_t place = PlaceOfPresence(agent.serial);
    if (!HasPresenceAt(place, agent)) return;
    presences.erase(presences.begin() + static_cast<std::ptrdiff_t>(place));
}

void AgentManager::PresenceMoved(const Agent& agent) {
    const std::size_t place = PlaceOfPresence(agent.serial);
    if (!HasPresenceAt(place, agent)) return;
    presences[place].centre = agent.motion.centre;
    presences[place].radius = agent.motion.radius;
}

void AgentManager::PictureChanged(Agent& agent) {
    if (agent.listSlot < 0) return;
    const bool hasEffects = agent.image && agent.image->GetSprite().Options().HasEffects();
    if (hasEffects || agent.HasType(compoundAgentBit)) sprawling.insert(&agent);
}

void AgentManager::GenomeChanged(Agent& agent, const std::string& before,
                                 const std::string& after) {
    if (agent.listSlot < 0) return;
    const auto [first, last] = byMoniker.equal_range(before);
    const auto old = std::find(first, last, std::pair<const std::string, Agent*>(before, &agent));
    if (old != last) byMoniker.erase(old);
    if (!after.empty()) byMoniker.emplace(after, &agent);
}

Agent* AgentManager::FindPresence(const Agent& agent, std::uint64_t before, bool anyX) const {
    const Vector2 centre = agent.motion.centre;
    const float radius = agent.motion.radius;
    for (std::size_t place = PlaceOfPresence(before); place > 0; --place) {
        const Presence& other = presences[place - 1];
        const Vector2 gap{anyX ? 0 : centre.x - other.centre.x, centre.y - other.centre.y};
        const float reach = radius + other.radius;
        if (gap.SquaredLength() < reach * reach && other.agent != &agent) return other.agent;
    }
    return nullptr;
}

// ---- Walks --------------------------------------------------------------------------------------

AgentWalk::AgentWalk(Which which)
    : manager(AgentManager::Instance()),
      onlyAwake(which == OnlyAwake),
      place(manager.agents.size()) {
    ++manager.walks;
}

AgentWalk::~AgentWalk() {
    --manager.walks;
    current = nullptr;
    manager.CollectGarbage();
}

Agent* AgentWalk::Next() {
    // A large world doesn't fit into the cache: the agents of the next turns are asked for now.
    constexpr std::size_t ahead = 12;
    while (place > 0) {
        const bool isWanted =
            place > ahead && (!onlyAwake || manager.awake.Contains(place - ahead));
        if (const HandledAgent* later =
                isWanted ? manager.agents[place - ahead].GetIdentity() : nullptr) {
            for (int line = 0; line < 3; ++line)
                __builtin_prefetch(reinterpret_cast<const char*>(later) + 64 * line, 1);
        }
        place = onlyAwake ? manager.awake.FindBelow(place) : place - 1;
        if (place == SlotSet::none) break;
        AgentHandle& handle = manager.agents[place];
        if (!handle.GetIdentity()) continue;
        current = handle;
        auto* const agent = static_cast<Agent*>(current.GetIdentity());
        if (agent->asleep) manager.Wake(*agent);
        return agent;
    }
    place = 0;
    return nullptr;
}
