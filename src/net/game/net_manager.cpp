#include "net/game/net_manager.h"

#include <ctime>

#include "foundation/configurator.h"
#include "foundation/log.h"
#include "net/game/received_creatures.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "pray/pray_manager.h"
#include "world/warp_in.h"

namespace {

constexpr const char* warpExtension = ".warp";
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
    if (name == userName && newPassword == password && !inbox.empty()) return;
    GoOffline();
    if (name != userName) userId = {};
    userName = name;
    password = newPassword;
    inbox = GetWarpInDirectory();
    outbox = GetWarpOutDirectory();
    // Files that wait there are resources like any other.
    PrayManager::Instance().FindFolders(inbox);
    PrayManager::Instance().RescanFolders();
}

void NetManager::ForgetUser() {
    GoOffline();
    userName.clear();
    password.clear();
    userId = {};
    inbox.clear();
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
    client.Connect(host, port, userName, password);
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

void NetManager::ReduceWhoseWanted(const std::function<void(AgentSetRegister&)>& removal) {
    const std::vector<std::string> before = whoseWanted.GetKeys();
    removal(whoseWanted);
    for (const std::string& user : before)
        if (!whoseWanted.Contains(user)) client.UnwatchUser(ParseUserId(user));
}

std::optional<std::string> NetManager::AskSlowly(PacketType question, UserId user,
                                                 std::int32_t extra) {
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

std::string NetManager::MakeFileName(const std::string& folder, UserId user) {
    const std::string start = folder + std::to_string(std::time(nullptr)) + "T";
    std::string path;
    do {
        path = start + std::to_string(++fileCounter) + "-" + FormatUserId(user) + warpExtension;
    } while (PathExists(path));
    return path;
}

std::string NetManager::MakeOutboxFileName(UserId destination) {
    if (outbox.empty()) outbox = GetWarpOutDirectory();
    return MakeFileName(outbox, destination);
}

std::string NetManager::ExtractUserFromWarpFileName(const std::string& name) {
    const std::size_t dash = name.rfind('-');
    const std::size_t dot = name.rfind('.');
    if (dash == name.npos || dot == name.npos || dot < dash) return "";
    return name.substr(dash + 1, dot - dash - 1);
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
        if (!DeleteOneFile(file.path)) GiveUp(file.path, "Could not delete sent outbox file ");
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
    const std::int64_t size = GetFileStamp(path).size;
    std::string content;
    if (size > std::int64_t(largestFile))
        return GiveUp(path, "Outbox file too large for Parlix message ");
    if (!ReadWholeFile(path, content)) return GiveUp(path, "Could not stat outbox file ");
    if (client.SendUserMessage(WritePayload(PayloadKind::File, content), destination))
        underWay = {path, client.Ask(PacketType::StatusQuery, destination)};
}

void NetManager::TakeMessages() {
    for (UserMessage& message : client.TakeMessages())
        received.push_back(std::move(message));
    for (; !received.empty(); received.pop_front()) {
        const auto& [sender, kind, payload] = received.front();
        if (kind != 1) continue;
        if (const auto content = ReadPayload(PayloadKind::File, payload)) {
            // The sender has deleted his file by now.
            if (!StoreFile(sender, *content)) return;
        } else if (const auto body = ReadPayload(PayloadKind::ScriptMessage, payload)) {
            if (auto message = ReadScriptMessage(*body))
                scriptMessages.emplace_back(sender, *std::move(message));
        }
    }
}

bool NetManager::StoreFile(UserId sender, std::string_view content) {
    if (inbox.empty()) return false;
    ReceivedCreatures known(inbox);
    if (known.Contains(content)) return true;
    const std::string path = MakeFileName(inbox, sender);
    if (ReplaceFile(path, content)) {
        known.Add(content);
        storingFails = false;
        return true;
    }
    // Once for each time that the disk gets full, not at every tick.
    if (!std::exchange(storingFails, true)) Log("Writing " + path + ".tmp failed!");
    return false;
}
