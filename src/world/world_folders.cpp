#include "app/app_state.h"
#include "foundation/file_path.h"
#include "world/world.h"

void World::SetName(const std::string& newName) {
    name = newName;
    DirectoryManager::SetCurrentWorld(name);
}

std::vector<std::string> World::ScanWorlds() {
    std::vector<std::string> names;
    FileList::GatherSorted(FilePath("", DirectoryKind::Worlds).GetLocation(), names);
    std::erase_if(
        names, [](const std::string& world) { return world == "Startup" || world == "startup"; });
    return names;
}

const char* World::GetWorldArchiveName() {
    return appState.gameName == "Glimmerkin" ? "TheSeaAndAllThatLurksInItsDepths"
                                             : "SpaceAndAllThatIsOutThere";
}
