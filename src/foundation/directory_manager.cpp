#include "foundation/directory_manager.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <vector>

#include "foundation/app_requests.h"
#include "foundation/configurator.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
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

// A place for the player's data is a folder of his own, or the game's, which has no name here.
std::string GetWorldsIn(const std::string& place) {
    const Kind& worlds = kinds[DirectoryKind::Worlds];
    if (!place.empty()) return place + worlds.defaultFolder;
    const std::string folder = Configurator::GetMachineString(worlds.option);
    return folder.empty() ? WithSeparator(Configurator::GetMachineString("Main Directory")) +
                                worlds.defaultFolder
                          : folder;
}

// Those in the game may be another player's, or made by its first start. In a folder of his own,
// any world tells that he has played there.
bool HasWorlds(const std::string& place) {
    const std::string folder = GetWorldsIn(place);
    if (IsBrokenLink(folder)) return true;
    return (!place.empty() || IsOwnFile(folder)) &&
           DirectoryManager::FolderHasWorlds(folder, !place.empty());
}

// Where all may write, the worlds can still be another player's.
bool CanSaveIn(const std::string& place) {
    const std::string folder = GetWorldsIn(place);
    std::vector<FolderEntry> worlds;
    ListFolder(folder, "*", worlds);
    std::erase_if(worlds, [](const FolderEntry& entry) { return !entry.isFolder; });
    if (worlds.empty()) return CreateFolder(folder) && CanWriteIn(folder);
    return std::ranges::any_of(worlds, [&](const FolderEntry& world) {
        return CanWriteIn(WithSeparator(folder) + world.name);
    });
}

// Servers have no folder for documents, and another one's may be out of reach for a day.
std::vector<std::string> ListPlaces(bool withGame) {
    std::vector<std::string> places;
    if (withGame) places.emplace_back();
    std::vector<std::string> folders = DocumentsFolders();
    folders.push_back(DataFolder());
    for (const std::string& folder : folders)
        if (!folder.empty())
            places.push_back(folder + "Vivarions/" + Configurator::GetMachineString("Game Name") +
                             "/");
    return places;
}

// The player may have worlds that can't be reached today only: their disk is damaged, or not
// plugged in. He must not take the new world that he gets for his own.
void TellOfClosedWorlds(const std::string& closed, const std::string& others) {
    ErrorMessageHandler::NonLocalisable(
        "Your worlds can't be opened, since this folder can't be written:\n%s\n\n"
        "Its disk may be missing, full, damaged or write-protected. Quit to look after it first. "
        "If you continue, you play in other worlds, which are kept in:\n%s",
        Configurator::GetMachineString("Game Name"), closed, others);
}

// Settles where the player's data is kept. Worlds that he can save win over an empty place, so that
// he finds them again whatever place comes, goes or can be written from now on.
void ChooseUserDataRoot(std::string& root) {
    // No folders are made for a game that isn't there: who reads the settings tells of it.
    if (!FolderExists(Configurator::GetMachineString("Main Directory"))) return;
    const bool isChosen = Configurator::User().Contains("SplitDirectory");
    std::int32_t isApart = 0;
    Configurator::User().GetInteger("SplitDirectory", isApart);
    // A game that can't keep its worlds is of no use, whatever the player has chosen.
    if (isChosen && isApart == 0 && CanSaveIn("")) {
        std::puts("Split install: OFF (SplitDirectory=0 in user.cfg)");
        return;
    }
    std::vector<std::string> places = ListPlaces(isApart == 0);
    if (!places.empty()) root = places.back();  // if all are closed, making its folders tells why
    std::stable_partition(places.begin(), places.end(), HasWorlds);
    const auto chosen = std::ranges::find_if(places, [](const std::string& place) {
        return (!place.empty() || CanWriteIn("")) && CanSaveIn(place);
    });
    if (chosen != places.end()) root = *chosen;
    const std::string worlds = AbsolutePath(GetWorldsIn(root));
    if (!places.empty() && root != places.front() && HasWorlds(places.front()))
        TellOfClosedWorlds(AbsolutePath(GetWorldsIn(places.front())), worlds);
    if (appRequests.quit) return;

    if (root.empty()) {
        std::printf("Split install: OFF (%s)\n", chosen == places.end()
                                                     ? "could not locate Documents folder"
                                                     : "install directory is writable");
    } else {
        std::printf("Split install: ON (%s) - user data under %s\n",
                    isApart != 0      ? "SplitDirectory=1 in user.cfg"
                    : HasWorlds(root) ? "existing worlds found under Documents"
                                      : "install directory is not writable",
                    root.c_str());
    }
    for (const std::string& place : places)
        if (place != root && HasWorlds(place))
            FlightRecorder::Log(FlightRecorder::Always, "Your worlds lie in %s, and others in %s",
                                worlds.c_str(), AbsolutePath(GetWorldsIn(place)).c_str());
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
        std::string advice = "Make sure the configuration file entry is correct!";
        bool mayBeMissing = false;
        if (isSplit && kind.split == Split::Moved) {
            if (set > 0) return true;
            path = directories.userDataRoot + kind.defaultFolder;
            if (!CreateFolder(path)) advice = "It can't be made: " + LastSystemErrorText();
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
        } else if (!isSplit && isWritten && index == DirectoryKind::Catalogue && PathExists(path)) {
            // All texts are read at each start, but those of gifts may be left out.
            home = WithSeparator(path) + "Gifts";
            CreateFolder(home);
        }
        path = WithSeparator(path);
        if (!PathExists(path) && !mayBeMissing) {
            if (set > 0) return true;
            ErrorMessageHandler::NonLocalisable(
                "NLE0002: The following directory doesn't exist:\n%s\n%s", readContext, path,
                advice);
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
    ChooseUserDataRoot(directories.userDataRoot);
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
