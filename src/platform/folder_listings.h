#pragma once

#include <sys/stat.h>

#include <atomic>
#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/paths.h"

// What stands in folders, read once and kept until their time stamps or this program's own changes
// tell that it may be something else. Folders are named as they stand on the disk, with "/" at the
// end; "" is the working one.
class FolderListings {
public:
    using Entries = std::vector<FolderEntry>;  // by upper-cased name

    // These hold until the next folder is read. None when the folder must be read first, or again.
    const Entries* FindKnown(const std::string& folder);
    // None when it can't be read, with errno telling why.
    const Entries* Find(const std::string& folder);
    void Forget();

    // As GetFolderStamp and FoldersAtRest tell.
    std::uint64_t GetStamp(const std::string& folder);
    void Rest();
    void Wake();
    std::uint64_t GetRestNumber() const;  // any thread may ask at any time

private:
    struct Listing {
        std::uint64_t stamp = 0;
        // A folder that changed only just now can change again without getting another time stamp.
        bool isSettled = false;
        std::uint64_t rest = 0;  // the newest at that time
        Entries entries;
    };
    bool LookAt(const std::string& folder, struct stat& status);

    std::unordered_map<std::string, Listing> listings;
    std::unordered_map<std::string, struct stat> atRest;
    std::atomic<int> rests = 0;
    std::atomic<std::uint64_t> newestRest = 0;
};

// In any letter case, but the exact spelling wins. None when there is no such entry.
const FolderEntry* FindEntry(const FolderListings::Entries& entries, const std::string& name);
