#include "net/game/script_message.h"

#include <gtest/gtest.h>

#include "net/history_upload.h"

namespace {

TEST(ScriptMessages, ArriveAsTheyWereSent) {
    const UserMessage sent{
        {}, 1, WriteScriptMessage({"garden", 1003, VEXOVar(1.5f), VEXOVar("hello")})};
    EXPECT_EQ(sent.payload.size(), 20 + 6 + 8 + 8 + 5);
    EXPECT_FALSE(ReadPayload(PayloadKind::File, sent));
    const auto body = ReadPayload(PayloadKind::ScriptMessage, sent);
    ASSERT_TRUE(body);
    const auto message = ReadScriptMessage(*body);
    ASSERT_TRUE(message);
    EXPECT_EQ(message->channel, "garden");
    EXPECT_EQ(message->event, 1003);
    EXPECT_EQ(message->p1.GetFloat(), 1.5f);
    EXPECT_EQ(message->p2.GetString(), "hello");
    for (std::size_t size = 0; size < body->size(); ++size)
        EXPECT_FALSE(ReadScriptMessage(body->substr(0, size))) << size;
}

TEST(HistoryRecords, HoldWhatIsNew) {
    CreatureHistory history;
    history.moniker = "001-fern";
    history.events.resize(3);
    history.events[0].uploadPending = false;
    history.events[0].userText = "first";
    history.events[1].type = LifeEvent::photographed;  // is never told
    history.events[2].type = LifeEvent::warpedOut;
    const std::string record = WriteHistoryRecord(history).bytes;
    EXPECT_EQ(record.size(), 4 + 8 + 1 + 20 + 4 + 44 + 4 + 4 + 8 + 5);
    EXPECT_EQ(record.substr(record.size() - 4), std::string("\0\0\0\0", 4)) << "its number";
    history.headerUploadPending = false;
    history.events[2].uploadPending = false;
    history.events[0].uploadReference = "first";
    EXPECT_EQ(WriteHistoryRecord(history).bytes.size(), 4 + 8 + 1 + 4 + 4 + 4);
    // What happened under an earlier user stays his.
    history.events[0].networkUser = "1+0";
    StampUser(history, "2+0");
    EXPECT_EQ(history.events[0].networkUser + " " + history.events[2].networkUser, "1+0 2+0");
}

}  // namespace
