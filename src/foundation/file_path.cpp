#include "foundation/file_path.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "foundation/archive.h"
#include "foundation/picture_formats.h"
#include "foundation/strings.h"
#include "platform/paths.h"

FilePath::FilePath(std::string fileName, std::int32_t directoryKind, bool inWorld)
    : name(std::move(fileName)), kind(directoryKind) {
    std::string path;
    resolvedInWorld = inWorld || FindFile(path, false);
}

// An image may be there in another format than the one it was asked for in. The plainest is taken:
// whoever opens it looks for a better one beside it.
bool FilePath::TryFolder(const std::string& folder, std::string& path) const {
    path = folder + name;
    if (PathExists(path)) return true;
    const std::size_t dot = name.find_last_of('.');
    if (kind == DirectoryKind::Images && dot != std::string::npos) {
        const std::string start = folder + name.substr(0, dot + 1);
        for (auto format = std::rbegin(pictureFormats); format != std::rend(pictureFormats);
             ++format) {
            if (!format->HoldsPackedSprites() || !PathExists(start + format->ending)) continue;
            path = start + format->ending;
            return true;
        }
    }
    return false;
}

// Names come from scripts and from agents that other people made. A kind of files may lie in the
// main folder: nobody finds the settings there, to replace them by a newer picture.
bool FilePath::IsSafe() const {
    constexpr std::string_view settings = ".cfg";
    const bool isSetting =
        name.size() > settings.size() &&
        EqualsIgnoringCase(std::string_view(name).substr(name.size() - settings.size()), settings);
    return kind < 0 || (IsInnerName(name) && !isSetting);
}

bool FilePath::Search(std::string& path, bool createFolder) const {
    const auto tryWorld = [&] {
        std::string folder;
        return DirectoryManager::GetWorldDirectoryFor(kind, folder, createFolder) &&
               TryFolder(folder, path);
    };
    if (kind == DirectoryKind::Images && tryWorld()) return true;
    return TryFolder(DirectoryManager::GetHome(kind), path) || tryWorld();
}

bool FilePath::FindFile(std::string& path, bool createFolder) const {
    path.clear();
    if (!IsSafe()) return false;
    if (kind < 0) {
        path = name;
        return PathExists(name);
    }
    const std::uint64_t rest = FoldersAtRest::GetNumber();
    if (kind != DirectoryKind::Images || createFolder || rest == 0)
        return Search(path, createFolder);
    // Thousands of agents have the same few pictures, and a search asks for every format in every
    // folder.
    struct Answer {
        std::string path;
        bool isThere = false;
    };
    thread_local std::unordered_map<std::string, Answer> answers;
    thread_local std::uint64_t restOfAnswers = 0;
    if (std::exchange(restOfAnswers, rest) != rest) answers.clear();
    const auto [answer, isNew] = answers.try_emplace(name);
    if (isNew) answer->second.isThere = Search(answer->second.path, false);
    path = answer->second.path;
    return answer->second.isThere;
}

std::string FilePath::GetPlaceInWorld() const {
    std::string folder;
    if (!IsPlainName(name) || !DirectoryManager::GetWorldDirectoryFor(kind, folder, true))
        return {};
    return folder + name;
}

std::string FilePath::GetLocation() const {
    if (kind < 0) return name;
    if (!IsSafe()) return {};
    std::string path;
    if (resolvedInWorld) {
        FindFile(path, false);
        return path;
    }
    for (const std::string& folder : DirectoryManager::GetFolders(kind))
        if (TryFolder(folder, path)) return path;
    // One from a paint program stands in for all formats: whoever opens a sprite looks beside it.
    const PictureFormat* const format = FindPictureFormat(name);
    if (kind == DirectoryKind::Images && format && format->use == PictureFormat::Sprites) {
        const std::string plain =
            MakeSpriteFileName(name.substr(0, name.find_last_of('.')), PictureCodec::BMP);
        for (const std::string& folder : DirectoryManager::GetFolders(kind))
            if (PathExists(folder + plain)) return folder + name;
    }
    return DirectoryManager::GetHome(kind) + name;
}

std::string FilePath::GetPlaceForNewer() const {
    const std::string path = GetLocation();
    // The home is the first of them, and may lie below another.
    const std::vector<std::string>& folders = DirectoryManager::GetFolders(kind);
    const auto folder = std::ranges::find_if(
        folders, [&](const std::string& each) { return path.starts_with(each); });
    if (folder == folders.end()) return path;
    const bool hasOwnHome = kind == DirectoryKind::Catalogue ||
                            !DirectoryManager::GetUserDataRoot().empty() ||
                            DirectoryManager::IsMainFolder(*folder);
    return hasOwnHome ? folders.front() + path.substr(folder->size()) : path;
}

bool FilePath::Exists() const {
    return PathExists(GetLocation());
}

void FilePath::Write(VivarionsArchive& archive) const {
    archive.WriteInt(kind);
    archive.WriteString(name);
    archive.WriteInt(resolvedInWorld);
}

void FilePath::Read(VivarionsArchive& archive) {
    kind = archive.ReadInt();
    archive.ReadString(name);
    archive.ReadInt();  // where the file was then says nothing about now
    // Games move, and other people's worlds may name any file of the player: what lies outside the
    // game is looked for in it.
    if (kind < 0 && !DirectoryManager::IsInGame(name)) {
        name.erase(0, name.find_last_of("/\\") + 1);
        kind = DirectoryKind::Images;
    }
    std::string path;
    resolvedInWorld = FindFile(path, false);
}

bool FilePath::operator==(const FilePath& other) const {
    return kind == other.kind && resolvedInWorld == other.resolvedInWorld &&
           EqualsIgnoringCase(name, other.name);
}

bool FileList::Gather(const std::string& directory, std::vector<std::string>& names,
                      std::string_view pattern) {
    std::vector<FolderEntry> entries;
    if (!ListFolder(directory, pattern, entries)) return false;
    for (const FolderEntry& entry : entries) {
        if (!entry.isFolder) names.push_back(entry.name);
    }
    return !entries.empty();
}

bool FileList::GatherDirectories(const std::string& directory, std::vector<std::string>& names) {
    std::vector<FolderEntry> entries;
    if (!ListFolder(directory, "*", entries)) return false;
    for (const FolderEntry& entry : entries) {
        if (entry.isFolder && entry.name[0] != '.') names.push_back(entry.name);
    }
    return true;
}

bool FileList::GatherSorted(const std::string& directory, std::vector<std::string>& names) {
    const bool done = GatherDirectories(directory, names);
    std::sort(names.begin(), names.end());
    return done;
}
