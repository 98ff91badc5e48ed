#include "net/client/trellan_socket.h"

#include <algorithm>

#include "foundation/crash_handler.h"

TrellanSocket::TrellanSocket(std::unique_ptr<TcpConnection> newConnection)
    : connection(std::move(newConnection)),
      received(64 * 1024),
      sender(&TrellanSocket::SendWaiting, this) {}

TrellanSocket::~TrellanSocket() {
    Shut();
    sender.join();
}

bool TrellanSocket::Send(std::string_view bytes) {
    constexpr std::size_t limit = 64 * 1024 * 1024;
    {
        const std::lock_guard guard(lock);
        if (shut) return false;
        if (bytes.size() <= limit - waiting.size()) {
            waiting += bytes;
            wake.notify_one();
            return true;
        }
    }
    Shut();
    return false;
}

void TrellanSocket::SendWaiting() {
    CrashHandler::PrepareThread();
    std::string taken;
    do {
        taken.clear();
        std::unique_lock guard(lock);
        wake.wait(guard, [this] { return shut || !waiting.empty(); });
        if (shut) return;
        taken.swap(waiting);
    } while (connection->Send(taken));
    Shut();
}

bool TrellanSocket::Read(std::span<char> bytes, int milliseconds) {
    while (!bytes.empty()) {
        if (unread.empty()) {
            unread = {received.data(), connection->Receive(received, milliseconds)};
            if (unread.empty()) return false;
        }
        const std::size_t size = std::min(unread.size(), bytes.size());
        std::copy_n(unread.begin(), size, bytes.begin());
        unread = unread.subspan(size);
        bytes = bytes.subspan(size);
    }
    return true;
}

bool TrellanSocket::Skip(std::size_t size, int milliseconds) {
    char piece[4096];
    while (size > 0) {
        const std::size_t length = std::min(size, sizeof piece);
        if (!Read({piece, length}, milliseconds)) return false;
        size -= length;
    }
    return true;
}

void TrellanSocket::Shut() {
    const std::lock_guard guard(lock);
    shut = true;
    waiting.clear();
    connection->Shut();
    wake.notify_one();
}
