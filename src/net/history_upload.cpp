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

bool HasNewHeader(const CreatureHistory& history) {
    return history.headerUploadPending || history.name != history.networkReference;
}

bool HasNews(const CreatureHistory& history) {
    return HasNewHeader(history) ||
           std::any_of(history.events.begin(), history.events.end(), [](const LifeEvent& event) {
               const bool hasNewText = event.userText != event.uploadReference;
               return (event.uploadPending || hasNewText) && IsUploadable(event);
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

HistoryRecord WriteHistoryRecord(const CreatureHistory& history) {
    HistoryRecord record{{}, history.moniker, history.name, {}};
    AppendText(record.bytes, history.moniker);
    record.bytes += history.headerUploadPending ? '\1' : '\0';
    if (history.headerUploadPending) {
        AppendNumbers(record.bytes, history.gender, history.genus, history.variant,
                      history.pointMutations, history.crossoverPoints);
    }
    std::string name;
    AppendText(name, history.name == history.networkReference ? "" : history.name);

    constexpr std::size_t twoCounts = 8;
    const std::size_t others = record.bytes.size() + name.size() + twoCounts;
    const std::size_t room = largestRecord - std::min(largestRecord, others);
    std::string events;
    std::string texts;
    std::int32_t eventCount = 0;
    std::int32_t textCount = 0;
    std::int32_t ordinal = -1;
    for (std::size_t i = 0; i < history.events.size(); ++i) {
        const LifeEvent& event = history.events[i];
        if (!IsUploadable(event)) continue;
        ++ordinal;
        const bool hasNewText = event.userText != event.uploadReference;
        if (!event.uploadPending && !hasNewText) continue;
        const std::size_t eventsBefore = events.size(), textsBefore = texts.size();
        if (event.uploadPending) AppendEvent(events, event, ordinal);
        if (hasNewText) {
            AppendText(texts, event.userText);
            AppendNumbers(texts, ordinal);
        }
        if (events.size() + texts.size() > room) {
            events.resize(eventsBefore);
            texts.resize(textsBefore);
            // One that is too long for any record doesn't hold up the others.
            if (record.texts.empty()) continue;
            break;
        }
        eventCount += event.uploadPending;
        textCount += hasNewText;
        record.texts[i] = event.userText;
    }
    AppendNumbers(record.bytes, eventCount);
    record.bytes += events + name;
    AppendNumbers(record.bytes, textCount);
    record.bytes += texts;
    return record;
}

void HistoryUpload::Confirm(HistoryStore& histories) {
    CreatureHistory& history = histories.GetCreatureHistory(sent.moniker);
    history.headerUploadPending = false;
    history.networkReference = sent.name;
    for (const auto& [number, text] : sent.texts) {
        if (number >= history.events.size()) return;
        history.events[number].uploadPending = false;
        history.events[number].uploadReference = text;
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
    sent = WriteHistoryRecord(history);
    const bool hasNews = HasNewHeader(history) || !sent.texts.empty();
    if (!hasNews || sent.bytes.size() > largestRecord) return;
    start = Clock::now();
    underWay = client.UploadHistory(sent.bytes);
}
