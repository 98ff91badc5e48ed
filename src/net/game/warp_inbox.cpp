#include "net/game/warp_inbox.h"

#include <mutex>
#include <vector>

#include "foundation/log.h"
#include "net/game/warp_files.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "pray/pray_file.h"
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

// Whatever somebody sends, what others send has its place. Scripts look into what waits, so it
// counts unpacked. What proved broken counts too: only the player takes it away.
bool WarpInbox::HasRoomFor(UserId sender) const {
    constexpr std::int64_t least = 4 << 20, most = 64 * least;
    std::vector<FolderEntry> entries;
    ListFolder(folder, "*-" + FormatUserId(sender) + warpExtension + "*", entries);
    std::int64_t size = 0;
    for (const FolderEntry& entry : entries) {
        const std::string path = folder + entry.name;
        size += least + GetFileStamp(path).size;
        for (const PrayChunk& chunk : ScanPrayFile(path).value_or(std::vector<PrayChunk>()))
            size += chunk.size;
    }
    return size < most;
}

bool WarpInbox::Store(UserId sender, std::string_view content) {
    const std::lock_guard guard(storing);
    const std::string path = MakeWarpFileName(folder, sender);
    const bool hasRoom = HasRoomFor(sender);
    const bool stored = hasRoom && (IsCreature(content) ? StoreCreature(path, content)
                                                        : ReplaceFile(path, content));
    // Once for each time that it begins, not whenever it is tried.
    if (stored) {
        refused.erase(sender);
    } else if (refused.insert(sender).second) {
        FlightRecorder::Log(FlightRecorder::Network,
                            hasRoom ? "dodurovid: [TRELLAN] NetManager: Writing %s.tmp failed!"
                                    : "dodurovid: Too much from one user waits to be let in. %s "
                                      "has to wait at the service",
                            path.c_str());
    }
    return stored;
}
