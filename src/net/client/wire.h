#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "net/client/user_id.h"

// The bytes that the game and the online service exchange. Numbers are little-endian. What is read
// here comes from strangers: no length in it is believed.

enum class PacketType : std::int32_t {
    UserMessage = 9,
    LoginReply = 10,
    UserOnline = 13,
    UserOffline = 14,
    NicknameQuery = 15,
    WatchUser = 16,
    UnwatchUser = 17,
    StatusQuery = 19,
    PingAnswer = 20,
    StatisticsQuery = 24,
    Ping = 30,
    Login = 37,
    RandomUserQuery = 545,
    HistoryUpload = 801,
};

// Stands before every packet but the reply to a login. The numbers after the type mean what the
// type makes of them; this is their usual sense.
struct PacketHeader {
    PacketType type{};
    std::int32_t sessionUid = 0;
    std::int32_t sessionHid = 0;
    std::int32_t userUid = 0;
    std::int32_t userHid = 0;
    std::int32_t transaction = 0;  // an answer has that of its question; 0 for all else
    std::int32_t bodyLength = 0;   // without the extension that some types have before the body
    std::int32_t extra = 0;
};
static_assert(sizeof(PacketHeader) == 32);

constexpr std::int32_t largestBody = 16 * 1024 * 1024;
constexpr std::size_t loginReplySize = 48;
constexpr std::size_t statisticsHeaderSize = 48;
// A message's body also holds 24 bytes about its sender.
constexpr std::size_t largestMessage = largestBody - 24;

// The session is the one that the service has told at the login.
PacketHeader MakeHeader(PacketType type, UserId session, UserId user = {});
std::string WriteHeader(const PacketHeader& header);
PacketHeader ReadHeader(std::string_view bytes);  // at least 32

std::string WriteLogin(std::string_view nickname, std::string_view password);

struct LoginReply {
    bool wellFormed;
    std::uint8_t refusal;  // the service's reason, where there is no session
    UserId session;
    UserId user;
    std::int32_t bodyLength;
};
LoginReply ReadLoginReply(std::string_view bytes);  // 48

struct UserMessage {
    UserId sender;
    std::int32_t kind = 0;
    std::string payload;
};
std::string WriteUserMessage(UserId session, UserId sender, UserId destination,
                             std::string_view payload);
std::optional<UserMessage> ReadUserMessage(std::string_view body);

// What is in a message between two games. The service passes it on without looking at it.
enum class PayloadKind : std::int32_t { File = 0, ScriptMessage = 1 };
constexpr std::size_t payloadHeaderSize = 12;
std::string WritePayload(PayloadKind kind, std::string_view body);
// The body, when the message is of this kind.
std::optional<std::string_view> ReadPayload(PayloadKind kind, const UserMessage& message);

// What the service tells about a user: when he comes or goes, or when asked for his name.
struct UserRecord {
    UserId user;
    std::string nickname;
};
std::optional<UserRecord> ReadUserRecord(std::string_view body);

std::string WritePingAnswer(UserId session, const PacketHeader& ping);
// The answer to a status query. An empty one, as when the line dropped, means offline.
bool IsOnline(std::string_view statusReply);
