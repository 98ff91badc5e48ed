#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "net/client/parlix_client.h"
#include "net/game/agent_set_register.h"
#include "net/game/script_message.h"
#include "net/game/warp_inbox.h"

// Events of the online service. The last two are about a user whom the agent wants to hear of.
namespace NetEvent {
enum : std::int32_t { online = 135, offline = 136, userOnline = 137, userOffline = 138 };
}

// Stands between the online service and the game: who the player is there, the files that travel,
// and the agents that listen.
//
// Files wait in the user's outbox until the service has answered a question that was sent behind
// them, since it gives no receipts. One whose answer was lost is sent again. The service refuses
// files for a number that nobody has, so it is asked for the receiver first.
class NetManager {
public:
    static NetManager& Instance();

    // Every tick: takes in what has come, and sends the next file.
    void Update();

    // The player
    void SetUser(const std::string& name, const std::string& password);
    void ForgetUser();
    const std::string& GetUserName() const { return userName; }
    // Nobody until this user has been online once. Saved with the world.
    UserId GetUserId() const { return userId; }
    void SetUserId(UserId id) { userId = id; }

    // The link
    void GoOnline();
    void GoOffline();
    std::string DescribeHost() const;  // empty when offline
    CParlixClient client;

    // Other users. This one may wait for the service, for at most ten seconds.
    bool QueryUserOnline(UserId user);
    // From now on the service tells of this one. None as long as it may still answer whether he is
    // online: ask again at a later tick.
    std::optional<bool> AwaitStatus(UserId user);
    // Takes agents out of the register below; the service needs not tell any more of users whom
    // nobody wants then.
    void ReduceWhoseWanted(const std::function<void(AgentSetRegister&)>& removal);
    // Asks again and again at later ticks: none until the answer has come. It is empty when there
    // is no link, or when nothing has come for ten seconds.
    std::optional<std::string> AskSlowly(PacketType question, UserId user, std::int32_t extra = 0);

    // What scripts of other users have sent, with its sender.
    std::vector<std::pair<UserId, ScriptMessage>> TakeScriptMessages() {
        return std::exchange(scriptMessages, {});
    }

    // A path for a new file to a user.
    std::string MakeOutboxFileName(UserId destination);
    // A creature's file must fit into one message.
    static constexpr std::size_t largestFile = 16777180;

    // Who listens
    AgentSetRegister whoseWanted;  // by user
    AgentSetRegister hear;         // by channel

private:
    using Clock = std::chrono::steady_clock;
    struct Question {
        std::shared_ptr<TrellanTransactionPoll> poll;
        Clock::time_point start;
    };
    struct File {
        std::string path;
        std::shared_ptr<TrellanTransactionPoll> receipt;  // null when nothing is under way
    };

    void SendOutbox();
    void SendFile(const std::string& path);
    void TakeMessages();
    void GiveUp(const std::string& path, const std::string& complaint);
    void TakeBack(const std::string& path);

    std::string userName;
    std::string password;
    UserId userId;
    std::string host = "localhost";
    std::int32_t port = 49152;

    std::string outbox;
    WarpInbox inbox;
    File underWay;
    std::set<std::string> unsendable;  // the log has told why
    std::vector<std::pair<UserId, ScriptMessage>> scriptMessages;

    std::map<std::pair<PacketType, UserId>, Question> questions;
    std::map<UserId, Clock::time_point> awaitedUsers;  // since when
};
