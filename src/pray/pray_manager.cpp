/*
 * Keeps an index of the chunks in the PRAY files of the game's folders and hands out their data by
 * name. FindFolders says where to look; RescanFolders then lists the files, scans those that
 * changed and has IndexFiles rebuild the index. Where several files share a name, FindEntry picks
 * one by rank and then by path, unless the caller prefers a file. Data are read at the first
 * GetChunk and stay in the entry until they are purged or forgotten. Files with broken content are
 * moved out of the way.
 */
#include "pray/pray_manager.h"

#include <algorithm>
#include <functional>
#include <set>
#include <string_view>
#include <utility>

#include "foundation/catalogue.h"
#include "foundation/directory_manager.h"
#include "foundation/file_finder.h"
#include "foundation/file_path.h"
#include "foundation/log.h"
#include "foundation/strings.h"
#include "platform/system_files.h"

PrayManager& PrayManager::Instance() {
    static PrayManager manager;
    return manager;
}

void QuarantinePrayFile(const std::string& file, const std::string& violation) {
    if (file.empty()) return;
    FlightRecorder::Log(FlightRecorder::Network,
                        "Pray file violation: %s, inside filename %s, renaming .detected_broken",
                        violation.c_str(), file.c_str());
    // Both as the disk knows them. To look for a name that isn't there means to list the folder,
    // and somebody may have sent thousands.
    const std::string path = ResolvePath(file), aside = path + ".detected_broken";
    // A default stamp means that no file is there. So the first broken "ball.agents" becomes
    // "ball.agents.detected_broken"; when that name is taken or the renaming fails, the file is
    // deleted.
    if (!FileExists(file) || (GetFileStamp(aside) == FileStamp() && Rename(path, aside))) return;
    FlightRecorder::Log(FlightRecorder::Network, "Couldn't rename, had to try delete %s",
                        file.c_str());
    DeleteOneFile(file);
}

void CondemnPrayFile(const PrayException& fault) {
    if (fault.IsFaultOfContent()) {
        QuarantinePrayFile(fault.file, fault.what());
    } else if (!fault.file.empty()) {
        FlightRecorder::Log(FlightRecorder::Network, "Pray file violation: %s, inside filename %s",
                            fault.what(), fault.file.c_str());
    }
}

const PrayChunk* FindBlockedChunk(const std::string& file, const std::vector<PrayChunk>& chunks) {
    const auto& tags = Catalogue::Instance().GetTags();
    const auto tag = tags.find("pray_allow_chunks " + GetFileExtension(file));
    // No entry for this extension means that every type is allowed; an entry with an empty list
    // would block them all.
    if (tag == tags.end()) return nullptr;
    const std::vector<std::string>& allowed = tag->second.strings;
    const auto blocked = std::ranges::find_if(chunks, [&](const PrayChunk& chunk) {
        return std::ranges::find(allowed, chunk.type) == allowed.end();
    });
    return blocked != chunks.end() ? &*blocked : nullptr;
}

// ---- The index ----------------------------------------------------------------------------------

void PrayManager::FindFolders(const std::string& itsInbox) {
    folders = DirectoryManager::GetFolders(DirectoryKind::Resources);
    const auto& creatures = DirectoryManager::GetFolders(DirectoryKind::ExportedCreatures);
    folders.insert(folders.end(), creatures.begin(), creatures.end());
    inbox = itsInbox;
    folders.push_back(inbox);
    std::erase(folders, "");
}

// Authors may make a package in several languages, of which one is taken. In the other folders each
// file counts, so that none hides a creature that is away.
bool PrayManager::HasPackages(const std::string& folder) const {
    const auto& creatures = DirectoryManager::GetFolders(DirectoryKind::ExportedCreatures);
    return !IsReceived(folder) &&
           std::ranges::find(creatures, folder, ResolvePath) == creatures.end();
}

bool PrayManager::IsReceived(const std::string& file) const {
    // Takes folders as well as files, in resolved form. Without an inbox nothing is received.
    return !inbox.empty() && file.starts_with(ResolvePath(inbox));
}

