#include "platform/tcp_connection.h"

#include <errno.h>
#include <fcntl.h>
#include <netdb.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

bool WaitFor(int descriptor, short event, int milliseconds) {
    pollfd wanted{descriptor, event, 0};
    int ready;
    do {
        ready = poll(&wanted, 1, milliseconds);
    } while (ready < 0 && errno == EINTR);
    return ready > 0;
}

bool Connect(int descriptor, const addrinfo& address, int milliseconds) {
    const int flags = fcntl(descriptor, F_GETFL);
    fcntl(descriptor, F_SETFL, flags | O_NONBLOCK);
    if (connect(descriptor, address.ai_addr, address.ai_addrlen) != 0) {
        int error = 0;
        socklen_t size = sizeof error;
        if (errno != EINPROGRESS || !WaitFor(descriptor, POLLOUT, milliseconds) ||
            getsockopt(descriptor, SOL_SOCKET, SO_ERROR, &error, &size) != 0 || error != 0) {
            return false;
        }
    }
    fcntl(descriptor, F_SETFL, flags);
    const int on = 1;
    setsockopt(descriptor, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof on);
    const timeval patience{60, 0};
    setsockopt(descriptor, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
    return true;
}

}  // namespace

std::unique_ptr<TcpConnection> TcpConnection::Open(const std::string& host, int port,
                                                   int milliseconds) {
    addrinfo wanted{};
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* first = nullptr;
    if (getaddrinfo(host.c_str(), std::to_string(port).c_str(), &wanted, &first) != 0)
        return nullptr;
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> addresses(first, freeaddrinfo);
    for (const addrinfo* address = first; address; address = address->ai_next) {
        const int descriptor = socket(address->ai_family, SOCK_STREAM | SOCK_CLOEXEC, 0);
        if (descriptor < 0) continue;
        std::unique_ptr<TcpConnection> connection(new TcpConnection(descriptor));
        if (Connect(descriptor, *address, milliseconds)) return connection;
    }
    return nullptr;
}

TcpConnection::~TcpConnection() {
    close(descriptor);
}

bool TcpConnection::Send(std::span<const char> bytes) {
    while (!bytes.empty()) {
        const ssize_t sent = send(descriptor, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        if (sent < 0 && errno == EINTR) continue;
        if (sent <= 0) return false;
        bytes = bytes.subspan(std::size_t(sent));
    }
    return true;
}

std::size_t TcpConnection::Receive(std::span<char> bytes, int milliseconds) {
    if (!WaitFor(descriptor, POLLIN, milliseconds)) return 0;
    ssize_t received;
    do {
        received = recv(descriptor, bytes.data(), bytes.size(), 0);
    } while (received < 0 && errno == EINTR);
    return received > 0 ? std::size_t(received) : 0;
}

void TcpConnection::Shut() {
    shutdown(descriptor, SHUT_RDWR);
}
