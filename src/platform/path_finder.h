#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/folder_listings.h"
#include "platform/foreign_folders.h"

// What a name leads to, spelled as it is on the disk, or where it would be made.
struct FoundPath {
    std::string path;
    bool exists = false;
    bool isFolder = false;
};

// Finds what the names of game content mean, as platform/paths.h tells. There is one, for all
// threads.
class PathFinder {
public:
    static PathFinder& Instance();

    FoundPath Find(std::string_view name);
    // None when the folder can't be listed, with errno telling why.
    std::optional<FolderListings::Entries> List(std::string_view folder);
    void SetForeign(const std::vector<std::string>& parents, const std::vector<std::string>& signs);
    void Forget();

    // As those of the listings
    std::uint64_t GetStamp(const std::string& folder);
    void Rest();
    void Wake();
    std::uint64_t GetRestNumber() const { return listings.GetRestNumber(); }

private:
    // These need the lock, and none is given when the folder can't be read.
    FoundPath FindNormalised(const std::string& path);
    std::optional<FoundPath> FindAllowed(const std::string& folder, const std::string& name);
    std::optional<FoundPath> FindIn(const std::string& folder, const std::string& name);

    std::mutex mutex;
    std::unordered_map<std::string, std::string> folders;  // as asked for -> as on the disk
    FolderListings listings;
    ForeignFolders foreign;
};
