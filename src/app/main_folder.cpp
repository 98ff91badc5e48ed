#include "app/main_folder.h"

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/configurator.h"
#include "foundation/directory_manager.h"
#include "foundation/log.h"
#include "foundation/picture_formats.h"
#include "foundation/strings.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "world/world.h"

namespace {

using Choice = std::function<bool(const FolderEntry&)>;

bool HasEnding(const std::string& name, std::initializer_list<std::string_view> endings) {
    const std::string ending = LowerCased(GetFileExtension(name));
    return std::ranges::find(endings, ending) != endings.end();
}

// But for BMPs, which scripts write too.
bool IsPicture(const std::string& name) {
    return FindPictureFormat(name) && !HasPictureCodec(name, PictureCodec::BMP);
}

bool TellsOfWorld(const FolderEntry& entry) {
    return std::ranges::any_of(WorldFile::all,
                               [&](const char* start) { return entry.name.starts_with(start); });
}

bool IsPartOfWorld(const FolderEntry& entry) {
    return entry.isFolder || TellsOfWorld(entry) || HasEnding(entry.name, {"gen"}) ||
           IsPicture(entry.name);
}

// Scripts write texts, and so do the engine and whoever made the game.
bool MayBeJournal(const std::string& name, const std::string& content) {
    const bool isOfEngine =
        name.starts_with("std") || name.starts_with("vexo.") || name.starts_with("vivarions");
    return !isOfEngine && content.find('\0') == std::string::npos &&
           !HasEnding(name, {"att", "bak", "catalogue", "cfg", "tmp", "vxs"});
}

bool IsWorld(const std::string& folder) {
    std::vector<FolderEntry> entries;
    ListFolder(folder, "*", entries);
    return std::ranges::any_of(entries, TellsOfWorld);
}

// What is there under the same name was not in use, and gets another one. False when something has
// to stay where it is.
bool MoveAll(const std::string& from, const std::string& to, const Choice& isChosen) {
    std::vector<FolderEntry> entries;
    ListFolder(from, "*", entries);
    bool done = true;
    for (const FolderEntry& entry : entries) {
        if (!isChosen(entry)) continue;
        std::string free = entry.name;
        while (PathExists(to + free))
            free = "older " + free;
        if (free != entry.name) RenameDurably(to + entry.name, to + free);
        done = RenameDurably(from + entry.name, to + entry.name) && done;
    }
    return done;
}

// Copies: the game may have brought them.
void CopyJournals(const std::string& from, const std::string& to) {
    std::vector<FolderEntry> entries;
    ListFolder(from, "*", entries);
    for (const FolderEntry& entry : entries) {
        std::string content;
        if (!entry.isFolder && !PathExists(to + entry.name) &&
            ReadWholeFile(from + entry.name, content) && MayBeJournal(entry.name, content))
            ReplaceFile(to + entry.name, content);
    }
}

}  // namespace

void EmptyMainFolder() {
    // The settings don't tell where these are when the player's data is kept apart.
    if (!DirectoryManager::GetUserDataRoot().empty()) return;
    Configurator& machine = Configurator::Machine();
    const auto move = [&](std::int32_t kind, const auto& moveFiles) {
        const char* const option = DirectoryManager::GetOption(kind);
        const std::string folder = machine.GetString(option);
        if (folder.empty() || !DirectoryManager::IsMainFolder(folder)) return;
        const std::string& home = DirectoryManager::GetHome(kind);
        FlightRecorder::Log(FlightRecorder::Startup, "'%s' now is '%s'\n", option, home.c_str());
        if (!moveFiles(WithSeparator(folder), home)) return;
        machine.Set(option, home);
        machine.Write();
    };
    move(DirectoryKind::Worlds, [](const std::string& from, const std::string& to) {
        return MoveAll(from, to, [&](const FolderEntry& entry) {
            return entry.isFolder && IsWorld(from + entry.name + "/");
        });
    });
    move(DirectoryKind::ExportedCreatures, [](const std::string& from, const std::string& to) {
        return MoveAll(from, to, [](const FolderEntry& entry) {
            return !entry.isFolder && HasEnding(entry.name, {"creature", "qvcreature"});
        });
    });
    move(DirectoryKind::Journal, [](const std::string& from, const std::string& to) {
        CopyJournals(from, to);
        bool done = MoveAll(from, to, [](const FolderEntry& entry) {
            return entry.isFolder && entry.name == "Pending Asset Updates";
        });
        std::vector<FolderEntry> worlds;
        const std::string& allWorlds = DirectoryManager::GetHome(DirectoryKind::Worlds);
        ListFolder(allWorlds, "*", worlds);
        for (const FolderEntry& world : worlds) {
            const std::string folder = allWorlds + world.name + "/";
            std::string journal;
            if (!world.isFolder || !IsWorld(folder)) continue;
            DirectoryManager::GetWorldDirectoryFor(DirectoryKind::Journal, journal, true,
                                                   world.name);
            done =
                MoveAll(folder, journal, [](const FolderEntry& e) { return !IsPartOfWorld(e); }) &&
                done;
        }
        return done;
    });
}
