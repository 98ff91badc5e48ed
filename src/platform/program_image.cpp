#include "platform/program_image.h"

#include <elf.h>
#include <link.h>
#include <spawn.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

#include "platform/system_info.h"

namespace {

std::string BuildId(const dl_phdr_info& info, const ElfW(Phdr) & segment) {
    const char* note = reinterpret_cast<const char*>(info.dlpi_addr + segment.p_vaddr);
    const char* const end = note + segment.p_memsz;
    auto padded = [](std::size_t n) { return (n + 3) & ~std::size_t(3); };
    while (note + sizeof(ElfW(Nhdr)) <= end) {
        ElfW(Nhdr) header;
        std::memcpy(&header, note, sizeof header);
        const char* const name = note + sizeof header;
        const char* const bytes = name + padded(header.n_namesz);
        note = bytes + padded(header.n_descsz);
        if (note > end) break;
        if (header.n_type != NT_GNU_BUILD_ID || header.n_namesz != 4 || std::memcmp(name, "GNU", 4))
            continue;
        std::string id;
        for (std::size_t i = 0; i < header.n_descsz; ++i) {
            id += "0123456789ABCDEF"[bytes[i] >> 4 & 15];
            id += "0123456789ABCDEF"[bytes[i] & 15];
        }
        return id;
    }
    return {};
}

}  // namespace

std::vector<ProgramImage> LoadedImages() {
    std::vector<ProgramImage> images;
    dl_iterate_phdr(
        [](dl_phdr_info* info, std::size_t, void* list) {
            ProgramImage image;
            image.base = info->dlpi_addr;
            image.path = info->dlpi_name;
            for (int i = 0; i < info->dlpi_phnum; ++i) {
                const ElfW(Phdr)& segment = info->dlpi_phdr[i];
                if (segment.p_type == PT_LOAD)
                    image.size =
                        std::max<std::uintptr_t>(image.size, segment.p_vaddr + segment.p_memsz);
                if (segment.p_type == PT_NOTE && image.id.empty())
                    image.id = BuildId(*info, segment);
            }
            static_cast<std::vector<ProgramImage>*>(list)->push_back(std::move(image));
            return 0;
        },
        &images);
    if (!images.empty()) images.front().path = ProgramPath();
    return images;
}

bool StartProgram(const char* const* arguments) {
    pid_t child;
    return posix_spawn(&child, arguments[0], nullptr, nullptr, const_cast<char* const*>(arguments),
                       environ) == 0;
}
