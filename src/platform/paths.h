#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

#include "platform/path_names.h"

// Files by the names that game content gives them: in any letter case, with "\" or "/" between
// folders, and a byte for each letter with an accent. Every name on its way to the operating system
// passes through here. A folder's listing is kept and checked by the folder's time stamp, so a
// repeated look-up costs one system call. All of this may be called from any thread.

// The name as the system knows it. What doesn't exist yet keeps its spelling, inside the folder
// that does. A separator at the end stays.
std::string ResolvePath(std::string_view name);

bool PathExists(std::string_view name);
bool FileExists(std::string_view name);
bool FolderExists(std::string_view name);

// Whether two names lead to one thing: by a link, or since its disk makes no difference between
// them.
bool IsSamePlace(std::string_view name, std::string_view other);

// Whether a folder can't be looked into today only, since it is a link and its disk isn't there.
bool IsBrokenLink(std::string_view name);
// Whether a file or folder belongs to the user who plays.
bool IsOwnFile(std::string_view name);
// Whether some program may still write a file, such as a download. A disk in the network may say so
// of any file, and others of none.
bool IsBeingWritten(std::string_view name);

// Tells which folders hold those that other people may have made: worlds. A link inside one of
// these that leads out of it counts as missing, and so does what is neither a file nor a folder.
// Who makes something of that name gets it beside, with a "~" at the end. The same goes for the
// folder itself, unless its link leads to an empty folder, or to one with a file whose name begins
// with one of the signs: it may lie on another disk.
void SetForeignFolders(const std::vector<std::string>& parents,
                       const std::vector<std::string>& signs = {});

// Changes when files in a folder are made, renamed or removed. 0 when there is no such folder, or
// when it changed so recently that one more change might not show. The folder is named as the
// system knows it.
std::uint64_t GetFolderStamp(const std::string& folder);

// While one lives, folders count as they were when they were first read. It is for reading a world,
// and for its ticks: thousands of agents may look for the same few pictures then.
class FoldersAtRest {
public:
    FoldersAtRest();
    ~FoldersAtRest();
    FoldersAtRest(const FoldersAtRest&) = delete;
    FoldersAtRest& operator=(const FoldersAtRest&) = delete;

    // While it stays the same, so does every answer about files. 0 when none lives.
    static std::uint64_t GetNumber();
};

struct FolderEntry {
    std::string name;
    bool isFolder = false;
};

// Changes when a file does. Named as the system or a listing knows it; as constructed when there is
// none.
struct FileStamp {
    std::int64_t size = -1;
    std::int64_t lastWriteTime = 0;  // in nanoseconds

    bool operator==(const FileStamp&) const = default;
};
FileStamp GetFileStamp(const std::string& file);

// The entries of a folder that match a pattern, in the order of their upper-cased names; "." and
// ".." are left out. False when the folder can't be listed.
bool ListFolder(std::string_view folder, std::string_view pattern,
                std::vector<FolderEntry>& entries);

// As std::fopen; none when the file can't be opened, with errno telling why.
std::FILE* OpenFile(std::string_view name, const char* mode);
bool ReadWholeFile(std::string_view name, std::string& content);
bool HasContent(std::string_view name, std::string_view content);
bool HaveSameContent(std::string_view name, std::string_view other);

// These return whether they did it, with errno telling why not.
bool CreateFolder(std::string_view name);   // with the folders above it; true when it exists
bool DeleteOneFile(std::string_view name);  // refuses folders
bool RenameFile(std::string_view from, std::string_view to);  // over a file of the new name
bool DeleteFolderTree(std::string_view name);

std::string WorkingFolder();
bool ChangeWorkingFolder(std::string_view name);
// The complete path of a name, "." and ".." removed; the name need not exist.
std::string AbsolutePath(std::string_view name);
// The same, but where the links on the way lead to.
std::string RealPath(std::string_view name);

// The system's own words for the last failure of this thread.
std::string LastSystemErrorText();
