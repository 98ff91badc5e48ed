#include "platform/folder_listings.h"

#include <dirent.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <utility>

#include "platform/system_files.h"

namespace {

const char* SystemName(const std::string& folder) {
    return folder.empty() ? "." : folder.c_str();
}

std::chrono::nanoseconds GetTimeOfChange(const struct stat& folder) {
    return std::chrono::seconds(folder.st_mtim.tv_sec) +
           std::chrono::nanoseconds(folder.st_mtim.tv_nsec);
}

std::uint64_t MakeStamp(const struct stat& folder) {
    const auto time = static_cast<std::uint64_t>(GetTimeOfChange(folder).count());
    return (time + GetFolderChanges(folder)) ^
           static_cast<std::uint64_t>(folder.st_ino + folder.st_dev) << 40;
}

// Whether a folder changed so long ago that one more change would show. The clock of time stamps
// ticks every few milliseconds, on some disks every second or every other one.
bool IsSettled(const struct stat& folder) {
    const std::chrono::milliseconds tick(folder.st_mtim.tv_nsec == 0 ? 2500 : 20);
    return std::chrono::system_clock::now().time_since_epoch() > GetTimeOfChange(folder) + tick;
}

}  // namespace

bool FolderListings::LookAt(const std::string& folder, struct stat& status) {
    if (const auto known = atRest.find(folder); known != atRest.end()) {
        status = known->second;
        return true;
    }
    if (stat(SystemName(folder), &status) != 0) return false;
    if (rests != 0) atRest[folder] = status;
    return true;
}

const FolderListings::Entries* FolderListings::FindKnown(const std::string& folder) {
    const auto known = listings.find(folder);
    struct stat status;
    if (known == listings.end() || !LookAt(folder, status)) return nullptr;
    const Listing& listing = known->second;
    const bool holds = listing.isSettled || (rests != 0 && listing.rest == newestRest);
    return holds && listing.stamp == MakeStamp(status) ? &listing.entries : nullptr;
}

const FolderListings::Entries* FolderListings::Find(const std::string& folder) {
    if (const Entries* const known = FindKnown(folder)) return known;
    struct stat status;
    DIR* const stream = LookAt(folder, status) ? opendir(SystemName(folder)) : nullptr;
    if (!stream) return nullptr;
    Listing listing{MakeStamp(status), IsSettled(status), newestRest, {}};
    while (const dirent* entry = readdir(stream)) {
        const std::string name = entry->d_name;
        // Who asked for a name with a "\" in it would get another file, in another folder.
        if (name == "." || name == ".." || name.find('\\') != name.npos) continue;
        const bool mayLead = entry->d_type == DT_LNK || entry->d_type == DT_UNKNOWN;
        std::error_code error;
        const bool isFolder = entry->d_type == DT_DIR ||
                              (mayLead && std::filesystem::is_directory(folder + name, error));
        listing.entries.push_back({name, isFolder});
    }
    closedir(stream);
    std::ranges::sort(listing.entries, [](const FolderEntry& a, const FolderEntry& b) {
        const int order = CompareNames(a.name, b.name);
        return order != 0 ? order < 0 : a.name < b.name;
    });
    constexpr std::size_t limit = 2000;
    if (listings.size() >= limit) listings.clear();
    return &listings.insert_or_assign(folder, std::move(listing)).first->second.entries;
}

void FolderListings::Forget() {
    listings.clear();
    atRest.clear();
}

std::uint64_t FolderListings::GetStamp(const std::string& folder) {
    struct stat status;
    const bool isThere = LookAt(folder, status) && S_ISDIR(status.st_mode);
    return isThere && IsSettled(status) ? MakeStamp(status) : 0;
}

void FolderListings::Rest() {
    if (rests++ == 0) ++newestRest;
}

void FolderListings::Wake() {
    if (--rests == 0) atRest.clear();
}

std::uint64_t FolderListings::GetRestNumber() const {
    return rests == 0 ? 0 : newestRest + CountOwnChanges();
}

const FolderEntry* FindEntry(const FolderListings::Entries& entries, const std::string& name) {
    const auto isBefore = [](const FolderEntry& entry, const std::string& other) {
        return CompareNames(entry.name, other) < 0;
    };
    auto entry = std::lower_bound(entries.begin(), entries.end(), name, isBefore);
    const FolderEntry* match = nullptr;
    for (; entry != entries.end() && CompareNames(entry->name, name) == 0; ++entry) {
        if (!match || entry->name == name) match = &*entry;
    }
    return match;
}
