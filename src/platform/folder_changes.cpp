#include "platform/folder_changes.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <map>
#include <mutex>
#include <utility>

#include "platform/durable_file.h"
#include "platform/paths.h"

namespace {

struct Changes {
    std::mutex mutex;
    // A folder may have several names, but only one number on its disk.
    std::map<std::pair<dev_t, ino_t>, std::uint64_t> counts;
    std::atomic<std::uint64_t> all = 0;
};

Changes& TheChanges() {
    // Never destroyed: files are still written while the process ends.
    static Changes& changes = *new Changes;
    return changes;
}

// Under the other names of a file, what is written into it would change as well: a friend's archive
// may bring such a name for any file of the player, and backups share files so. A link to it stays.
// False when it can't get a content of its own.
bool PartFromOtherNames(const std::string& path) {
    struct stat status;
    return stat(path.c_str(), &status) != 0 || !S_ISREG(status.st_mode) || status.st_nlink < 2 ||
           CopyFile(path, RealPath(path));
}

}  // namespace

void CountFolderChange(const std::string& pathOfFile) {
    const int reason = errno;
    ++TheChanges().all;
    const std::string folder = pathOfFile.substr(0, pathOfFile.find_last_of('/') + 1);
    struct stat status;
    if (stat(folder.empty() ? "." : folder.c_str(), &status) == 0) {
        const std::lock_guard lock(TheChanges().mutex);
        ++TheChanges().counts[{status.st_dev, status.st_ino}];
    }
    errno = reason;
}

std::uint64_t CountOwnChanges() {
    return TheChanges().all;
}

std::uint64_t GetFolderChanges(const struct stat& folder) {
    const std::lock_guard lock(TheChanges().mutex);
    const auto found = TheChanges().counts.find({folder.st_dev, folder.st_ino});
    return found == TheChanges().counts.end() ? 0 : found->second;
}

int OpenToWrite(const std::string& path, int flags, unsigned permissions) {
    if (!PartFromOtherNames(path)) return -1;
    const int descriptor = open(path.c_str(), flags | O_CREAT | O_CLOEXEC, permissions);
    if (descriptor >= 0) CountFolderChange(path);
    return descriptor;
}

bool Rename(const std::string& from, const std::string& to) {
    if (std::rename(from.c_str(), to.c_str()) != 0) return false;
    CountFolderChange(from);
    CountFolderChange(to);
    return true;
}

bool Unlink(const std::string& path) {
    if (unlink(path.c_str()) != 0) return false;
    CountFolderChange(path);
    return true;
}

bool Link(const std::string& path, const std::string& second) {
    if (link(path.c_str(), second.c_str()) != 0) return false;
    CountFolderChange(second);
    return true;
}

std::ofstream OpenOutput(const std::string& path, std::ios::openmode mode) {
    // A stream opens its file itself.
    const int descriptor = OpenToWrite(path, O_WRONLY);
    std::ofstream stream;
    if (descriptor < 0) {
        stream.setstate(std::ios::failbit);
    } else {
        close(descriptor);
        stream.open(path, mode);
    }
    return stream;
}
