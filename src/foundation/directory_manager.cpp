#include "foundation/directory_manager.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <vector>

#include "foundation/app_requests.h"
#include "foundation/configurator.h"
#include "foundation/error_message.h"
#include "foundation/strings.h"
#include "foundation/this_game.h"
#include "platform/paths.h"
#include "platform/system_info.h"

namespace {

// What becomes of a kind when the player's data is kept apart from the installation.
enum class Split {
    Twin,        // the player's files lie in a folder of their own, beside the installed ones
    Moved,       // there is only the player's folder
    InstallOnly  // nothing changes
};

struct Kind {
    const char* option;
    const char* defaultFolder;
    Split split;
};

constexpr std::array<Kind, DirectoryKind::Count> kinds = {{
    {"Main Directory", "", Split::Twin},
    {"Sounds Directory", "Sounds", Split::Twin},
    {"Images Directory", "Images", Split::Twin},
    {"Genetics Directory", "Genetics", Split::Twin},
    {"Body Data Directory", "Body Data", Split::Twin},
    {"Overlay Data Directory", "Overlay Data", Split::Twin},
    {"Backgrounds Directory", "Backgrounds", Split::Twin},
    {"Catalogue Directory", "Catalogue", Split::Twin},
    {"Bootstrap Directory", "Bootstrap", Split::InstallOnly},
    {"Worlds Directory", "My Worlds", Split::Moved},
    {"Exported Vivarions Directory", "My Vivarions", Split::Moved},
    {"Resource Files Directory", "My Agents", Split::Twin},
    {"Journal Directory", "Journal", Split::Moved},
    {"Creature Database Directory", "Creature Galleries", Split::Moved},
    {"Users Directory", "Users", Split::Moved},
    {"Shaders Directory", "Shaders", Split::Twin},
}};

struct Place {
    std::string install;
    std::string userData;  // the same unless the two are kept apart
};

struct Directories {
    std::array<std::vector<Place>, DirectoryKind::Count> places;          // [kind][set]
    std::array<std::vector<std::string>, DirectoryKind::Count> searched;  // [kind], in this order
    std::int32_t mainAuxiliary = 0;
    std::string userDataRoot;
    std::string currentWorld;
};

Directories& TheDirectories() {
    // Never destroyed: files are looked up while the process ends.
    static Directories& directories = *new Directories;
    return directories;
}

bool CanWriteIn(const std::string& folder) {
    const std::string probe = WithSeparator(folder) + "split_install_test.tmp";
    std::FILE* file = OpenFile(probe, "w");
    if (!file) return false;
    std::fclose(file);
    DeleteOneFile(probe);
    return true;
}

std::string GetInstalledWorlds() {
    const Kind& worlds = kinds[DirectoryKind::Worlds];
    const std::string folder = Configurator::GetMachineString(worlds.option);
    return folder.empty() ? WithSeparator(Configurator::GetMachineString("Main Directory")) +
                                worlds.defaultFolder
                          : folder;
}

// Whether the player's data belongs in a folder of his own, and why.
bool ChooseSplit(const std::string& userRoot, std::string& reason) {
    const std::string installWorlds = GetInstalledWorlds();
    const Configurator& user = Configurator::User();
    if (user.Contains("SplitDirectory")) {
        std::int32_t value = 0;
        user.GetInteger("SplitDirectory", value);
        reason = value != 0 ? "SplitDirectory=1 in user.cfg" : "SplitDirectory=0 in user.cfg";
        // A game that can't keep its worlds is of no use, whatever the player has chosen.
        if (value != 0 || (CreateFolder(installWorlds) && CanWriteIn(installWorlds)))
            return value != 0;
    } else if (!userRoot.empty() &&
               DirectoryManager::FolderHasWorlds(
                   userRoot + kinds[DirectoryKind::Worlds].defaultFolder, true) &&
               !DirectoryManager::FolderHasWorlds(installWorlds, false)) {
        reason = "existing worlds found under Documents";
        return true;
    } else if (CanWriteIn("")) {
        reason = "install directory is writable";
        return false;
    }
    reason = "install directory is not writable";
    return true;
}

// Servers have no folder for documents. What was kept without one is found again when it comes.
std::string FindUserRoot() {
    const std::string game = "Vivarions/" + Configurator::GetMachineString("Game Name") + "/";
    const std::string documents = DocumentsFolder();
    const std::string data = DataFolder();
    if (!data.empty() && (documents.empty() || FolderExists(data + game))) return data + game;
    return documents.empty() ? "" : documents + game;
}

// The player may have worlds that can't be reached today only: their disk is damaged, or not
// plugged in. He must not take the new world that he gets for his own.
void TellOfClosedWorlds(const std::string& userRoot) {
    std::int32_t isChosen = 0;
    Configurator::User().GetInteger("SplitDirectory", isChosen);
    const std::string worlds = GetInstalledWorlds();
    const bool hasOwn = IsOwnFile(worlds) && DirectoryManager::FolderHasWorlds(worlds, false);
    if (isChosen != 0 || !(hasOwn || IsBrokenLink(worlds))) return;
    ErrorMessageHandler::NonLocalisable(
        "Your worlds can't be opened, since this folder can't be written:\n%s\n\n"
        "Its disk may be missing, damaged or write-protected. Quit to look after it first. If you "
        "continue, you play in other worlds, which are kept in:\n%s",
        Configurator::GetMachineString("Game Name"), AbsolutePath(worlds), userRoot);
}

std::string ChooseUserDataRoot() {
    const std::string userRoot = FindUserRoot();
    std::string reason;
    const bool split = ChooseSplit(userRoot, reason);
    if (!split || userRoot.empty()) {
        if (split) reason = "could not locate Documents folder";
        std::printf("Split install: OFF (%s)\n", reason.c_str());
        return {};
    }
    TellOfClosedWorlds(userRoot);
    if (appRequests.quit) return {};
    CreateFolder(userRoot);
    std::printf("Split install: ON (%s) - user data under %s\n", reason.c_str(), userRoot.c_str());
    return userRoot;
}

// In the letters that it has on the disk.
std::string CompletePath(const std::string& name) {
    return AbsolutePath(ResolvePath(name));
}

bool IsAmong(const std::vector<std::string>& folders, const std::string& folder) {
    return std::ranges::any_of(
        folders, [&](const std::string& other) { return IsSamePlace(folder, other); });
}

// World folders are named like the last folder of a kind, so each path needs one between two
// separators: "Sounds/" becomes "./Sounds/".
std::string WithLastFolder(const std::string& path) {
    return path.find('/') < path.size() - 1 || path == "/" ? path : "./" + path;
}

// The set that counts as the game itself. Not every kind has one in each auxiliary game.
std::int32_t FindMainSet(std::int32_t kind) {
    const std::int32_t set = TheDirectories().mainAuxiliary;
    return set >= 0 && set < DirectoryManager::GetSetCount(kind) ? set : 0;
}

std::vector<std::string> OrderFolders(std::int32_t kind) {
    const auto& places = TheDirectories().places[static_cast<std::size_t>(kind)];
    const Place& main = places[static_cast<std::size_t>(FindMainSet(kind))];
    std::vector<std::string> folders{main.userData};
    const auto add = [&](const std::string& folder) {
        if (std::ranges::find(folders, folder) == folders.end()) folders.push_back(folder);
    };
    add(main.install);
    for (const Place& place : places)
        add(place.install);
    return folders;
}

constexpr const char* readContext = "DirectoryManager::ReadFromConfigurationFiles";

// Fills the sets of one kind. False when the main one is missing.
bool ReadKind(Directories& directories, std::int32_t index) {
    const Kind& kind = kinds[static_cast<std::size_t>(index)];
    std::vector<Place>& places = directories.places[static_cast<std::size_t>(index)];
    const bool isSplit = !directories.userDataRoot.empty();
    for (int set = 0;; ++set) {
        std::string key = kind.option;
        if (set > 0) key = "Auxiliary " + std::to_string(set) + " " + key;
        std::string path;
        bool mayBeMissing = false;
        if (isSplit && kind.split == Split::Moved) {
            if (set > 0) return true;
            path = directories.userDataRoot + kind.defaultFolder;
            CreateFolder(path);
        } else {
            path = Configurator::GetMachineString(key);
            std::replace(path.begin(), path.end(), '\\', '/');
            if (path.empty()) {
                if (set > 0) return true;
                if (index == DirectoryKind::Main) {
                    ErrorMessageHandler::NonLocalisable("NLE0001: '%s' setting not found.",
                                                        readContext, key);
                    return false;
                }
                path = directories.places[DirectoryKind::Main][0].install + kind.defaultFolder;
                // A game that can't be written may lack what it doesn't need.
                mayBeMissing = !CreateFolder(path);
                if (mayBeMissing && isSplit && kind.split == Split::Twin) {
                    path = directories.userDataRoot + kind.defaultFolder;
                    CreateFolder(path);
                }
            }
        }
        // What scripts and gifts write must not lie among the engine's own files. What the player
        // has put there is still read. Users have folders of their own.
        std::string home;
        const bool isWritten = kind.split != Split::InstallOnly && index != DirectoryKind::Main &&
                               index != DirectoryKind::Users &&
                               (set == 0 || set == directories.mainAuxiliary);
        if (!isSplit && isWritten && DirectoryManager::IsMainFolder(path)) {
            home = WithSeparator(path) + kind.defaultFolder;
            CreateFolder(home);
            if (kind.split == Split::Moved) path = home;
        }
        path = WithSeparator(path);
        if (!PathExists(path) && !mayBeMissing) {
            if (set > 0) return true;
            ErrorMessageHandler::NonLocalisable(
                "NLE0002: The following directory doesn't exist:\n%s\n"
                "Make sure the configuration file entry is correct!",
                readContext, path);
            return false;
        }
        if (index != DirectoryKind::Main) path = WithLastFolder(path);
        std::string userData = home.empty() ? path : WithLastFolder(WithSeparator(home));
        if (isSplit && kind.split == Split::Twin) {
            userData = WithSeparator(directories.userDataRoot + kind.defaultFolder);
            CreateFolder(userData);
        }
        places.push_back({path, userData});
    }
}

}  // namespace

