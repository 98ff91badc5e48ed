/*
 * Carries requests and incoming packets over one socket, which a thread of its own reads.
 * StartTransaction numbers a request and leaves a poll in pending, and the receiver finishes it
 * when a reply with that number comes. Packets with number 0 come unasked; messages and notices
 * among them are queued for TakePushedPackets. When reading fails, the receiver ends and finishes
 * the remaining polls with an empty reply.
 */
#include "net/client/trellan_low_level_client.h"

#include <chrono>
#include <utility>

#include "foundation/crash_handler.h"

namespace {

// The service pings more often than that.
constexpr int longestSilence = 90000;

}  // namespace

bool TrellanTransactionPoll::Wait(int milliseconds) {
    std::unique_lock guard(lock);
    // The condition also covers a reply that came before the wait, and wake-ups without cause.
    // False means that the time ran out.
    return wake.wait_for(guard, std::chrono::milliseconds(milliseconds),
                         [this] { return finished; });
}

std::string TrellanTransactionPoll::GetReply() {
    const std::lock_guard guard(lock);
    return reply;
}

void TrellanTransactionPoll::Finish(std::string newReply) {
    const std::lock_guard guard(lock);
    reply = std::move(newReply);
    finished = true;
    wake.notify_all();
}

// The receiver starts at once and uses the other members, so it has to be declared after them.
TrellanLowLevelClient::TrellanLowLevelClient(std::shared_ptr<TrellanSocket> newSocket,
                                             UserId session, FileKeeper newKeeper)
    : socket(std::move(newSocket)),
      session(session),
      keeper(std::move(newKeeper)),
      receiver(&TrellanLowLevelClient::Receive, this) {}

TrellanLowLevelClient::~TrellanLowLevelClient() {
    socket->Shut();
    receiver.join();
}

std::shared_ptr<TrellanTransactionPoll> TrellanLowLevelClient::StartTransaction(
    PacketHeader request, std::string_view body, std::size_t replyHeaderSize) {
    auto poll = std::make_shared<TrellanTransactionPoll>(replyHeaderSize);
    request.transaction = 1;
    request.bodyLength = std::int32_t(body.size());
    {
        const std::lock_guard guard(lock);
        if (running) {
            // Takes the lowest free number: with 1 and 2 pending, 3. The poll is entered before
            // the request is sent, as the reply may come at once.
            while (pending.contains(request.transaction))
                ++request.transaction;
            pending[request.transaction] = poll;
        }
    }
    // When the line is down, the thread that reads finishes what is pending.
    if (!running || !Send(WriteHeader(request).append(body))) poll->Finish("");
    return poll;
}

std::vector<PushedPacket> TrellanLowLevelClient::TakePushedPackets() {
    const std::lock_guard guard(lock);
    return std::exchange(pushed, {});
}

void TrellanLowLevelClient::Receive() {
    CrashHandler::PrepareThread();
    while (ReceivePacket()) {
    }
    socket->Shut();
    const std::lock_guard guard(lock);
    // Changed under the same lock as pending: a new request is either finished below or finds
    // running false, so none is left waiting.
    running = false;
    for (const auto& [number, poll] : pending)
        poll->Finish("");
    pending.clear();
}

bool TrellanLowLevelClient::ReceivePacket() {
    char bytes[sizeof(PacketHeader)];
    if (!socket->Read(bytes, longestSilence)) return false;
    const PacketHeader header = ReadHeader({bytes, sizeof bytes});
    if (header.bodyLength < 0 || header.bodyLength > largestBody) return false;
    return header.transaction != 0 ? ReceiveReply(header) : ReceivePushed(header);
}

bool TrellanLowLevelClient::ReceiveReply(const PacketHeader& header) {
    std::shared_ptr<TrellanTransactionPoll> poll;
    {
        const std::lock_guard guard(lock);
        if (const auto found = pending.find(header.transaction); found != pending.end()) {
            poll = std::move(found->second);
            pending.erase(found);
        }
    }
    // The body must be consumed anyway, or the next header would be read from the wrong place.
    if (!poll) return socket->Skip(std::size_t(header.bodyLength), longestSilence);
    std::string reply = WriteHeader(header);
    // The header is already in place; what its longer form adds and the body are read in behind
    // it. With 8 further header bytes and a body of 100, that is 108 bytes.
    reply.resize(poll->replyHeaderSize + std::size_t(header.bodyLength));
    const bool whole = socket->Read(std::span(reply).subspan(sizeof header), longestSilence);
    // The poll has left pending, so it must be finished here even when the read fails.
    poll->Finish(whole ? std::move(reply) : "");
    return whole;
}

bool TrellanLowLevelClient::ReceivePushed(const PacketHeader& header) {
    const auto length = std::size_t(header.bodyLength);
    switch (header.type) {
        case PacketType::UserMessage:
        case PacketType::UserOnline:
        case PacketType::UserOffline: {
            std::string body(length, '\0');
            if (!socket->Read(body, longestSilence)) return false;
            if (header.type == PacketType::UserMessage) {
                TakeMessage(body);
            } else if (auto user = ReadUserRecord(body)) {
                const std::lock_guard guard(lock);
                pushed.push_back({header.type, {}, *std::move(user)});
            }
            return true;
        }
        case PacketType::Ping:
            if (!socket->Skip(12 + length, longestSilence)) return false;
            // After a refused file one ping goes unanswered, which clears the flag; the next is
            // answered again.
            return std::exchange(hasRefused, false) || Send(WritePingAnswer(session, header));
        case PacketType::PingAnswer:
            return socket->Skip(4 + length, longestSilence);
        default:
            return socket->Skip(length, longestSilence);
    }
}

void TrellanLowLevelClient::TakeMessage(std::string_view body) {
    auto message = ReadUserMessage(body);
    if (!message) return;
    if (const auto file = ReadPayload(PayloadKind::File, *message)) {
        // The keeper runs on the receiving thread and without the lock; until it returns, no
        // further packet is read.
        if (!keeper(message->sender, *file)) hasRefused = true;
    } else {
        const std::lock_guard guard(lock);
        pushed.push_back({PacketType::UserMessage, *std::move(message), {}});
    }
}
