#include "net/history_upload.h"

#include <algorithm>

namespace {

constexpr std::size_t largestRecord = 65536;
constexpr auto patience = std::chrono::seconds(120);

// The service knows events by their number among these.
bool IsUploadable(const LifeEvent& event) {
    constexpr std::uint32_t types = 0x343FF;
    return event.type >= 0 && event.type < 18 && (types >> event.type & 1) != 0;
}

bool HasNews(const CreatureHistory& history) {
    return history.headerUploadPending ||
           std::any_of(history.events.begin(), history.events.end(), [](const LifeEvent& event) {
               return event.uploadPending && IsUploadable(event);
           });
}

template <class... Numbers>
void AppendNumbers(std::string& bytes, Numbers... numbers) {
    for (const std::int32_t number : {static_cast<std::int32_t>(numbers)...})
        bytes.append(reinterpret_cast<const char*>(&number), sizeof number);
}

void AppendText(std::string& bytes, const std::string& text) {
    AppendNumbers(bytes, text.size());
    bytes += text;
}

void AppendEvent(std::string& bytes, const LifeEvent& event, std::int32_t ordinal) {
    AppendNumbers(bytes, event.type, event.worldTick, event.ageInTicks, event.realTime,
                  event.lifeStage);
    for (const std::string* text : {&event.moniker1, &event.moniker2, &event.worldName,
                                    &event.worldUID, &event.networkUser}) {
        AppendText(bytes, *text);
    }
    AppendNumbers(bytes, ordinal);
}

}  // namespace

void StampUser(CreatureHistory& history, const std::string& user) {
    for (LifeEvent& event : history.events)
        if (event.networkUser.empty()) event.networkUser = user;
}

std::string WriteHistoryRecord(const CreatureHistory& history) {
    std::string events;
    std::string texts;
    std::int32_t eventCount = 0;
    std::int32_t textCount = 0;
    std::int32_t ordinal = 0;
    for (const LifeEvent& event : history.events) {
        if (!IsUploadable(event)) continue;
        if (event.uploadPending) {
            AppendEvent(events, event, ordinal);
            ++eventCount;
        }
        if (event.userText != event.uploadReference) {
            AppendText(texts, event.userText);
            AppendNumbers(texts, ordinal);
            ++textCount;
        }
        ++ordinal;
    }

    std::string record;
    AppendText(record, history.moniker);
    record += history.headerUploadPending ? '\1' : '\0';
    if (history.headerUploadPending) {
        AppendNumbers(record, history.gender, history.genus, history.variant,
                      history.pointMutations, history.crossoverPoints);
    }
    AppendNumbers(record, eventCount);
    record += events;
    AppendText(record, history.name == history.networkReference ? "" : history.name);
    AppendNumbers(record, textCount);
    return record + texts;
}

void HistoryUpload::Confirm(HistoryStore& histories) {
    CreatureHistory& history = histories.GetCreatureHistory(snapshot.moniker);
    history.headerUploadPending = false;
    history.networkReference = snapshot.name;
    if (snapshot.events.size() > history.events.size()) return;
    // What has happened since it was sent stays new.
    for (std::size_t i = 0; i < snapshot.events.size(); ++i) {
        history.events[i].uploadPending = false;
        history.events[i].uploadReference = snapshot.events[i].userText;
    }
}

void HistoryUpload::Update(CParlixClient& client, HistoryStore& histories) {
    using Clock = std::chrono::steady_clock;
    if (underWay) {
        const bool finished = underWay->IsFinished();
        if (!finished && Clock::now() - start < patience) return;
        if (finished && !underWay->GetReply().empty()) Confirm(histories);
        underWay.reset();
    }
    cursor = histories.NextMoniker(cursor);
    if (cursor.empty() || !client.IsOnline()) return;
    CreatureHistory& history = histories.GetCreatureHistory(cursor);
    if (!history.warpVeteran || !HasNews(history)) return;
    StampUser(history, FormatUserId(client.GetUserId()));
    const std::string record = WriteHistoryRecord(history);
    if (record.size() > largestRecord) return;
    snapshot = history;
    start = Clock::now();
    underWay = client.UploadHistory(record);
}
