#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "net/client/trellan_socket.h"
#include "net/client/wire.h"

// A question to the online service. It is finished when the answer has come, and also, without one,
// when the line drops.
class TrellanTransactionPoll {
public:
    explicit TrellanTransactionPoll(std::size_t replyHeaderSize)
        : replyHeaderSize(replyHeaderSize) {}

    bool Wait(int milliseconds);  // false when it isn't finished in time
    bool IsFinished() { return Wait(0); }
    std::string GetReply();  // with its header
    void Finish(std::string reply);

    const std::size_t replyHeaderSize;

private:
    std::mutex lock;
    std::condition_variable wake;
    bool finished = false;
    std::string reply;
};

// What the service sent unasked: a message, or a user who has come or gone.
struct PushedPacket {
    PacketType type;
    UserMessage message;
    UserRecord user;
};

// Stores a file that a user has sent. False when it can't at the moment.
using FileKeeper = std::function<bool(UserId sender, std::string_view content)>;

// A session with the online service, from the login until the line drops or this is destroyed. A
// thread of its own reads what comes, and answers the service's pings. Only the first ping behind a
// file that couldn't be stored stays without an answer: the service keeps that file, and sends it
// another time.
class TrellanLowLevelClient {
public:
    TrellanLowLevelClient(std::shared_ptr<TrellanSocket> socket, UserId session, FileKeeper keeper);
    ~TrellanLowLevelClient();
    TrellanLowLevelClient(const TrellanLowLevelClient&) = delete;
    TrellanLowLevelClient& operator=(const TrellanLowLevelClient&) = delete;

    bool IsRunning() const { return running; }
    bool Send(std::string_view packet) { return socket->Send(packet); }
    // Always gives a question, if need be one that is finished without an answer. Whoever no longer
    // wants to know just lets go of it.
    std::shared_ptr<TrellanTransactionPoll> StartTransaction(
        PacketHeader request, std::string_view body = {},
        std::size_t replyHeaderSize = sizeof(PacketHeader));
    // In their order. Files are not among them.
    std::vector<PushedPacket> TakePushedPackets();

private:
    void Receive();
    bool ReceivePacket();
    bool ReceiveReply(const PacketHeader& header);
    bool ReceivePushed(const PacketHeader& header);
    void TakeMessage(std::string_view body);

    const std::shared_ptr<TrellanSocket> socket;
    const UserId session;
    std::atomic<bool> running = true;

    // Of the thread that reads
    const FileKeeper keeper;
    bool hasRefused = false;  // a file, since the last ping

    // A number stays taken until its answer comes, wanted or not: a late one would otherwise answer
    // somebody else's question.
    std::mutex lock;
    std::map<std::int32_t, std::shared_ptr<TrellanTransactionPoll>> pending;
    std::vector<PushedPacket> pushed;

    std::thread receiver;
};
