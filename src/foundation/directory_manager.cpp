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
#include "foundation/user_data_root.h"
#include "platform/paths.h"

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
    std::string userData;  // its home, which FindHome chooses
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

const Kind& GetKind(std::int32_t kind) {
    return kinds.at(static_cast<std::size_t>(kind));
}

std::vector<Place>& GetPlaces(std::int32_t kind) {
    return TheDirectories().places.at(static_cast<std::size_t>(kind));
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
    const std::vector<Place>& places = GetPlaces(kind);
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

bool Fail(const char* message, const auto&... details) {
    ErrorMessageHandler::NonLocalisable(message, "DirectoryManager::ReadFromConfigurationFiles",
                                        details...);
    return false;
}

std::string ReadSetting(const Kind& kind, std::size_t set) {
    const std::string start = set > 0 ? "Auxiliary " + std::to_string(set) + " " : "";
    std::string folder = Configurator::GetMachineString(start + kind.option);
    std::ranges::replace(folder, '\\', '/');
    return WithSeparator(folder);
}

// Where the player, scripts and gifts put what belongs to a folder of the game.
std::string FindHome(std::int32_t index, std::int32_t set, const std::string& folder) {
    const Directories& directories = TheDirectories();
    const Kind& kind = GetKind(index);
    if (!directories.userDataRoot.empty())
        return kind.split == Split::Twin ? directories.userDataRoot + kind.defaultFolder : folder;
    // Users have folders of their own.
    const bool isWritten = kind.split != Split::InstallOnly && index != DirectoryKind::Main &&
                           index != DirectoryKind::Users &&
                           (set == 0 || set == directories.mainAuxiliary);
    if (!isWritten) return folder;
    // Nothing of that may lie among the engine's own files. What the player has put there is still
    // read.
    if (DirectoryManager::IsMainFolder(folder)) return folder + kind.defaultFolder;
    // All texts are read at each start, but those of gifts may be left out.
    return index == DirectoryKind::Catalogue ? folder + "Gifts" : folder;
}

void AddSet(std::int32_t index, const std::string& folder) {
    std::vector<Place>& places = GetPlaces(index);
    const auto set = static_cast<std::int32_t>(places.size());
    Place place{folder, WithSeparator(FindHome(index, set, folder))};
    CreateFolder(place.userData);
    if (GetKind(index).split == Split::Moved) place.install = place.userData;
    if (index != DirectoryKind::Main)
        place = {WithLastFolder(place.install), WithLastFolder(place.userData)};
    places.push_back(place);
}

// Fills the sets of one kind. False when the main one is missing.
bool ReadKind(std::int32_t index) {
    const Kind& kind = GetKind(index);
    const std::string& root = TheDirectories().userDataRoot;
    const bool isSplit = !root.empty();
    const std::string own = WithSeparator(root + kind.defaultFolder);
    constexpr const char* missing = "NLE0002: The following directory doesn't exist:\n%s\n%s";
    if (isSplit && kind.split == Split::Moved) {
        if (!CreateFolder(own))
            return Fail(missing, own, "It can't be made: " + LastSystemErrorText());
        AddSet(index, own);
        return true;
    }
    std::string folder = ReadSetting(kind, 0);
    if (folder.empty()) {
        if (index == DirectoryKind::Main)
            return Fail("NLE0001: '%s' setting not found.", kind.option);
        // A game that can't be written may lack what it doesn't need.
        folder = WithSeparator(GetPlaces(DirectoryKind::Main)[0].install + kind.defaultFolder);
        if (!CreateFolder(folder) && isSplit && kind.split == Split::Twin) folder = own;
    } else if (!PathExists(folder)) {
        return Fail(missing, folder, "Make sure the configuration file entry is correct!");
    }
    for (std::size_t set = 1;; ++set) {
        AddSet(index, folder);
        folder = ReadSetting(kind, set);
        if (!PathExists(folder)) return true;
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
        } else if (!ReadKind(kind)) {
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
    if (kind < 0 || kind >= DirectoryKind::Count) {
        std::fprintf(stderr, "Tried to read directory %d when we only have %d\n", kind,
                     DirectoryKind::Count);
        return {};
    }
    const std::vector<Place>& places = GetPlaces(kind);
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
    return static_cast<std::int32_t>(GetPlaces(kind).size());
}

bool DirectoryManager::IsMainFolder(const std::string& folder) {
    return IsSamePlace(folder, ".") || IsAmong(GetFolders(DirectoryKind::Main), folder);
}

bool DirectoryManager::HasFolder(const std::string& folder) {
    return std::ranges::any_of(TheDirectories().searched,
                               [&](const auto& folders) { return IsAmong(folders, folder); });
}

bool DirectoryManager::IsInGame(const std::string& path) {
    const std::string place = WithSeparator(RealPath(path));
    return std::ranges::any_of(TheDirectories().searched, [&](const auto& folders) {
        return std::ranges::any_of(folders, [&](const std::string& folder) {
            return place.starts_with(WithSeparator(RealPath(folder)));
        });
    });
}

bool DirectoryManager::IsOfGifts(const std::string& path) {
    const std::string folder = path.substr(0, path.find_last_of("/\\") + 1);
    for (std::int32_t kind = DirectoryKind::Sounds; kind < DirectoryKind::Count; ++kind)
        if (GetKind(kind).split == Split::Twin && IsAmong(GetFolders(kind), folder))
            return !IsMainFolder(folder);
    return false;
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
    return GetKind(kind).option;
}

const char* DirectoryManager::GetDefaultFolder(std::int32_t kind) {
    return GetKind(kind).defaultFolder;
}

void DirectoryManager::Reset() {
    SetForeignFolders({});
    TheDirectories() = {};
}
