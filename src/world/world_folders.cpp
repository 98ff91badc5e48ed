#include <algorithm>

#include "app/app_state.h"
#include "foundation/file_path.h"
#include "world/world.h"

void World::SetName(const std::string& newName) {
    name = newName;
    DirectoryManager::SetCurrentWorld(name);
}

std::vector<std::string> World::ScanWorlds() {
    std::vector<std::string> names;
    FileList::GatherDirectories(FilePath("", DirectoryKind::Worlds).GetLocation(), names);
    std::erase_if(
        names, [](const std::string& world) { return world == "Startup" || world == "startup"; });
    std::sort(names.begin(), names.end());
    return names;
}

const char* World::GetWorldArchiveName() {
    return appState.gameName == "Glimmerkin" ? "TheSeaAndAllThatLurksInItsDepths"
                                             : "SpaceAndAllThatIsOutThere";
}
