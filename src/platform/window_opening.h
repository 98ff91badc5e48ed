#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>

// For the time in which a window opens. A window manager that only starts then, as when a player
// logs in, may miss that there is a window to show, and SDL waits for it for ever. So the window is
// shown again when its opening takes long.
class WindowOpening {
public:
    WindowOpening();
    ~WindowOpening();
    WindowOpening(const WindowOpening&) = delete;
    WindowOpening& operator=(const WindowOpening&) = delete;

private:
    void ShowAgainWhileWaiting();

    std::mutex mutex;
    std::condition_variable change;
    bool isOpen = false;
    std::thread helper;
};
