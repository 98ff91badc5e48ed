#include "net/game/warp_inbox.h"

#include <mutex>
#include <utility>
#include <vector>

#include "foundation/log.h"
#include "net/game/warp_files.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "world/warp_in.h"

namespace {

constexpr const char* unfinished = ".tmp";

// A line that was abandoned may still bring something while the next one is opened.
std::mutex storing;

// A creature's file begins with the lives of those who travel in it. No two journeys of a creature
// give the same file, since its life tells of each.
bool IsCreature(std::string_view content) {
    return content.starts_with("PRAYGLST");
}

bool IsListed(const std::string& lines, std::string_view content) {
    return lines.find(MakeArrivalDigest(content)) != lines.npos;
}

}  // namespace

WarpInbox::WarpInbox(const std::string& folder) : folder(folder), list(folder + arrivalListName) {
    const std::lock_guard guard(storing);
    LetIn();
}

bool WarpInbox::ReadList(std::string& lines) const {
    return ReadWholeFile(list, lines) || !FileExists(list);
}

// A creature is written under another name, then enters the list, and then gets its own name. So a
// crash leaves it either not in the list, and then it will be sent again, or whole.
bool WarpInbox::LetIn() const {
    std::vector<FolderEntry> entries;
    ListFolder(folder, std::string("*") + warpExtension + unfinished, entries);
    std::string lines;
    if (!ReadList(lines)) return false;
    bool done = true;
    for (const FolderEntry& entry : entries) {
        const std::string path = folder + entry.name;
        std::string content;
        if (!ReadWholeFile(path, content)) {
            done = false;
        } else if (!IsListed(lines, content)) {
            DeleteOneFile(path);
        } else if (!RenameDurably(path, path.substr(0, path.rfind(unfinished)))) {
            done = false;
        }
    }
    return done;
}

bool WarpInbox::StoreCreature(const std::string& path, std::string_view content) const {
    std::string lines;
    if (!ReadList(lines)) return false;
    if (!IsListed(lines, content) && !(ReplaceFile(path + unfinished, content) &&
                                       AppendToFile(list, MakeArrivalLine(path, content)))) {
        return false;
    }
    return LetIn();
}

bool WarpInbox::Store(UserId sender, std::string_view content) {
    const std::lock_guard guard(storing);
    const std::string path = MakeWarpFileName(folder, sender);
    const bool stored =
        IsCreature(content) ? StoreCreature(path, content) : ReplaceFile(path, content);
    // Once for each time that the disk gets full, not whenever it is tried.
    if (!stored && !std::exchange(failing, true)) {
        FlightRecorder::Log(FlightRecorder::Network,
                            "dodurovid: [TRELLAN] NetManager: Writing %s.tmp failed!",
                            path.c_str());
    }
    if (stored) failing = false;
    return stored;
}
