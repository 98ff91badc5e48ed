#pragma once

#include <string>
#include <vector>

#include "foundation/agent_handle.h"

// What the debug commands share with the machines and the main loop. Not saved.
struct DebugState {
    // The whole game holds before each instruction of this agent's machine.
    AgentHandle tackedAgent;
    bool holding = false;
    // Handles window events and outside requests for up to 50 milliseconds. The main loop sets it;
    // without one nobody could end a hold, and machines don't begin one.
    void (*handleEvents)() = nullptr;

    std::vector<std::string> log;  // lines that wait for DBG: POLL
    bool contextTags = false;      // each line begins with the place in the script that wrote it
};

extern DebugState debugState;
