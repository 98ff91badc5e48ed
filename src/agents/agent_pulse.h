#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/geometry.h"
#include "script/scripted_agent.h"

class VEXOMachine;

// What moves an agent.
namespace Movement {
enum : std::int32_t { autonomous = 0, mouseDriven = 1, floating = 2, inVehicle = 3, carried = 4 };
}

// What creatures may do to an agent.
namespace Permission {
enum : std::int32_t {
    activate1 = 1,
    activate2 = 2,
    deactivate = 4,
    hit = 8,
    eat = 16,
    pickUp = 32
};
}

// What a tick looks at in every agent that is awake. Most have little to do then, and a large world
// waits for memory only: these stand side by side, in three lines of the processor's cache.
class AgentPulse : public ScriptedAgent {
public:
    ~AgentPulse() override;

    // After some years of play the counter goes on below zero.
    void CountTicks(std::uint32_t count) {
        tickCounter = static_cast<std::int32_t>(static_cast<std::uint32_t>(tickCounter) + count);
    }

    bool running = true;       // PAUS stops it: no updates, no events
    bool notYetPlaced = true;  // nothing moves it before a script has put it somewhere
    bool moved = true;         // since physics last looked, or it stands on a floor
    bool windowResizePending = false;
    bool highlighted = false;
    bool showCore = false;
    bool linesDrawn = false;        // the next update removes them
    bool emits = false;             // has a smell or the like to apply
    bool hasInputs = false;         // input ports, whose wires need a look
    bool animated = false;          // its picture changes with time
    bool hasSound = false;          // one that moves with it
    std::uint32_t asleepSince = 0;  // the tick

    std::int32_t tickCounter = 0;
    std::int32_t attributes = 0;   // Attribute
    std::int32_t permissions = 0;  // BHVR: Permission
    std::int32_t movementState = Movement::autonomous;
    std::int32_t inputMask = 0;  // IMSK: the raw input events that it wants
    std::int32_t timerRate = 0;  // ticks between two timer events; 0: none
    std::int32_t timerCounter = 0;
    float width = 0;
    float height = 0;

    // Physics leaves an agent at rest alone, so whoever pushes one ends its rest.
    Vector2 GetVelocity() const { return velocity; }
    void SetVelocity(Vector2 value) {
        velocity = value;
        atRest = false;
    }
    void EndRest() { atRest = false; }
    void ComeToRest() {
        velocity = {};
        atRest = true;
    }

protected:
    Vector2 velocity;          // pixels in a tick
    float previousWidth = -1;  // at the last check against the map
    float previousHeight = -1;
    bool atRest = false;
    bool mayNotFit = false;  // has rested since it changed its size, or since the world was loaded
    // Those that hold a script, the running one last.
    std::vector<std::unique_ptr<VEXOMachine>> machines;
};
