#include "net/client/wire.h"

#include <cassert>
#include <cstring>

namespace {

template <class Number>
Number Read(std::string_view bytes, std::size_t at) {
    assert(at + sizeof(Number) <= bytes.size());
    Number number;
    std::memcpy(&number, bytes.data() + at, sizeof number);
    return number;
}

template <class... Numbers>
void Append(std::string& bytes, Numbers... numbers) {
    (bytes.append(reinterpret_cast<const char*>(&numbers), sizeof numbers), ...);
}

// The second number of an id fills a whole word, of which half counts.
UserId ReadUserId(std::string_view bytes, std::size_t at) {
    return {Read<std::int32_t>(bytes, at), Read<std::int16_t>(bytes, at + 4)};
}

constexpr std::int32_t messageHeaderSize = 24;
constexpr std::int32_t betweenGames = 1;  // the kind of message that games send

}  // namespace

PacketHeader MakeHeader(PacketType type, UserId session, UserId user) {
    return {type, session.uid, session.hid, user.uid, user.hid};
}

std::string WriteHeader(const PacketHeader& header) {
    return {reinterpret_cast<const char*>(&header), sizeof header};
}

PacketHeader ReadHeader(std::string_view bytes) {
    return Read<PacketHeader>(bytes, 0);
}

std::string WriteLogin(std::string_view nickname, std::string_view password) {
    PacketHeader header{PacketType::Login};
    header.transaction = 1;
    std::string bytes = WriteHeader(header);
    // By the first three the service knows how old this client is.
    Append(bytes, std::int32_t(1), std::int32_t(2), std::int32_t(20240219),
           std::int32_t(nickname.size() + 1), std::int32_t(password.size() + 1));
    bytes.append(nickname).push_back('\0');
    bytes.append(password).push_back('\0');
    return bytes;
}

LoginReply ReadLoginReply(std::string_view bytes) {
    return {Read<std::uint8_t>(bytes, 0) == std::uint8_t(PacketType::LoginReply),
            Read<std::uint8_t>(bytes, 1), ReadUserId(bytes, 4), ReadUserId(bytes, 12),
            Read<std::int32_t>(bytes, 44)};
}

std::string WriteUserMessage(UserId session, UserId sender, UserId destination,
                             std::string_view payload) {
    const auto length = std::int32_t(payload.size());
    PacketHeader header = MakeHeader(PacketType::UserMessage, session, sender);
    header.bodyLength = length + messageHeaderSize;
    std::string bytes = WriteHeader(header);
    Append(bytes, destination.uid, std::int32_t(destination.hid), header.bodyLength, sender.hid,
           std::int16_t(0), sender.uid, length, std::int32_t(0), betweenGames);
    return bytes.append(payload);
}

std::optional<UserMessage> ReadUserMessage(std::string_view body) {
    if (body.size() < messageHeaderSize) return {};
    const auto inner = Read<std::int32_t>(body, 0);
    const auto length = Read<std::int32_t>(body, 12);
    const bool fits = inner >= messageHeaderSize && std::size_t(inner) <= body.size() &&
                      length >= 0 && length <= inner - messageHeaderSize;
    if (!fits || Read<std::int16_t>(body, 6) != 0 || Read<std::int32_t>(body, 16) != 0) return {};
    return UserMessage{{Read<std::int32_t>(body, 8), Read<std::int16_t>(body, 4)},
                       Read<std::int32_t>(body, 20),
                       std::string(body.substr(messageHeaderSize, std::size_t(length)))};
}

std::string WritePayload(PayloadKind kind, std::string_view body) {
    std::string payload;
    payload.reserve(payloadHeaderSize + body.size());
    Append(payload, std::int32_t(payloadHeaderSize), kind, std::int32_t(0));
    return payload.append(body);
}

std::optional<std::string_view> ReadPayload(PayloadKind kind, const UserMessage& message) {
    if (message.kind != betweenGames || !message.payload.starts_with(WritePayload(kind, {})))
        return {};
    return std::string_view(message.payload).substr(payloadHeaderSize);
}

std::optional<UserRecord> ReadUserRecord(std::string_view body) {
    constexpr std::size_t start = 24;
    if (body.size() < start) return {};
    // Three texts, of which the last is the name.
    std::size_t end = start;
    std::size_t length = 0;
    for (const std::size_t at : {12, 16, 20}) {
        length = Read<std::uint32_t>(body, at);
        if (length > body.size() - end) return {};
        end += length;
    }
    return UserRecord{ReadUserId(body, 4), std::string(body.substr(end - length, length))};
}

std::string WritePingAnswer(UserId session, const PacketHeader& ping) {
    PacketHeader header = MakeHeader(PacketType::PingAnswer, session);
    header.userUid = ping.userUid;
    header.userHid = ping.userHid;
    header.extra = std::int32_t(std::uint32_t(ping.extra) << 16);
    std::string bytes = WriteHeader(header);
    Append(bytes, std::int32_t(14));
    return bytes;
}

bool IsOnline(std::string_view statusReply) {
    if (statusReply.size() < sizeof(PacketHeader)) return false;
    const PacketHeader header = ReadHeader(statusReply);
    return (header.sessionUid != 0 && header.sessionHid != 0) || header.extra != 0;
}
