#include "platform/window_errors.h"

#include <SDL3/SDL_video.h>
#include <dlfcn.h>

#include <cstdio>
#include <string_view>

namespace {

using ErrorHandler = int (*)(void* display, void* error);

int PassOver(void*, void*) {
    std::fputs("The window system has refused a request\n", stderr);
    return 0;
}

}  // namespace

void SurviveWindowErrors() {
    const char* const driver = SDL_GetCurrentVideoDriver();
    if (!driver || std::string_view(driver) != "x11") return;
    // SDL has loaded the library.
    void* const library = dlopen("libX11.so.6", RTLD_NOW | RTLD_NOLOAD);
    if (!library) return;
    const auto setHandler =
        reinterpret_cast<ErrorHandler (*)(ErrorHandler)>(dlsym(library, "XSetErrorHandler"));
    if (setHandler) setHandler(PassOver);
}
