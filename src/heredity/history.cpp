#include "heredity/history.h"

#include <algorithm>
#include <ctime>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "agents/script_event.h"
#include "images/picture_names.h"
#include "world/world.h"

namespace {

constexpr std::initializer_list<std::int32_t> departures{LifeEvent::exported, LifeEvent::warpedOut};
constexpr std::initializer_list<std::int32_t> arrivals{LifeEvent::imported, LifeEvent::warpedIn};

}  // namespace

// ---- Events -------------------------------------------------------------------------------------

template <class Record>
void LifeEvent::Describe(Record& r) {
    r.Int(type);
    r.Int(worldTick);
    r.Int(ageInTicks);
    r.Int(realTime);
    r.Int(lifeStage);
    for (std::string* text : {&moniker1, &moniker2, &userText, &photo, &worldName, &worldUID})
        r.Text(*text);
    r.Since(ArchiveVersion::OnlineUsers).Text(networkUser);
    r.Since(ArchiveVersion::HistoryUploads).Int(uploadPending);
    r.Since(ArchiveVersion::UploadReferences).Text(uploadReference);
}

bool LifeEvent::IsSameAs(const LifeEvent& other) const {
    const auto facts = [](const LifeEvent& event) {
        return std::tie(event.type, event.worldTick, event.ageInTicks, event.realTime,
                        event.lifeStage, event.moniker1, event.moniker2, event.worldName,
                        event.worldUID);
    };
    return facts(*this) == facts(other);
}

void LifeEvent::GiveUpPhoto() const {
    if (!photo.empty()) World::Current()->MarkFileForBasement(FindPhotograph(photo));
}

// ---- One history --------------------------------------------------------------------------------

template <class Record>
void CreatureHistory::Describe(Record& r) {
    r.Text(moniker);
    r.Text(name);
    r.Int(gender);
    r.Int(genus);
    r.Int(variant);
    r.List(events, [](Record& each, LifeEvent& event) { event.Describe(each); });
    r.Int(pointMutations);
    r.Int(crossoverPoints);
    r.Since(ArchiveVersion::HistoryUploads).Int(headerUploadPending);
    r.Since(ArchiveVersion::HistoryUploads).Int(warpVeteran);
    r.Since(ArchiveVersion::UploadReferences).Text(networkReference);
}

PERSISTENT_BODIES(CreatureHistory, NoBaseRecord)

void CreatureHistory::AddEvent(std::int32_t type, const std::string& moniker1,
                               const std::string& moniker2, bool announce) {
    if (moniker.empty()) return;
    const World& world = *World::Current();
    LifeEvent event;
    event.type = type;
    if (AgentHandle bearer = AgentManager::Instance().FindCreatureByMoniker(moniker);
        bearer.IsValid()) {
        const Agent::Vitals vitals = bearer.GetAgentReference().GetVitals();
        event.ageInTicks = vitals.ageInTicks;
        event.lifeStage = vitals.lifeStage;
    }
    event.worldTick = static_cast<std::int32_t>(world.GetTick());
    event.realTime = static_cast<std::uint32_t>(std::time(nullptr));
    event.moniker1 = moniker1;
    event.moniker2 = moniker2;
    event.worldName = world.GetName();
    event.worldUID = world.uniqueIdentifier;
    events.push_back(event);
    if (!announce) return;
    AgentManager::Instance().QueueGlobalEvent(
        ScriptEvent::lifeEvent, VEXOVar(0), VEXOVar(moniker),
        VEXOVar(static_cast<std::int32_t>(events.size()) - 1));
}

std::int32_t CreatureHistory::FindLast(std::initializer_list<std::int32_t> types) const {
    const auto isWanted = [&](const LifeEvent& event) {
        return std::find(types.begin(), types.end(), event.type) != types.end();
    };
    const auto found = std::find_if(events.rbegin(), events.rend(), isWanted);
    return static_cast<std::int32_t>(events.rend() - found) - 1;
}

// ---- All histories ------------------------------------------------------------------------------

