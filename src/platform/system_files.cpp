#include "platform/system_files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <filesystem>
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

// Who wants no log, or to see it in the terminal, leads it there.
bool LeadsToStream(const std::string& path) {
    std::error_code error;
    const std::string target = std::filesystem::read_symlink(path, error);
    for (const char* stream : {"/dev/stdout", "/dev/stderr"})
        if (path == stream || target == stream) return true;
    return RealPath(path) == "/dev/null";
}

// What is written under a second name of a file, or a link to it, would change that file: a
// friend's archive may bring such a name for any file of the player, and backups share files so.
// Such a name gets a content of its own, and begins anew where it led to a pipe, to nothing, or to
// a sparse file that would fill the disk. False when that fails.
bool PartFromOthers(const std::string& path) {
    struct stat own, there;
    if (lstat(path.c_str(), &own) != 0 || (S_ISREG(own.st_mode) && own.st_nlink < 2)) return true;
    const mode_t kind = stat(path.c_str(), &there) == 0 ? there.st_mode : 0;
    if (S_ISDIR(kind) || LeadsToStream(path)) return true;
    return S_ISREG(kind) && there.st_size <= mostInPlace ? CopyFile(path, path) : Unlink(path);
}

bool IsOrdinary(const std::string& path) {
    struct stat status;
    if (stat(path.c_str(), &status) != 0) return false;
    // Who leaves a script out may have led it to that device.
    if (S_ISREG(status.st_mode) || RealPath(path) == "/dev/null") return true;
    errno = S_ISDIR(status.st_mode) ? EISDIR : EINVAL;
    return false;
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

int OpenToRead(const std::string& path) {
    return IsOrdinary(path) ? open(path.c_str(), O_RDONLY | O_CLOEXEC) : -1;
}

int OpenToWrite(const std::string& path, int flags, unsigned permissions) {
    if (!PartFromOthers(path)) return -1;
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

std::ifstream OpenInput(const std::string& path) {
    std::ifstream stream;
    if (IsOrdinary(path)) {
        stream.open(path, std::ios::binary);
    } else {
        stream.setstate(std::ios::failbit);
    }
    return stream;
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
