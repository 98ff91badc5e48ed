#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "platform/tcp_connection.h"

// The line to the online service. Whoever sends never waits for the net: a thread of the socket
// does that. Only one thread at a time may read.
class TrellanSocket {
public:
    explicit TrellanSocket(std::unique_ptr<TcpConnection> connection);
    ~TrellanSocket();
    TrellanSocket(const TrellanSocket&) = delete;
    TrellanSocket& operator=(const TrellanSocket&) = delete;

    // False when the line is down. It is also given up when more than 64 MiB would wait.
    bool Send(std::string_view bytes);
    // True when all of it came. The time is for each wait, not for the whole.
    bool Read(std::span<char> bytes, int milliseconds);
    bool Skip(std::size_t size, int milliseconds);
    // From any thread: ends reading and sending.
    void Shut();

private:
    void SendWaiting();

    std::unique_ptr<TcpConnection> connection;

    // Reading
    std::vector<char> received;
    std::span<const char> unread;  // of what was received

    // Sending
    std::mutex lock;
    std::condition_variable wake;
    std::string waiting;
    bool shut = false;
    std::thread sender;
};
