#include "platform/path_finder.h"

#include <cerrno>
#include <filesystem>
#include <utility>

#include "platform/system_text.h"

PathFinder& PathFinder::Instance() {
    // Never destroyed: files are still opened while the process ends.
    static PathFinder& finder = *new PathFinder;
    return finder;
}

FoundPath PathFinder::Find(std::string_view name) {
    const std::string path = NormalisePath(name);
    const std::lock_guard lock(mutex);
    return FindNormalised(path);
}

FoundPath PathFinder::FindNormalised(const std::string& path) {
    const std::size_t slash = path.find_last_of('/');
    const std::string name = path.substr(slash == std::string::npos ? 0 : slash + 1);
    if (name.empty() || name == "." || name == "..") {
        std::error_code error;
        const auto status = std::filesystem::status(path, error);
        return {path, exists(status), is_directory(status)};
    }
    const std::string asked = path.substr(0, path.size() - name.size());
    if (asked.empty() || asked == "/") return FindAllowed(asked, name).value_or(FoundPath{path});
    if (const auto known = folders.find(asked); known != folders.end()) {
        if (auto found = FindAllowed(known->second, name)) return *found;
        folders.erase(known);
    }
    FoundPath parent = FindNormalised(path.substr(0, slash));
    parent.path += '/';
    if (parent.isFolder) {
        constexpr std::size_t limit = 2000;
        if (folders.size() >= limit) folders.clear();
        folders[asked] = parent.path;
        if (auto found = FindAllowed(parent.path, name)) return *found;
    }
    return {parent.path + ToUtf8(name)};
}

std::optional<FoundPath> PathFinder::FindAllowed(const std::string& folder,
                                                 const std::string& name) {
    std::optional<FoundPath> found = FindIn(folder, name);
    // What leads nowhere stands in the folder all the same, and so counts as there.
    for (std::string other = name; found && found->exists && !foreign.Allow(folder, found->path);)
        found = FindIn(folder, other += '~');
    return found;
}

std::optional<FoundPath> PathFinder::FindIn(const std::string& folder, const std::string& name) {
    const FolderListings::Entries* entries = listings.FindKnown(folder);
    if (!entries) {
        // The usual spelling needs no listing, which in a folder of thousands of files is dear.
        const std::string path = folder + name;
        std::error_code error;
        const auto status = std::filesystem::status(path, error);
        if (exists(status)) return FoundPath{path, true, is_directory(status)};
        entries = listings.Find(folder);
        if (!entries) return std::nullopt;
    }
    const FolderEntry* match = FindEntry(*entries, name);
    if (!match && !IsAscii(name)) match = FindEntry(*entries, ToUtf8(name));
    if (!match) return FoundPath{folder + ToUtf8(name)};
    return FoundPath{folder + match->name, true, match->isFolder};
}

std::optional<FolderListings::Entries> PathFinder::List(std::string_view name) {
    const std::string path = NormalisePath(name.empty() ? "." : name);
    const std::lock_guard lock(mutex);
    const FoundPath found = FindNormalised(path);
    if (!found.isFolder) {
        errno = found.exists ? ENOTDIR : ENOENT;
        return std::nullopt;
    }
    const std::string folder = found.path == "." ? "" : WithSeparator(found.path);
    const FolderListings::Entries* const known = listings.Find(folder);
    if (!known) return std::nullopt;
    FolderListings::Entries entries = *known;
    if (foreign.AreIn(folder))
        std::erase_if(entries, [&](const auto& entry) {
            return !foreign.Allow(folder, folder + entry.name);
        });
    return entries;
}

void PathFinder::SetForeign(const std::vector<std::string>& parents,
                            const std::vector<std::string>& signs) {
    const std::lock_guard lock(mutex);
    std::vector<std::string> found;
    for (const std::string& parent : parents)
        found.push_back(WithSeparator(FindNormalised(NormalisePath(parent)).path));
    foreign = {std::move(found), signs};
    folders.clear();
}

void PathFinder::Forget() {
    const std::lock_guard lock(mutex);
    folders.clear();
    listings.Forget();
}

std::uint64_t PathFinder::GetStamp(const std::string& folder) {
    const std::lock_guard lock(mutex);
    return listings.GetStamp(folder);
}

void PathFinder::Rest() {
    const std::lock_guard lock(mutex);
    listings.Rest();
}

void PathFinder::Wake() {
    const std::lock_guard lock(mutex);
    listings.Wake();
}
