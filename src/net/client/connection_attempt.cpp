/*
 * Connects and logs in on a detached thread, and leaves the outcome in the shared
 * ConnectionAttempt. StartAttempt runs Try, which has LogIn open the socket, send the login and
 * check the reply, and then hands over either a transaction layer or an error. The lock is not
 * held while the network is awaited, so AbandonAttempt need not wait for a connection or a reply.
 */
#include "net/client/connection_attempt.h"

#include <exception>
#include <system_error>
#include <thread>

#include "foundation/crash_handler.h"
#include "net/client/parlix_client.h"

namespace {

constexpr int connectPatience = 10000;
constexpr int replyPatience = 30000;

// Makes the socket known, so that whoever abandons the attempt can end it.
std::shared_ptr<TrellanSocket> OpenSocket(ConnectionAttempt& attempt) {
    auto connection = TcpConnection::Open(attempt.host, attempt.port, connectPatience);
    if (!connection) return nullptr;
    auto socket = std::make_shared<TrellanSocket>(std::move(connection));
    // The flag is read and the socket stored under one lock: AbandonAttempt either finds the
    // socket or is noticed here.
    const std::lock_guard guard(attempt.lock);
    if (attempt.abandoned) return nullptr;
    attempt.socket = socket;
    return socket;
}

// Gives the error, or 0.
std::int32_t LogIn(ConnectionAttempt& attempt, LoginReply& reply) {
    const std::shared_ptr<TrellanSocket> socket = OpenSocket(attempt);
    if (!socket || !socket->Send(WriteLogin(attempt.nickname, attempt.password)))
        return CParlixClient::Unreachable;
    char bytes[loginReplySize];
    if (!socket->Read(bytes, replyPatience)) return CParlixClient::NoReply;
    reply = ReadLoginReply({bytes, sizeof bytes});
    if (!reply.wellFormed) return CParlixClient::NoReply;
    // A refusal without a reason becomes Refused, since 0 would pass for success.
    if (reply.session.uid == 0) return reply.refusal != 0 ? reply.refusal : CParlixClient::Refused;
    if (reply.bodyLength < 0 || reply.bodyLength >= largestBody) return CParlixClient::BadReply;
    // The body is not used, but left in the stream it would be taken for the header of the next
    // packet.
    const bool whole = socket->Skip(std::size_t(reply.bodyLength), replyPatience);
    return whole ? 0 : CParlixClient::NoReply;
}

void Try(const std::shared_ptr<ConnectionAttempt>& attempt) {
    CrashHandler::PrepareThread();
    LoginReply reply{};
    std::int32_t error = CParlixClient::Unreachable;
    std::unique_ptr<TrellanLowLevelClient> transactionLayer;
    try {
        error = LogIn(*attempt, reply);
        if (error == 0) {
            transactionLayer = std::make_unique<TrellanLowLevelClient>(
                attempt->socket, reply.session, attempt->keeper);
        }
    } catch (const std::exception&) {
        // There is no memory, or no thread for the line.
        error = CParlixClient::Unreachable;
    }
    const std::lock_guard guard(attempt->lock);
    attempt->error = error;
    attempt->reply = reply;
    attempt->transactionLayer = std::move(transactionLayer);
    attempt->finished = true;
}

}  // namespace

bool StartAttempt(const std::shared_ptr<ConnectionAttempt>& attempt) {
    try {
        // The thread holds its own reference, so the attempt outlives a client that lets go of it.
        std::thread(Try, attempt).detach();
        return true;
    } catch (const std::system_error&) {
        return false;
    }
}

void AbandonAttempt(ConnectionAttempt& attempt) {
    const std::lock_guard guard(attempt.lock);
    attempt.abandoned = true;
    if (attempt.socket) attempt.socket->Shut();
}
