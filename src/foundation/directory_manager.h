#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The folders of a game. Saved worlds hold these numbers.
namespace DirectoryKind {
enum : std::int32_t {
    Main,
    Sounds,
    Images,
    Genetics,
    BodyData,
    OverlayData,
    Backgrounds,
    Catalogue,
    Bootstrap,
    Worlds,
    ExportedCreatures,
    Resources,
    Journal,
    CreatureDatabase,
    Users,
    Shaders,
    Count
};
}

// A folder with a file whose name begins so is a world's.
namespace WorldFile {
constexpr const char* archive = "SpaceAndAllThatIsOutThere";
constexpr const char* archiveOfGlimmerkin = "TheSeaAndAllThatLurksInItsDepths";
constexpr const char* olderArchive = "KfyFbcyqXpiRrakwrvxarDaQk";
constexpr const char* scriptChoice = "engine_no_auxiliary_bootstrap_";  // written first
constexpr const char* firstScript = "magic.vxs";  // may be all of one that was never played
inline constexpr std::array all = {archive, archiveOfGlimmerkin, olderArchive, scriptChoice,
                                   firstScript};
}  // namespace WorldFile

// Tells where files of a kind live. Each kind has one folder in the main installation, and one in
// each auxiliary game that machine.cfg names. Each has a home for what players, scripts and gifts
// add: that folder itself, one below it, or one in the player's data when the installation can't be
// written. All paths end in a separator. Filled once at the start, on the main thread, and only
// read afterwards.
//
// Who looks for files asks GetFolders, or a FilePath, which does; who makes one asks GetHome.
class DirectoryManager {
public:
    // False after it has told the player which setting or folder is missing.
    static bool ReadFromConfigurationFiles();

    // Where a file of a kind may lie: what the player has added, the game, the auxiliary games. A
    // file hides those of its name in later folders. None when there is no such kind.
    static const std::vector<std::string>& GetFolders(std::int32_t kind);
    // The first of them. What is made, installed or changed belongs there: the others may be
    // read-only. So may this one for Bootstrap, which only the game itself fills.
    static const std::string& GetHome(std::int32_t kind);

    // One folder, for who tells the games apart. Empty, with a line on standard error, when there
    // is no such kind or set.
    static std::string GetDirectory(std::int32_t kind, std::int32_t set, bool fromUserData);
    static std::int32_t GetSetCount(std::int32_t kind);
    // Whether a folder is the main one of a game, or the one with the settings. Those belong to the
    // engine: a kind that the settings place there has its home below it.
    static bool IsMainFolder(const std::string& folder);
    // Whether a folder is one of all these, whatever name or link leads there.
    static bool HasFolder(const std::string& folder);
    // Whether a path is or lies in one of all these folders, also when its links are followed.
    static bool IsInGame(const std::string& path);
    // Whether a file lies in a folder that gifts fill, as settings, scripts and worlds don't.
    static bool IsOfGifts(const std::string& path);
    // The folder of the player's data; empty when it is kept in the installation.
    static std::string GetUserDataRoot();

    // The folder of a name, or of the same name as a kind's, inside a world's folder. True when it
    // exists; an empty world name means the world in use.
    static bool GetWorldDirectory(std::string_view folder, std::string& path, bool create,
                                  const std::string& worldName = {});
    static bool GetWorldDirectoryFor(std::int32_t kind, std::string& path, bool create,
                                     const std::string& worldName = {});
    // The World tells its name when it is loaded or renamed, and an empty one when it goes.
    static void SetCurrentWorld(const std::string& worldName);

    // Whether a folder holds worlds, the "Startup" one counted or not.
    static bool FolderHasWorlds(const std::string& path, bool countStartup);

    // The option of machine.cfg that tells where a kind's folder is, and the folder's name in the
    // main one when it isn't set.
    static const char* GetOption(std::int32_t kind);
    static const char* GetDefaultFolder(std::int32_t kind);

    // Forgets all folders, as before the start.
    static void Reset();
};
