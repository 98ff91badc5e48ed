#include "net/client/parlix_client.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <functional>

#include "platform/tcp_connection.h"
#include "service/stand_in_service.h"
#include "support/await.h"
#include "support/temporary_folder.h"

namespace {

using LinkState = CParlixClient::LinkState;
using Clock = std::chrono::steady_clock;

class Client : public testing::Test {
protected:
    // Updates the clients, as games do at every tick, until something holds.
    bool Await(const std::function<bool()>& condition) {
        const auto update = [&] {
            ann.Update();
            ben.Update();
            return condition();
        };
        return ::Await(update, std::chrono::milliseconds(1));
    }
    LinkState LogIn(CParlixClient& client, const std::string& name) {
        // The service refuses who has just left, until it knows of that.
        constexpr std::int32_t stillThere = 1;
        EXPECT_TRUE(Await([&] {
            client.Connect("127.0.0.1", service.GetPort(), name, "secret", keeper);
            EXPECT_TRUE(Await([&] { return client.GetLinkState() != LinkState::Connecting; }));
            return client.GetLastError() != stillThere;
        }));
        return client.GetLinkState();
    }
    void LogInBoth() {
        ASSERT_EQ(LogIn(ann, "Ann"), LinkState::Online);
        ASSERT_EQ(LogIn(ben, "Ben"), LinkState::Online);
    }

