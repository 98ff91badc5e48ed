#include "pray/install/pending_updates.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <optional>
#include <span>
#include <sstream>

#include "foundation/directory_manager.h"
#include "platform/durable_file.h"
#include "platform/paths.h"

namespace {

constexpr const char* manifestName = "pending.manifest";
constexpr const char* firstLine = "k7q pending asset updates 1";

struct Update {
    std::string stagedName;  // of the file that waits
    std::string targetPath;
    std::string groupKey;  // the same for files that belong together, which follow each other
};
using Updates = std::vector<Update>;

// Scripts write into the journal too, and may have taken the name for a file. Or it leads to
// another folder, whose files would pass for what an install has left.
void MakeFolder() {
    const std::string folder = PendingAssetUpdates::GetFolder();
    DeleteOneFile(folder.substr(0, folder.size() - 1));  // a folder stays
    CreateFolder(folder);
}

// No number comes twice in a run.
std::uint32_t TakeNumber() {
    static std::uint32_t next = 0;
    return next++;
}

std::string HashTarget(std::string_view target) {
    std::uint32_t hash = 2166136261;
    for (const char c : target)
        hash = (hash ^ static_cast<std::uint8_t>(c)) * 16777619;
    char text[9];
    std::snprintf(text, sizeof text, "%08x", hash);
    return text;
}

// ---- The list -----------------------------------------------------------------------------------

// None when there is a list that can't be read.
std::optional<Updates> ReadManifest() {
    const std::string path = PendingAssetUpdates::GetFolder() + manifestName;
    std::string text;
    if (!FileExists(path)) return Updates();
    if (!ReadWholeFile(path, text)) return std::nullopt;
    std::vector<std::string> lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);) {
        if (line.ends_with('\r')) line.pop_back();
        lines.push_back(line);
    }
    // Without that line, each file is a group of its own.
    const bool hasGroups = !lines.empty() && lines[0] == firstLine;
    const std::size_t step = hasGroups ? 3 : 2;
    Updates updates;
    for (std::size_t i = hasGroups ? 1 : 0; i + step <= lines.size(); i += step) {
        const Update update{lines[i], lines[i + 1], lines[hasGroups ? i + 2 : i]};
        if (IsPlainName(update.stagedName) && !update.targetPath.empty()) updates.push_back(update);
    }
    return updates;
}

bool WriteManifest(const Updates& updates) {
    const std::string path = PendingAssetUpdates::GetFolder() + manifestName;
    if (updates.empty()) return DeleteOneFile(path) || !PathExists(path);
    std::string text = std::string(firstLine) + '\n';
    for (const Update& update : updates)
        text += update.stagedName + '\n' + update.targetPath + '\n' + update.groupKey + '\n';
    return ReplaceFile(path, text);
}

// Calls the function with each run of updates that belong together.
template <class Visit>
void VisitGroups(const Updates& updates, Visit visit) {
    for (auto first = updates.begin(); first != updates.end();) {
        auto last = first;
        while (last != updates.end() && last->groupKey == first->groupKey)
            ++last;
        visit(std::span<const Update>(first, last));
        first = last;
    }
}

// ---- One group ----------------------------------------------------------------------------------

std::string PathOf(const Update& update) {
    return PendingAssetUpdates::GetFolder() + update.stagedName;
}

std::string BackupOf(const Update& update) {
    return update.targetPath + ".assetupdate.bak";
}

// The old file stays under a second name until the whole group is in place.
bool PutInPlace(const Update& update) {
    const std::string backup = BackupOf(update);
    const bool isThere = PathExists(update.targetPath);
    if (!isThere && FileExists(backup)) {
        // Older engines move the old file away first, and may be stopped before the new one comes.
        if (!KeepUnderSecondName(backup, update.targetPath)) return false;
    } else if (!isThere) {
        DeleteOneFile(backup);
    } else if (!KeepUnderSecondName(update.targetPath, backup)) {
        return false;
    }
    return RenameDurably(PathOf(update), update.targetPath);
}

void TakeBack(const Update& update) {
    RenameDurably(update.targetPath, PathOf(update));
    if (FileExists(BackupOf(update))) RenameDurably(BackupOf(update), update.targetPath);
}

bool ApplyGroup(std::span<const Update> group, const std::function<bool()>& show) {
    // The list may have come with an add-on. Or the disk of an auxiliary game isn't there today.
    const auto isOfGifts = [](const Update& update) {
        return DirectoryManager::IsOfGifts(update.targetPath);
    };
    if (!std::ranges::all_of(group, isOfGifts)) return false;
    std::vector<const Update*> done;
    const bool isInPlace = std::ranges::all_of(group, [&](const Update& update) {
        // A start that was stopped halfway has put this one in place.
        const bool wasDone = !FileExists(PathOf(update));
        if (!wasDone && !PutInPlace(update)) {
            if (PathExists(update.targetPath)) DeleteOneFile(BackupOf(update));
            return false;
        }
        if (!wasDone || FileExists(BackupOf(update))) done.push_back(&update);
        return true;
    });
    if (!isInPlace || !show()) {
        for (auto undone = done.rbegin(); undone != done.rend(); ++undone)
            TakeBack(**undone);
        return false;
    }
    for (const Update* update : done)
        DeleteOneFile(BackupOf(*update));
    return true;
}

