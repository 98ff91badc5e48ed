#include "app/config_start.h"

#include <cstdint>
#include <iostream>

#include "foundation/configurator.h"
#include "foundation/directory_manager.h"
#include "foundation/registry.h"
#include "foundation/this_game.h"
#include "platform/paths.h"

namespace {

constexpr const char* machineFile = "machine.cfg";
constexpr const char* userFile = "user.cfg";

// The games of the family tell each other where their folders are, but for the last kind, which
// only this engine has.
constexpr std::int32_t sharedKinds = DirectoryKind::Shaders;

// What one game lends to another.
constexpr std::int32_t lentKinds[] = {
    DirectoryKind::Sounds,    DirectoryKind::Images,      DirectoryKind::Genetics,
    DirectoryKind::BodyData,  DirectoryKind::OverlayData, DirectoryKind::Backgrounds,
    DirectoryKind::Catalogue, DirectoryKind::Bootstrap,   DirectoryKind::ExportedCreatures,
    DirectoryKind::Resources};

void ImportInteger(Registry& registry, const std::string& name, Configurator& configuration) {
    std::int32_t value = 0;
    if (registry.GetInteger(name, value)) configuration.Set(name, std::to_string(value));
}

// Goes to where a game was played before. False when none of that name was.
bool FindGame(const std::string& name) {
    Registry registry;
    registry.SetApplication(name);
    std::string folder;
    if (registry.GetString("Main Directory", folder, true)) ChangeWorkingFolder(folder);
    return registry.Exists();
}

// Older games kept their settings in the registry only.
void ImportSettings() {
    Configurator& machine = Configurator::Machine();
    Configurator& user = Configurator::User();
    Registry registry;
    registry.SetApplication(thisGame.name);
    machine.Set("Game Name", thisGame.name);
    ImportInteger(registry, "Display Type", machine);
    for (std::int32_t kind = 0; kind < sharedKinds; ++kind)
        registry.LoadIntoConfig(DirectoryManager::GetOption(kind), machine);
    registry.LoadIntoConfig("Default Background", user);
    ImportInteger(registry, "FlightRecorderMask", user);
    std::int32_t fullScreen = 0;
    if (registry.GetInteger("FullScreen", fullScreen)) {
        user.Set("FullScreen", fullScreen != 0 ? "1" : "0");
    }
    registry.LoadIntoConfig("Language", user);
    registry.LoadIntoConfig("LanguageCLibrary", user);
    for (const char* key : {"WindowBottom", "WindowLeft", "WindowRight", "WindowTop"}) {
        ImportInteger(registry, key, user);
    }
    machine.Write();
    user.Write();
}

void ImportAuxiliaryGames() {
    for (int n = 1;; ++n) {
        const std::string number = std::to_string(n);
        const std::string game =
            Configurator::GetMachineString("Win32 Auxiliary Game Name " + number);
        if (game.empty()) return;
        Registry registry;
        registry.SetApplication(game);
        for (const std::int32_t kind : lentKinds) {
            registry.LoadIntoMachineConfig(DirectoryManager::GetOption(kind),
                                           "Auxiliary " + number + " ");
        }
    }
}

Dialect ChooseDialect() {
    const std::string& game = thisGame.name;
    Dialect dialect = Dialect::Standard;
    if (game == "Glimmerkin") dialect = Dialect::DirectDisplay;
    if (game == "Fenmarrow" || game == "Tumblecove" || game == "Brindlewick")
        dialect = Dialect::Village;
    std::int32_t number = static_cast<std::int32_t>(dialect);
    Configurator::Machine().GetInteger("Dialect", number);
    return static_cast<Dialect>(number);
}

void TellOtherGames() {
    for (const char* maker : {"Orrindale Development", "Halvorin Technology"}) {
        Registry registry;
        registry.SetKey(maker, "Vivarions Engine");
        registry.StoreString("Default Game", thisGame.name);
        registry.SetKey(maker, thisGame.name);
        for (std::int32_t kind = 0; kind < sharedKinds; ++kind)
            registry.StoreFullPath(DirectoryManager::GetOption(kind));
    }
}

struct KnownGame {
    const char* name;
    const char* marker;  // in its bootstrap folder
    bool markerIsFolder;
    bool isStandard;
    bool isVillage;
};

constexpr KnownGame knownGames[] = {{"Quayholm", "010 Quayholm", true, true, false},
                                    {"Orvanel", "001 World", true, true, false},
                                    {"Glimmerkin", "glimmermap.2er", false, false, false},
                                    {"Brindlewick", "001 Main", true, false, true}};

const KnownGame* RecogniseGame() {
    for (const KnownGame& game : knownGames) {
        const std::string marker = std::string("Bootstrap/") + game.marker;
        if (game.markerIsFolder ? FolderExists(marker) : PathExists(marker)) return &game;
    }
    return nullptr;
}

// This game also shows the agents of another one, when that lies beside it.
void AddOrvanel(Configurator& configuration) {
    for (const char* sibling : {"../Orv", "../Orvanel"}) {
        if (!FolderExists(sibling)) continue;
        const std::string root = std::string(sibling) + "/";
        configuration.Set("Win32 Auxiliary Game Name 1", "Orvanel");
        for (std::int32_t kind = 0; kind < sharedKinds; ++kind) {
            configuration.Set(std::string("Auxiliary 1 ") + DirectoryManager::GetOption(kind),
                              WithSeparator(root + DirectoryManager::GetDefaultFolder(kind)));
        }
        return;
    }
}

}  // namespace

