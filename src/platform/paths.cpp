#include "platform/paths.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <csignal>
#include <filesystem>
#include <system_error>
#include <utility>

#include "platform/path_finder.h"
#include "platform/raw_file.h"
#include "platform/system_files.h"
#include "platform/system_text.h"

namespace {

FoundPath Find(std::string_view name) {
    return PathFinder::Instance().Find(name);
}

}  // namespace

std::string ResolvePath(std::string_view name) {
    if (name.empty()) return {};
    std::string path = Find(name).path;
    return IsSeparator(name.back()) ? WithSeparator(path) : path;
}

bool PathExists(std::string_view name) {
    return Find(name).exists;
}

bool FileExists(std::string_view name) {
    const FoundPath found = Find(name);
    return found.exists && !found.isFolder;
}

bool FolderExists(std::string_view name) {
    return Find(name).isFolder;
}

bool IsSamePlace(std::string_view name, std::string_view other) {
    std::error_code error;
    return std::filesystem::equivalent(ResolvePath(name), ResolvePath(other), error);
}

bool IsBrokenLink(std::string_view name) {
    std::error_code error;
    const std::string path = ResolvePath(NormalisePath(name));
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
    PathFinder::Instance().SetForeign(parents, signs);
}

std::uint64_t GetFolderStamp(const std::string& folder) {
    return PathFinder::Instance().GetStamp(folder);
}

FoldersAtRest::FoldersAtRest() {
    PathFinder::Instance().Rest();
}

FoldersAtRest::~FoldersAtRest() {
    PathFinder::Instance().Wake();
}

std::uint64_t FoldersAtRest::GetNumber() {
    return PathFinder::Instance().GetRestNumber();
}

FileStamp GetFileStamp(const std::string& file) {
    struct stat status;
    const bool isThere = stat(file.c_str(), &status) == 0 ||
                         (!IsAscii(file) && stat(ResolvePath(file).c_str(), &status) == 0);
    if (!isThere || !S_ISREG(status.st_mode)) return {};
    const timespec& time = status.st_mtim;
    return {status.st_size,
            (std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec)).count()};
}

bool ListFolder(std::string_view folder, std::string_view pattern,
                std::vector<FolderEntry>& entries) {
    auto all = PathFinder::Instance().List(folder);
    if (!all) return false;
    for (FolderEntry& entry : *all) {
        if (!IsAscii(entry.name)) entry.name = FromUtf8IfWhole(entry.name);
        if (MatchesPattern(entry.name, pattern)) entries.push_back(std::move(entry));
    }
    return true;
}

std::FILE* OpenFile(std::string_view name, const char* mode) {
    const std::string path = ResolvePath(name);
    const int file = *mode == 'r'
                         ? OpenToRead(path)
                         : OpenToWrite(path, O_WRONLY | (*mode == 'a' ? O_APPEND : O_TRUNC));
    return file < 0 ? nullptr : fdopen(file, mode);
}

bool ReadWholeFile(std::string_view name, std::string& content) {
    content.clear();
    std::uint64_t size = 0;
    std::FILE* file = OpenInPlace(name, false, size);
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

bool HaveSameContent(std::string_view name, std::string_view other) {
    std::string content;
    return GetFileStamp(ResolvePath(name)).size == GetFileStamp(ResolvePath(other)).size &&
           ReadWholeFile(name, content) && HasContent(other, content);
}

bool CreateFolder(std::string_view name) {
    const std::string path = NormalisePath(name);
    const FoundPath found = Find(path);
    if (found.isFolder) return true;
    const std::size_t slash = path.find_last_of('/');
    if (slash != std::string::npos && slash > 0 && !CreateFolder(path.substr(0, slash)))
        return false;
    if (mkdir(found.path.c_str(), 0777) != 0) {
        std::error_code error;  // another program may have been faster
        return errno == EEXIST && std::filesystem::is_directory(found.path, error);
    }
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
    const FoundPath found = Find(name);
    if (!found.isFolder) {
        errno = found.exists ? ENOTDIR : ENOENT;
        return false;
    }
    std::error_code error;
    std::filesystem::remove_all(found.path, error);
    CountFolderChange(found.path);
    PathFinder::Instance().Forget();  // what lay below it may come back under the same numbers
    errno = error.value();
    return !error;
}

std::string WorkingFolder() {
    std::error_code error;
    return std::filesystem::current_path(error).string();
}

bool ChangeWorkingFolder(std::string_view name) {
    if (chdir(ResolvePath(name).c_str()) != 0) return false;
    PathFinder::Instance().Forget();  // relative names now mean other files
    return true;
}

std::string AbsolutePath(std::string_view name) {
    if (!name.empty() && IsSeparator(name[0])) return NormalisePath(name);
    return NormalisePath(WithSeparator(WorkingFolder()).append(name));
}

std::string RealPath(std::string_view name) {
    std::error_code error;
    return std::filesystem::weakly_canonical(AbsolutePath(ResolvePath(name)), error);
}

std::string LastSystemErrorText() {
    return std::generic_category().message(errno);
}
