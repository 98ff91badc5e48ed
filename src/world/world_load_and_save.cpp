// A world's folder: the archive and its backup, how a world is loaded, begun and saved, and the
// script folders that it runs.

#include <algorithm>
#include <chrono>
#include <fstream>
#include <utility>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "agents/script_event.h"
#include "display/main_camera.h"
#include "display/progress_indicator.h"
#include "foundation/app_requests.h"
#include "foundation/archive.h"
#include "foundation/crash_handler.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
#include "foundation/numbers.h"
#include "foundation/player_settings.h"
#include "foundation/strings.h"
#include "foundation/this_game.h"
#include "map/map.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "platform/system_files.h"
#include "script/vxs_installer.h"
#include "world/modules.h"
#include "world/world.h"
#include "world/world_snapshot.h"

namespace {

constexpr const char* saveContext = "World::Save";

// Letter case doesn't count, as for all names of files: a copy of a game may change it.
bool Contains(const std::vector<std::string>& names, const std::string& name) {
    return std::ranges::any_of(
        names, [&](const std::string& known) { return EqualsIgnoringCase(known, name); });
}

std::string FindFreeName(const std::string& start) {
    std::string name = start;
    for (int number = 2; PathExists(name); ++number)
        name = start + std::to_string(number);
    return name;
}

void SortAndDropDuplicates(std::vector<std::string>& names) {
    std::sort(names.begin(), names.end());
    std::vector<std::string> distinct;
    for (const std::string& name : names) {
        if (!Contains(distinct, name)) distinct.push_back(name);
    }
    names = std::move(distinct);
}

}  // namespace

void World::SetName(const std::string& newName) {
    name = newName;
    DirectoryManager::SetCurrentWorld(name);
}

std::string World::FormatFileError(const std::string& message, const std::string& path) {
    return message + " '" + path + "'";
}

std::vector<std::string> World::ScanWorlds() {
    std::vector<std::string> names;
    FileList::GatherSorted(DirectoryManager::GetHome(DirectoryKind::Worlds), names);
    std::erase_if(
        names, [](const std::string& world) { return world == "Startup" || world == "startup"; });
    return names;
}

std::string World::GetFolder(const std::string& worldName) {
    return DirectoryManager::GetHome(DirectoryKind::Worlds) + worldName + "/";
}

const char* World::GetWorldArchiveName() {
    return thisGame.name == "Glimmerkin" ? WorldFile::archiveOfGlimmerkin : WorldFile::archive;
}

// ---- Loading ------------------------------------------------------------------------------------

bool World::Load(const std::string& worldName, LoadOptions options) {
    constexpr const char* context = "World::Load";
    if (std::exchange(loaded, true)) {
        ErrorMessageHandler::Show("archive_error", 11, context);
        return false;
    }
    SetName(worldName);
    const std::string folder = GetFolder(name);
    const std::string archive = folder + GetWorldArchiveName();
    const std::string backup = archive + ".bak";
    const std::string file = FileExists(archive) ? archive : folder + WorldFile::olderArchive;
    const bool hasArchive = FileExists(file);
    keepReplacedAs = FindFreeName(archive + ".unread");
    try {
        CreateFolder(folder);
        // Only a folder without any archive begins a new world: a damaged one must not be replaced.
        if (!hasArchive && !FileExists(backup)) {
            BeginWithoutArchive();
        } else {
            const bool useBackup = options.useBackup || !hasArchive;
            ReadArchive(useBackup ? backup : file, options.readVersion59As60);
            if (!useBackup) keepReplacedAs = backup;
        }
    } catch (const std::exception& exception) {
        ProgressIndicator::End();
        ErrorMessageHandler::ShowException(exception, context);
        return false;
    }
    ProgressIndicator::End();
    FinishLoading();
    if (options.useBackup && hasArchive) {
        ErrorMessageHandler::NonLocalisable(
            "The newest state of the world '" + name +
                "' can't be read, so an older one is open.\n\n"
                "The newest isn't lost. When this one is saved, it is kept as\n" +
                AbsolutePath(keepReplacedAs) +
                "\n\nOnce it can be read again, by a newer version of the game perhaps, "
                "give it its old name:\n" +
                AbsolutePath(archive),
            context);
    }
    return true;
}