std::string ChooseDefaultFolder(const std::string& first, const std::string& second) {
    if (FolderExists(first)) return first;
    return !second.empty() && FolderExists(second) ? second : ".";
}

void WriteMachineDefaults(const std::string& fileName) {
    const KnownGame* const game = RecogniseGame();
    if (!game) return;
    Configurator configuration;
    configuration.Read(fileName);
    const auto set = [&](std::int32_t kind, const std::string& folder) {
        configuration.Set(DirectoryManager::GetOption(kind), folder);
    };
    // The folder may have another name, which some games prefer.
    const auto find = [&](std::int32_t kind, const std::string& other = {}, bool prefers = false) {
        const std::string usual = DirectoryManager::GetDefaultFolder(kind);
        set(kind, prefers ? ChooseDefaultFolder(other, usual) : ChooseDefaultFolder(usual, other));
    };
    configuration.Set("Game Name", game->name);
    set(DirectoryKind::Main, ".");
    for (std::int32_t kind = DirectoryKind::Sounds; kind <= DirectoryKind::Bootstrap; ++kind)
        find(kind);
    find(DirectoryKind::Journal);
    find(DirectoryKind::ExportedCreatures, "Exported Vivarions", !game->isStandard);
    find(DirectoryKind::Resources, "Resource Files", !game->isStandard);
    find(DirectoryKind::Worlds, "Worlds", game->isVillage);
    if (game->isStandard) {
        find(DirectoryKind::CreatureDatabase);
    } else {
        set(DirectoryKind::CreatureDatabase, ".");
    }
    configuration.Set("Display Type", "2");
    if (game == &knownGames[0]) {
        find(DirectoryKind::Users);
        AddOrvanel(configuration);
    }
    if (configuration.Write()) {
        std::cout << "machine.cfg not found - generated a default for " << game->name << "."
                  << std::endl;
    } else {
        std::cout << "machine.cfg not found and could not be written (detected " << game->name
                  << ")." << std::endl;
    }
}

bool ReadPlayersSettings() {
    const std::string root = DirectoryManager::GetUserDataRoot();
    return root.empty() || Configurator::User().Read(root + userFile);
}

bool InitInstance() {
    const std::string wanted = thisGame.name;
    const bool isKnown = !wanted.empty() && FindGame(wanted);
    if (!PathExists(machineFile)) WriteMachineDefaults(machineFile);

    Configurator& machine = Configurator::Machine();
    Configurator& user = Configurator::User();
    if (!machine.Read(machineFile) || !user.Read(userFile)) return false;

    const bool isFirstRun = !PathExists(machineFile) || !PathExists(userFile);
    if (isFirstRun && isKnown) ImportSettings();
    ImportAuxiliaryGames();

    thisGame.name = machine.GetString("Game Name");
    if (!wanted.empty() && !isKnown && wanted != thisGame.name) {
        std::cerr << "There is no game \"" << wanted << "\".";
        if (!thisGame.name.empty()) std::cerr << " This is \"" << thisGame.name << "\".";
        std::cerr << std::endl;
    }
    thisGame.dialect = ChooseDialect();
    if (thisGame.dialect == Dialect::DirectDisplay && !user.Contains("LockResolution")) {
        user.Set("LockResolution", "1");
        user.Write();
    }
    if (!thisGame.name.empty()) TellOtherGames();
    return true;
}
