// Files that a world has made or given up outside its archive.

#include <fstream>
#include <set>
#include <utility>

#include "foundation/archive.h"
#include "foundation/record.h"
#include "foundation/strings.h"
#include "images/shared_gallery.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "platform/system_files.h"
#include "world/warp_in.h"
#include "world/world.h"

namespace {

// The list of the files that were made since the load. A long session makes thousands of genomes,
// and only the last part of the list is written again for each. Every part begins with the last
// file of the one before it, which tells it from what another session has left.
constexpr std::size_t mostInPart = 200;

std::string ListPart(std::size_t number) {
    const std::string ending = number == 0 ? "" : std::to_string(number + 1);
    return World::GetBasementDirectory() + "ClimbingOutOfTheBasement" + ending;
}

std::string FolderInWorld(const char* folder) {
    std::string path;
    DirectoryManager::GetWorldDirectory(folder, path, true);
    return path;
}

// The same wherever the file was found when it came into a list: it may have gone since, and come
// back.
std::pair<std::int32_t, std::string> KeyOf(const FilePath& file) {
    return {file.GetKind(), LowerCased(file.GetName())};
}

bool Remove(std::vector<FilePath>& files, const FilePath& file) {
    const auto isSame = [key = KeyOf(file)](const FilePath& other) { return KeyOf(other) == key; };
    return std::erase_if(files, isSame) != 0;
}

// The lists come with worlds that other people made. A world may only have files moved that lie in
// its own folders. Where a photograph was, there may be a newer one with another ending.
bool IsOwnFile(const FilePath& file, const std::string& location) {
    const std::int32_t kind = file.GetKind();
    const bool isMade = kind == DirectoryKind::Images || kind == DirectoryKind::Genetics ||
                        kind == DirectoryKind::Journal;
    std::string folder;
    return isMade && IsPlainName(file.GetName()) &&
           DirectoryManager::GetWorldDirectoryFor(kind, folder, false) &&
           location == folder + file.GetName() && FileExists(location);
}

// Over files that are there already. What can't be moved stays. There may be thousands: so none is
// looked for in the growing folder, and the disk is waited for once. If the power fails before,
// they are where they were.
void MoveInto(const std::string& folder, const std::vector<FilePath>& files) {
    if (files.empty()) return;
    const std::string target = ResolvePath(folder);
    for (const FilePath& file : files) {
        const std::string location = file.GetLocation();
        if (!IsOwnFile(file, location)) continue;
        const std::string path = ResolvePath(location);
        const std::string place = target + path.substr(path.find_last_of('/') + 1);
        if (!Rename(path, place)) RenameDurably(path, place);  // it may lie on another disk
    }
    FlushToDisk(folder);
}

template <class Record>
void DescribeList(Record& r, std::vector<FilePath>& files) {
    r.List(files, [](auto& inner, FilePath& file) { inner.Value(file); });
}

// Doesn't wait for the disk: genomes are made in the middle of a tick. If the power fails, the
// files that the list names just stay where they are.
void WriteList(const std::string& path, std::vector<FilePath>& files) {
    const std::string temporary = path + ".tmp";
    std::ofstream stream = OpenOutput(ResolvePath(temporary));
    VivarionsArchive archive(stream, 0);
    SaveRecord record(archive);
    DescribeList(record, files);
    archive.Finish();
    stream.close();
    if (stream) RenameFile(temporary, path);
}

// Nothing when there is no list, or a damaged one.
std::vector<FilePath> ReadList(const std::string& path) {
    std::vector<FilePath> files;
    std::ifstream stream = OpenInput(ResolvePath(path));
    if (!stream) return files;
    try {
        VivarionsArchive archive(stream);
        LoadRecord record(archive);
        DescribeList(record, files);
    } catch (const BasicException&) {
        files.clear();
    }
    return files;
}

// Another file may have taken the name of one that comes back.
std::string FindFreePath(const std::string& folder, const std::string& name) {
    std::string path = folder + name;
    for (int number = 2; PathExists(path); ++number)
        path = folder + std::to_string(number) + "_" + name;
    return path;
}

}  // namespace

std::string World::GetAtticDirectory() {
    return FolderInWorld("Attic");
}

std::string World::GetBasementDirectory() {
    return FolderInWorld("Basement");
}

std::string World::GetPorchDirectory() {
    return FolderInWorld("Porch");
}

void World::MarkFileForBasement(const FilePath& file) {
    if (file.Exists()) filesGivenUp.push_back(file);
}

bool World::KeepFile(const FilePath& file) {
    const bool wasGivenUp = Remove(filesGivenUp, file);
    const bool wasForAttic = Remove(filesForAttic, file);
    return wasGivenUp || wasForAttic;
}

