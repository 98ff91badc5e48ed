#include "net/game/departures.h"

#include <algorithm>
#include <functional>
#include <map>
#include <vector>

#include "agents/agent_manager.h"
#include "foundation/log.h"
#include "heredity/history.h"
#include "net/game/warp_files.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "pray/export/creature_import.h"
#include "pray/pray_file.h"
#include "world/warp_in.h"
#include "world/world.h"

namespace {

constexpr const char* sentExtension = ".sent";

using Travellers = std::vector<CreatureHistory>;

// Of all users of this game: the saved world may know another one than the present.
void ForAllFiles(const std::string& folder, const std::string& extension,
                 const std::function<void(const std::string&)>& visit) {
    for (const std::string& place : ListFoldersOfUsers(folder)) {
        std::vector<FolderEntry> files;
        ListFolder(place, "*" + extension, files);
        for (const FolderEntry& file : files)
            visit(place + file.name);
    }
}

// A file says who leads those in it. Their lives take time to read, and strangers may send many.
bool MayBringBack(const std::string& path, const std::map<std::string, Travellers>& departures) {
    const auto chunks = ScanPrayFile(path).value_or(std::vector<PrayChunk>());
    return std::ranges::any_of(chunks, [&](const PrayChunk& chunk) {
        return chunk.type == "GLST" && std::ranges::any_of(departures, [&](const auto& departure) {
                   return chunk.name.starts_with(departure.first);
               });
    });
}

// A life only ever gets longer, wherever it goes on.
bool IsOlder(const CreatureHistory& one, const CreatureHistory& other) {
    return one.events.size() < other.events.size();
}

bool HasLeftThisWorld(const CreatureHistory& history) {
    const World& world = *World::Current();
    const LifeEvent& departure = history.events.back();
    return departure.worldName == world.GetName() && departure.worldUID == world.uniqueIdentifier;
}

// False when the world knows that the creature has left, or that it has come back.
bool TakeOut(const Travellers& travellers) {
    HistoryStore& histories = World::Current()->GetHistories();
    const std::string& moniker = travellers.front().moniker;
    const AgentHandle creature = AgentManager::Instance().FindCreatureByMoniker(moniker);
    if (!creature.IsLive() || !IsOlder(histories.GetCreatureHistory(moniker), travellers.front()))
        return false;
    AgentManager::Instance().KillAgent(creature);
    World::Current()->MarkDeparted(moniker);
    for (const CreatureHistory& history : travellers)
        histories.GetCreatureHistory(history.moniker) = history;
    FlightRecorder::Log(FlightRecorder::Network, "dodurovid: %s has left since the world was saved",
                        moniker.c_str());
    return true;
}

// The backup, and others that are kept, may be older than a journey that the world itself knows of.
bool OlderStateHasLeaver(const std::string& sentFile) {
    const std::string folder = World::GetFolder(World::Current()->GetName());
    const std::int64_t left = GetFileStamp(ResolvePath(sentFile)).lastWriteTime;
    std::vector<std::string> states;
    FileList::Gather(folder, states, World::GetWorldArchiveName() + std::string(".*"));
    return std::ranges::any_of(states, [&](const std::string& state) {
        return GetFileStamp(ResolvePath(folder + state)).lastWriteTime < left;
    });
}

}  // namespace

void TakeOutWhoHasLeft() {
    std::map<std::string, Travellers> departures;  // the last ones, by moniker
    std::map<std::string, std::string> sent;       // monikers, by file
    for (const char* extension : {warpExtension, sentExtension}) {
        ForAllFiles("Warp Out", extension, [&](const std::string& path) {
            const Travellers all = ReadTravellers(path);
            if (all.empty()) return;
            const CreatureHistory& leader = all.front();
            if (leader.events.empty() || !HasLeftThisWorld(leader)) return;
            Travellers& last = departures[leader.moniker];
            if (last.empty() || IsOlder(last.front(), leader)) last = all;
            if (extension == sentExtension) sent[path] = leader.moniker;
        });
    }
    if (departures.empty()) return;
    // One that came and left again is back from the porch when the backup doesn't know of him.
    ForAllFiles("Warp In", warpExtension, [&](const std::string& path) {
        if (!MayBringBack(path, departures)) return;
        const Travellers all = ReadTravellers(path);
        const auto last = all.empty() ? departures.end() : departures.find(all.front().moniker);
        if (last != departures.end() && IsOlder(all.front(), last->second.front()))
            DeleteOneFile(path);
    });
    std::erase_if(departures, [](const auto& departure) { return !TakeOut(departure.second); });
    for (const auto& [path, moniker] : sent) {
        if (departures.contains(moniker)) continue;
        // Who has come home since then belongs into that state.
        const bool isHome = AgentManager::Instance().FindCreatureByMoniker(moniker).IsLive();
        if (isHome || !OlderStateHasLeaver(path)) DeleteOneFile(path);
    }
}

bool PutAwaySentFile(const std::string& path) {
    if (ReadTravellers(path).empty()) return DeleteOneFile(path);
    return RenameDurably(path, path.substr(0, path.rfind('.')) + sentExtension);
}
