#pragma once

#include <chrono>
#include <map>
#include <memory>
#include <string>

#include "heredity/history.h"
#include "net/client/parlix_client.h"

// What is new in a life, as far as the service takes it at once.
struct HistoryRecord {
    std::string bytes;
    std::string moniker;
    std::string name;
    std::map<std::size_t, std::string> texts;  // of the events that it tells of, by their number
};
HistoryRecord WriteHistoryRecord(const CreatureHistory& history);

// Tells the online service of the lives of creatures that have travelled, one life at a time, and
// only what is new since it last confirmed one.
class HistoryUpload {
public:
    // Looks at one life of the world.
    void Update(CParlixClient& client, HistoryStore& histories);

private:
    void Confirm(HistoryStore& histories);

    std::string cursor;  // the moniker that was looked at last
    std::shared_ptr<TrellanTransactionPoll> underWay;
    std::chrono::steady_clock::time_point start;
    HistoryRecord sent;
};

// Marks what has happened in a life so far as this user's.
void StampUser(CreatureHistory& history, const std::string& user);