void PrayManager::RescanFolders() {
    std::vector<IndexedFile> found = ListFiles();
    const auto isSame = [](const IndexedFile& a, const IndexedFile& b) {
        return a.stamp == b.stamp && a.path == b.path;
    };
    // Both lists are in order of path, so equal files stand at equal places. When nothing changed,
    // the index and its loaded data stay as they are.
    if (std::equal(found.begin(), found.end(), files.begin(), files.end(), isSame)) return;
    // Only what has changed is read again.
    auto old = files.begin();
    // One walk through both sorted lists is enough. With a, b, d before and a, c, d now, a and d
    // keep their chunks if their stamps agree, b is passed over and c is scanned.
    for (IndexedFile& file : found) {
        while (old != files.end() && old->path < file.path)
            ++old;
        if (old != files.end() && isSame(*old, file)) {
            file.chunks = old->chunks;
        } else {
            ScanFile(file);
        }
    }
    files = std::move(found);
    IndexFiles();
}

void PrayManager::ForgetIfGone(const std::string& path) {
    // The list is sorted by path, as ListFiles left it, and the path must be written as it is
    // there. A file that still exists is left alone.
    const auto file = std::ranges::lower_bound(files, path, {}, &IndexedFile::path);
    if (file == files.end() || file->path != path || GetFileStamp(path) != FileStamp()) return;
    for (const PrayChunk& chunk : file->chunks) {
        const auto found = chunks.find(chunk.name);
        if (found == chunks.end()) continue;
        std::vector<Entry>& entries = found->second;
        // Has to be noted before the entries go, as the last one names the type under which
        // ListChunksOfType lists the chunk.
        const std::string type = entries.back().type;
        std::erase_if(entries, [&](const Entry& entry) { return entry.file == path; });
        if (!entries.empty()) {
            // Another file may now decide the type of this name, so the lists are dropped and made
            // anew when next asked for.
            namesByType.clear();
            continue;
        }
        // The binary search needs sorted names. ListChunksOfType fills the lists in the order of
        // chunks, which must therefore be a sorted map.
        if (const auto names = namesByType.find(type); names != namesByType.end())
            names->second.erase(std::ranges::lower_bound(names->second, chunk.name));
        chunks.erase(found);
    }
    files.erase(file);
}

// While nothing was made, renamed or removed in the folders, the files are those of the last time.
std::vector<PrayManager::IndexedFile> PrayManager::ListFiles() {
    Search search{folders, extensions, language, {}};
    for (std::string& folder : search.folders) {
        folder = ResolvePath(folder);
        // Taken before the folders are listed, so that a change in between shows as a difference
        // next time.
        search.folderStamps.push_back(GetFolderStamp(folder));
    }
    std::vector<IndexedFile> found;
    const auto& stamps = search.folderStamps;
    if (search == lastSearch && std::find(stamps.begin(), stamps.end(), 0u) == stamps.end()) {
        // The files still get new stamps, as one can be rewritten in place without a change in its
        // folder.
        for (const IndexedFile& file : files)
            found.push_back({file.path, GetFileStamp(file.path), {}});
        return found;
    }
    std::vector<std::string> paths;
    for (const std::string& extension : extensions) {
        for (const std::string& folder : search.folders) {
            if (HasPackages(folder)) {
                FileFinder::FindLocalised(folder, language, paths, "*." + extension);
            } else {
                std::vector<std::string> names;
                FileList::Gather(folder, names, "*." + extension);
                for (const std::string& name : names)
                    paths.push_back(folder + name);
            }
        }
    }
    // RescanFolders and ForgetIfGone rely on this order. It also decides which file wins among
    // equal ranks in IndexFiles.
    std::sort(paths.begin(), paths.end());
    for (std::string& path : paths) {
        const FileStamp stamp = GetFileStamp(path);
        found.push_back({std::move(path), stamp, {}});
    }
    lastSearch = std::move(search);
    return found;
}

