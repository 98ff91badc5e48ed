#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "net/client/trellan_low_level_client.h"
#include "net/client/user_id.h"
#include "net/client/wire.h"

struct ConnectionAttempt;

// The game's place at the online service. Everything here is called by the main thread and returns
// at once; other threads connect, send and receive. Update takes over what they have brought.
class CParlixClient {
public:
    enum class LinkState { Offline, Connecting, Online, Lost, Failed };
    // Why an attempt failed. Smaller numbers are the service's own reasons.
    static constexpr std::int32_t Unreachable = 256, NoReply = 257, Refused = 258, BadReply = 259;

    CParlixClient() = default;
    ~CParlixClient() { Disconnect(); }
    CParlixClient(const CParlixClient&) = delete;
    CParlixClient& operator=(const CParlixClient&) = delete;

    // Link
    // The keeper is called by another thread.
    void Connect(const std::string& host, int port, const std::string& nickname,
                 const std::string& password, FileKeeper keeper);
    void Disconnect();
    void Update();
    LinkState GetLinkState() const { return linkState; }
    bool IsOnline() const { return linkState == LinkState::Online; }
    std::int32_t GetLastError() const { return lastError; }  // of the last attempt; 0 for none
    UserId GetUserId() const { return userId; }              // nobody until a login succeeds

    // Other users. What is known of the watched ones comes by itself; of others nothing is known.
    bool WatchUser(UserId user);  // false when there is no link, nor soon will be
    void UnwatchUser(UserId user);
    const bool* FindStatus(UserId user) const;  // whether he is online; null when unknown
    const std::string* FindNickname(UserId user) const;
    // From the answer to a NicknameQuery. Null when there is no such user.
    const std::string* ReadNickname(UserId user, std::string_view reply);
    // The watched users who have come or gone since the last call.
    std::map<UserId, bool> TakePresenceEvents();

    // Messages; files go to the keeper instead
    bool SendUserMessage(std::string_view payload, UserId destination);
    std::vector<UserMessage> TakeMessages();

    // Asks the service something about a user. Null when offline.
    std::shared_ptr<TrellanTransactionPoll> Ask(PacketType question, UserId user,
                                                std::int32_t extra = 0);
    std::shared_ptr<TrellanTransactionPoll> UploadHistory(std::string_view record);

private:
    void FinishAttempt();
    void TakePushedPackets();
    void TakeStatusReplies();
    void SetStatus(UserId user, bool online);
    void StartWatching(UserId user);
    void ForgetPresence();

    LinkState linkState = LinkState::Offline;
    std::int32_t lastError = 0;
    UserId userId;
    UserId sessionId;
    std::shared_ptr<ConnectionAttempt> attempt;  // while connecting
    std::unique_ptr<TrellanLowLevelClient> transactionLayer;

    std::set<UserId> watchedUsers;  // while connecting: those to watch as soon as the link stands
    std::map<UserId, bool> statusCache;
    std::map<UserId, std::shared_ptr<TrellanTransactionPoll>> statusQueries;
    std::map<UserId, bool> presenceEvents;
    std::map<UserId, std::string> nicknames;
    std::vector<UserMessage> messages;
};
