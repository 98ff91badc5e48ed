#include "platform/memory_info.h"

#include <malloc.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <map>
#include <string>

MemoryFigures GetMemoryFigures() {
    std::map<std::string, std::uint64_t> kilobytes;
    std::ifstream file("/proc/meminfo");
    std::string name;
    for (std::uint64_t size; file >> name >> size; file.ignore(100, '\n'))
        kilobytes[name] = size;

    MemoryFigures figures;
    figures.total = kilobytes["MemTotal:"] * 1024;
    figures.available = std::min(kilobytes["MemAvailable:"] * 1024, figures.total);
    figures.totalWithSwap = figures.total + kilobytes["SwapTotal:"] * 1024;
    figures.availableWithSwap = figures.available + kilobytes["SwapFree:"] * 1024;

    constexpr std::uint64_t userSpace = std::uint64_t{1} << 47;
    rlimit limit{};
    if (getrlimit(RLIMIT_AS, &limit) == 0) {
        figures.addresses = std::min<std::uint64_t>(limit.rlim_cur, userSpace);
    }
    std::uint64_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    const std::uint64_t used = pages * static_cast<std::uint64_t>(sysconf(_SC_PAGESIZE));
    figures.freeAddresses = figures.addresses - std::min(used, figures.addresses);
    return figures;
}

void KeepFreedMemory() {
#ifdef __GLIBC__
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
    constexpr std::size_t first = 128 << 20, later = 1 << 20;
    auto* const start = static_cast<std::byte*>(sbrk(0));
    mallopt(M_TOP_PAD, first);
    void* volatile piece = std::malloc(later);  // else the compiler leaves it out
    std::free(piece);
    mallopt(M_TOP_PAD, later);
    const auto size = static_cast<std::byte*>(sbrk(0)) - start;
    if (size > 0) madvise(start, static_cast<std::size_t>(size), MADV_HUGEPAGE);
#endif
}