void PrayManager::ScanFile(IndexedFile& file) {
    constexpr std::int64_t smallest = 4;
    if (file.stamp.size < smallest) return;
    auto scanned = ScanPrayFile(file.path);
    // A scan may list a last chunk whose data is cut, such as one with an end of 5000 in a file of
    // 3000 bytes. If nobody is writing, such a file still goes on to the check of its types.
    const bool isWhole = scanned && (scanned->empty() || scanned->back().end <= file.stamp.size);
    // A copy that is still under way isn't broken. The next scan looks at it again.
    if (!isWhole && IsBeingWritten(file.path)) {
        // Matches no file on the disk, so RescanFolders sees a change and scans again.
        file.stamp = {};
        return;
    }
    if (!scanned) {
        QuarantinePrayFile(file.path, "Incoming pray file fails basic checks");
        return;
    }
    if (const PrayChunk* const blocked = FindBlockedChunk(file.path, *scanned)) {
        QuarantinePrayFile(file.path, "Chunk type " + blocked->type +
                                          " blocked for file extension " +
                                          GetFileExtension(file.path));
        return;
    }
    file.chunks = std::move(*scanned);
}

namespace {

// The names of the chunks without which a creature can't come in, for all that are whole.
std::set<std::string> ListPartsOfCreatures(const std::vector<PrayChunk>& chunks) {
    std::set<std::string> names;
    for (const PrayChunk& chunk : chunks)
        names.insert(chunk.name);
    std::set<std::string> parts;
    for (const PrayChunk& chunk : chunks) {
        constexpr std::string_view ending = ".creature";
        if (chunk.type != "CREA" || !chunk.name.ends_with(ending)) continue;
        const std::string creature = chunk.name.substr(0, chunk.name.size() - ending.size());
        const std::string lives = creature + ".glist.creature";
        // With "ball.creature" of type CREA, the file must also hold "ball" and
        // "ball.glist.creature". Then all three are parts; if one is lacking, this chunk adds
        // none.
        if (names.contains(creature) && names.contains(lives))
            parts.insert({creature, chunk.name, lives});
    }
    return parts;
}

}  // namespace

void PrayManager::IndexFiles() {
    // Of files that are still the same, nothing is read again.
    auto old = std::exchange(chunks, {});
    std::erase_if(old, [](const auto& known) {
        return std::ranges::all_of(known.second, std::logical_not(), &Entry::data);
    });
    // The stamp and the offset must agree as well as the path, since a file that was rewritten may
    // hold other data under the same name.
    const auto findData = [&](const std::string& name, const IndexedFile& file,
                              std::int64_t offset) -> PrayChunkData {
        const auto known = old.find(name);
        if (known == old.end()) return nullptr;
        for (const Entry& entry : known->second)
            if (entry.file == file.path && entry.stamp == file.stamp && entry.offset == offset)
                return entry.data;
        return nullptr;
    };
    namesByType.clear();
    for (const IndexedFile& file : files) {
        const bool isReceived = IsReceived(file.path);
        const std::set<std::string> parts = ListPartsOfCreatures(file.chunks);
        for (const PrayChunk& chunk : file.chunks) {
            std::vector<Entry>& entries = chunks[chunk.name];
            // Of two chunks in one file, the later one counts.
            std::erase_if(entries, [&](const Entry& entry) { return entry.file == file.path; });
            const Rank rank = isReceived                   ? Rank::received
                              : parts.contains(chunk.name) ? Rank::ofCreature
                                                           : Rank::own;
            // Goes in behind entries of its own rank, so the last entry has the highest rank and,
            // among equals, the last path. With "ball" in a.agents and b.agents of one folder and
            // rank, b.agents wins.
            entries.insert(std::ranges::upper_bound(entries, rank, {}, &Entry::rank),
                           {file.path, file.stamp, chunk.type, chunk.offset, chunk.packed, rank,
                            findData(chunk.name, file, chunk.offset)});
        }
    }
}

// ---- Chunks -------------------------------------------------------------------------------------

