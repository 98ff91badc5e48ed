#include "platform/file_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

#include "platform/folder_changes.h"
#include "platform/paths.h"

FileLock::~FileLock() {
    if (descriptor >= 0) close(descriptor);
}

bool FileLock::Take(std::string_view name) {
    const std::string path = ResolvePath(name);
    if (descriptor < 0) descriptor = OpenToWrite(path, O_RDWR);
    // Another user may have made it.
    if (descriptor < 0) descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    return descriptor < 0 || flock(descriptor, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}
