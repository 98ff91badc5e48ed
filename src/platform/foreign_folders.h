#pragma once

#include <string>
#include <vector>

// The guard of SetForeignFolders, which tells its rules. Paths are those on the disk, and a folder
// ends with "/".
class ForeignFolders {
public:
    ForeignFolders() = default;
    ForeignFolders(std::vector<std::string> theParents, std::vector<std::string> theSigns);

    // Whether a folder holds foreign ones.
    bool AreIn(const std::string& folder) const;
    // Whether a path may be used that stands in a folder.
    bool Allow(const std::string& folder, const std::string& path) const;

private:
    std::vector<std::string> parents;
    std::vector<std::string> signs;
};
