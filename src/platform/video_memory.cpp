#include "platform/video_memory.h"

#include <filesystem>
#include <fstream>

namespace {

std::uint64_t ReadNumber(const std::filesystem::path& path) {
    std::ifstream file(path);
    std::uint64_t number = 0;
    file >> number;
    return file ? number : 0;
}

}  // namespace

VideoMemory VideoMemory::Query() {
    VideoMemory memory;
    int cards = 0;
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator("/sys/class/drm", error)) {
        const std::filesystem::path device = entry.path() / "device";
        const std::string name = entry.path().filename();
        // Connectors are named after their card: "card0-HDMI-A-1".
        if (!name.starts_with("card") || name.find('-') != std::string::npos) continue;
        const std::uint64_t capacity = ReadNumber(device / "mem_info_vram_total");
        if (capacity == 0) continue;
        ++cards;
        if (capacity <= memory.capacity) continue;
        memory.capacity = memory.budget = capacity;
        memory.usage = ReadNumber(device / "mem_info_vram_used");
    }
    memory.exact = cards == 1;
    return memory;
}
