#include "net/client/wire.h"

#include <gtest/gtest.h>

#include <initializer_list>

namespace {

std::string Words(std::initializer_list<std::int32_t> words) {
    return {reinterpret_cast<const char*>(words.begin()), words.size() * 4};
}

TEST(UserIds, AreReadAndWritten) {
    const struct {
        const char* text;
        UserId id;
    } cases[] = {
        {"7+0", {7, 0}},
        {"007+00", {7, 0}},
        {"7+32767", {7, 32767}},
        {"2147483647+1", {2147483647, 1}},
        {"0+3", {}},
        {"+3", {}},
        {"7+", {}},
        {"7", {}},
        {"7+1+2", {}},
        {"7+32768", {}},
        {"7+-1", {}},
        {"7 +1", {}},
        {"4294967303+0", {}},
        {"", {}},
    };
    for (const auto& [text, id] : cases)
        EXPECT_EQ(ParseUserId(text), id) << text;
    EXPECT_EQ(FormatUserId({7, 0}), "7+0");
    EXPECT_EQ(FormatUserId({}), "");
}

TEST(Wire, PacketsOfTheClientHaveTheirLayout) {
    const UserId session{5, -2};
    EXPECT_EQ(WriteLogin("ab", "cd"),
              Words({37, 0, 0, 0, 0, 1, 0, 0, 1, 2, 20240219, 3, 3}) + std::string("ab\0cd\0", 6));
    EXPECT_EQ(WriteUserMessage(session, {7, 3}, {9, 4}, "hey"),
              Words({9, 5, -2, 7, 3, 0, 27, 0, 9, 4, 27, 3, 7, 3, 0, 1}) + "hey");
    const PacketHeader ping{PacketType::Ping, 0, 0, 7, 8, 0, 0, 5};
    EXPECT_EQ(WritePingAnswer(session, ping), Words({20, 5, -2, 7, 8, 0, 0, 327680, 14}));
}

TEST(Wire, MessagesOfStrangersAreReadOrDropped) {
    const auto message = ReadUserMessage(Words({27, 3, 7, 3, 0, 1}) + "hey");
    ASSERT_TRUE(message);
    EXPECT_EQ(message->sender, (UserId{7, 3}));
    EXPECT_EQ(message->payload, "hey");

    const struct {
        const char* fault;
        std::string body;
    } cases[] = {
        {"too short", std::string(23, '\0')},
        {"longer than its packet", Words({28, 3, 7, 3, 0, 1}) + "hey"},
        {"payload longer than the message", Words({27, 3, 7, 4, 0, 1}) + "hey"},
        {"negative payload", Words({27, 3, 7, -1, 0, 1}) + "hey"},
        {"negative message", Words({-1, 3, 7, 3, 0, 1}) + "hey"},
        {"reserved word", Words({27, 3, 7, 3, 1, 1}) + "hey"},
        {"reserved half of a word", Words({27, 0x10003, 7, 3, 0, 1}) + "hey"},
    };
    for (const auto& [fault, body] : cases)
        EXPECT_FALSE(ReadUserMessage(body)) << fault;
}

TEST(Wire, RecordsOfUsersHoldTheNicknameLast) {
    const auto record = ReadUserRecord(Words({0, 7, 3, 1, 2, 3}) + "abbccc");
    ASSERT_TRUE(record);
    EXPECT_EQ(record->user, (UserId{7, 3}));
    EXPECT_EQ(record->nickname, "ccc");
    EXPECT_FALSE(ReadUserRecord(Words({0, 7, 3, 1, 2, 4}) + "abbccc"));
    EXPECT_FALSE(ReadUserRecord(Words({0, 7, 3, -1, 2, 3}) + "abbccc"));
}

TEST(Wire, UsersAreOnlineBySessionOrMark) {
    EXPECT_TRUE(IsOnline(Words({19, 1, 1, 0, 0, 1, 0, 0})));
    EXPECT_TRUE(IsOnline(Words({19, 0, 0, 0, 0, 1, 0, 1})));
    EXPECT_FALSE(IsOnline(Words({19, 1, 0, 0, 0, 1, 0, 0})));
    EXPECT_FALSE(IsOnline(""));
}

}  // namespace
