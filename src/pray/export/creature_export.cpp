#include "pray/export/creature_export.h"

#include <algorithm>
#include <iostream>
#include <set>
#include <sstream>

#include "agents/agent_copy.h"
#include "agents/agent_manager.h"
#include "agents/script_event.h"
#include "creature/creature.h"
#include "foundation/archive.h"
#include "foundation/file.h"
#include "heredity/genome_store.h"
#include "heredity/history.h"
#include "images/bytes.h"
#include "images/picture_names.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "pray/export/creature_import.h"
#include "pray/pray_manager.h"
#include "pray/string_int_group.h"
#include "world/modules.h"
#include "world/world.h"

namespace {

HistoryStore& Histories() {
    return World::Current()->GetHistories();
}

// Enters the departure into the histories, and takes it out again unless the creature has left.
class Departure {
public:
    Departure(const std::vector<std::string>& itsMonikers, bool toNetwork)
        : monikers(itsMonikers), wasVeteran(Leader().warpVeteran) {
        const std::int32_t type = toNetwork ? LifeEvent::warpedOut : LifeEvent::exported;
        for (const std::string& moniker : monikers)
            Histories().GetCreatureHistory(moniker).AddEvent(type, {}, {}, false);
        if (toNetwork) Leader().warpVeteran = true;
    }
    ~Departure() {
        if (done) return;
        for (const std::string& moniker : monikers)
            Histories().GetCreatureHistory(moniker).events.pop_back();
        Leader().warpVeteran = wasVeteran;
    }
    Departure(const Departure&) = delete;
    Departure& operator=(const Departure&) = delete;

    void Complete() {
        done = true;
        for (const std::string& moniker : monikers) {
            const std::size_t count = Histories().GetCreatureHistory(moniker).events.size();
            AgentManager::Instance().QueueGlobalEvent(
                ScriptEvent::lifeEvent, VEXOVar(0), VEXOVar(moniker),
                VEXOVar(static_cast<std::int32_t>(count) - 1));
        }
    }

private:
    CreatureHistory& Leader() const { return Histories().GetCreatureHistory(monikers.front()); }

