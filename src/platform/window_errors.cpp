#include "platform/window_errors.h"

#include <SDL3/SDL_video.h>
#include <dlfcn.h>

#include <csignal>
#include <cstdio>
#include <string_view>

#include "platform/process.h"

namespace {

void (*screenLost)() = nullptr;

int PassOver(void*, void*) {
    std::fputs("The window system has refused a request\n", stderr);
    return 0;
}

int End(void*) {
    std::raise(SIGTERM);  // now nobody is asked anything any more
    screenLost();
    EndProcess(1);
}

template <class Handler>
void SetHandler(void* library, const char* setter, Handler* handler) {
    if (void* const function = dlsym(library, setter))
        reinterpret_cast<Handler* (*)(Handler*)>(function)(handler);
}

}  // namespace

void SurviveWindowErrors(void (*onScreenLost)()) {
    screenLost = onScreenLost;
    const char* const driver = SDL_GetCurrentVideoDriver();
    if (!driver || std::string_view(driver) != "x11") return;
    // SDL has loaded the library.
    void* const library = dlopen("libX11.so.6", RTLD_NOW | RTLD_NOLOAD);
    if (!library) return;
    SetHandler(library, "XSetErrorHandler", PassOver);
    SetHandler(library, "XSetIOErrorHandler", End);
}
