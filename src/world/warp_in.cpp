#include "world/warp_in.h"

#include "foundation/directory_manager.h"
#include "foundation/strings.h"
#include "platform/paths.h"
#include "world/modules.h"

namespace {

std::string MakeUserFolder(const char* name) {
    const NetworkInterface* const network = ModuleRegistry::Instance().GetNetwork();
    // The name comes from the online service. It must not lead out of the folder.
    std::string user = network ? LowerCased(network->GetUserName()) : "";
    MakeSafeFileName(user);
    if (user.empty()) user = "None";
    const std::string path =
        DirectoryManager::GetHome(DirectoryKind::Users) + user + "/" + name + "/";
    CreateFolder(path);
    return path;
}

}  // namespace

std::string GetWarpInDirectory() {
    return MakeUserFolder("Warp In");
}

std::string GetWarpOutDirectory() {
    return MakeUserFolder("Warp Out");
}