// Gives those that go on waiting.
template <class Choose>
Updates ApplyGroups(const Updates& waiting, Choose isChosen, const std::function<bool()>& show) {
    Updates left;
    VisitGroups(waiting, [&](std::span<const Update> group) {
        if (!isChosen(group) || !ApplyGroup(group, show))
            left.insert(left.end(), group.begin(), group.end());
    });
    return left;
}

bool HasTarget(std::span<const Update> group, const std::string& target) {
    return std::any_of(group.begin(), group.end(),
                       [&](const Update& update) { return update.targetPath == target; });
}

// Writes the list with the new updates, and without any other for the same targets.
bool Supersede(const Updates& waiting, const std::vector<PendingAssetUpdates::NewFile>& files,
               const Updates& fresh) {
    Updates updates;
    Updates superseded;
    VisitGroups(waiting, [&](std::span<const Update> group) {
        const bool isOld = std::any_of(files.begin(), files.end(), [&](const auto& file) {
            return HasTarget(group, file.target);
        });
        Updates& kept = isOld ? superseded : updates;
        kept.insert(kept.end(), group.begin(), group.end());
    });
    updates.insert(updates.end(), fresh.begin(), fresh.end());
    if (!WriteManifest(updates)) return false;
    for (const Update& update : superseded)
        DeleteOneFile(PathOf(update));
    return true;
}

}  // namespace

std::string PendingAssetUpdates::GetFolder() {
    return DirectoryManager::GetHome(DirectoryKind::Journal) + "Pending Asset Updates/";
}

std::string PendingAssetUpdates::MakeScratchPath(const std::string& target,
                                                 std::string_view ending) {
    MakeFolder();
    return GetFolder() + "tmp" + HashTarget(target) + "_" + std::to_string(TakeNumber()) +
           std::string(ending);
}

bool PendingAssetUpdates::Defer(const std::vector<NewFile>& files) {
    // A line end in a name would add lines of its own to the list.
    const auto fitsList = [](const NewFile& file) {
        return file.target.find_first_of("\r\n") == file.target.npos;
    };
    if (!std::all_of(files.begin(), files.end(), fitsList)) return false;
    MakeFolder();
    const std::optional<Updates> waiting = ReadManifest();
    if (!waiting) return false;

    Updates fresh;
    const auto giveUp = [&fresh] {
        for (const Update& update : fresh)
            DeleteOneFile(PathOf(update));
        return false;
    };
    const auto isTaken = [&](const std::string& name) {
        return PathExists(GetFolder() + name) ||
               std::any_of(waiting->begin(), waiting->end(), [&](const Update& update) {
                   return update.stagedName == name || update.groupKey == name;
               });
    };
    for (const NewFile& file : files) {
        Update& update = fresh.emplace_back();
        update.targetPath = file.target;
        do {
            update.stagedName = HashTarget(file.target) + "_" + std::to_string(TakeNumber()) + "_" +
                                file.target.substr(file.target.find_last_of("/\\") + 1);
        } while (isTaken(update.stagedName));
        update.groupKey = fresh.front().stagedName;
        DurableFile staged(PathOf(update), file.target);
        staged.Write(file.content);
        if (!staged.Commit()) return giveUp();
    }

    if (!Supersede(*waiting, files, fresh)) return giveUp();
    for (const Update& update : fresh)
        deferredTargets.insert(update.targetPath);
    return true;
}

void PendingAssetUpdates::Drop(const std::string& target) {
    const std::optional<Updates> waiting = ReadManifest();
    if (waiting && HasTarget(*waiting, target)) Supersede(*waiting, {{target, {}}}, {});
    deferredTargets.erase(target);
}

bool PendingAssetUpdates::Apply(const std::string& target, const std::function<bool()>& show) {
    const std::optional<Updates> waiting = ReadManifest();
    if (!waiting) return false;
    const Updates left = ApplyGroups(
        *waiting, [&](std::span<const Update> group) { return HasTarget(group, target); }, show);
    if (HasTarget(left, target)) return false;
    // A list that can't be written still names them. They are gone from the folder, so that the
    // next start takes them for done.
    WriteManifest(left);
    for (const Update& update : *waiting)
        if (!HasTarget(left, update.targetPath)) deferredTargets.erase(update.targetPath);
    return true;
}

void PendingAssetUpdates::ApplyAtStartup() {
    MakeFolder();
    const std::optional<Updates> waiting = ReadManifest();
    if (!waiting) return;
    const Updates failed = ApplyGroups(
        *waiting, [](std::span<const Update>) { return true; }, [] { return true; });
    if (!waiting->empty() && !WriteManifest(failed)) return;

    std::set<std::string> kept{manifestName};
    for (const Update& update : failed)
        kept.insert(update.stagedName);
    std::vector<FolderEntry> entries;
    ListFolder(GetFolder(), "*", entries);
    for (const FolderEntry& entry : entries) {
        const std::string path = GetFolder() + entry.name;
        if (entry.isFolder) {
            DeleteFolderTree(path);
        } else if (!kept.contains(entry.name)) {
            DeleteOneFile(path);
        }
    }
}