const PrayManager::Entry* PrayManager::FindEntry(const std::string& name,
                                                 const std::string& preferredFile) const {
    const auto found = chunks.find(name);
    if (found == chunks.end()) return nullptr;
    const std::vector<Entry>& entries = found->second;
    // The preferred file beats every rank. If it hasn't got the chunk, the last entry counts.
    // There is always one, because ForgetIfGone takes out names whose entries are used up.
    const auto preferred = std::ranges::find(entries, preferredFile, &Entry::file);
    return preferred != entries.end() ? &*preferred : &entries.back();
}

PrayManager::Cost PrayManager::CheckChunk(const std::string& name) const {
    const Entry* entry = FindEntry(name);
    if (!entry) return absent;
    if (entry->data) return inMemory;
    return entry->packed ? packedOnDisk : onDisk;
}

PrayChunkData PrayManager::GetChunk(const std::string& name, const std::string& preferredFile) {
    const Entry* const entry = FindEntry(name, preferredFile);
    if (!entry) {
        throw PrayException("Chunk not found in PrayManager::GetChunk - " + name,
                            PrayException::unknownChunk);
    }
    if (entry->data) return entry->data;
    // Thousands of small files may unpack to more than the memory holds.
    constexpr std::size_t mostInMemory = 64 << 20;
    // Counts what was read, not what is still held. After 30, 30 and 10 MiB the next read first
    // drops whatever nobody else holds. The entry itself stays, so the pointer is still good.
    if (readSincePurge > mostInMemory) PurgeCache(false);
    try {
        entry->data =
            std::make_shared<const std::string>(ReadPrayChunk(entry->file, entry->offset, name));
        readSincePurge += entry->data->size();
    } catch (const PrayException& fault) {
        // The data stay empty, and the index still lists the file, even if it was moved aside,
        // until a rescan or ForgetIfGone.
        CondemnPrayFile(fault);
        throw;
    }
    return entry->data;
}

std::string PrayManager::GetChunkParentFile(const std::string& name,
                                            const std::string& preferredFile) const {
    if (const Entry* entry = FindEntry(name, preferredFile)) return entry->file;
    throw PrayException("Chunk not found in PrayManager::GetChunkParentFile - " + name,
                        PrayException::unknownChunk);
}

const std::vector<std::string>& PrayManager::ListChunksOfType(const std::string& type) {
    // Filled when first asked for after a change. A name is listed once, under the type of its
    // last entry. The reference holds until the index changes.
    if (namesByType.empty()) {
        for (const auto& [name, entries] : chunks)
            namesByType[entries.back().type].push_back(name);
    }
    static const std::vector<std::string> none;
    const auto found = namesByType.find(type);
    return found != namesByType.end() ? found->second : none;
}

bool PrayManager::HasOwnChunk(const std::string& name) const {
    const Entry* const entry = FindEntry(name);
    return entry && entry->rank != Rank::received;
}

void PrayManager::RequireNewName(const std::string& name) const {
    if (!HasOwnChunk(name)) return;
    throw PrayException("Chunk already exists in PrayManager::AddChunkToFile - " + name,
                        PrayException::chunkExists);
}

void PrayManager::AddChunkToFile(const std::string& name, const std::string& type,
                                 const std::string& path, std::string_view data) {
    RequireNewName(name);
    try {
        // The index doesn't learn of the new chunk here; RescanFolders finds it, if the file lies
        // in one of the folders.
        AppendToPrayFile(path, PackPrayChunk(name, type, data));
    } catch (const PrayException& fault) {
        CondemnPrayFile(fault);
        throw;
    }
}

void PrayManager::PurgeCache(bool force) {
    readSincePurge = 0;
    for (auto& [name, entries] : chunks) {
        for (Entry& entry : entries) {
            // A count of 1 means that only the index holds the data. Dropping shared data frees no
            // memory and makes the next GetChunk load a second copy, which force accepts.
            if (force || entry.data.use_count() == 1) entry.data.reset();
        }
    }
}

void PrayManager::ForgetChunk(const std::string& name, const std::string& preferredFile) {
    // Others who hold the data keep them; the next GetChunk for this entry reads from the file
    // again.
    if (const Entry* entry = FindEntry(name, preferredFile)) entry->data.reset();
}
