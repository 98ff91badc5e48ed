// The archive of a world: everything about it in one stream, its agents included.

#include <algorithm>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "display/main_camera.h"
#include "display/progress_indicator.h"
#include "foundation/error_message.h"
#include "foundation/record.h"
#include "map/map.h"
#include "script/scriptorium.h"
#include "world/modules.h"
#include "world/world.h"

namespace {

template <class Record>
void DescribeMessage(Record& r, WorldMessage& message) {
    if (Record::Reading() && r.Version() < ArchiveVersion::AnySender) {
        AgentHandle from;
        r.Value(from);
        message.from = VEXOVar(from);
    } else {
        r.Value(message.from);
    }
    r.Value(message.to);
    r.Int(message.number);
    r.Value(message.p1);
    r.Value(message.p2);
    r.Int(message.dueTick);
}

// What old worlds kept here: two agents, or sixteen short numbers.
void SkipOldAgents(VivarionsArchive& archive) {
    AgentHandle forgotten;
    forgotten.Read(archive);
    forgotten.Read(archive);
}

void SkipOldTimeStamps(VivarionsArchive& archive) {
    char stamps[32];
    archive.ReadBytes(stamps, sizeof stamps);
}

// Who was to die when the world was saved. All of the archive may refer to them and their cameras,
// so they live until it is read.
void KillDoomedAgents() {
    for (AgentWalk walk; Agent* agent = walk.Next();) {
        if (agent->markedForDeath) AgentManager::Instance().KillAgent(agent);
    }
}

// Ends the indicator and the mark of a read, however the read ends.
class ReadingScope {
public:
    explicit ReadingScope(bool& mark) : reading(mark) { reading = true; }
    ~ReadingScope() {
        reading = false;
        ProgressIndicator::End();
    }

private:
    bool& reading;
};

}  // namespace

template <class Record>
void World::DescribeTints(Record& r) {
    r.List(tints, [](auto& inner, TintManager& tint) { inner.Value(tint); });
}

// A name that the archive doesn't hold keeps its value.
template <class Record>
void World::DescribeGameVariables(Record& r) {
    if constexpr (Record::Reading()) {
        for (std::int32_t left = r.Archive().ReadCount(); left > 0; --left) {
            const std::string variable = r.Archive().ReadString();
            gameVariables[variable].Read(r.Archive());
        }
    } else {
        r.Int(gameVariables.size());
        for (auto& [variable, value] : gameVariables) {
            r.Text(variable);
            r.Value(value);
        }
    }
}

template <class Record>
void World::DescribeMessages(Record& r) {
    if constexpr (Record::Reading()) {
        for (std::int32_t left = r.Archive().ReadCount(); left > 0; --left) {
            WorldMessage message;
            DescribeMessage(r, message);
            const auto due = static_cast<std::uint32_t>(message.dueTick);
            delayedMessages.emplace(due, std::move(message));
        }
        for (std::int32_t left = r.Archive().ReadCount(); left > 0; --left)
            DescribeMessage(r, messages.emplace_back());
    } else {
        // The archive can't tell a dead sender from none, and his messages end with him.
        const auto isVoid = [](const WorldMessage& message) { return message.IsVoid(); };
        std::erase_if(delayedMessages, [&](const auto& entry) { return isVoid(entry.second); });
        std::erase_if(messages, isVoid);
        r.Int(delayedMessages.size());
        for (auto& [due, message] : delayedMessages)
            DescribeMessage(r, message);
        r.Int(messages.size());
        for (WorldMessage& message : messages)
            DescribeMessage(r, message);
    }
}

template <class Record>
void World::DescribeFiles(Record& r) {
    for (std::vector<FilePath>* list : {&filesGivenUp, &filesForAttic, &filesCreated})
        r.List(*list, [](auto& inner, FilePath& file) { inner.Value(file); });
    r.List(porchImports, [](auto& inner, std::string& file) { inner.Text(file); });
}

void World::WriteModules(VivarionsArchive& archive) const {
    for (ModuleInterface* module : ModuleRegistry::Instance().GetModules()) {
        if (!module->HasModuleData()) continue;
        archive.WriteString(module->GetName());
        module->Write(archive);
    }
    archive.WriteString("");
}

