/*
 * Keeps the main thread's view of the online service: the state of the link, messages, and the
 * presence of watched users. Connect starts an attempt on another thread; repeated calls of Update
 * take over its result, and after that what the transaction layer has received. A transaction
 * layer exists while the state is Online, which is why IsOnline guards its use. Presence is
 * forgotten with the link, while nicknames and messages outlive it.
 */
#include "net/client/parlix_client.h"

#include <algorithm>
#include <utility>

#include "net/client/connection_attempt.h"

void CParlixClient::Connect(const std::string& host, int port, const std::string& nickname,
                            const std::string& password, FileKeeper keeper) {
    Disconnect();
    userId = {};
    lastError = 0;
    // Each attempt gets a new object, as the thread of an abandoned one may still write to the
    // old. The fields below are filled before the thread starts and so need no lock.
    attempt = std::make_shared<ConnectionAttempt>();
    attempt->host = host;
    attempt->port = port;
    attempt->nickname = nickname;
    attempt->password = password;
    attempt->keeper = std::move(keeper);
    linkState = LinkState::Connecting;
    if (StartAttempt(attempt)) return;
    attempt.reset();
    linkState = LinkState::Failed;
    lastError = Unreachable;
}

void CParlixClient::Disconnect() {
    if (attempt) AbandonAttempt(*std::exchange(attempt, nullptr));
    // Messages already received are kept for TakeMessages, though the link goes.
    if (transactionLayer) TakePushedPackets();
    transactionLayer.reset();
    ForgetPresence();
    linkState = LinkState::Offline;
}

void CParlixClient::Update() {
    if (attempt) FinishAttempt();
    if (!transactionLayer) return;
    // What came before the line dropped still counts.
    const bool running = transactionLayer->IsRunning();
    // The flag is read before the packets are taken: the receiver clears it after its last push,
    // so once it is false, this take gets the last of them.
    TakePushedPackets();
    TakeStatusReplies();
    if (running) return;
    transactionLayer.reset();
    ForgetPresence();
    linkState = LinkState::Lost;
}

void CParlixClient::FinishAttempt() {
    std::unique_lock guard(attempt->lock);
    if (!attempt->finished) return;
    const std::shared_ptr<ConnectionAttempt> done = std::exchange(attempt, nullptr);
    // The mutex lies in the attempt, and done would be destroyed before guard, so the lock has to
    // be released by hand first.
    guard.unlock();
    if (done->error != 0) {
        ForgetPresence();
        lastError = done->error;
        linkState = LinkState::Failed;
        return;
    }
    userId = done->reply.user;
    sessionId = done->reply.session;
    transactionLayer = std::move(done->transactionLayer);
    linkState = LinkState::Online;
    // These were gathered while connecting. The state must be Online by now, or Ask would give
    // null instead of a poll.
    for (const UserId user : watchedUsers)
        StartWatching(user);
}

void CParlixClient::TakePushedPackets() {
    for (PushedPacket& packet : transactionLayer->TakePushedPackets()) {
        const auto& [user, nickname] = packet.user;
        if (packet.type == PacketType::UserMessage) {
            messages.push_back(std::move(packet.message));
        } else {
            nicknames[user] = nickname;
            // A notice may still arrive for someone who is no longer watched.
            if (watchedUsers.contains(user)) SetStatus(user, packet.type == PacketType::UserOnline);
        }
    }
}

void CParlixClient::TakeStatusReplies() {
    std::erase_if(statusQueries, [this](const auto& query) {
        const auto& [user, poll] = query;
        if (!poll->IsFinished()) return false;
        // What the service has told by itself meanwhile is newer.
        if (!statusCache.contains(user)) SetStatus(user, ::IsOnline(poll->GetReply()));
        return true;
    });
}

void CParlixClient::SetStatus(UserId user, bool online) {
    const auto [status, isNew] = statusCache.try_emplace(user, online);
    // The first known status counts as an event, even when it is offline; a repeated one doesn't.
    // Of several changes before TakePresenceEvents just the last is left.
    if (isNew || status->second != online) presenceEvents[user] = online;
    status->second = online;
}

bool CParlixClient::WatchUser(UserId user) {
    if (!user.IsValid() || (!attempt && !IsOnline())) return false;
    if (watchedUsers.insert(user).second && IsOnline()) StartWatching(user);
    return true;
}

// The service tells by itself only who comes or goes from now on.
void CParlixClient::StartWatching(UserId user) {
    // Subscribing comes before the question, so that a change between the two is still told.
    transactionLayer->Send(WriteHeader(MakeHeader(PacketType::WatchUser, sessionId, user)));
    statusQueries[user] = Ask(PacketType::StatusQuery, user);
}

void CParlixClient::UnwatchUser(UserId user) {
    if (watchedUsers.erase(user) == 0 || !IsOnline()) return;
    transactionLayer->Send(WriteHeader(MakeHeader(PacketType::UnwatchUser, sessionId, user)));
    statusCache.erase(user);
    // Otherwise a late reply would put the status back into the cache.
    statusQueries.erase(user);
}

const bool* CParlixClient::FindStatus(UserId user) const {
    const auto found = statusCache.find(user);
    return found == statusCache.end() ? nullptr : &found->second;
}

const std::string* CParlixClient::FindNickname(UserId user) const {
    const auto found = nicknames.find(user);
    return found == nicknames.end() ? nullptr : &found->second;
}

const std::string* CParlixClient::ReadNickname(UserId user, std::string_view reply) {
    // substr throws when it starts beyond the end, so the start is limited for a reply shorter
    // than a header, such as the empty one of a failed transaction.
    const auto record = ReadUserRecord(reply.substr(std::min(reply.size(), sizeof(PacketHeader))));
    if (!record) return nullptr;
    nicknames[user] = record->nickname;
    return FindNickname(user);
}

std::map<UserId, bool> CParlixClient::TakePresenceEvents() {
    return std::exchange(presenceEvents, {});
}

bool CParlixClient::SendUserMessage(std::string_view payload, UserId destination) {
    return IsOnline() && destination.IsValid() && payload.size() <= largestMessage &&
           transactionLayer->Send(WriteUserMessage(sessionId, userId, destination, payload));
}

std::vector<UserMessage> CParlixClient::TakeMessages() {
    return std::exchange(messages, {});
}

std::shared_ptr<TrellanTransactionPoll> CParlixClient::Ask(PacketType question, UserId user,
                                                           std::int32_t extra) {
    if (!IsOnline()) return nullptr;
    PacketHeader request = MakeHeader(question, sessionId, user);
    request.extra = extra;
    // The reply to a StatisticsQuery has a header size of its own, which the receiver must know to
    // read that reply to its end.
    return transactionLayer->StartTransaction(
        request, {},
        question == PacketType::StatisticsQuery ? statisticsHeaderSize : sizeof request);
}

std::shared_ptr<TrellanTransactionPoll> CParlixClient::UploadHistory(std::string_view record) {
    if (!IsOnline()) return nullptr;
    return transactionLayer->StartTransaction(
        MakeHeader(PacketType::HistoryUpload, sessionId, userId), record);
}

void CParlixClient::ForgetPresence() {
    watchedUsers.clear();
    statusCache.clear();
    statusQueries.clear();
    presenceEvents.clear();
}
