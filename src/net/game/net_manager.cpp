#include "net/game/net_manager.h"

#include "foundation/configurator.h"
#include "foundation/log.h"
#include "net/game/departures.h"
#include "net/game/warp_files.h"
#include "platform/paths.h"
#include "pray/pray_manager.h"
#include "world/warp_in.h"

namespace {

constexpr auto patience = std::chrono::seconds(10);

void Log(const std::string& text) {
    FlightRecorder::Log(FlightRecorder::Network, "dodurovid: [TRELLAN] NetManager: %s",
                        text.c_str());
}

}  // namespace

NetManager& NetManager::Instance() {
    static NetManager manager;
    return manager;
}

void NetManager::Update() {
    client.Update();
    if (client.IsOnline()) userId = client.GetUserId();
    SendOutbox();
    TakeMessages();
}

// ---- The player ---------------------------------------------------------------------------------

void NetManager::SetUser(const std::string& name, const std::string& newPassword) {
    if (name == userName && newPassword == password && !inbox.GetFolder().empty()) return;
    GoOffline();
    // Scripts may make gifts before they name a user.
    const bool wasNobody = userName.empty();
    const std::string oldOutbox = GetWarpOutDirectory();
    if (name != userName) userId = {};
    userName = name;
    password = newPassword;
    inbox = WarpInbox(GetWarpInDirectory());
    outbox = GetWarpOutDirectory();
    if (wasNobody) MoveWarpFiles(oldOutbox, outbox);
    // Files that wait there are resources like any other.
    PrayManager::Instance().FindFolders(inbox.GetFolder());
    PrayManager::Instance().RescanFolders();
}

void NetManager::ForgetUser() {
    GoOffline();
    userName.clear();
    password.clear();
    userId = {};
    inbox = {};
    outbox.clear();
    PrayManager::Instance().FindFolders();
}

// ---- The link -----------------------------------------------------------------------------------

void NetManager::GoOnline() {
    using LinkState = CParlixClient::LinkState;
    if (client.IsOnline() || client.GetLinkState() == LinkState::Connecting) return;
    Configurator server;
    server.Read("server.cfg");
    if (const std::string other = server.GetString("Override Server"); !other.empty()) {
        host = other;
        port = 0;
        server.GetInteger("Override Port", port);
        if (port == 0) port = 49152;
    }
    client.Connect(host, port, userName, password,
                   [keeper = inbox](UserId sender, std::string_view content) mutable {
                       return keeper.Store(sender, content);
                   });
    // They were asked through the last line, and nobody will answer them.
    questions.clear();
    awaitedUsers.clear();
    for (const std::string& user : whoseWanted.GetKeys())
        client.WatchUser(ParseUserId(user));
}

void NetManager::GoOffline() {
    client.Disconnect();
    TakeMessages();
    underWay = {};
}

std::string NetManager::DescribeHost() const {
    if (!client.IsOnline()) return "";
    return host + " " + std::to_string(port) + " 1 Pelluvia";
}

// ---- Other users --------------------------------------------------------------------------------

bool NetManager::QueryUserOnline(UserId user) {
    if (!user.IsValid()) return false;
    if (const bool* known = client.FindStatus(user)) return *known;
    const auto question = client.Ask(PacketType::StatusQuery, user);
    return question && question->Wait(std::chrono::milliseconds(patience).count()) &&
           IsOnline(question->GetReply());
}

std::optional<bool> NetManager::AwaitStatus(UserId user) {
    const bool isWatched = client.WatchUser(user);
    const bool* const known = isWatched ? client.FindStatus(user) : nullptr;
    if (isWatched && !known) {
        const Clock::time_point start = awaitedUsers.try_emplace(user, Clock::now()).first->second;
        if (Clock::now() - start < patience) return {};
    }
    awaitedUsers.erase(user);
    return known && *known;
}

void NetManager::ReduceWhoseWanted(const std::function<void(AgentSetRegister&)>& removal) {
    const std::vector<std::string> before = whoseWanted.GetKeys();
    removal(whoseWanted);
    for (const std::string& user : before)
        if (!whoseWanted.Contains(user)) client.UnwatchUser(ParseUserId(user));
}

std::optional<std::string> NetManager::AskSlowly(PacketType question, UserId user,
                                                 std::int32_t extra) {
    // Of what came through a line that is closed, only names are still true.
    if (!client.IsOnline() && question != PacketType::NicknameQuery) return "";
    const auto key = std::make_pair(question, user);
    const auto found = questions.find(key);
    if (found == questions.end()) {
        const auto poll = client.Ask(question, user, extra);
        if (!poll) return "";
        questions[key] = {poll, Clock::now()};
        return {};
    }
    const auto [poll, start] = found->second;
    const bool finished = poll->IsFinished();
    if (!finished && Clock::now() - start <= patience) return {};
    questions.erase(found);
    return finished ? poll->GetReply() : "";
}

// ---- Files --------------------------------------------------------------------------------------

std::string NetManager::MakeOutboxFileName(UserId destination) {
    if (outbox.empty()) outbox = GetWarpOutDirectory();
    return MakeWarpFileName(outbox, destination);
}

void NetManager::GiveUp(const std::string& path, const std::string& complaint) {
    unsendable.insert(path);
    Log(complaint + path);
}

// One at a time: the next one only follows when the last one has arrived.
void NetManager::SendOutbox() {
    if (!client.IsOnline()) return;
    if (underWay.receipt) {
        if (!underWay.receipt->IsFinished()) return;
        const File file = std::exchange(underWay, {});
        if (file.receipt->GetReply().empty()) return;
        if (!PutAwaySentFile(file.path)) GiveUp(file.path, "Could not delete sent outbox file ");
    }
    std::vector<FolderEntry> entries;
    ListFolder(outbox, std::string("*") + warpExtension, entries);
    for (const FolderEntry& entry : entries) {
        const std::string path = outbox + entry.name;
        if (entry.isFolder || unsendable.contains(path)) continue;
        SendFile(path);
        if (underWay.receipt) return;
    }
}

void NetManager::SendFile(const std::string& path) {
    const UserId destination = ParseUserId(ExtractUserFromWarpFileName(path));
    if (!destination.IsValid())
        return GiveUp(path, "Not sending warp with invalid destination in filename ");
    if (!client.FindNickname(destination)) {
        const std::optional<std::string> reply = AskSlowly(PacketType::NicknameQuery, destination);
        if (!reply || reply->empty()) return;
        if (!client.ReadNickname(destination, *reply)) return TakeBack(path);
    }
    const std::int64_t size = GetFileStamp(path).size;
    std::string content;
    if (size > std::int64_t(largestFile))
        return GiveUp(path, "Outbox file too large for Parlix message ");
    if (!ReadWholeFile(path, content)) return GiveUp(path, "Could not stat outbox file ");
    if (client.SendUserMessage(WritePayload(PayloadKind::File, content), destination))
        underWay = {path, client.Ask(PacketType::StatusQuery, destination)};
}

// It waits where the files of others do, as if the player had sent it to himself.
void NetManager::TakeBack(const std::string& path) {
    std::string content;
    if (!ReadWholeFile(path, content) || !inbox.Store(userId, content) || !DeleteOneFile(path))
        return GiveUp(path, "Could not take back outbox file ");
    Log("There is no such user as in " + path + ", which has come back");
}

void NetManager::TakeMessages() {
    for (const UserMessage& received : client.TakeMessages()) {
        if (const auto body = ReadPayload(PayloadKind::ScriptMessage, received)) {
            if (auto message = ReadScriptMessage(*body))
                scriptMessages.emplace_back(received.sender, *std::move(message));
        }
    }
}
