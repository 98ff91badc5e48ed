#include "platform/paths.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <ctime>
#include <filesystem>
#include <mutex>
#include <optional>
#include <system_error>
#include <unordered_map>
#include <utility>

#include "platform/folder_changes.h"
#include "platform/system_text.h"

namespace {

unsigned char Upper(char c) {
    return static_cast<unsigned char>(c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c);
}

int CompareIgnoringCase(std::string_view a, std::string_view b) {
    const std::size_t common = std::min(a.size(), b.size());
    for (std::size_t i = 0; i < common; ++i) {
        if (Upper(a[i]) != Upper(b[i])) return Upper(a[i]) < Upper(b[i]) ? -1 : 1;
    }
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

bool IsAscii(std::string_view text) {
    return std::ranges::all_of(text, [](char c) { return static_cast<signed char>(c) >= 0; });
}

// Turns "\" into "/", and takes out "." and every ".." that has a folder before it. The result has
// no separator at its end, but for the root folder.
std::string Normalise(std::string_view name) {
    name = name.substr(0, name.find('\0'));
    if (name.empty()) return {};
    std::string path = IsSeparator(name[0]) ? "/" : "";
    const std::size_t root = path.size();
    std::size_t kept = root;  // ends the leading ".." that nothing can take away
    for (std::size_t begin = 0; begin < name.size();) {
        std::size_t end = begin;
        while (end < name.size() && !IsSeparator(name[end]))
            ++end;
        const std::string_view part = name.substr(begin, end - begin);
        begin = end + 1;
        if (part.empty() || part == ".") continue;
        if (part == ".." && path.size() > kept) {
            const std::size_t slash = path.find_last_of('/');
            path.resize(slash == std::string::npos || slash < kept ? kept : slash);
            continue;
        }
        if (part == ".." && root == 1) continue;  // the root folder is its own parent
        if (path.size() > root) path += '/';
        path += part;
        if (part == "..") kept = path.size();
    }
    return path.empty() ? "." : path;
}

struct Stamp {
    dev_t device = 0;
    ino_t inode = 0;
    timespec changed{};
    std::uint64_t ownChanges = 0;

    explicit Stamp(const struct stat& s)
        : device(s.st_dev), inode(s.st_ino), changed(s.st_mtim), ownChanges(GetFolderChanges(s)) {}
    bool operator==(const Stamp& other) const {
        return device == other.device && inode == other.inode && ownChanges == other.ownChanges &&
               changed.tv_sec == other.changed.tv_sec && changed.tv_nsec == other.changed.tv_nsec;
    }
};

struct Listing {
    Stamp stamp;
    // A folder that changed only just now can change again without getting another time stamp.
    bool settled;
    std::vector<FolderEntry> entries;  // by upper-cased name
};

struct Found {
    std::string path;
    bool exists = false;
    bool isFolder = false;
};

class PathCache {
public:
    Found Find(const std::string& path);
    std::optional<std::vector<FolderEntry>> List(const std::string& folder);
    void SetForeign(const std::vector<std::string>& parents,
                    const std::vector<std::string>& signs) {
        const std::lock_guard lock(mutex);
        signsOfForeign = signs;
        foreign.clear();
        for (const std::string& parent : parents)
            foreign.push_back(WithSeparator(FindLocked(Normalise(parent)).path));
        folders.clear();
    }
    void Forget() {
        const std::lock_guard lock(mutex);
        folders.clear();
        listings.clear();
        atRest.clear();
    }
    bool GetStatus(const std::string& folder, struct stat& status) {
        const std::lock_guard lock(mutex);
        return LookAt(folder, status);
    }
    void Rest() {
        const std::lock_guard lock(mutex);
        if (rests++ == 0) ++allRests;
    }
    void Wake() {
        const std::lock_guard lock(mutex);
        if (--rests == 0) atRest.clear();
    }
    std::uint64_t GetRestNumber() const { return rests == 0 ? 0 : allRests + CountOwnChanges(); }

private:
    // Folders are named here as they stand on the disk, with "/" at the end; "" is the working one.
    Found FindLocked(const std::string& path);
    std::optional<Found> FindIn(const std::string& folder, const std::string& name);
    std::optional<Found> LookIn(const std::string& folder, const std::string& name);
    std::string GetForeignFolder(const std::string& folder) const;
    bool HoldsForeign(const std::string& folder) const;
    bool LeadsToForeign(const std::string& path);
    bool MayUse(const std::string& folder, const std::string& path);
    bool LookAt(const std::string& folder, struct stat& status);
    const Listing* Current(const std::string& folder, const struct stat& status);
    const Listing* Read(const std::string& folder, const struct stat& status);

    static constexpr std::size_t folderLimit = 2000;

    std::mutex mutex;
    std::unordered_map<std::string, std::string> folders;  // as asked for -> as on the disk
    std::unordered_map<std::string, Listing> listings;
    std::vector<std::string> foreign;  // the folders of foreign folders
    std::vector<std::string> signsOfForeign;
    std::atomic<int> rests = 0;
    std::atomic<std::uint64_t> allRests = 0;
    std::unordered_map<std::string, struct stat> atRest;
};

PathCache& Cache() {
    // Never destroyed: files are still opened while the process ends.
    static PathCache& cache = *new PathCache;
    return cache;
}

std::uint64_t ToNanoseconds(const timespec& time) {
    return static_cast<std::uint64_t>(time.tv_sec) * 1'000'000'000 +
           static_cast<std::uint64_t>(time.tv_nsec);
}

// Whether a folder changed so long ago that one more change would show. The clock of time stamps
// ticks every few milliseconds, on some disks every second or every other one.
bool IsSettled(const timespec& changed) {
    const std::uint64_t tick = changed.tv_nsec == 0 ? 2'500'000'000 : 20'000'000;
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    return ToNanoseconds(now) > ToNanoseconds(changed) + tick;
}

const char* SystemName(const std::string& folder) {
    return folder.empty() ? "." : folder.c_str();
}

bool IsFolderStatus(const std::string& path) {
    struct stat status;
    return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

bool PathCache::LookAt(const std::string& folder, struct stat& status) {
    if (const auto known = atRest.find(folder); known != atRest.end()) {
        status = known->second;
        return true;
    }
    if (stat(SystemName(folder), &status) != 0) return false;
    if (rests == 0) return true;
    // What is listed from now on holds until the rest is over.
    if (!Current(folder, status)) listings.erase(folder);
    atRest[folder] = status;
    return true;
}

const Listing* PathCache::Current(const std::string& folder, const struct stat& status) {
    const auto found = listings.find(folder);
    if (found == listings.end()) return nullptr;
    const Listing& listing = found->second;
    const bool holds = listing.settled || atRest.count(folder) != 0;
    return holds && listing.stamp == Stamp(status) ? &listing : nullptr;
}

const Listing* PathCache::Read(const std::string& folder, const struct stat& status) {
    Listing listing{Stamp(status), IsSettled(status.st_mtim), {}};
    DIR* stream = opendir(SystemName(folder));
    if (!stream) return nullptr;
    while (const dirent* entry = readdir(stream)) {
        const std::string_view name = entry->d_name;
        if (name == "." || name == "..") continue;
        const bool isFolder =
            entry->d_type == DT_DIR || ((entry->d_type == DT_LNK || entry->d_type == DT_UNKNOWN) &&
                                        IsFolderStatus(folder + entry->d_name));
        listing.entries.push_back({std::string(name), isFolder});
    }
    closedir(stream);
    std::sort(listing.entries.begin(), listing.entries.end(),
              [](const FolderEntry& a, const FolderEntry& b) {
                  const int order = CompareIgnoringCase(a.name, b.name);
                  return order != 0 ? order < 0 : a.name < b.name;
              });
    if (listings.size() >= folderLimit) listings.clear();
    return &listings.insert_or_assign(folder, std::move(listing)).first->second;
}

const FolderEntry* FindEntry(const Listing& listing, const std::string& name) {
    auto entry = std::lower_bound(listing.entries.begin(), listing.entries.end(), name,
                                  [](const FolderEntry& a, const std::string& b) {
                                      return CompareIgnoringCase(a.name, b) < 0;
                                  });
    const FolderEntry* match = nullptr;
    for (; entry != listing.entries.end() && CompareIgnoringCase(entry->name, name) == 0; ++entry) {
        if (!match || entry->name == name) match = &*entry;
    }
    return match;
}

// The one in which a folder lies, or which it is. Empty when it belongs to the player himself.
std::string PathCache::GetForeignFolder(const std::string& folder) const {
    for (const std::string& parent : foreign)
        if (folder.size() > parent.size() && folder.starts_with(parent))
            return folder.substr(0, folder.find('/', parent.size()));
    return {};
}

// Whether a name may be used that stands in a foreign folder.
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

bool PathCache::HoldsForeign(const std::string& folder) const {
    return std::ranges::find(foreign, folder) != foreign.end();
}

// Whether a name among the foreign folders is one of them. A link to anything else, such as the
// game's scripts or the player's settings, would let a foreign folder's scripts write there.
bool PathCache::LeadsToForeign(const std::string& path) {
    std::error_code error;
    if (!std::filesystem::is_symlink(path, error)) return true;
    const std::string folder = path + '/';
    struct stat status;
    const Listing* const listing = LookAt(folder, status) ? Read(folder, status) : nullptr;
    // A disk that is missing or damaged must not make the player begin anew beside his world.
    if (!listing || listing->entries.empty()) return true;
    return std::ranges::any_of(listing->entries, [&](const FolderEntry& entry) {
        return std::ranges::any_of(
            signsOfForeign, [&](const std::string& sign) { return entry.name.starts_with(sign); });
    });
}

bool PathCache::MayUse(const std::string& folder, const std::string& path) {
    if (HoldsForeign(folder)) return LeadsToForeign(path);
    const std::string home = GetForeignFolder(folder);
    return home.empty() || StaysInside(home, path);
}

// None when the folder itself is gone.
std::optional<Found> PathCache::FindIn(const std::string& folder, const std::string& name) {
    std::optional<Found> found = LookIn(folder, name);
    // What leads nowhere stands in the folder all the same, and so counts as there.
    for (std::string other = name; found && found->exists && !MayUse(folder, found->path);)
        found = LookIn(folder, other += '~');
    return found;
}

std::optional<Found> PathCache::LookIn(const std::string& folder, const std::string& name) {
    struct stat status;
    if (!LookAt(folder, status) || !S_ISDIR(status.st_mode)) {
        listings.erase(folder);
        return std::nullopt;
    }
    const Listing* listing = Current(folder, status);
    if (!listing) {
        // The usual spelling needs no listing, which in a folder of thousands of files is dear.
        struct stat exact;
        const std::string path = folder + name;
        if (stat(path.c_str(), &exact) == 0) return Found{path, true, S_ISDIR(exact.st_mode)};
        listing = Read(folder, status);
        if (!listing) return Found{path, false, false};
    }
    const FolderEntry* match = FindEntry(*listing, name);
    if (!match && !IsAscii(name)) match = FindEntry(*listing, ToUtf8(name));
    if (!match) return Found{folder + ToUtf8(name), false, false};
    return Found{folder + match->name, true, match->isFolder};
}

Found PathCache::FindLocked(const std::string& path) {
    const std::size_t slash = path.find_last_of('/');
    const std::string name = path.substr(slash == std::string::npos ? 0 : slash + 1);
    if (name.empty() || name == "." || name == "..") {
        struct stat status;
        const bool exists = !path.empty() && stat(path.c_str(), &status) == 0;
        return {path, exists, exists && S_ISDIR(status.st_mode)};
    }
    const std::string asked = slash == std::string::npos ? "" : path.substr(0, slash + 1);
    if (asked.empty() || asked == "/") return FindIn(asked, name).value_or(Found{path});
    if (const auto known = folders.find(asked); known != folders.end()) {
        if (auto found = FindIn(known->second, name)) return *found;
        folders.erase(known);
    }
    Found parent = FindLocked(path.substr(0, slash));
    parent.path += '/';
    if (parent.isFolder) {
        if (folders.size() >= folderLimit) folders.clear();
        folders[asked] = parent.path;
        if (auto found = FindIn(parent.path, name)) return *found;
    }
    return {parent.path + ToUtf8(name), false, false};
}

Found PathCache::Find(const std::string& path) {
    const std::lock_guard lock(mutex);
    return FindLocked(path);
}

std::optional<std::vector<FolderEntry>> PathCache::List(const std::string& path) {
    const std::lock_guard lock(mutex);
    const Found found = FindLocked(path);
    if (!found.isFolder) {
        errno = found.exists ? ENOTDIR : ENOENT;
        return std::nullopt;
    }
    const std::string folder = found.path == "." ? "" : WithSeparator(found.path);
    struct stat status;
    if (!LookAt(folder, status)) return std::nullopt;
    const Listing* listing = Current(folder, status);
    if (!listing) listing = Read(folder, status);
    if (!listing) return std::nullopt;
    std::vector<FolderEntry> entries = listing->entries;
    if (HoldsForeign(folder))
        std::erase_if(entries, [&](const auto& e) { return !LeadsToForeign(folder + e.name); });
    return entries;
}

}  // namespace

std::string ResolvePath(std::string_view name) {
    if (name.empty()) return {};
    std::string path = Cache().Find(Normalise(name)).path;
    return IsSeparator(name.back()) ? WithSeparator(path) : path;
}

bool PathExists(std::string_view name) {
    return Cache().Find(Normalise(name)).exists;
}

bool FileExists(std::string_view name) {
    const Found found = Cache().Find(Normalise(name));
    return found.exists && !found.isFolder;
}

bool FolderExists(std::string_view name) {
    return Cache().Find(Normalise(name)).isFolder;
}

bool IsSamePlace(std::string_view name, std::string_view other) {
    std::error_code error;
    return std::filesystem::equivalent(ResolvePath(name), ResolvePath(other), error);
}

bool IsBrokenLink(std::string_view name) {
    std::error_code error;
    const std::string path = ResolvePath(Normalise(name));
    return std::filesystem::is_symlink(path, error) && !std::filesystem::exists(path, error);
}

bool IsOwnFile(std::string_view name) {
    struct stat status;
    return stat(ResolvePath(name).c_str(), &status) == 0 && status.st_uid == geteuid();
}

bool IsBeingWritten(std::string_view name) {
    const int file = open(ResolvePath(name).c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    if (file < 0) return false;
    // There is no lease on a file that somebody has open to write. Who opens it in this very moment
    // sends a signal, and the usual one would end the game.
    fcntl(file, F_SETSIG, SIGURG);
    const bool isWritten = fcntl(file, F_SETLEASE, F_RDLCK) != 0 && errno == EAGAIN;
    close(file);
    return isWritten;
}

void SetForeignFolders(const std::vector<std::string>& parents,
                       const std::vector<std::string>& signs) {
    Cache().SetForeign(parents, signs);
}

std::uint64_t GetFolderStamp(const std::string& folder) {
    struct stat status;
    if (!Cache().GetStatus(folder, status) || !S_ISDIR(status.st_mode)) return 0;
    if (!IsSettled(status.st_mtim)) return 0;
    return (ToNanoseconds(status.st_mtim) + GetFolderChanges(status)) ^
           static_cast<std::uint64_t>(status.st_ino) << 40;
}

FoldersAtRest::FoldersAtRest() {
    Cache().Rest();
}

FoldersAtRest::~FoldersAtRest() {
    Cache().Wake();
}

std::uint64_t FoldersAtRest::GetNumber() {
    return Cache().GetRestNumber();
}

FileStamp GetFileStamp(const std::string& file) {
    struct stat status;
    const bool isThere = stat(file.c_str(), &status) == 0 ||
                         (!IsAscii(file) && stat(ResolvePath(file).c_str(), &status) == 0);
    if (!isThere || !S_ISREG(status.st_mode)) return {};
    return {status.st_size, static_cast<std::int64_t>(ToNanoseconds(status.st_mtim))};
}

bool ListFolder(std::string_view folder, std::string_view pattern,
                std::vector<FolderEntry>& entries) {
    auto all = Cache().List(folder.empty() ? "." : Normalise(folder));
    if (!all) return false;
    for (FolderEntry& entry : *all) {
        if (!IsAscii(entry.name)) entry.name = FromUtf8IfWhole(entry.name);
        if (MatchesPattern(entry.name, pattern)) entries.push_back(std::move(entry));
    }
    return true;
}

bool MatchesPattern(std::string_view name, std::string_view pattern) {
    if (pattern == "*.*") return true;
    std::size_t n = 0;
    std::size_t p = 0;
    std::size_t star = std::string_view::npos;  // where to take up again when a guess fails
    std::size_t guess = 0;
    while (n < name.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            star = ++p;
            guess = n;
        } else if (p < pattern.size() &&
                   (pattern[p] == '?' || Upper(pattern[p]) == Upper(name[n]))) {
            ++p;
            ++n;
        } else if (star != std::string_view::npos) {
            p = star;
            n = ++guess;
        } else {
            return false;
        }
    }
    while (p < pattern.size() && pattern[p] == '*')
        ++p;
    return p == pattern.size();
}

bool IsInnerName(std::string_view name) {
    // Names stand in lists, where a line end would begin another one.
    const auto isControl = [](char c) { return static_cast<unsigned char>(c) < ' '; };
    if (std::any_of(name.begin(), name.end(), isControl)) return false;
    if (!name.empty() && IsSeparator(name[0])) return false;
    if (name.size() >= 2 && name[1] == ':') return false;
    const std::string path = Normalise(name);
    return path != ".." && path.compare(0, 3, "../") != 0;
}

bool IsPlainName(std::string_view name) {
    constexpr std::size_t longest = 255;  // on the disk
    return IsInnerName(name) && !name.empty() && name != "." && name.find('/') == name.npos &&
           name.find('\\') == name.npos && ToUtf8(name).size() <= longest;
}

std::FILE* OpenFile(std::string_view name, const char* mode) {
    const std::string path = ResolvePath(name);
    std::FILE* const file = std::fopen(path.c_str(), mode);
    if (file && *mode != 'r') CountFolderChange(path);
    return file;
}

bool ReadWholeFile(std::string_view name, std::string& content) {
    content.clear();
    std::FILE* file = OpenFile(name, "rb");
    if (!file) return false;
    char buffer[65536];
    std::size_t count;
    while ((count = std::fread(buffer, 1, sizeof buffer, file)) > 0)
        content.append(buffer, count);
    const bool good = std::ferror(file) == 0;
    std::fclose(file);
    return good;
}

bool HasContent(std::string_view name, std::string_view content) {
    std::string there;
    return std::cmp_equal(GetFileStamp(ResolvePath(name)).size, content.size()) &&
           ReadWholeFile(name, there) && there == content;
}

bool CreateFolder(std::string_view name) {
    const std::string path = Normalise(name);
    const Found found = Cache().Find(path);
    if (found.isFolder) return true;
    const std::size_t slash = path.find_last_of('/');
    if (slash != std::string::npos && slash > 0 && !CreateFolder(path.substr(0, slash)))
        return false;
    // Another program may have been faster.
    if (mkdir(found.path.c_str(), 0777) != 0) return errno == EEXIST && IsFolderStatus(found.path);
    CountFolderChange(found.path);
    return true;
}

bool DeleteOneFile(std::string_view name) {
    return Unlink(ResolvePath(name));
}

bool RenameFile(std::string_view from, std::string_view to) {
    return Rename(ResolvePath(from), ResolvePath(to));
}

bool DeleteFolderTree(std::string_view name) {
    const Found found = Cache().Find(Normalise(name));
    if (!found.isFolder) {
        errno = found.exists ? ENOTDIR : ENOENT;
        return false;
    }
    std::error_code error;
    std::filesystem::remove_all(found.path, error);
    CountFolderChange(found.path);
    Cache().Forget();  // what lay below it may come back under the same numbers
    errno = error.value();
    return !error;
}

std::string WorkingFolder() {
    std::error_code error;
    return std::filesystem::current_path(error).string();
}

bool ChangeWorkingFolder(std::string_view name) {
    if (chdir(ResolvePath(name).c_str()) != 0) return false;
    Cache().Forget();  // relative names now mean other files
    return true;
}

std::string AbsolutePath(std::string_view name) {
    if (!name.empty() && IsSeparator(name[0])) return Normalise(name);
    return Normalise(WithSeparator(WorkingFolder()).append(name));
}

std::string WithSeparator(std::string_view folder) {
    std::string path(folder);
    if (!path.empty() && !IsSeparator(path.back())) path += '/';
    return path;
}

std::string LastSystemErrorText() {
    return std::generic_category().message(errno);
}
