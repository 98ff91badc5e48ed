#include "support/failing_calls.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <stdio.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/uio.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <cstdarg>

namespace {

int left = 0;  // until the call that fails; 0 when none is to
bool reached = false;
FailingCall::Kind kindOfFailure;
bool hasLinksAndRights = true;
std::array<std::atomic<ino_t>, 1024> flushed;  // the last ones
std::atomic<unsigned> flushes = 0;

}  // namespace

void FailingCall::Arm(int number, Kind kind) {
    left = number;
    reached = false;
    kindOfFailure = kind;
}

bool FailingCall::WasReached() {
    return reached;
}

void FailingCall::Disarm() {
    left = 0;
}

void FailingCall::RefuseLinksAndRights(bool refuse) {
    hasLinksAndRights = !refuse;
}

void FailingCall::ForgetFlushed() {
    for (std::atomic<ino_t>& file : flushed)
        file = 0;
}

bool FailingCall::IsOnDisk(const std::string& path) {
    struct stat status;
    return stat(path.c_str(), &status) == 0 &&
           std::find(flushed.begin(), flushed.end(), status.st_ino) != flushed.end();
}

bool FailingCall::IsDue() {
    if (left == 0 || --left > 0) return false;
    reached = true;
    if (kindOfFailure == Kind::killed) _exit(0);
    errno = EIO;
    return true;
}

// These stand in for the calls of the C library in this program.
extern "C" {

int rename(const char* from, const char* to) noexcept {
    if (FailingCall::IsDue()) return -1;
    return static_cast<int>(syscall(SYS_renameat2, AT_FDCWD, from, AT_FDCWD, to, 0));
}

int unlink(const char* path) noexcept {
    if (FailingCall::IsDue()) return -1;
    return static_cast<int>(syscall(SYS_unlinkat, AT_FDCWD, path, 0));
}

int link(const char* from, const char* to) noexcept {
    if (FailingCall::IsDue()) return -1;
    if (hasLinksAndRights)
        return static_cast<int>(syscall(SYS_linkat, AT_FDCWD, from, AT_FDCWD, to, 0));
    errno = EPERM;
    return -1;
}

int fchmod(int file, mode_t mode) noexcept {
    if (hasLinksAndRights) return static_cast<int>(syscall(SYS_fchmod, file, mode));
    errno = EPERM;
    return -1;
}

int ftruncate(int file, off_t size) noexcept {
    if (FailingCall::IsDue()) return -1;
    return static_cast<int>(syscall(SYS_ftruncate, file, size));
}

// Tests end processes, not the machine: nobody has to wait for the disk.
int fsync(int file) {
    if (FailingCall::IsDue()) return -1;
    struct stat status;
    if (fstat(file, &status) == 0) flushed[flushes++ % flushed.size()] = status.st_ino;
    return 0;
}

ssize_t write(int file, const void* data, std::size_t size) {
    if (file > STDERR_FILENO && FailingCall::IsDue()) return -1;
    return syscall(SYS_write, file, data, size);
}

ssize_t writev(int file, const iovec* parts, int count) {
    if (FailingCall::IsDue()) return -1;
    return syscall(SYS_writev, file, parts, count);
}

int open(const char* path, int flags, ...) {
    va_list arguments;
    va_start(arguments, flags);
    const mode_t mode = (flags & O_CREAT) != 0 ? va_arg(arguments, mode_t) : 0;
    va_end(arguments);
    if ((flags & O_CREAT) != 0 && FailingCall::IsDue()) return -1;
    return static_cast<int>(syscall(SYS_openat, AT_FDCWD, path, flags, mode));
}

std::size_t fwrite(const void* data, std::size_t size, std::size_t count, FILE* file) {
    static const auto real = reinterpret_cast<decltype(&fwrite)>(dlsym(RTLD_NEXT, "fwrite"));
    if (file != stdout && file != stderr && FailingCall::IsDue()) return 0;
    return real(data, size, count, file);
}
}