void World::MarkFileCreated(const FilePath& file, bool replacesOlder) {
    if (!file.Exists()) return;
    filesToFlush.push_back(file);
    if (KeepFile(file) || replacesOlder) return;
    const std::size_t part = filesCreated.size() / mostInPart;
    const std::size_t first = part == 0 ? 0 : part * mostInPart - 1;
    filesCreated.push_back(file);
    std::vector<FilePath> files(filesCreated.begin() + std::ptrdiff_t(first), filesCreated.end());
    WriteList(ListPart(part), files);
}

// The archive's own list names the files that were there when it was written.
void World::RestoreFromBasement() {
    std::set<std::pair<std::int32_t, std::string>> saved;
    for (const FilePath& file : filesCreated) {
        saved.insert(KeyOf(file));
        // It went there while an older state was open, which didn't know of it.
        const std::string place = file.Exists() ? "" : file.GetPlaceInWorld();
        if (!place.empty()) RenameDurably(GetBasementDirectory() + file.GetName(), place);
    }
    std::vector<FilePath> created;
    for (std::size_t part = 0;; ++part) {
        const std::vector<FilePath> files = ReadList(ListPart(part));
        if (files.empty() || (!created.empty() && KeyOf(created.back()) != KeyOf(files.front())))
            break;
        created.insert(created.end(), files.begin(), files.end());
    }
    std::erase_if(created, [&](const FilePath& file) { return saved.contains(KeyOf(file)); });
    MoveInto(GetBasementDirectory(), created);
    for (std::size_t part = 0; FileExists(ListPart(part)); ++part)
        DeleteOneFile(ListPart(part));
    filesCreated.clear();
}

void World::MoveToAttic() {
    // One life may have given up a photograph that another has, or that it has again itself.
    std::set<std::string> photographs;
    for (std::string life; !(life = histories.NextMoniker(life)).empty();)
        for (const LifeEvent& event : histories.FindHistory(life)->events)
            photographs.insert(LowerCased(event.photo));
    std::erase_if(filesForAttic, [&](const FilePath& file) {
        const auto [kind, name] = KeyOf(file);
        return kind == DirectoryKind::Images &&
               photographs.contains(name.substr(0, name.rfind('.')));
    });
    std::vector<FilePath> later = std::exchange(filesGivenUp, {});
    std::vector<FilePath> now;
    for (const FilePath& file : filesForAttic)
        (SharedGallery::IsGalleryLoaded(file.GetLocation()) ? later : now).push_back(file);
    MoveInto(GetAtticDirectory(), now);
    filesForAttic = std::move(later);
}

void World::AddPorchImport(const std::string& file, const std::string& moniker) {
    // The backup has who has left since the load: it needs the file as little as after another.
    porchImports.insert(porchImports.end(), leftSinceLoad.contains(moniker) ? 2 : 1, file);
    if (!moniker.empty()) cameSinceLoad[moniker] = file;
}

void World::MarkDeparted(const std::string& moniker) {
    const auto import = cameSinceLoad.extract(moniker);
    if (import.empty()) {
        leftSinceLoad.insert(moniker);
    } else {
        DeleteOneFile(GetPorchDirectory() + import.mapped());
    }
}

// An import that was never saved gives its file back. Worlds come from other players too: only what
// has come into an inbox returns there, where the names of files tell who has sent them.
void World::ImportFromPorch() {
    const std::string porch = GetPorchDirectory();
    const std::string& exports = DirectoryManager::GetHome(DirectoryKind::ExportedCreatures);
    std::map<std::string, int> timesListed;
    for (const std::string& file : std::exchange(porchImports, {}))
        ++timesListed[file];
    for (const auto& [file, times] : timesListed)
        if (times < 4) porchImports.insert(porchImports.end(), times + 1, file);
    for (const char* pattern : {"*.creature", "*.qvcreature", "*.warp"}) {
        std::vector<std::string> names;
        FileList::Gather(porch, names, pattern);
        for (const std::string& file : names) {
            const int times = timesListed[file];
            if (times == 1) continue;
            std::string home = exports, name = file;
            if (file.ends_with(".warp")) {
                const std::string inbox = FindInboxOf(porch + file);
                if (inbox.empty()) {
                    name += ".creature";
                } else {
                    home = inbox;
                }
            }
            if (times == 2 || HaveSameContent(porch + file, home + name)) {
                DeleteOneFile(porch + file);
            } else {
                // What can't be put back stays here for the next load.
                RenameDurably(porch + file, FindFreePath(home, name));
            }
        }
    }
}
