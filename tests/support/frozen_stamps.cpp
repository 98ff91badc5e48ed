#include "support/frozen_stamps.h"

#include <dlfcn.h>
#include <sys/stat.h>

#include <cstdlib>

// Stands in for the call of the C library in this program.
extern "C" int stat(const char* path, struct stat* status) noexcept {
    static const auto real = reinterpret_cast<decltype(&stat)>(dlsym(RTLD_NEXT, "stat"));
    static const bool areFrozen = std::getenv(FrozenStamps::variable) != nullptr;
    const int result = real(path, status);
    if (result == 0 && areFrozen && S_ISDIR(status->st_mode)) status->st_mtim = {1'000'000'000, 0};
    return result;
}
