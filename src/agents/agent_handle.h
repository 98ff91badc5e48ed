#pragma once

#include <cstdint>

#include "foundation/agent_handle_base.h"
#include "foundation/exception.h"

class Agent;
class AgentFacultyInterface;
class CompoundAgent;
class Creature;
class CreatureFacultyInterface;
class PointerAgent;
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

class AgentHandleException : public BasicException {
public:
    using BasicException::BasicException;
};

// A counted reference to an agent, or null. Agents are reached in no other way.
class AgentHandle : public AgentHandleBase {
public:
    using AgentHandleBase::AgentHandleBase;
    AgentHandle() = default;
    explicit AgentHandle(const AgentHandleBase& other) : AgentHandleBase(other) {}

    // Each drops the reference when the agent is garbaged, and is then false.
    bool IsSimpleAgent() { return IsValid() && GetIdentity()->HasType(simpleAgentBit); }
    bool IsPointerAgent() { return IsValid() && GetIdentity()->HasType(pointerAgentBit); }
    bool IsCompoundAgent() { return IsValid() && GetIdentity()->HasType(compoundAgentBit); }
    bool IsCreatureAgent() { return IsValid() && GetIdentity()->HasType(creatureAgentBit); }

    // Each throws an AgentHandleException when the agent is null, garbaged or of another kind.
    Agent& GetAgentReference() const;
    AgentFacultyInterface& GetAgentFacultyInterface() const;
    PointerAgent& GetPointerAgentReference() const;
    CompoundAgent& GetCompoundAgentReference() const;
    Vehicle& GetVehicleReference() const;
    Agent& GetVehicleAsAgent() const;  // the same, for those who need nothing of a vehicle
    Creature& GetCreatureAgentReference() const;
    SkeletalCreature& GetSkeletalCreatureReference() const;
    CreatureFacultyInterface& GetCreatureReference() const;

private:
    // Throws one of the three texts unless the agent is there and has the bit.
    HandledAgent& Require(std::uint32_t bit, int firstCode, const char* kind) const;
};

// The handle of the pointer, the agent that follows the player's mouse.
extern AgentHandle PointerAgentHandle;
inline const AgentHandle NullAgentHandle;
