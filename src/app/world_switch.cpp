#include "app/app.h"
#include "foundation/app_requests.h"
#include "foundation/configurator.h"
#include "foundation/directory_manager.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
#include "foundation/this_game.h"
#include "platform/dialogs.h"
#include "platform/paths.h"
#include "pray/pray_manager.h"
#include "world/world.h"

namespace {

std::unique_ptr<World> theWorld;

// Replaces the world by one that is loaded from its archive.
bool TryWorld(const std::string& name, World::LoadOptions options) {
    theWorld.reset();
    theWorld = std::make_unique<World>();
    theWorld->Init();
    const bool loaded = theWorld->Load(name, options);
    // Creatures that came in and were not saved with the world are back in their files.
    PrayManager::Instance().RescanFolders();
    return loaded;
}

// Some worlds say that they are of version 59 and hold what version 60 does.
bool TryBothVersions(const std::string& name, bool useBackup) {
    if (TryWorld(name, {.useBackup = useBackup})) return true;
    if (theWorld->archiveVersion != ArchiveVersion::Seams) return false;
    FlightRecorder::Log(FlightRecorder::Fatal,
                        "%s '%s' is marked version 59 and failed to read, trying it as version "
                        "60...",
                        useBackup ? "Backup world" : "World", name.c_str());
    return TryWorld(name, {.useBackup = useBackup, .readVersion59As60 = true});
}

// The player's own "Startup" was saved once. Written at once, since the game may be killed.
constexpr const char* ownStart = "StartupIsOwn";

void NoteOwnStart() {
    Configurator& user = Configurator::User();
    if (user.Contains(ownStart)) return;
    user.Set(ownStart, "1");
    user.Write();
}

}  // namespace

// A game that has scripts for "Startup" alone begins there to lead on to other worlds, and hardly
// ever saves it. A friend's world of that name would keep the player from his own.
void App::MakeWayForStart() {
    const std::string& worlds = DirectoryManager::GetHome(DirectoryKind::Worlds);
    std::vector<FolderEntry> archives;
    for (const std::string archive : {World::GetWorldArchiveName(), WorldFile::olderArchive})
        ListFolder(worlds + "Startup", archive + "*", archives);
    if (archives.empty() || Configurator::User().Contains(ownStart) ||
        !FolderExists(DirectoryManager::GetHome(DirectoryKind::Bootstrap) + World::startFolder))
        return;
    std::string name = "Startup 2";
    while (PathExists(worlds + name))
        name += '~';
    enum { rename, keep };
    // Who has no other worlds may have had this one for years.
    const int likely = DirectoryManager::FolderHasWorlds(worlds, false) ? rename : keep;
    const int answer = ShowDialog(
        {.title = thisGame.name,
         .text = "Each start of the game would begin in the saved world \"Startup\", which may not "
                 "lead to your other worlds.\n\nIf it is a friend's, let it be called \"" +
                 name + "\".",
         .buttons = {"Rename it", "Begin in it"},
         .defaultButton = likely,
         .answerUnseen = likely});
    if (answer == keep || !RenameFile(worlds + "Startup", worlds + name)) NoteOwnStart();
}

bool App::DoLoadWorld(const std::string& name) {
    ResetSound();
    // The world may bring texts of its own.
    DirectoryManager::SetCurrentWorld(name);
    InitLocalisation(true);
    if (TryBothVersions(name, false)) return true;
    FlightRecorder::Log(FlightRecorder::Fatal, "World load failed for '%s', trying backup...",
                        name.c_str());
    if (TryBothVersions(name, true)) return true;

    FlightRecorder::Log(FlightRecorder::Fatal, "FATAL: Backup world load also failed for '%s'",
                        name.c_str());
    appRequests.worldFailed = true;
    ErrorMessageHandler::NonLocalisable(
        "Failed to load world '" + name +
            "' - both main and backup loads failed.\n\nNothing in it was changed. It lies in\n" +
            AbsolutePath(World::GetFolder(name)) +
            "\n\nOnce that folder has another name, the game begins a new one.",
        "App::DoLoadWorld");
    appRequests.quit = true;
    return false;
}

void App::SaveWorld() {
    World* const world = World::Current();
    if (!world) return;
    if (world->GetName() == "Startup") NoteOwnStart();
    world->BeginSave();
}

bool App::IsWorldToStay() {
    const World* const world = World::Current();
    if (!world || appRequests.worldFailed) return false;
    return world->GetName() != "Startup" ||
           FileExists(World::GetFolder("Startup") + World::GetWorldArchiveName());
}

void App::CloseWorld() {
    theWorld.reset();
}