    const std::vector<std::string>& monikers;
    bool wasVeteran;
    bool done = false;
};

std::string WriteHistories(const std::vector<std::string>& monikers) {
    std::ostringstream stream;
    VivarionsArchive archive(stream, VivarionsArchive::compatibleVersion);
    archive.WriteInt(static_cast<std::int32_t>(monikers.size()));
    for (const std::string& moniker : monikers)
        archive.WriteString(moniker);
    for (const std::string& moniker : monikers)
        Histories().GetCreatureHistory(moniker).Write(archive);
    archive.Finish();
    return stream.str();
}

// Whether a file of the player's holds a life. Any package may have a resource that is called so.
bool IsOnDisk(const std::string& chunk, const std::string& moniker) {
    const PrayManager& files = PrayManager::Instance();
    return files.HasOwnChunk(chunk) &&
           std::ranges::any_of(
               ReadTravellers(files.GetChunkParentFile(chunk)),
               [&](const CreatureHistory& life) { return life.moniker == moniker; });
}

// What scripts have put into its named variables for those who look at the file.
void AddOwnTags(const Creature& creature, StringIntGroup& tags) {
    constexpr std::string_view start = "Pray Extra ";
    for (const auto& [key, value] : creature.namedVariables) {
        if (key.GetKind() != VEXOVar::Kind::String) continue;
        const std::string name = key.GetString();
        if (name.size() <= start.size() || !name.starts_with(start)) continue;
        if (value.GetKind() == VEXOVar::Kind::Integer) tags.integers[name] = value.GetInteger();
        if (value.GetKind() == VEXOVar::Kind::String) tags.strings[name] = value.GetString();
    }
}

StringIntGroup DescribeCreature(Creature& creature, const CreatureHistory& history) {
    const LifeEvent& departure = history.events.back();
    StringIntGroup tags;
    tags.integers = {
        {"Exported At World Time", departure.worldTick},
        {"Creature Age In Ticks", departure.ageInTicks},
        {"Exported At Real Time", static_cast<std::int32_t>(departure.realTime)},
        {"Creature Life Stage", departure.lifeStage},
        {"Gender", history.gender},
        {"Genus", history.genus + 1},
        {"Variant", history.variant},
        {"Pregnancy Status", creature.GetGenomeStore().GetSlot(1).empty() ? 0 : 1},
    };
    tags.strings = {
        {"Exported From World Name", departure.worldName},
        {"Exported From World UID", departure.worldUID},
        {"Native Network User", history.events.front().networkUser},
        {"Last Network User", departure.networkUser},
        {"Creature Name", history.name},
        {"Head Gallery", creature.GetPartGalleryName(0)},
    };
    AddOwnTags(creature, tags);
    return tags;
}

// Types have four characters: "AB" becomes "ABAB".
std::string CompleteType(const std::string& type) {
    return type.empty() ? "EXPC" : (type + type + type + type).substr(0, 4);
}

// Writes the export into its file and looks whether the creature could come back from it: a damaged
// genome, say, or a text that is too long isn't found before. The file is as it was when this
// throws.
void WriteExport(const std::string& path, const std::string& name, const std::string& chunks) {
    std::string before;
    const bool existed = FileExists(path) && ReadWholeFile(path, before);
    ExtendPrayFile(path, chunks);
    try {
        RequireImportable(name, path);
    } catch (...) {
        existed ? ReplaceFile(path, before) : DeleteOneFile(path);
        throw;
    }
}

// The chunks of an export, one behind the other as they stand in its file.
std::string PackCreature(Creature& creature, const std::vector<std::string>& monikers,
                         const CreatureExport& order) {
    const std::string type = CompleteType(order.type);
    const std::string suffix = GetExportSuffix(type);
    const std::string name = creature.GetMoniker() + suffix;
    const CreatureHistory& history = Histories().GetCreatureHistory(creature.GetMoniker());
    std::string chunks = PackPrayChunk(name + ".glist.creature", "GLST", WriteHistories(monikers));

    const bool extended = order.extended && !order.toNetwork;
    if (!extended && creature.NeedsExtendedExport()) {
        std::cerr << "Exporting " << creature.GetMoniker() << " at archive version "
                  << VivarionsArchive::compatibleVersion
                  << "; state this engine adds is not written." << std::endl;
    }
    chunks += PackPrayChunk(name + ".creature", "CREA",
                            WriteAgentCopy(&creature, VivarionsArchive::ExportMode::CutOut,
                                           extended ? VivarionsArchive::currentVersion
                                                    : VivarionsArchive::compatibleVersion));
    for (const std::string& moniker : monikers) {
        chunks += PackPrayChunk(moniker + suffix + ".genetics", "GENE",
                                AsText(File(Genome::FileNameFromMoniker(moniker)).ReadAll()));
    }
    std::set<std::string> photographs;
    for (const LifeEvent& event : history.events)
        photographs.insert(event.photo);
    photographs.erase("");
    for (const std::string& photo : photographs) {
        chunks += PackPrayChunk(photo + suffix + ".photo", "PHOT",
                                AsText(File(FindPhotograph(photo).GetLocation()).ReadAll()));
    }
    return chunks + PackPrayChunk(name, type, DescribeCreature(creature, history).Write());
}

}  // namespace

std::string GetExportSuffix(const std::string& type) {
    return type == "EXPC" || type == "SFAM" ? "" : "." + type;
}

ExportResult ExportCreature(Creature& creature, const CreatureExport& order) {
    if (creature.GetMoniker().empty()) {
        throw BasicException("A creature without a genome can't be exported");
    }
    // One that has asked for it lives on until its update ends, and must not leave twice.
    if (creature.markedForDeath) return ExportResult::alreadyOnDisk;
    std::vector<std::string> monikers = creature.GetGenomeStore().GetMonikers();
    std::erase(monikers, "");
    const std::string suffix = GetExportSuffix(CompleteType(order.type));
    for (const std::string& moniker : monikers) {
        if (IsOnDisk(moniker + suffix + ".genetics", moniker)) return ExportResult::alreadyOnDisk;
    }
    const std::string name = creature.GetMoniker() + suffix;
    for (const char* ending : {"", ".creature", ".glist.creature"}) {
        if (IsOnDisk(name + ending, creature.GetMoniker()))
            PrayManager::Instance().RequireNewName(name + ending);
    }
    NetworkInterface* const network = ModuleRegistry::Instance().GetNetwork();
    if (order.toNetwork && network && network->GetUserId().empty())
        return ExportResult::nobodyLoggedIn;

    Departure departure(monikers, order.toNetwork);
    if (order.toNetwork && network) {
        for (const std::string& moniker : monikers)
            network->StampHistoryUser(Histories(), moniker);
    }
    try {
        const std::string chunks = PackCreature(creature, monikers, order);
        if (chunks.size() + 4 > order.largestFile)
            throw BasicException("The creature is too large to be sent");
        WriteExport(order.path, name, chunks);
    } catch (const PrayException& fault) {
        CondemnPrayFile(fault);
        throw;
    }
    departure.Complete();
    World::Current()->MarkDeparted(monikers.front());
    if (order.byItself) {
        creature.ports.DisconnectAll();
        creature.markedForDeath = true;
    } else {
        AgentManager::Instance().KillAgent(&creature);
    }
    return ExportResult::written;
}
