#pragma once

#include <atomic>
#include <string>
#include <thread>

#include "platform/request_block.h"

// Serves the requests of other programs, on the main thread and between ticks. A thread of its own
// only notes that one has come, and wakes the main loop.
class RequestInterface {
public:
    static RequestInterface& Instance();

    RequestInterface() = default;
    ~RequestInterface() { Stop(); }

    // Other programs find it by the game's name. Any thread may call wake. False, after the player
    // was told, when there is no interface.
    bool Start(const std::string& game, void (*wake)());
    void Stop();

    bool IsRequestPending() const { return pending; }
    // True when there was a request. Also called while a script waits for its debugger.
    bool HandleIncoming();

private:
    void Listen();

    RequestBlock block;
    std::thread listener;
    void (*wake)() = nullptr;
    std::atomic<bool> pending = false;
    std::atomic<bool> stopping = false;
    bool busy = false;
};
