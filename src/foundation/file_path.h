#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/directory_manager.h"
#include "foundation/strings.h"

class VivarionsArchive;

// A file of the game, named by the kind of folder it lives in. Where it really is gets looked up:
// among the player's data, in the installation, in the auxiliary games, or in the world's own
// folder, whose pictures hide all others. A name that would leave its folder names no file.
class FilePath {
public:
    FilePath() = default;
    // With `inWorld` the file counts as the world's own although it isn't there yet.
    FilePath(std::string name, std::int32_t kind, bool inWorld = false);

    const std::string& GetName() const { return name; }
    std::int32_t GetKind() const { return kind; }
    // So that names which mean the same file are the same.
    void LowerCaseName() { LowerCase(name); }

    // Looks among the player's data and in the world's folder. True when the file is there;
    // otherwise the path is where the world's own copy belongs, if there is a world.
    bool FindFile(std::string& path, bool createFolder) const;
    // Where a script may write the world's own copy; empty when the name isn't plain.
    std::string GetPlaceInWorld() const;
    // The complete path of the file, or the place where a new one belongs.
    std::string GetLocation() const;
    // Where a newer version of the file belongs: over the old one, or in the kind's home when the
    // old one came with a game that isn't for players to write, or lies in the main folder.
    std::string GetPlaceForNewer() const;
    bool Exists() const;

    void Write(VivarionsArchive& archive) const;
    void Read(VivarionsArchive& archive);

    bool operator==(const FilePath& other) const;

private:
    bool IsSafe() const;
    bool TryFolder(const std::string& folder, std::string& path) const;
    bool Search(std::string& path, bool createFolder) const;

    std::string name;
    std::int32_t kind = DirectoryKind::Main;  // negative: the name is a complete path
    bool resolvedInWorld = false;
};

// Listings of one folder, in the order of the names. They return false when nothing matched or the
// folder can't be listed.
class FileList {
public:
    static bool Gather(const std::string& directory, std::vector<std::string>& names,
                       std::string_view pattern);
    // Leaves out names that begin with ".".
    static bool GatherDirectories(const std::string& directory, std::vector<std::string>& names);
    // The same, and then sorts the list byte by byte: capitals come first.
    static bool GatherSorted(const std::string& directory, std::vector<std::string>& names);
};
