#include "platform/file_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "platform/paths.h"
#include "platform/system_files.h"

namespace {

// Whoever can open a file can lock it, and keep the others out for good. So only those may who can
// write beside it. Under another name, it may be any file of the player, and keeps its rights.
void KeepForWriters(int file, const std::string& path) {
    struct stat folder, own;
    if (stat(path.substr(0, path.rfind('/') + 1).c_str(), &folder) != 0 || fstat(file, &own) != 0 ||
        own.st_nlink > 1)
        return;
    mode_t writers = folder.st_mode & 0222;
    // An administrator gives it to the owner of the folder, who couldn't take it otherwise. Who
    // isn't in the folder's group can't let it in without all others. Two who write the same worlds
    // are worse than one who is kept out.
    const bool isShared = fchown(file, folder.st_uid, folder.st_gid) == 0 ||
                          fchown(file, uid_t(-1), folder.st_gid) == 0;
    if (!isShared && (writers & 0020) != 0) writers = 0222;
    fchmod(file, writers | writers << 1);
}

}  // namespace

FileLock::~FileLock() {
    if (descriptor >= 0) close(descriptor);
}

bool FileLock::Take(std::string_view name) {
    const std::string path = ResolvePath(name);
    if (descriptor < 0) {
        // Not by OpenToWrite: in a file that was parted from its other names, nobody would see who
        // has locked it before.
        descriptor = open(path.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600);
        if (descriptor >= 0) CountFolderChange(path);
    }
    if (descriptor >= 0) KeepForWriters(descriptor, path);
    // Another user may have made it.
    if (descriptor < 0) descriptor = OpenToRead(path);
    return descriptor < 0 || flock(descriptor, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}
