#include "agents/agent_copy.h"

#include <memory>
#include <sstream>

#include "agents/agent.h"
#include "agents/agent_manager.h"

namespace {

// Agents in a KeepOthers copy stand there by their address, and live as long as it does.
class LiveAgentScope {
public:
    LiveAgentScope() {
        VivarionsArchive::SetLiveObjectTest([](const PersistentObject*) { return true; });
    }
    ~LiveAgentScope() { VivarionsArchive::SetLiveObjectTest(nullptr); }
};

}  // namespace

std::string WriteAgentCopy(const AgentHandle& agent, VivarionsArchive::ExportMode mode,
                           int version) {
    std::ostringstream stream;
    VivarionsArchive archive(stream, version);
    archive.SetExportMode(mode);
    archive.WriteObject(&agent.GetAgentReference());
    archive.Finish();
    return stream.str();
}

AgentHandle ReadAgentCopy(const std::string& copy, VivarionsArchive::ExportMode mode) {
    const LiveAgentScope scope;
    std::istringstream stream(copy);
    VivarionsArchive archive(stream);
    archive.SetExportMode(mode);
    archive.SetIntoRunningWorld(true);
    // No agent comes near this.
    constexpr std::uint64_t mostBytes = 64 << 20;
    archive.SetSizeLimit(mostBytes);
    try {
        std::unique_ptr<PersistentObject> object = archive.ReadOwnObject<PersistentObject>();
        if (!object) throw VivarionsArchive::Exception("The copy holds no agent");
        auto* agent = dynamic_cast<Agent*>(object.get());
        if (!agent) VivarionsArchive::ThrowWrongClass(*object);
        static_cast<void>(object.release());
        agent->DropBadLinks();
        agent->RefreshScreenLayer();
        return agent;
    } catch (const std::exception& reason) {
        AgentManager::Instance().DiscardReadAgents(archive);
        VivarionsArchive::ThrowUnreadable(reason);
    }
}

AgentHandle ReadLoneAgent(const std::string& copy) {
    const AgentHandle handle = ReadAgentCopy(copy, VivarionsArchive::ExportMode::CutOut);
    Agent& agent = handle.GetAgentReference();
    agent.BreakLinks();
    agent.BecomeFreeWithoutCarrier();
    return handle;
}