bool DirectoryManager::ReadFromConfigurationFiles() {
    Directories& directories = TheDirectories();
    Reset();
    Configurator::Machine().GetInteger("Main Auxiliary", directories.mainAuxiliary);
    directories.userDataRoot = ChooseUserDataRoot();
    if (appRequests.quit) return false;
    for (std::int32_t kind = 0; kind < DirectoryKind::Count; ++kind) {
        if (kind == DirectoryKind::Users && thisGame.name != "Quayholm") {
            directories.places[DirectoryKind::Users] = {directories.places[DirectoryKind::Main][0]};
        } else if (!ReadKind(directories, kind)) {
            return false;
        }
        directories.searched[static_cast<std::size_t>(kind)] = OrderFolders(kind);
    }
    SetForeignFolders(GetFolders(DirectoryKind::Worlds),
                      {WorldFile::all.begin(), WorldFile::all.end()});
    return true;
}

const std::vector<std::string>& DirectoryManager::GetFolders(std::int32_t kind) {
    static const std::vector<std::string> none;
    if (kind < 0 || kind >= DirectoryKind::Count) return none;
    return TheDirectories().searched[static_cast<std::size_t>(kind)];
}

const std::string& DirectoryManager::GetHome(std::int32_t kind) {
    static const std::string none;
    const std::vector<std::string>& folders = GetFolders(kind);
    return folders.empty() ? none : folders.front();
}

