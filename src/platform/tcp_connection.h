#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <string>

// A TCP connection to another machine. One thread may read while another one writes, and any thread
// may shut it, which ends both.
class TcpConnection {
public:
    // Tries all addresses of the host, each for so long. Null when none answers. To look up the
    // name may take the system much longer.
    static std::unique_ptr<TcpConnection> Open(const std::string& host, int port, int milliseconds);
    ~TcpConnection();
    TcpConnection(const TcpConnection&) = delete;
    TcpConnection& operator=(const TcpConnection&) = delete;

    // True when the system has taken all of it. Gives up when it takes nothing for a minute.
    bool Send(std::span<const char> bytes);
    // How much has come, at least one byte. 0 when nothing came in time, or nothing will any more.
    std::size_t Receive(std::span<char> bytes, int milliseconds);
    void Shut();

private:
    explicit TcpConnection(int descriptor) : descriptor(descriptor) {}

    int descriptor;
};
