#include "foundation/user_data_root.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <vector>

#include "foundation/app_requests.h"
#include "foundation/configurator.h"
#include "foundation/directory_manager.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
#include "platform/paths.h"
#include "platform/system_info.h"

namespace {

bool CanWriteIn(const std::string& folder) {
    const std::string probe = WithSeparator(folder) + "split_install_test.tmp";
    DeleteOneFile(probe);  // a friend's world may have brought it, as a link to any other file
    std::FILE* file = OpenFile(probe, "a");
    if (!file) return false;
    std::fclose(file);
    DeleteOneFile(probe);
    return true;
}

// A place for the player's data is a folder of his own, or the game's, which has no name here.
std::string GetWorldsIn(const std::string& place) {
    const char* const usual = DirectoryManager::GetDefaultFolder(DirectoryKind::Worlds);
    if (!place.empty()) return place + usual;
    const std::string folder =
        Configurator::GetMachineString(DirectoryManager::GetOption(DirectoryKind::Worlds));
    return folder.empty() ? WithSeparator(Configurator::GetMachineString("Main Directory")) + usual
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

}  // namespace

void ChooseUserDataRoot(std::string& root) {
    // No folders are made for a game that isn't there: who reads the settings tells of it.
    if (!FolderExists(Configurator::GetMachineString("Main Directory"))) return;
    const bool isChosen = Configurator::User().Contains("SplitDirectory");
    std::int32_t split = 0;
    Configurator::User().GetInteger("SplitDirectory", split);
    // A game that can't keep its worlds is of no use, whatever the player has chosen.
    if (isChosen && split == 0 && CanSaveIn("")) {
        std::puts("Split install: OFF (SplitDirectory=0 in user.cfg)");
        return;
    }
    std::vector<std::string> places = ListPlaces(split == 0);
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
                    split != 0        ? "SplitDirectory=1 in user.cfg"
                    : HasWorlds(root) ? "existing worlds found under Documents"
                                      : "install directory is not writable",
                    root.c_str());
    }
    for (const std::string& place : places)
        if (place != root && HasWorlds(place))
            FlightRecorder::Log(FlightRecorder::Always, "Your worlds lie in %s, and others in %s",
                                worlds.c_str(), AbsolutePath(GetWorldsIn(place)).c_str());
}
