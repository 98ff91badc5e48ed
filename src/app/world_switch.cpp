#include "app/app.h"
#include "foundation/app_requests.h"
#include "foundation/directory_manager.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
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

}  // namespace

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
        "Failed to load world '" + name + "' - both main and backup loads failed.",
        "App::DoLoadWorld");
    appRequests.quit = true;
    return false;
}

void App::SaveWorld() {
    if (World* const world = World::Current()) world->BeginSave();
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
