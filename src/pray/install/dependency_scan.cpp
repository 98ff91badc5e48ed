#include "pray/install/dependency_scan.h"

#include <algorithm>
#include <set>
#include <utility>

#include "foundation/file_path.h"
#include "foundation/log.h"
#include "foundation/player_settings.h"
#include "foundation/strings.h"
#include "heredity/history.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "pray/install/pending_updates.h"
#include "pray/install/replace_asset.h"
#include "pray/pray_manager.h"
#include "pray/string_int_group.h"
#include "world/world.h"

std::int32_t DependencyCategoryToDirectory(std::int32_t category) {
    constexpr std::int32_t shaders = 12;
    if (category == shaders) return DirectoryKind::Shaders;
    const bool isKnown =
        (category >= DirectoryKind::Sounds && category <= DirectoryKind::Catalogue) ||
        category == DirectoryKind::ExportedCreatures || category == DirectoryKind::Resources;
    return isKnown ? category : -1;
}

namespace {

// What nobody can get back: the genome of a life that this world knows, and a creature that left.
bool IsUnique(const std::string& target, std::int32_t kind) {
    if (kind == DirectoryKind::ExportedCreatures) return true;
    if (kind != DirectoryKind::Genetics || !World::Current()) return false;
    const std::string path = ResolvePath(target);
    const std::size_t begin = path.find_last_of('/') + 1;
    const std::string moniker = path.substr(begin, path.find_last_of('.') - begin);
    return World::Current()->GetHistories().FindHistory(moniker) != nullptr;
}

// Whether a creature that a gift brings is on the disk already, in a file of another name. Of two
// such files the last one would count, and hide what the player has sent away.
bool IsCreatureHere(const AssetFile& asset) {
    if (asset.kind != DirectoryKind::ExportedCreatures) return false;
    PrayManager& files = PrayManager::Instance();
    const std::string scratch = PendingAssetUpdates::MakeScratchPath(asset.target, ".creature");
    std::vector<PrayChunk> chunks;
    if (ReplaceFile(scratch, *files.GetChunk(asset.name, asset.preferredPray)))
        chunks = ScanPrayFile(scratch).value_or(chunks);
    DeleteOneFile(scratch);
    return std::ranges::any_of(
        chunks, [&](const PrayChunk& chunk) { return files.HasOwnChunk(chunk.name); });
}

// Who installs an agent only learns that one of its files was refused.
bool Refuse(const std::string& name, const char* reason) {
    FlightRecorder::Log(FlightRecorder::Network, "Could not install %s: %s", name.c_str(), reason);
    return false;
}

// Whether the installed file is another version than the one in the PRAY file.
bool IsOutdated(const AssetFile& asset) {
    PrayManager& files = PrayManager::Instance();
    if (!HasContent(asset.present, *files.GetChunk(asset.name, asset.preferredPray)) &&
        !HasContent(asset.present, *GetNewContent(asset))) {
        return true;
    }
    if (!HasHeader(asset.name, asset.kind)) return false;
    const std::string header = GetHeaderName(LowerCased(asset.name));
    return files.CheckChunk(header) != PrayManager::absent &&
           !HasContent(GetHeaderName(asset.present), *files.GetChunk(header, asset.preferredPray));
}

// Lets go of a chunk when it is in place: large packages don't fit into the memory as a whole.
struct ChunkInUse {
    ~ChunkInUse() { PrayManager::Instance().ForgetChunk(name, file); }
    const std::string& name;
    const std::string& file;
};

}  // namespace

bool InstallDependency(std::string name, std::int32_t directoryKind, bool install,
                       const std::string& preferredPray) {
    if (directoryKind < 0) return false;
    MakeSafeFileName(name);
    if (name.empty()) return false;
    // The engine reads texts and scripts by their endings, and two kinds may have one folder.
    const std::string ending = LowerCased(GetFileExtension(name));
    if (ending == "vxs" || (ending == "catalogue" && directoryKind != DirectoryKind::Catalogue))
        return Refuse(name, "this kind of file doesn't come so");
    const PrayManager& files = PrayManager::Instance();
    const bool hasChunk = files.CheckChunk(name) != PrayManager::absent;
    const FilePath file(LowerCased(name), directoryKind);
    const bool isThere = file.Exists();
    const AssetFile asset{name, directoryKind, isThere ? file.GetLocation() : "",
                          file.GetPlaceForNewer(), preferredPray};
    if (!install) return hasChunk || isThere;
    const ChunkInUse chunk{name, preferredPray};
    if (!isThere && !hasChunk) return Refuse(name, "no file of resources has it");
    if (!isThere) return IsCreatureHere(asset) || ReplaceAsset(asset);
    // The same picture may be there in a better format.
    const bool isOther =
        LowerCased(GetFileExtension(asset.target)) != LowerCased(GetFileExtension(name));
    const bool replaces = ReadIntegerSetting("ReplaceUpdatedAssets") != 0;
    if (!hasChunk || isOther || !replaces || IsUnique(asset.target, directoryKind)) return true;
    // What another player has sent is no new version of what is here, unless it is his agent that
    // comes in.
    const std::string source = files.GetChunkParentFile(name, preferredPray);
    if (files.IsReceived(source) && source != preferredPray) return true;
    if (IsOutdated(asset)) return ReplaceAsset(asset);
    PendingAssetUpdates::Drop(asset.target);
    return true;
}

std::int32_t ScanDependencies(const std::string& agent, bool install) {
    PrayManager& files = PrayManager::Instance();
    const StringIntGroup tags = StringIntGroup::Read(*files.GetChunk(agent));
    if (!tags.FindInteger("Agent Type")) return -1;
    const std::int32_t* const listed = tags.FindInteger("Dependency Count");
    if (!listed) return -2;
    // A stranger may have written any number here.
    const std::int64_t count = *listed;
    const auto nameOf = [&](std::int64_t i) {
        return tags.FindString("Dependency " + std::to_string(i));
    };
    const auto categoryOf = [&](std::int64_t i) {
        return tags.FindInteger("Dependency Category " + std::to_string(i));
    };
    for (std::int64_t i = 1; i <= count; ++i) {
        if (!nameOf(i)) return static_cast<std::int32_t>(-(2 + i));
        if (!categoryOf(i)) return static_cast<std::int32_t>(-(2 * count + 2 + i));
        if (DependencyCategoryToDirectory(*categoryOf(i)) < 0)
            return static_cast<std::int32_t>(2 * count + i);
    }
    // A list may name the same file thousands of times.
    std::set<std::pair<std::int32_t, std::string>> known;
    const std::string pray = files.GetChunkParentFile(agent);
    const InstallBatch batch(agent);
    for (std::int64_t i = 1; i <= count; ++i) {
        const std::int32_t kind = DependencyCategoryToDirectory(*categoryOf(i));
        std::string name = *nameOf(i);
        MakeSafeFileName(name);
        if (known.emplace(kind, name).second && !InstallDependency(name, kind, install, pray))
            return static_cast<std::int32_t>(i);
    }
    return 0;
}