void World::ReadArchive(const std::string& file, bool readVersion59As60) {
    std::ifstream stream = OpenInput(ResolvePath(file));
    if (!stream) throw BasicException(FormatFileError("Could not open world archive", file));
    stream.seekg(0, std::ios::end);
    const auto size = static_cast<std::int32_t>(stream.tellg());
    stream.seekg(0);
    VivarionsArchive archive(stream, readVersion59As60);
    archiveVersion = archive.GetVersion();
    try {
        if (!Read(archive, size))
            throw BasicException(FormatFileError("Could not read world archive", file));
    } catch (const std::exception& reason) {
        AgentManager::Instance().DiscardReadAgents(archive);
        VivarionsArchive::ThrowUnreadable(reason);
    }
    RestoreFromBasement();
    MoveToAttic();
    ImportFromPorch();
}

void World::BeginWithoutArchive() {
    if (name == "Startup") {
        VxsInstaller installer(*scriptorium);
        const std::string& bootstrap = DirectoryManager::GetHome(DirectoryKind::Bootstrap);
        if (!FolderExists(bootstrap)) {
            FlightRecorder::Log(FlightRecorder::Fatal,
                                "There are no scripts in '%s': the game stays empty",
                                bootstrap.c_str());
        }
        const std::string first = bootstrap + startFolder + "/";
        installer.InstallFolder(FolderExists(first) ? first : bootstrap, false);
    } else {
        bootstrapFoldersRun = {startFolder};
        RunBootstrap();
    }
    RestoreFromBasement();
    ImportFromPorch();
    if (PointerAgentHandle.IsValid()) PointerAgentHandle.GetAgentReference().Show();
}

void World::FinishLoading() {
    ReadEngineGameVars();
    ApplySoundGameVars();
    appRequests.refreshView = true;
    // Whatever scripts have killed or paused, the hand hears of it, and can bring back the rest.
    if (PointerAgentHandle.IsValid()) PointerAgentHandle.GetAgentReference().running = true;
    for (ModuleInterface* module : ModuleRegistry::Instance().GetModules())
        module->WorldRead();
    const VEXOVar& zero = VEXOVar::NoParameter;
    AgentManager::Instance().ExecuteScriptOnAllAgents(ScriptEvent::worldLoaded,
                                                      VEXOVar(AgentHandle()), zero, zero);
    for (ModuleInterface* module : ModuleRegistry::Instance().GetModules())
        module->WorldLoaded();
    MainCamera& camera = MainCamera::Instance();
    camera.needsRedraw = true;
    // The world that games start with may only lead on to another.
    if (appRequests.pendingWorldName.empty()) camera.Render(0, false, true);
}

// ---- Saving -------------------------------------------------------------------------------------

bool World::BeginSave() {
    FinishSave();
    if (name.empty()) {
        ErrorMessageHandler::Show("archive_error", 7, saveContext);
        return GiveUpSave();
    }
    const bool compatible = ReadIntegerSetting("CompatibleSaves") != 0;
    if (compatible && map->AnyMetaRoomWraps()) {
        ErrorMessageHandler::NonLocalisable(
            "Compatible saves cannot represent horizontally wrapping metarooms. Disable "
            "CompatibleSaves or disable wrapping before saving.",
            saveContext);
        return GiveUpSave();
    }
    try {
        const auto content = VivarionsArchive::MakeContent();
        VivarionsArchive archive(content, compatible ? VivarionsArchive::compatibleVersion
                                                     : VivarionsArchive::currentVersion);
        StartSaving(content);
        if (!Write(archive)) throw BasicException("World serialisation failed");
        archive.Finish();
    } catch (const std::exception& exception) {
        saving = {};  // it waits for the thread, which gives up an archive that was broken off
        ProgressIndicator::End();
        ShowErrorMessage(exception.what(), saveContext);
        return GiveUpSave();
    }
    return true;
}

// The thread packs and writes the archive while it grows, and goes on when the world does. Without
// a thread to spare, whoever asks for the end of the save does the work.
void World::StartSaving(const std::shared_ptr<ArchiveContent>& content) {
    WorldSnapshot snapshot{content, GetFolder(name), GetWorldArchiveName(), {}, keepReplacedAs};
    CreateFolder(snapshot.folder);  // somebody may have tidied up while the world was open
    filesInSave = filesToFlush.size();
    for (const FilePath& file : filesToFlush)
        snapshot.createdFiles.push_back(file.GetLocation());
    saving =
        std::async(std::launch::async | std::launch::deferred, [snapshot = std::move(snapshot)] {
            CrashHandler::PrepareThread();
            snapshot.Store();
        });
}