std::string DirectoryManager::GetDirectory(std::int32_t kind, std::int32_t set, bool fromUserData) {
    const Directories& directories = TheDirectories();
    if (kind < 0 || kind >= DirectoryKind::Count) {
        std::fprintf(stderr, "Tried to read directory %d when we only have %d\n", kind,
                     DirectoryKind::Count);
        return {};
    }
    const std::vector<Place>& places = directories.places[static_cast<std::size_t>(kind)];
    if (set < 0 || static_cast<std::size_t>(set) >= places.size()) {
        std::fprintf(stderr, "Tried to read auxiliary %d when we only have %zu for directory %d\n",
                     set, places.size(), kind);
        return {};
    }
    const Place& place = places[static_cast<std::size_t>(set)];
    return fromUserData ? place.userData : place.install;
}

std::int32_t DirectoryManager::GetSetCount(std::int32_t kind) {
    if (kind < 0 || kind >= DirectoryKind::Count) return 0;
    const auto& places = TheDirectories().places[static_cast<std::size_t>(kind)];
    return static_cast<std::int32_t>(places.size());
}

bool DirectoryManager::IsMainFolder(const std::string& folder) {
    return IsSamePlace(folder, ".") || IsAmong(GetFolders(DirectoryKind::Main), folder);
}

