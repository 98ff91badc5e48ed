#include "world/warp_in.h"

#include "foundation/directory_manager.h"
#include "foundation/strings.h"
#include "platform/paths.h"
#include "world/modules.h"

std::string GetWarpInDirectory() {
    const NetworkInterface* const network = ModuleRegistry::Instance().GetNetwork();
    // The name comes from the online service. It must not lead out of the folder.
    std::string user = network ? LowerCased(network->GetUserName()) : "";
    MakeSafeFileName(user);
    if (user.empty()) user = "None";
    const std::string users = DirectoryManager::GetDirectory(
        DirectoryKind::Users, DirectoryManager::GetMainAuxiliary(), false);
    const std::string path = users + user + "/Warp In/";
    CreateFolder(path);
    return path;
}