bool World::IsSaving() const {
    return saving.valid() &&
           saving.wait_for(std::chrono::seconds(0)) == std::future_status::timeout;
}

bool World::FinishSave() {
    if (!saving.valid()) return true;
    try {
        saving.get();
    } catch (const std::exception& exception) {
        ShowErrorMessage(exception.what(), saveContext);
        return GiveUpSave();
    }
    filesToFlush.erase(filesToFlush.begin(), filesToFlush.begin() + std::ptrdiff_t(filesInSave));
    keepReplacedAs.clear();
    return true;
}

// What the player asked for with the save would lose what couldn't be saved.
bool World::GiveUpSave() {
    FlightRecorder::Log(FlightRecorder::Fatal, "World save failed for '%s'", name.c_str());
    appRequests.quitRequested = false;
    appRequests.pendingWorldName.clear();
    return false;
}

// ---- Script folders -----------------------------------------------------------------------------

// Each folder of scripts may be switched off for new worlds. The choice is kept in the world's
// folder when it is first made, and holds from then on.
std::vector<std::string> World::FindNewBootstrapFolders() const {
    std::vector<std::string> fresh;
    for (int set = 0; set < DirectoryManager::GetSetCount(DirectoryKind::Bootstrap); ++set) {
        const std::string marker = WorldFile::scriptChoice + std::to_string(set);
        const VEXOVar& choice = engineVariables[marker];
        std::int32_t skip = choice.GetKind() == VEXOVar::Kind::Integer ? choice.GetInteger() : 1;
        std::string kept;
        if (!ReadWholeFile(GetFolder(name) + marker, kept)) {
            ReplaceFile(GetFolder(name) + marker, std::to_string(skip));
        } else if (!kept.empty()) {
            skip = ToInt32(kept);
        }
        if (skip != 0) continue;
        FileList::GatherDirectories(
            DirectoryManager::GetDirectory(DirectoryKind::Bootstrap, set, false), fresh);
    }
    std::erase_if(fresh,
                  [&](const std::string& folder) { return Contains(bootstrapFoldersRun, folder); });
    SortAndDropDuplicates(fresh);
    return fresh;
}

// Folders that come behind a new one may build on it: they install their event scripts again.
void World::InstallBootstrapFolders(const std::vector<std::string>& fresh) {
    std::vector<std::string> all;
    for (const std::string& game : DirectoryManager::GetFolders(DirectoryKind::Bootstrap))
        FileList::GatherDirectories(game, all);
    SortAndDropDuplicates(all);
    std::erase_if(all, [&](const std::string& folder) { return folder < fresh.front(); });

    const auto location = [](const std::string& folder) {
        return WithSeparator(FilePath(folder, DirectoryKind::Bootstrap).GetLocation());
    };
    std::int32_t fileCount = 0;
    for (const std::string& folder : fresh) {
        std::vector<std::string> files;
        FileList::Gather(location(folder), files, "*");
        fileCount += std::int32_t(files.size());
    }
    ProgressIndicator::Start(ProgressIndicator::Reading, name);
    ProgressIndicator::SetTotal(fileCount);
    for (const std::string& folder : all) {
        VxsInstaller(*scriptorium).InstallFolder(location(folder), !Contains(fresh, folder), [] {
            ProgressIndicator::Advance(1);
        });
    }
    ProgressIndicator::End();
    bootstrapFoldersRun.insert(bootstrapFoldersRun.end(), fresh.begin(), fresh.end());
}

void World::RunBootstrap() {
    const std::vector<std::string> fresh = FindNewBootstrapFolders();
    if (!fresh.empty()) InstallBootstrapFolders(fresh);
    std::sort(bootstrapFoldersRun.begin(), bootstrapFoldersRun.end());

    // A script that somebody left for this world alone runs once.
    const std::string once = GetFolder(name) + WorldFile::firstScript;
    if (FileExists(once)) {
        VxsInstaller(*scriptorium).OpenFile(once, {});
        DeleteOneFile(once);
    }
}
