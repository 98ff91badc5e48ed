#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/paths.h"
#include "pray/pray_file.h"

// The data of a chunk. Who holds it keeps it, whatever becomes of the file.
using PrayChunkData = std::shared_ptr<const std::string>;

// Knows every chunk of every PRAY file in the game's folders, by name. Where several files have a
// chunk of one name, the file counts whose path sorts last; who knows better says which he prefers.
// But what other players have sent never hides what is the player's own, nor does a chunk that is
// only called like part of a creature hide the creature.
//
// A file that proves broken is moved out of the way before the PrayException leaves.
class PrayManager {
public:
    static PrayManager& Instance();

    // ---- Where it looks, from the next rescan on ------------------------------------------------

    // The folders for agents and for creatures, and that for what other players send, if any.
    void FindFolders(const std::string& itsInbox = {});
    // Whether another player has sent this file.
    bool IsReceived(const std::string& file) const;
    std::vector<std::string> folders;
    std::vector<std::string> extensions;  // without the dot
    std::string language;                 // in which files are taken that exist in several

    // Looks at the files again. Costs little when nothing has changed.
    void RescanFolders();
    // For a file that the game itself has moved away. Others may have sent thousands, and a script
    // tries one after the other.
    void ForgetIfGone(const std::string& path);

    // ---- Chunks ---------------------------------------------------------------------------------

    // What it would cost to read one.
    enum Cost : std::int32_t { absent = 0, inMemory = 1, onDisk = 2, packedOnDisk = 3 };
    Cost CheckChunk(const std::string& name) const;
    // Throws when there is no such chunk, or when it can't be read.
    PrayChunkData GetChunk(const std::string& name, const std::string& preferredFile = {});
    std::string GetChunkParentFile(const std::string& name,
                                   const std::string& preferredFile = {}) const;
    // The names, in their order.
    const std::vector<std::string>& ListChunksOfType(const std::string& type);
    // Refuses names that are there already. A new chunk is found after a rescan.
    void AddChunkToFile(const std::string& name, const std::string& type, const std::string& path,
                        std::string_view data);
    // Whether the player has this chunk himself, apart from what others have sent.
    bool HasOwnChunk(const std::string& name) const;
    // Throws when he has.
    void RequireNewName(const std::string& name) const;
    // Forgets data that nobody holds any more, or all.
    void PurgeCache(bool force);
    // The same for a chunk that won't be needed again soon.
    void ForgetChunk(const std::string& name, const std::string& preferredFile = {});

private:
    struct IndexedFile {
        std::string path;
        FileStamp stamp;
        std::vector<PrayChunk> chunks;
    };
    // Of a name's occurrences, that of the highest rank counts.
    enum class Rank { received, own, ofCreature };
    struct Entry {
        std::string file;
        FileStamp stamp;
        std::string type;
        std::int64_t offset;
        bool packed;
        Rank rank;
        mutable PrayChunkData data;  // when it was read
    };
    // What the list of files depends on.
    struct Search {
        std::vector<std::string> folders;
        std::vector<std::string> extensions;
        std::string language;
        std::vector<std::uint64_t> folderStamps;
        bool operator==(const Search&) const = default;
    };

    bool HasPackages(const std::string& folder) const;
    std::vector<IndexedFile> ListFiles();
    static void ScanFile(IndexedFile& file);
    void IndexFiles();
    const Entry* FindEntry(const std::string& name, const std::string& preferredFile = {}) const;

    std::string inbox;
    std::vector<IndexedFile> files;  // in the order of their paths
    Search lastSearch;
    std::map<std::string, std::vector<Entry>> chunks;  // the entry that counts is the last
    std::unordered_map<std::string, std::vector<std::string>> namesByType;
    std::size_t readSincePurge = 0;  // bytes of chunks
};

// A game may allow only some types of chunks in files from far away, by the endings of their names.
// The first chunk that it doesn't; null when all are allowed.
const PrayChunk* FindBlockedChunk(const std::string& file, const std::vector<PrayChunk>& chunks);

// What becomes of the file that an exception is about. One that only can't be read or written now
// stays.
void CondemnPrayFile(const PrayException& fault);
// Moves a broken file out of the way, or deletes it when that fails, and tells the log why.
void QuarantinePrayFile(const std::string& file, const std::string& violation);