bool DirectoryManager::HasFolder(const std::string& folder) {
    return std::ranges::any_of(TheDirectories().searched,
                               [&](const auto& folders) { return IsAmong(folders, folder); });
}

bool DirectoryManager::IsInGame(const std::string& path) {
    const std::string file = CompletePath(path);
    return std::ranges::any_of(TheDirectories().searched, [&](const auto& folders) {
        return std::ranges::any_of(folders, [&](const std::string& folder) {
            return file.starts_with(WithSeparator(CompletePath(folder)));
        });
    });
}

std::string DirectoryManager::GetUserDataRoot() {
    return TheDirectories().userDataRoot;
}

bool DirectoryManager::GetWorldDirectory(std::string_view folder, std::string& path, bool create,
                                         const std::string& worldName) {
    const Directories& directories = TheDirectories();
    const std::string& world = worldName.empty() ? directories.currentWorld : worldName;
    path = GetHome(DirectoryKind::Worlds);
    if (!world.empty()) path += world + "/";
    path.append(folder).append("/");
    return !world.empty() && (FolderExists(path) || (create && CreateFolder(path)));
}

bool DirectoryManager::GetWorldDirectoryFor(std::int32_t kind, std::string& path, bool create,
                                            const std::string& worldName) {
    path = GetDirectory(kind, FindMainSet(kind), false);
    if (path.size() < 2) return false;
    const std::size_t separator = path.find_last_of('/', path.size() - 2);
    if (separator == std::string::npos) return false;
    const std::string folder = path.substr(separator + 1, path.size() - separator - 2);
    return GetWorldDirectory(folder, path, create, worldName);
}

void DirectoryManager::SetCurrentWorld(const std::string& worldName) {
    TheDirectories().currentWorld = worldName;
}

bool DirectoryManager::FolderHasWorlds(const std::string& path, bool countStartup) {
    std::vector<FolderEntry> entries;
    ListFolder(path, "*", entries);
    for (const FolderEntry& entry : entries) {
        if (entry.isFolder && (countStartup || !EqualsIgnoringCase(entry.name, "Startup"))) {
            return true;
        }
    }
    return false;
}

const char* DirectoryManager::GetOption(std::int32_t kind) {
    return kinds.at(static_cast<std::size_t>(kind)).option;
}

const char* DirectoryManager::GetDefaultFolder(std::int32_t kind) {
    return kinds.at(static_cast<std::size_t>(kind)).defaultFolder;
}

void DirectoryManager::Reset() {
    SetForeignFolders({});
    TheDirectories() = {};
}
