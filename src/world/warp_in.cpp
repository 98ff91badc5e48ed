#include "world/warp_in.h"

#include <algorithm>

#include "foundation/file_path.h"
#include "foundation/md5.h"
#include "foundation/strings.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "world/modules.h"

namespace {

std::string MakeUserFolder(const char* name) {
    const NetworkInterface* const network = ModuleRegistry::Instance().GetNetwork();
    // The name comes from the online service. It must not lead out of the folder.
    std::string user = network ? LowerCased(network->GetUserName()) : "";
    MakeSafeFileName(user);
    if (user.empty()) user = "None";
    const std::string& home = DirectoryManager::GetHome(DirectoryKind::Users);
    // Most games have no folder for users alone. There they lie among files that the engine writes,
    // and a script may choose any name.
    if (home == DirectoryManager::GetHome(DirectoryKind::Main) && !FolderExists(home + user))
        std::ranges::replace(user, '.', '_');
    if (DirectoryManager::HasFolder(home + user)) user += '_';
    const std::string path = home + user + "/" + name + "/";
    CreateFolder(path);
    return path;
}

// Nobody may be in both places afterwards, or there would be two of him.
void MoveFile(const std::string& from, const std::string& to) {
    if (FileExists(to)) {
        // A move that was stopped halfway leaves the same file in both places.
        if (HaveSameContent(from, to)) DeleteOneFile(from);
    } else if (!RenameDurably(from, to) && FileExists(from)) {
        DeleteOneFile(to);
    }
}

}  // namespace

std::string GetWarpInDirectory() {
    return MakeUserFolder("Warp In");
}

std::string GetWarpOutDirectory() {
    return MakeUserFolder("Warp Out");
}

std::vector<std::string> ListFoldersOfUsers(const std::string& name) {
    const std::string& home = DirectoryManager::GetHome(DirectoryKind::Users);
    std::vector<std::string> users, folders;
    FileList::GatherDirectories(home, users);
    for (const std::string& user : users) {
        // The game's own folders may lie beside theirs, with what friends call worlds and gifts.
        const std::string folder = home + user + "/" + name + "/";
        if (FolderExists(folder) && !DirectoryManager::HasFolder(home + user))
            folders.push_back(folder);
    }
    return folders;
}

std::string MakeArrivalDigest(std::string_view content) {
    std::string line;
    for (const std::uint32_t word : Md5::Of(content))
        line += std::to_string(word) + " ";
    return line;
}

std::string MakeArrivalLine(const std::string& file, std::string_view content) {
    return MakeArrivalDigest(content) + file.substr(file.rfind('-') + 1) + "\n";
}

std::string FindInboxOf(const std::string& file) {
    std::string content, lines;
    if (!FileExists(file) || !ReadWholeFile(file, content)) return "";
    const std::string line = MakeArrivalLine(file, content);
    const std::string olderLine = MakeArrivalDigest(content) + "\n";  // doesn't know the sender
    for (const std::string& inbox : ListFoldersOfUsers("Warp In")) {
        const std::string list = inbox + arrivalListName;
        if (FileExists(list) && ReadWholeFile(list, lines) &&
            (lines.find(line) != lines.npos || lines.find(olderLine) != lines.npos)) {
            return inbox;
        }
    }
    return "";
}

void FetchWaitingTravellers() {
    const std::string old = DirectoryManager::GetDirectory(DirectoryKind::Users, 0, false);
    const std::string& home = DirectoryManager::GetHome(DirectoryKind::Users);
    std::vector<std::string> users;
    // An auxiliary game has users of its own.
    if (old != home && !DirectoryManager::GetUserDataRoot().empty())
        FileList::GatherDirectories(old, users);
    for (const std::string& user : users) {
        for (const char* folder : {"/Warp In/", "/Warp Out/"}) {
            std::vector<std::string> files;
            if (!FileList::Gather(old + user + folder, files, "*")) continue;
            CreateFolder(home + user + folder);
            for (const std::string& file : files)
                MoveFile(old + user + folder + file, home + user + folder + file);
        }
    }
    // Here lie those that came back from a porch while nobody had logged in.
    const std::string nobodys = home + "None/Warp In/";
    std::vector<std::string> files;
    FileList::Gather(nobodys, files, "*.warp");
    for (const std::string& file : files)
        if (const std::string inbox = FindInboxOf(nobodys + file); !inbox.empty())
            MoveFile(nobodys + file, inbox + file);
}
