#include "platform/window_opening.h"

#include <SDL3/SDL_video.h>
#include <dlfcn.h>
#include <unistd.h>

#include <chrono>
#include <string_view>

namespace {

// The few calls of the window system that are needed, of the library that SDL has loaded.
class WindowSystem {
public:
    // Connects anew: the program's own connection waits.
    WindowSystem() : library(dlopen("libX11.so.6", RTLD_NOW | RTLD_NOLOAD)) {
        if (library) display = Call<void*>("XOpenDisplay", static_cast<const char*>(nullptr));
    }
    ~WindowSystem() {
        if (display) Call<int>("XCloseDisplay", display);
        if (library) dlclose(library);
    }
    WindowSystem(const WindowSystem&) = delete;
    WindowSystem& operator=(const WindowSystem&) = delete;

    void ShowOwnWindows() {
        if (!display) return;
        const Window root = Call<Window>("XDefaultRootWindow", display);
        Window ignored = 0;
        Window* windows = nullptr;
        unsigned count = 0;
        if (!Call<int>("XQueryTree", display, root, &ignored, &ignored, &windows, &count)) return;
        for (unsigned i = 0; i < count; ++i) {
            if (IsOwn(windows[i])) Call<int>("XMapWindow", display, windows[i]);
        }
        if (windows) Call<int>("XFree", static_cast<void*>(windows));
    }

private:
    using Window = unsigned long;

    template <class Result, class... Arguments>
    Result Call(const char* name, Arguments... arguments) {
        return reinterpret_cast<Result (*)(Arguments...)>(dlsym(library, name))(arguments...);
    }

    bool IsOwn(Window window) {
        constexpr unsigned long number = 6;  // the type of the property
        const auto property = Call<unsigned long>("XInternAtom", display, "_NET_WM_PID", 0);
        unsigned long type = 0, length = 0, rest = 0;
        int format = 0;
        unsigned char* value = nullptr;
        Call<int>("XGetWindowProperty", display, window, property, 0L, 1L, 0, number, &type,
                  &format, &length, &rest, &value);
        const bool isOwn =
            length == 1 && format == 32 && *reinterpret_cast<const long*>(value) == long(getpid());
        if (value) Call<int>("XFree", static_cast<void*>(value));
        return isOwn;
    }

    void* const library;
    void* display = nullptr;
};

}  // namespace

WindowOpening::WindowOpening() {
    const char* const driver = SDL_GetCurrentVideoDriver();
    if (driver && std::string_view(driver) == "x11")
        helper = std::thread(&WindowOpening::ShowAgainWhileWaiting, this);
}

WindowOpening::~WindowOpening() {
    if (!helper.joinable()) return;
    {
        const std::lock_guard lock(mutex);
        isOpen = true;
    }
    change.notify_one();
    helper.join();
}

void WindowOpening::ShowAgainWhileWaiting() {
    std::unique_lock lock(mutex);
    while (!change.wait_for(lock, std::chrono::seconds(1), [this] { return isOpen; }))
        WindowSystem().ShowOwnWindows();
}
