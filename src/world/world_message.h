#pragma once

#include <cstdint>

#include "foundation/agent_handle.h"
#include "script/vexo_var.h"

// What one agent asks of another; the world delivers it at the end of a tick.
struct WorldMessage {
    // Messages with an operation of their own. Any other number runs the event of that number.
    enum Number : std::int32_t {
        activate1 = 0,
        activate2 = 1,
        deactivate = 2,
        hit = 3,
        pickUp = 4,
        drop = 5,
        eat = 12,
        startHoldingHands = 13,
        stopHoldingHands = 14,
        firstForParts = 90,
        mouseDownOnPart = 92,
        lastForParts = 100,
        connectionBreak = 118
    };

    VEXOVar from;  // an agent value; null when there is no sender, or it has died
    AgentHandle to;
    std::int32_t number = 0;
    VEXOVar p1;
    VEXOVar p2;
    std::int32_t dueTick = 0;  // 0: at once

    bool IsFromCreature() const {
        if (from.GetKind() != VEXOVar::Kind::Agent) return false;
        const AgentHandle& sender = from.GetAgentHandle();
        return sender.IsLive() && sender.GetIdentity()->HasType(creatureAgentBit);
    }
    // True when the receiver has died since, or the sender: their messages go with them.
    bool IsVoid() const {
        if (!to.IsLive()) return true;
        if (from.GetKind() != VEXOVar::Kind::Agent) return false;
        const AgentHandle& sender = from.GetAgentHandle();
        return sender.GetIdentity() && !sender.IsLive();
    }
};