void World::ReadModules(VivarionsArchive& archive) {
    while (true) {
        const std::string wanted = archive.ReadString();
        if (wanted.empty()) return;
        const auto& modules = ModuleRegistry::Instance().GetModules();
        const auto found =
            std::find_if(modules.begin(), modules.end(),
                         [&](ModuleInterface* module) { return module->GetName() == wanted; });
        if (found == modules.end())
            ErrorMessageHandler::Throw("module_error", 1, "World::Read", wanted);
        (*found)->Read(archive);
    }
}

// All that stands before the agents.
template <class Record>
void World::Describe(Record& r) {
    r.Text(password);
    std::int32_t reserved = 0;
    r.Int(reserved);
    if (r.Version() >= ArchiveVersion::CommonLayout) DescribeTints(r);
    r.Value(*scriptorium);
    r.Value(*map);
    r.Int(calendar.seasonsPerYear);
    r.Int(calendar.daysPerSeason);
    r.Int(calendar.minutesPerDay);
    r.Int(calendar.daysPerYear);
    r.Int(tick);
    r.Int(paused);
    if (HasVillageLayout(r.Version())) DescribeTints(r);
    r.Value(selectedCreature);
    const bool isOld = Record::Reading() && r.Version() < ArchiveVersion::NoTimeStamps;
    if (isOld) SkipOldAgents(r.Archive());
    DescribeGameVariables(r);
    r.List(bootstrapFoldersRun, [](auto& inner, std::string& folder) { inner.Text(folder); });
    if (isOld) SkipOldTimeStamps(r.Archive());
    DescribeMessages(r);
    r.Int(pixelFormat);
    DescribeFiles(r);
    r.Text(uniqueIdentifier);
    r.Value(histories);
}

template <class Record>
void World::DescribeLooks(Record& r) {
    if (r.Version() < ArchiveVersion::FullscreenShaders) return;
    r.List(shaderEffects, [](auto& inner, FullscreenShaderEffect& effect) {
        inner.Value(effect.owner);
        inner.Text(effect.call.name);
        for (float& param : effect.call.params)
            inner.Float(param);
    });
    shaderEffectsChanged = true;
}

bool World::Write(VivarionsArchive& archive) {
    ProgressIndicator::Start(ProgressIndicator::Writing, name);
    ProgressIndicator::SetTotal(std::int32_t(AgentManager::Instance().GetAgentCount()));
    SaveRecord record(archive);
    Describe(record);
    if (!AgentManager::Instance().Write(archive, [] { ProgressIndicator::Advance(1); }))
        return false;
    DescribeLooks(record);
    MainCamera::Instance().Write(archive);
    WriteModules(archive);
    ProgressIndicator::End();
    return true;
}

bool World::Read(VivarionsArchive& archive, std::int32_t size) {
    const ReadingScope scope(reading);
    AgentManager::Instance().KillAllAgents();
    map->Reset();
    const ArchiveVersion version = archive.GetVersion();
    if (version < ArchiveVersion::Oldest) return false;

    ProgressIndicator::Start(ProgressIndicator::Reading, name);
    ProgressIndicator::SetTotal(size);
    archive.SetProgress([](std::uint32_t bytes) { ProgressIndicator::Advance(int(bytes)); });
    scriptorium->Clear();

    LoadRecord record(archive);
    Describe(record);
    if (!AgentManager::Instance().Read(archive)) return false;
    DescribeLooks(record);
    if (!MainCamera::Instance().Read(archive)) return false;
    if (version < ArchiveVersion::CommonLayout && !HasVillageLayout(version)) DescribeTints(record);
    if (version >= ArchiveVersion::Modules) ReadModules(archive);
    KillDoomedAgents();
    archive.SetProgress({});
    ProgressIndicator::End();

    if (name != "Startup") RunBootstrap();
    const Point position = MainCamera::Instance().GetPosition();
    SetMetaRoom(map->GetCurrentMetaRoom(), 0, position.x, position.y, false);
    return true;
}
