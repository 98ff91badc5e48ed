#include <random>
#include <sstream>

#include "app/app.h"
#include "app/key_settings.h"
#include "display/progress_indicator.h"
#include "foundation/catalogue.h"
#include "foundation/configurator.h"
#include "foundation/directory_manager.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
#include "foundation/player_choices.h"
#include "foundation/player_settings.h"
#include "foundation/random.h"
#include "foundation/strings.h"
#include "foundation/this_game.h"
#include "images/creature_gallery.h"
#include "images/shared_gallery.h"
#include "net/network_module.h"
#include "platform/dialogs.h"
#include "platform/durable_file.h"
#include "platform/file_lock.h"
#include "platform/named_objects.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "pray/install/pending_updates.h"
#include "pray/pray_manager.h"
#include "script/description.h"
#include "world/modules.h"
#include "world/warp_in.h"
#include "world/world.h"

namespace {

void LogStep(const char* step) {
    FlightRecorder::Log(FlightRecorder::Startup, "%s", step);
}

// Two copies of a game would write the same worlds, be it from two machines that share their
// folder. The locks go with the process. What this machine has no room for, or another user has,
// stops nobody.
bool BecomeOnlyCopy() {
    static SharedMemory name;
    static FileLock worlds;
    while ((!name.Create(thisGame.name + "_unique", 0) && name.IsTaken()) ||
           !worlds.Take(DirectoryManager::GetHome(DirectoryKind::Worlds) + ".lock")) {
        if (thisGame.screenSaverMode) EndProcess(255);
        Dialog dialog;
        dialog.title = thisGame.name;
        dialog.text = thisGame.name + " " + Catalogue::Instance().Get("app_error", 0);
        dialog.buttons = {"Retry", "Cancel"};
        dialog.answerUnseen = 1;
        if (ShowDialog(dialog) == 1) return false;
    }
    return true;
}

// Modules are part of the engine. A file that calls itself one is of some other engine, and a game
// that needs it wouldn't work.
bool AreModulesKnown() {
    LogStep("Loading modules");
    std::vector<FolderEntry> files;
    ListFolder("./", "engine-*.dll", files);
    for (const FolderEntry& file : files) {
        if (file.isFolder || EqualsIgnoringCase(file.name, "engine-dodurovid.dll")) continue;
        ErrorMessageHandler::Show("module_error", 0, "App::Init", file.name);
        return false;
    }
    return true;
}

void ReadLogMask() {
    LogStep("Flight recorder self reference ;-)");
    // The list of the player's settings names these two by their words.
    std::int32_t mask = FlightRecorder::Fatal | FlightRecorder::Network;
    Configurator::User().GetInteger("FlightRecorderMask", mask);
    if (PathExists("logtastic")) mask |= FlightRecorder::Startup | FlightRecorder::Shutdown;
    FlightRecorder::SetMask(mask);
}

void ReadScrollKeys() {
    if (IsSettingOn("WASDScrolling")) playerChoices.scrollKeys = {'A', 'D', 'W', 'S'};
    constexpr const char* names[] = {"ScrollKeyLeft", "ScrollKeyRight", "ScrollKeyUp",
                                     "ScrollKeyDown"};
    for (std::size_t i = 0; i < std::size(names); ++i)
        Configurator::GetUserFlag(names[i], playerChoices.scrollKeys[i]);
}

void ReadInterfaceSettings() {
    ReadScrollKeys();
    for (KeySetting* setting : keySettings.All())
        setting->Read();
    playerChoices.Read();
}

// What scripts may ask about this run of the program.
void SetEngineVariables() {
    const std::pair<const char*, std::int32_t> values[] = {
        {"engine_nudge_border_t", 2},
        {"engine_nudge_border_b", 2},
        {"engine_nudge_border_l", 2},
        {"engine_nudge_border_r", 2},
        {"engine_wasd_scrolling", IsSettingOn("WASDScrolling")},
        {"engine_ferrolan_edition", 7},
    };
    for (const auto& [name, value] : values)
        engineVariables[name] = VEXOVar(value);
    if (thisGame.screenSaverMode) engineVariables["engine_screensaver"] = VEXOVar(1);
    if (thisGame.screenSaverConfiguration) engineVariables["engine_scrconfig"] = VEXOVar(1);
}

void SeedRandomGenerators() {
    LogStep("Seeding random number generators");
    const unsigned seed = std::random_device()();
    std::srand(seed);
    RandomGenerator::Seed(seed);
}

void LoadProgressIndicator() {
    try {
        ProgressIndicator::Load();
    } catch (const BasicException& exception) {
        ErrorMessageHandler::ShowException(exception, "App::CreateProgressBar");
    }
}

// Looked at in every start, since modules and the dialect may have changed.
void WriteSyntaxFiles() {
    LogStep("Loading syntax tables");
    const VEXODescription& language = VEXODescription::Instance();
    const std::string modules = ModuleRegistry::Instance().Describe();
    thisGame.languageVersion = App::GetVersionText();
    if (!modules.empty()) thisGame.languageVersion += " (" + modules + ")";

    LogStep("Making syntax file for VEXO tool");
    const std::string& folder = DirectoryManager::GetHome(DirectoryKind::Main);
    const auto write = [&](const char* name, auto save) {
        std::ostringstream content;
        (language.*save)(content);
        if (HasContent(folder + name, content.view())) return;
        if (ReplaceFile(folder + name, content.view())) return;
        ErrorMessageHandler::Show("app_error", 1, "App::Init", folder + name);
    };
    write("vexo.syntax", &VEXODescription::SaveSyntax);
    write("vexo.qv", &VEXODescription::SaveQVOnlyCommands);
}

}  // namespace

bool App::Init() {
    LogStep("In App init");
    if (!BecomeOnlyCopy() || !AreModulesKnown()) return false;
    ModuleRegistry::Instance().Register(NetworkImplementation::Instance());
    // Only now is it sure that no other copy shows what this replaces.
    PendingAssetUpdates::ApplyAtStartup();
    FetchWaitingTravellers();
    Catalogue::readAgain = [] { InitLocalisation(); };
    // Pictures of creatures that a run which was killed has left
    SharedGallery::creatureGalleryDirectory =
        DirectoryManager::GetHome(DirectoryKind::CreatureDatabase);
    CreatureGallery::DeleteCacheFiles();
    ErrorReport::SetModulesText(ModuleRegistry::Instance().Describe());
    WriteSyntaxFiles();
    ReadLogMask();
    ReadInterfaceSettings();
    SetEngineVariables();
    LogStep("Setting up PRAY system");
    PrayManager::Instance().language = ReadLanguage();
    PrayManager::Instance().FindFolders();
    SeedRandomGenerators();
    LogStep("Setting up view");
    if (!InitialiseMainView()) return false;
    LoadProgressIndicator();
    // Every load of a world reads the texts again.
    LogStep("Reinitialising catalogue files");
    LogStep("Loading Startup world");
    MakeWayForStart();
    if (!DoLoadWorld("Startup")) return false;
    SetUpSound();
    return true;
}