CreatureHistory& HistoryStore::GetCreatureHistory(const std::string& moniker) {
    if (moniker.empty()) return spare;
    CreatureHistory& history = histories[moniker];
    if (history.moniker.empty()) history.moniker = moniker;
    return history;
}

const CreatureHistory* HistoryStore::FindHistory(const std::string& moniker) const {
    const auto found = histories.find(moniker);
    return found != histories.end() ? &found->second : nullptr;
}

std::string HistoryStore::NextMoniker(const std::string& moniker) const {
    const auto found = histories.find(moniker);
    const auto next = found != histories.end() ? std::next(found) : histories.begin();
    return next != histories.end() ? next->first : "";
}

std::string HistoryStore::PreviousMoniker(const std::string& moniker) const {
    const auto found = histories.find(moniker);  // the end for somebody unknown
    return found != histories.begin() ? std::prev(found)->first : "";
}

HistoryStore::Status HistoryStore::GetMonikerStatus(const std::string& moniker) const {
    const CreatureHistory* history = FindHistory(moniker);
    if (!history) return unknown;
    const bool died = history->FindLast({LifeEvent::died}) >= 0;
    const AgentManager& agents = AgentManager::Instance();
    if (const AgentHandle creature = agents.FindCreatureByMoniker(moniker); creature.IsLive()) {
        if (died) return body;
        return creature.GetAgentReference().GetVitals().born ? living : unborn;
    }
    if (died) return dead;
    if (history->FindLast(departures) > history->FindLast(arrivals)) return away;
    if (agents.FindAgentByMoniker(moniker).IsLive()) return inSlot;
    return history->events.empty() ? unknown : unreferenced;
}

void HistoryStore::WipeHistory(const std::string& moniker) {
    const auto found = histories.find(moniker);
    if (found == histories.end()) return;
    for (const LifeEvent& event : found->second.events)
        event.GiveUpPhoto();
    histories.erase(found);
}

bool HistoryStore::ReconcileImportedHistory(const std::string& moniker,
                                            const CreatureHistory& imported, bool doIt) {
    const Status status = GetMonikerStatus(moniker);
    if (status == unknown) {
        if (doIt) GetCreatureHistory(moniker) = imported;
        return true;
    }
    if (status != away) return false;

    CreatureHistory& stored = GetCreatureHistory(moniker);
    const auto known = static_cast<std::size_t>(stored.FindLast(departures) + 1);
    if (imported.events.size() < known) return false;
    const auto isSame = [](const LifeEvent& a, const LifeEvent& b) { return a.IsSameAs(b); };
    if (!std::equal(stored.events.begin(), stored.events.begin() + known, imported.events.begin(),
                    isSame) ||
        stored.moniker != imported.moniker || stored.gender != imported.gender ||
        stored.genus != imported.genus || stored.variant != imported.variant) {
        return false;
    }
    if (!doIt) return true;

    CreatureHistory joined = imported;
    joined.headerUploadPending = imported.headerUploadPending && stored.headerUploadPending;
    joined.warpVeteran = imported.warpVeteran || stored.warpVeteran;
    // What was recorded here meanwhile moves over, with its photographs.
    const auto later = stored.events.begin() + static_cast<std::ptrdiff_t>(known);
    joined.events.insert(joined.events.end(), std::make_move_iterator(later),
                         std::make_move_iterator(stored.events.end()));
    stored.events.erase(later, stored.events.end());
    WipeHistory(moniker);
    histories[moniker] = std::move(joined);
    return true;
}

void HistoryStore::Write(VivarionsArchive& archive) {
    SaveRecord record(archive);
    record.Int(histories.size());
    for (auto& [moniker, history] : histories) {
        record.Text(moniker);
        record.Value(history);
    }
}

void HistoryStore::Read(VivarionsArchive& archive) {
    histories.clear();
    for (std::int32_t left = archive.ReadCount(); left > 0; --left) {
        const std::string moniker = archive.ReadString();
        histories[moniker].Read(archive);
    }
}
