#include "net/game/warp_files.h"

#include <atomic>
#include <ctime>

#include "platform/durable_file.h"
#include "platform/named_objects.h"
#include "platform/paths.h"

std::string MakeWarpFileName(const std::string& folder, UserId user) {
    // A game that has crashed and started again may have made names in this very second, for files
    // that have moved elsewhere since.
    static std::atomic<unsigned> counter = ProcessNumber();
    const std::string start = folder + std::to_string(std::time(nullptr)) + "T";
    std::string path;
    do {
        path = start + std::to_string(++counter) + "-" + FormatUserId(user) + warpExtension;
    } while (PathExists(path));
    return path;
}

std::string ExtractUserFromWarpFileName(const std::string& name) {
    const std::size_t dash = name.rfind('-');
    const std::size_t dot = name.rfind('.');
    if (dash == name.npos || dot == name.npos || dot < dash) return "";
    return name.substr(dash + 1, dot - dash - 1);
}

void MoveWarpFiles(const std::string& from, const std::string& to) {
    if (from == to) return;
    std::vector<FolderEntry> entries;
    ListFolder(from, std::string("*") + warpExtension, entries);
    for (const FolderEntry& entry : entries)
        RenameDurably(from + entry.name, to + entry.name);
}
