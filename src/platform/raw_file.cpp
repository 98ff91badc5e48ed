#include "platform/raw_file.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "platform/paths.h"
#include "platform/system_files.h"

std::FILE* OpenInPlace(std::string_view name, bool toWrite, std::uint64_t& size) {
    const std::string path = ResolvePath(name);
    const int handle = toWrite ? OpenToWrite(path, O_RDWR) : OpenToRead(path);
    if (handle < 0) return nullptr;
    struct stat status;
    int reason = 0;
    if (fstat(handle, &status) != 0) {
        reason = errno;
    } else if (status.st_size > mostInPlace) {
        reason = EFBIG;
    }
    std::FILE* file = reason == 0 ? fdopen(handle, toWrite ? "r+b" : "rb") : nullptr;
    if (!file) {
        if (reason == 0) reason = errno;
        close(handle);
        errno = reason;
        return nullptr;
    }
    size = static_cast<std::uint64_t>(status.st_size);
    return file;
}

bool GrowFile(std::FILE* file, std::uint64_t size) {
    struct stat status;
    if (fstat(fileno(file), &status) != 0) return false;
    if (static_cast<std::uint64_t>(status.st_size) >= size) return true;
    errno = posix_fallocate(fileno(file), 0, static_cast<off_t>(size));
    return errno == 0;
}

std::byte* MapFile(std::FILE* file, std::size_t size) {
    void* data = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, fileno(file), 0);
    return data == MAP_FAILED ? nullptr : static_cast<std::byte*>(data);
}

void UnmapFile(std::byte* data, std::size_t size) {
    munmap(data, size);
}
