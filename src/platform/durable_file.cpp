#include "platform/durable_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "platform/paths.h"
#include "platform/system_files.h"

namespace {

// A rename is on the disk only when its folder is.
void FlushFolderOf(const std::string& path) {
    const std::size_t slash = path.find_last_of('/');
    const std::string folder = slash == std::string::npos ? "." : path.substr(0, slash + 1);
    const int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0) return;
    fsync(descriptor);
    close(descriptor);
}

bool WriteAll(int descriptor, std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t count = write(descriptor, bytes.data(), bytes.size());
        if (count >= 0) {
            bytes.remove_prefix(static_cast<std::size_t>(count));
        } else if (errno != EINTR) {
            return false;
        }
    }
    return true;
}

// Lets the same users read and write a file as another. Some disks give all their files the same
// rights, and refuse to change them: that is a failure only where a private file would be one no
// longer.
bool TakeRights(int descriptor, const std::string& model) {
    constexpr mode_t others = S_IRWXG | S_IRWXO;
    struct stat old, own;
    if (stat(model.c_str(), &old) != 0 || fchmod(descriptor, old.st_mode & 07777) == 0) return true;
    const int reason = errno;
    const bool isExposed = (old.st_mode & others) == 0 &&
                           (fstat(descriptor, &own) != 0 || (own.st_mode & others) != 0);
    errno = reason;
    return !isExposed;
}

}  // namespace

DurableFile::DurableFile(std::string_view name, std::string_view model)
    : target(ResolvePath(name)), temporary(target + ".tmp") {
    Unlink(temporary);  // left from a crash, or a link that leads elsewhere
    descriptor = OpenToWrite(temporary, O_WRONLY | O_TRUNC);
    failed = descriptor < 0 || !TakeRights(descriptor, model.empty() ? target : ResolvePath(model));
}

DurableFile::~DurableFile() {
    if (descriptor < 0) return;
    close(descriptor);
    Unlink(temporary);
}

bool DurableFile::Write(std::string_view bytes) {
    failed = failed || !WriteAll(descriptor, bytes);
    return !failed;
}

bool DurableFile::Commit() {
    if (descriptor < 0) return false;
    if (!failed) {
        failed = fsync(descriptor) != 0 || !Rename(temporary, target);
    }
    const int reason = errno;
    close(descriptor);
    descriptor = -1;
    if (failed) {
        Unlink(temporary);
    } else {
        FlushFolderOf(target);
    }
    errno = reason;
    return !failed;
}

bool ReplaceFile(std::string_view name, std::string_view content) {
    DurableFile file(name);
    file.Write(content);
    return file.Commit();
}

bool AppendToFile(std::string_view name, std::string_view content, bool waits) {
    const std::string path = ResolvePath(name);
    const bool isNew = !FileExists(path);
    const int descriptor = OpenToWrite(path, O_WRONLY | O_APPEND);
    if (descriptor < 0) return false;
    struct stat before;
    bool done = fstat(descriptor, &before) == 0;
    if (done && (!WriteAll(descriptor, content) || (waits && fsync(descriptor) != 0))) {
        done = false;
        const int reason = errno;
        if (ftruncate(descriptor, before.st_size) == 0 && isNew) Unlink(path);
        errno = reason;
    }
    close(descriptor);
    return done;
}

bool CopyFile(std::string_view name, std::string_view copy) {
    const std::string source = ResolvePath(name);
    std::ifstream stream = OpenInput(source);
    DurableFile file(copy, source);
    std::string part(1 << 16, '\0');
    while (stream.read(part.data(), std::ssize(part)) || stream.gcount() > 0)
        file.Write(std::string_view(part).substr(0, std::size_t(stream.gcount())));
    return stream.eof() && file.Commit();
}

bool RenameDurably(std::string_view from, std::string_view to) {
    if (RenameFile(from, to)) {
        FlushFolderOf(ResolvePath(to));
        return true;
    }
    return errno == EXDEV && CopyFile(from, to) && DeleteOneFile(from);
}

bool FlushToDisk(std::string_view name) {
    const int descriptor = open(ResolvePath(name).c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return false;
    const bool flushed = fsync(descriptor) == 0;
    close(descriptor);
    return flushed;
}

bool KeepUnderSecondName(std::string_view name, std::string_view second) {
    const std::string source = ResolvePath(name);
    const std::string target = ResolvePath(second);
    const std::string between = target + ".new";
    Unlink(between);
    if (!Link(source, between)) return CopyFile(source, target);
    const bool renamed = RenameDurably(between, target);
    // A rename between two names of one file leaves both.
    const int reason = errno;
    Unlink(between);
    errno = reason;
    return renamed;
}

bool IsDiskFull(std::string_view folder) {
    constexpr std::uintmax_t little = 64 * 1024;
    std::error_code error;
    const std::filesystem::space_info space = std::filesystem::space(ResolvePath(folder), error);
    return !error && space.available < little;
}
