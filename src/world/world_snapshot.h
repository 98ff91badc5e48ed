#pragma once

#include <memory>
#include <string>
#include <vector>

class ArchiveContent;

// A world as it was at one moment, on its way to the disk. It needs nothing of the game any more,
// so a thread can bring it there while the game goes on.
struct WorldSnapshot {
    std::shared_ptr<ArchiveContent> content;  // while it is written, and afterwards
    std::string folder;                       // of the world, ending in a separator
    std::string archiveName;
    std::vector<std::string> createdFiles;  // what the archive needs beside it
    std::string keepReplacedAs;             // the name for the archive on the disk, or empty

    // Puts a new archive in the place of the old one. Throws what the player should read when that
    // fails; the files then are as they were.
    void Store() const;

private:
    void InstallArchive(const std::string& temporary) const;
};
