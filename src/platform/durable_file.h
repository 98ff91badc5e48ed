#pragma once

#include <string>
#include <string_view>

// Replaces a file so that a kill, a crash or a full disk at any moment leaves the old file or the
// new one, whole. The new content is written beside the file, under its name with ".tmp" at the
// end, pushed to the disk and then renamed over it. Without a Commit that returned true the old
// file stays, and what was written is removed.
class DurableFile {
public:
    // Who may read the new file is as for the old one, or for another that is named.
    explicit DurableFile(std::string_view name, std::string_view model = {});
    ~DurableFile();
    DurableFile(const DurableFile&) = delete;
    DurableFile& operator=(const DurableFile&) = delete;

    // Remembers a failure, so that only Commit needs to be asked. errno tells why.
    bool Write(std::string_view bytes);
    bool Commit();

private:
    std::string target;
    std::string temporary;
    int descriptor = -1;
    bool failed = false;
};

bool ReplaceFile(std::string_view name, std::string_view content);
// Adds to the end of a file, or makes it. When that fails, the file is as it was before. Who
// doesn't wait for the disk may lose it in a power cut.
bool AppendToFile(std::string_view name, std::string_view content, bool waits = true);

// A file of any size, over one of the new name or over itself.
bool CopyFile(std::string_view name, std::string_view copy);

// A rename that survives a power cut, over a file of the new name if there is one. The new name may
// lie on another disk.
bool RenameDurably(std::string_view from, std::string_view to);
// For content that another stream has written and closed, or for all the names in a folder.
bool FlushToDisk(std::string_view name);
// Gives a file a second name, over a file of that name if there is one: a copy where the file
// system knows no such links. Whoever replaces the first name leaves the second as it is.
bool KeepUnderSecondName(std::string_view name, std::string_view second);
// Whether a file in this folder can hardly grow.
bool IsDiskFull(std::string_view folder);
