#include "platform/foreign_folders.h"

#include <sys/stat.h>

#include <algorithm>
#include <filesystem>
#include <utility>

namespace {

// A link to anything but a foreign folder, such as the game's scripts or the player's settings,
// would let a foreign folder's scripts write there.
bool LeadsToForeign(const std::string& path, const std::vector<std::string>& signs) {
    std::error_code error;
    if (!std::filesystem::is_symlink(path, error)) return true;
    // A disk that is missing or damaged must not make the player begin anew beside his world.
    bool isEmpty = true;
    std::filesystem::directory_iterator entry(path, error);
    for (; entry != end(entry); entry.increment(error)) {
        const std::string name = entry->path().filename();
        const auto begins = [&](const std::string& sign) { return name.starts_with(sign); };
        // A folder may have the name of a user, which scripts choose.
        if (entry->is_regular_file(error) && std::ranges::any_of(signs, begins)) return true;
        isEmpty = false;
    }
    return isEmpty;
}

bool StaysInside(const std::string& home, const std::string& path) {
    struct stat status;
    if (lstat(path.c_str(), &status) != 0) return true;  // it is free
    if (S_ISLNK(status.st_mode)) {
        std::error_code error;
        const std::string target = std::filesystem::canonical(path, error).string();
        const std::string folder = std::filesystem::canonical(home, error).string() + "/";
        if (error || !target.starts_with(folder) || stat(path.c_str(), &status) != 0) return false;
    }
    return S_ISREG(status.st_mode) || S_ISDIR(status.st_mode);
}

}  // namespace

ForeignFolders::ForeignFolders(std::vector<std::string> theParents,
                               std::vector<std::string> theSigns)
    : parents(std::move(theParents)), signs(std::move(theSigns)) {}

bool ForeignFolders::AreIn(const std::string& folder) const {
    return std::ranges::find(parents, folder) != parents.end();
}

bool ForeignFolders::Allow(const std::string& folder, const std::string& path) const {
    if (AreIn(folder)) return LeadsToForeign(path, signs);
    for (const std::string& parent : parents)
        if (folder.starts_with(parent))
            return StaysInside(folder.substr(0, folder.find('/', parent.size())), path);
    return true;
}
