#include "net/network_module.h"

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "foundation/archive.h"
#include "net/game/departures.h"
#include "net/game/net_manager.h"
#include "net/game/saved_passwords.h"

namespace {

NetManager& Manager() {
    return NetManager::Instance();
}

void RunOnAll(const std::vector<AgentHandle>& agents, std::int32_t event, const VEXOVar& from,
              const VEXOVar& p1, const VEXOVar& p2) {
    for (const AgentHandle& agent : agents)
        if (agent.IsLive()) agent.GetAgentReference().ExecuteScriptForEvent(event, from, p1, p2);
}

void TellOfUser(const std::string& user, bool online) {
    RunOnAll(Manager().whoseWanted.GetAgents(user),
             online ? NetEvent::userOnline : NetEvent::userOffline, VEXOVar(0), VEXOVar(user),
             VEXOVar(0));
}

void TellThatAllAreOffline() {
    for (const std::string& user : Manager().whoseWanted.GetKeys())
        TellOfUser(user, false);
}

}  // namespace

NetworkImplementation& NetworkImplementation::Instance() {
    static NetworkImplementation module;
    return module;
}

void NetworkImplementation::ShutDown() {
    Manager().GoOffline();
}

void NetworkImplementation::Update(std::uint32_t tick) {
    NetManager& manager = Manager();
    manager.Update();
    if (tick % 20 == 10) manager.hear.RemoveDead();
    for (const auto& [sender, message] : manager.TakeScriptMessages()) {
        RunOnAll(manager.hear.GetAgents(message.channel), message.event,
                 VEXOVar(FormatUserId(sender)), message.p1, message.p2);
    }
    if (manager.client.IsOnline() != connected) {
        AnnounceLink();
        if (!connected) TellThatAllAreOffline();
    }
    if (tick % 20 == 0) {
        manager.ReduceWhoseWanted([](AgentSetRegister& wanted) { wanted.RemoveDead(); });
    }
    for (const auto& [user, online] : manager.client.TakePresenceEvents())
        TellOfUser(FormatUserId(user), online);
}

void NetworkImplementation::AnnounceLink() {
    connected = Manager().client.IsOnline();
    const VEXOVar zero(0);
    AgentManager::Instance().ExecuteScriptOnAllAgents(
        connected ? NetEvent::online : NetEvent::offline, zero, zero, zero);
}

void NetworkImplementation::WorldClosing() {
    Manager().ForgetUser();
    Manager().whoseWanted.Clear();
    Manager().hear.Clear();
    upload = {};
}

void NetworkImplementation::WorldRead() {
    TakeOutWhoHasLeft();
}

void NetworkImplementation::WorldLoaded() {
    AnnounceLink();
    // The world before this one has taken the link down with it.
    if (!connected) TellThatAllAreOffline();
}

bool NetworkImplementation::Write(VivarionsArchive& archive) {
    Manager().whoseWanted.Write(archive);
    Manager().hear.Write(archive);
    archive.WriteString(GetUserName());
    archive.WriteString(GetUserId());
    return true;
}

bool NetworkImplementation::Read(VivarionsArchive& archive) {
    Manager().whoseWanted.Read(archive);
    Manager().hear.Read(archive);
    if (archive.GetVersion() < ArchiveVersion::UserNames) return true;
    const std::string name = archive.ReadString();
    Manager().SetUser(name, SavedPasswords::Find(name));
    if (archive.GetVersion() >= ArchiveVersion::UserIds)
        Manager().SetUserId(ParseUserId(archive.ReadString()));
    return true;
}

void NetworkImplementation::ReplaceAgent(const AgentHandle& original, const AgentHandle& copy) {
    Manager().whoseWanted.AddCopy(original, copy);
    Manager().hear.AddCopy(original, copy);
}

std::string NetworkImplementation::GetUserId() const {
    return FormatUserId(Manager().GetUserId());
}

std::string NetworkImplementation::GetUserName() const {
    return Manager().GetUserName();
}

void NetworkImplementation::UploadHistory(HistoryStore& histories) {
    upload.Update(Manager().client, histories);
}

bool NetworkImplementation::StampHistoryUser(HistoryStore& histories, const std::string& moniker) {
    const std::string id = GetUserId();
    if (id.empty()) return false;
    StampUser(histories.GetCreatureHistory(moniker), id);
    return true;
}

// ---- For libraries that the program loads -------------------------------------------------------

extern "C" ModuleInterface* VivarionsEngineModuleInterface() {
    return &NetworkImplementation::Instance();
}

extern "C" std::int32_t VivarionsEngineModuleInterfaceVersion() {
    return 6;
}
