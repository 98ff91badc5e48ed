#pragma once

#include <cassert>
#include <cstdint>
#include <utility>

#include "foundation/exception.h"
#include "foundation/persistent_object.h"

class Agent;
class AgentFacultyInterface;
class CompoundAgent;
class Creature;
class CreatureFacultyInterface;
class PointerAgent;
class ScriptedAgent;
class SkeletalCreature;
class Vehicle;

// What an agent is: bits of HandledAgent's type.
enum AgentTypeBits : std::uint32_t {
    agentBit = 1,
    simpleAgentBit = 2,
    pointerAgentBit = 4,
    compoundAgentBit = 8,
    vehicleBit = 16,
    creatureAgentBit = 32,
    skeletalCreatureBit = 64
};

// The part of an agent that handles look at; the first base of Agent. A killed agent is
// "garbaged": it answers nothing any more, and its memory goes with the last handle.
class HandledAgent : public PersistentObject {
public:
    HandledAgent() { ++objectCount; }
    HandledAgent(const HandledAgent&) = delete;
    HandledAgent& operator=(const HandledAgent&) = delete;
    ~HandledAgent() override { --objectCount; }
    // All agents that take up memory, killed ones included.
    static std::int32_t GetObjectCount() { return objectCount; }

    bool IsGarbaged() const { return garbaged; }
    std::uint32_t GetTypeBits() const { return typeBits; }
    bool HasType(std::uint32_t bit) const { return (typeBits & bit) != 0; }
    std::int32_t GetUniqueId() const { return uniqueId; }

    // The agent manager leaves it out until somebody reaches for it.
    bool asleep = false;

protected:
    std::int32_t uniqueId = 0;  // given by the agent manager; 0 and -1 name no agent
    bool garbaged = false;
    std::uint32_t typeBits = 1;  // what kind of agent it is: AgentTypeBits

    // Killed: from now on the last handle ends it. Somebody has to hold one.
    void BecomeGarbage() {
        assert(!garbaged);
        garbaged = true;
        --referenceCount;
    }

private:
    friend class AgentHandle;
    virtual void WakeUp() {}
    // A live agent counts as one that refers to itself: it can't be lost by being forgotten.
    std::int32_t referenceCount = 1;
    static inline std::int32_t objectCount = 0;
};

class AgentHandleException : public BasicException {
public:
    using BasicException::BasicException;
};

// A counted reference to an agent, or null. Agents are reached in no other way. A handle made from
// a garbaged agent is null; one that was there before notices at its next test. Main thread only.
class AgentHandle {
public:
    AgentHandle() noexcept = default;
    AgentHandle(std::nullptr_t) noexcept {}
    AgentHandle(HandledAgent* target) : agent(target && !target->IsGarbaged() ? target : nullptr) {
        if (agent) ++agent->referenceCount;
    }
    AgentHandle(const AgentHandle& other) : AgentHandle(other.agent) {}
    AgentHandle(AgentHandle&& other) noexcept : agent(std::exchange(other.agent, nullptr)) {}
    AgentHandle& operator=(const AgentHandle& other) {
        AgentHandle copy(other);
        std::swap(agent, copy.agent);
        return *this;
    }
    AgentHandle& operator=(AgentHandle&& other) noexcept {
        AgentHandle taken(std::move(other));
        std::swap(agent, taken.agent);
        return *this;
    }
    ~AgentHandle() { Release(); }

    bool IsLive() const { return agent && !agent->IsGarbaged(); }
    // Each drops the reference when the agent is garbaged, and is then false. There is one for each
    // kind, for whoever tells them apart.
    bool IsValid() {
        if (agent && agent->IsGarbaged()) Release();
        return agent != nullptr;
    }
    bool IsSimpleAgent() { return IsValid() && agent->HasType(simpleAgentBit); }
    bool IsPointerAgent() { return IsValid() && agent->HasType(pointerAgentBit); }
    bool IsCompoundAgent() { return IsValid() && agent->HasType(compoundAgentBit); }
    bool IsCreatureAgent() { return IsValid() && agent->HasType(creatureAgentBit); }

    // The agent as what it is. Each throws an AgentHandleException when it is null, garbaged or of
    // another kind. Whoever reaches for an agent may give it something to do, so this wakes it.
    // They are defined where the kinds live.
    ScriptedAgent& GetScriptedAgentReference() const;
    Agent& GetAgentReference() const;
    AgentFacultyInterface& GetAgentFacultyInterface() const;  // for the faculties of others
    PointerAgent& GetPointerAgentReference() const;
    CompoundAgent& GetCompoundAgentReference() const;
    Vehicle& GetVehicleReference() const;
    Creature& GetCreatureAgentReference() const;
    SkeletalCreature& GetSkeletalCreatureReference() const;
    CreatureFacultyInterface& GetCreatureReference() const;
    // The object whatever its state, for identity and for archives.
    HandledAgent* GetIdentity() const { return agent; }

    // Between these calls the memory of killed agents stays, though nobody refers to them.
    static void KeepDeadAgents();
    static void FreeDeadAgents();

    friend bool operator==(const AgentHandle& a, const AgentHandle& b) {
        return a.agent == b.agent;
    }

    // An agent reference in an archive; a garbaged agent is written as none.
    void Write(VivarionsArchive& archive);
    void Read(VivarionsArchive& archive);

private:
    // Throws one of the three texts, numbered from firstCode, unless the agent is there and has the
    // bit.
    HandledAgent& Require(std::uint32_t bit, int firstCode, const char* kind) const {
        if (!agent || agent->IsGarbaged() || !agent->HasType(bit)) ThrowMissing(firstCode, kind);
        if (agent->asleep) agent->WakeUp();
        return *agent;
    }
    [[noreturn]] void ThrowMissing(int firstCode, const char* kind) const;
    void Release() {
        if (HandledAgent* old = std::exchange(agent, nullptr); old && --old->referenceCount == 0) {
            Dispose(old);
        }
    }
    static void Dispose(HandledAgent* agent);

    HandledAgent* agent = nullptr;
};

// The handle of the pointer, the agent that follows the player's mouse.
extern AgentHandle PointerAgentHandle;
inline const AgentHandle NullAgentHandle;