    StandInService service;
    std::atomic<int> refused = 0;  // the user whose files are
    std::atomic<int> filesStored = 0;
    const FileKeeper keeper = [this](UserId sender, std::string_view) {
        if (sender.uid == refused) return false;
        ++filesStored;
        return true;
    };
    CParlixClient ann;
    CParlixClient ben;
};

TEST_F(Client, ExchangesMessagesWholeAndInOrder) {
    service.inPieces = true;
    LogInBoth();
    std::vector<std::string> sent = {"", "hello", std::string(300000, 'x')};
    for (const std::string& text : sent)
        EXPECT_TRUE(ann.SendUserMessage(text, ben.GetUserId()));
    std::vector<std::string> received;
    EXPECT_TRUE(Await([&] {
        for (const UserMessage& message : ben.TakeMessages()) {
            EXPECT_EQ(message.sender, ann.GetUserId());
            received.push_back(message.payload);
        }
        return received.size() == sent.size();
    }));
    EXPECT_EQ(received, sent);
}

TEST_F(Client, LearnsWhetherWatchedUsersAreOnline) {
    // Wanted before the link stands, and before that user's first login.
    ann.Connect("127.0.0.1", service.GetPort(), "Ann", "secret", keeper);
    const UserId friendId{2, 0};
    EXPECT_TRUE(ann.WatchUser(friendId));
    ASSERT_TRUE(Await([&] { return ann.FindStatus(friendId); }));
    EXPECT_FALSE(*ann.FindStatus(friendId));
    EXPECT_EQ(ann.TakePresenceEvents(), (std::map<UserId, bool>{{friendId, false}}));

    ASSERT_EQ(LogIn(ben, "Ben"), LinkState::Online);
    EXPECT_TRUE(Await([&] { return *ann.FindStatus(friendId); }));
    EXPECT_EQ(*ann.FindNickname(friendId), "Ben");
    ben.Disconnect();
    EXPECT_TRUE(Await([&] { return !*ann.FindStatus(friendId); }));

    ann.UnwatchUser(friendId);
    EXPECT_FALSE(ann.FindStatus(friendId));
    EXPECT_FALSE(ben.WatchUser(friendId)) << "without a link";
}

TEST_F(Client, TellsWhyALoginFails) {
    const struct {
        int refusal;
        std::int32_t error;
    } cases[] = {{3, 3}, {0, CParlixClient::Refused}};
    for (const auto& [refusal, error] : cases) {
        service.refusal = refusal;
        EXPECT_EQ(LogIn(ann, "Ann"), LinkState::Failed);
        EXPECT_EQ(ann.GetLastError(), error);
        EXPECT_EQ(ann.GetUserId(), UserId{});
    }
    service.refusal = -1;
    ann.Connect("127.0.0.1", 1, "Ann", "secret", keeper);
    EXPECT_TRUE(Await([&] { return ann.GetLinkState() == LinkState::Failed; }));
    EXPECT_EQ(ann.GetLastError(), CParlixClient::Unreachable);
    EXPECT_EQ(LogIn(ann, "Ann"), LinkState::Online);
    EXPECT_EQ(ann.GetLastError(), 0);
}

TEST_F(Client, NoticesALostLineAndEndsItsQuestions) {
    LogInBoth();
    service.stalled = true;
    const auto question = ann.Ask(PacketType::NicknameQuery, ben.GetUserId());
    EXPECT_FALSE(question->Wait(50));
    service.DropLines();
    EXPECT_TRUE(question->Wait(5000));
    EXPECT_EQ(question->GetReply(), "");
    EXPECT_TRUE(Await([&] { return ann.GetLinkState() == LinkState::Lost; }));
    EXPECT_FALSE(ann.SendUserMessage("lost", {2, 0}));
}

TEST_F(Client, AnswersThatNobodyWantsAnyMoreReachNobodyElse) {
    ASSERT_EQ(LogIn(ann, "Ann"), LinkState::Online);
    // The answer to this has a longer header than others.
    ann.Ask(PacketType::StatisticsQuery, {});
    const auto question = ann.Ask(PacketType::NicknameQuery, ann.GetUserId());
    ASSERT_TRUE(question->Wait(5000));
    EXPECT_EQ(ReadUserRecord(question->GetReply().substr(sizeof(PacketHeader)))->nickname, "Ann");
}

TEST_F(Client, SurvivesWhatItDoesNotKnow) {
    LogInBoth();
    service.Ping();
    PacketHeader unknown{PacketType(29)};
    unknown.bodyLength = 5000;
    service.SendRaw(WriteHeader(unknown) + std::string(5000, 'x'));
    unknown.transaction = 99;
    service.SendRaw(WriteHeader(unknown) + std::string(5000, 'x'));
    EXPECT_TRUE(ann.SendUserMessage("still here", ben.GetUserId()));
    EXPECT_TRUE(Await([&] { return !ben.TakeMessages().empty(); }));
    EXPECT_TRUE(Await([&] { return service.CountPingAnswers() == 2; }));

    unknown.bodyLength = -1;
    service.SendRaw(WriteHeader(unknown));
    EXPECT_TRUE(Await([&] { return ann.GetLinkState() == LinkState::Lost; }));
}

// Whatever one sends, another's files arrive, and his own as soon as there is room.
TEST_F(Client, GetsLaterWhatItCanNotStore) {
    service.silence = 10;
    LogInBoth();
    const std::string file = WritePayload(PayloadKind::File, "PRAY");
    refused = ann.GetUserId().uid;
    for (CParlixClient* sender : {&ann, &ann, &ben})
        EXPECT_TRUE(sender->SendUserMessage(file, ben.GetUserId()));
    EXPECT_TRUE(Await([&] { return filesStored == 1; }));
    const int answers = service.CountPingAnswers();
    EXPECT_TRUE(Await([&] { return service.CountPingAnswers() > answers + 5; }));
    EXPECT_EQ(filesStored, 1);
    refused = 0;
    EXPECT_TRUE(Await([&] { return filesStored == 3; }));
}

TEST_F(Client, HearsFromTheServiceWhenNobodyElseSpeaks) {
    service.silence = 10;
    ASSERT_EQ(LogIn(ann, "Ann"), LinkState::Online);
    EXPECT_TRUE(Await([&] { return service.CountPingAnswers() >= 3; }));
}

TEST_F(Client, IsServedWhateverOthersSend) {
    ASSERT_EQ(LogIn(ann, "Ann"), LinkState::Online);
    const std::string login = WriteLogin("Eve", "secret");
    const auto number = [](std::int32_t value) {
        return std::string(reinterpret_cast<const char*>(&value), sizeof value);
    };
    const std::string rows[] = {
        "nonsense",
        login.substr(0, 44) + number(-1) + login.substr(48),
        login.substr(0, 44) + number(INT32_MAX) + login.substr(48),
        login + WriteHeader({.type = PacketType::UserMessage, .bodyLength = -20}),
        login + WriteHeader({.type = PacketType::UserMessage}) + std::string(8, '\0'),
        login,
    };
    // A busy machine needs its time for what is sent below.
    constexpr int patience = 60000;
    const auto isServed = [&] {
        return ann.Ask(PacketType::NicknameQuery, ann.GetUserId())->Wait(patience);
    };
    std::vector<std::unique_ptr<TcpConnection>> others;
    for (const std::string& row : rows) {
        others.push_back(TcpConnection::Open("127.0.0.1", service.GetPort(), 1000));
        ASSERT_TRUE(others.back() && others.back()->Send(row));
        EXPECT_TRUE(isServed()) << row;
    }
    // Eve never reads what she gets.
    EXPECT_TRUE(ann.SendUserMessage(std::string(largestMessage, 'x'), {2, 0}));
    EXPECT_TRUE(isServed());
}

// Whoever has a number keeps it, and with it what others send him.
TEST(Service, KnowsItsUsersAgain) {
    const TemporaryFolder folder;
    folder.Write("users.txt", "Old\n");  // as older services have left it, without a password
    const struct {
        const char* name;
        const char* password;
        std::int32_t error;
        std::int32_t number;
    } rows[] = {{"", "secret", 3, 0},         {"Ann", "secret", 0, 2}, {"Ann", "guess", 3, 0},
                {"Ben\nEve", "secret", 3, 0}, {"Cy", "", 0, 3},        {"Cy", "guess", 3, 0},
                {"Old", "secret", 0, 1},      {"Old", "guess", 3, 0},  {"Ann", "secret", 0, 2}};
    for (const auto& [name, password, error, number] : rows) {
        const StandInService service(0, folder.Path());
        CParlixClient client;
        client.Connect("127.0.0.1", service.GetPort(), name, password, {});
        while (client.GetLinkState() == LinkState::Connecting)
            client.Update();
        EXPECT_EQ(client.GetLastError(), error) << name << " " << password;
        EXPECT_EQ(client.GetUserId().uid, number) << name << " " << password;
    }
    EXPECT_EQ(folder.Read("users.txt").find("secret"), std::string::npos);
}

TEST_F(Client, NeverWaitsForAServiceThatStalls) {
    service.stalled = true;
    const auto start = Clock::now();
    ann.Connect("127.0.0.1", service.GetPort(), "Ann", "secret", keeper);
    EXPECT_TRUE(Await([&] { return service.CountLogins() == 1; }));
    EXPECT_EQ(ann.GetLinkState(), LinkState::Connecting);
    ann.Disconnect();
    EXPECT_EQ(ann.GetLinkState(), LinkState::Offline);
    // Whoever waits for the answer to a login does so for half a minute.
    EXPECT_LT(Clock::now() - start, std::chrono::seconds(30));
    service.stalled = false;
    EXPECT_EQ(LogIn(ann, "Ann"), LinkState::Online)
        << "the abandoned attempt has let go of its line";
}

}  // namespace
