#pragma once

#include <chrono>
#include <memory>
#include <string>

#include "heredity/history.h"
#include "net/client/parlix_client.h"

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
    CreatureHistory snapshot;  // as it was sent
};

// Marks what has happened in a life so far as this user's.
void StampUser(CreatureHistory& history, const std::string& user);

// The record of what is new in a life.
std::string WriteHistoryRecord(const CreatureHistory& history);
