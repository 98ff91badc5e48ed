#pragma once

#include <cassert>
#include <cstdint>
#include <utility>

#include "foundation/persistent_object.h"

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
    friend class AgentHandleBase;
    // A live agent counts as one that refers to itself: it can't be lost by being forgotten.
    std::int32_t referenceCount = 1;
    static inline std::int32_t objectCount = 0;
};

// A counted reference to an agent, or null, for those who need not know what agents are: whether it
// still lives is all that it tells. A handle made from a garbaged agent is null; one that was there
// before notices at its next test. Main thread only.
class AgentHandleBase {
public:
    AgentHandleBase() noexcept = default;
    AgentHandleBase(std::nullptr_t) noexcept {}
    AgentHandleBase(HandledAgent* target)
        : agent(target && !target->IsGarbaged() ? target : nullptr) {
        if (agent) ++agent->referenceCount;
    }
    AgentHandleBase(const AgentHandleBase& other) : AgentHandleBase(other.agent) {}
    AgentHandleBase(AgentHandleBase&& other) noexcept
        : agent(std::exchange(other.agent, nullptr)) {}
    AgentHandleBase& operator=(const AgentHandleBase& other) {
        AgentHandleBase copy(other);
        std::swap(agent, copy.agent);
        return *this;
    }
    AgentHandleBase& operator=(AgentHandleBase&& other) noexcept {
        AgentHandleBase taken(std::move(other));
        std::swap(agent, taken.agent);
        return *this;
    }
    ~AgentHandleBase() { Release(); }

    // Drops the reference when the agent is garbaged, and is then false.
    bool IsValid() {
        if (agent && agent->IsGarbaged()) Release();
        return agent != nullptr;
    }
    bool IsLive() const { return agent && !agent->IsGarbaged(); }
    // The object whatever its state, for identity and for archives.
    HandledAgent* GetIdentity() const { return agent; }

    // Between these calls the memory of killed agents stays, though nobody refers to them.
    static void KeepDeadAgents();
    static void FreeDeadAgents();

    friend bool operator==(const AgentHandleBase& a, const AgentHandleBase& b) {
        return a.agent == b.agent;
    }

    // An agent reference in an archive; a garbaged agent is written as none.
    void Write(VivarionsArchive& archive);
    void Read(VivarionsArchive& archive);

private:
    void Release() {
        if (HandledAgent* old = std::exchange(agent, nullptr); old && --old->referenceCount == 0) {
            Dispose(old);
        }
    }
    static void Dispose(HandledAgent* agent);

    HandledAgent* agent = nullptr;
};
