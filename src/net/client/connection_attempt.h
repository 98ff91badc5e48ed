#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

#include "net/client/trellan_low_level_client.h"
#include "net/client/trellan_socket.h"
#include "net/client/wire.h"

// One try to reach the online service and to log in. The thread that tries and the client share it,
// and neither waits for the other: to look up a name can take the system minutes.
struct ConnectionAttempt {
    std::string host;
    int port;
    std::string nickname;
    std::string password;
    FileKeeper keeper;

    std::mutex lock;  // for all below
    bool abandoned = false;
    bool finished = false;
    std::int32_t error = 0;
    LoginReply reply{};
    std::shared_ptr<TrellanSocket> socket;
    std::unique_ptr<TrellanLowLevelClient> transactionLayer;  // when there is no error
};

// False when the system has no thread for it.
bool StartAttempt(const std::shared_ptr<ConnectionAttempt>& attempt);
// Whatever it still does is undone.
void AbandonAttempt(ConnectionAttempt& attempt);
