#include "app/config_start.h"

#include <cstdint>
#include <iostream>

#include "foundation/app_state.h"
#include "foundation/configurator.h"
#include "foundation/registry.h"
#include "platform/paths.h"

namespace {

constexpr const char* machineFile = "machine.cfg";
constexpr const char* userFile = "user.cfg";

// The folders that the games of the family tell each other.
constexpr const char* directoryKeys[] = {"Main Directory",
                                         "Sounds Directory",
                                         "Images Directory",
                                         "Genetics Directory",
                                         "Body Data Directory",
                                         "Overlay Data Directory",
                                         "Backgrounds Directory",
                                         "Catalogue Directory",
                                         "Bootstrap Directory",
                                         "Worlds Directory",
                                         "Exported Vivarions Directory",
                                         "Resource Files Directory",
                                         "Journal Directory",
                                         "Creature Database Directory",
                                         "Users Directory"};

// Those that one game lends to another.
constexpr const char* auxiliaryKeys[] = {
    "Sounds Directory",        "Images Directory",       "Genetics Directory",
    "Body Data Directory",     "Overlay Data Directory", "Backgrounds Directory",
    "Catalogue Directory",     "Bootstrap Directory",    "Exported Vivarions Directory",
    "Resource Files Directory"};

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
    registry.SetApplication(appState.gameName);
    machine.Set("Game Name", appState.gameName);
    ImportInteger(registry, "Display Type", machine);
    for (const char* key : directoryKeys)
        registry.LoadIntoConfig(key, machine);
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
        for (const char* key : auxiliaryKeys) {
            registry.LoadIntoMachineConfig(key, "Auxiliary " + number + " ");
        }
    }
}

Dialect ChooseDialect() {
    const std::string& game = appState.gameName;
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
        registry.StoreString("Default Game", appState.gameName);
        registry.SetKey(maker, appState.gameName);
        for (const char* key : directoryKeys)
            registry.StoreFullPath(key);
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
    constexpr const char* folders[][2] = {{"Backgrounds", "Backgrounds"},
                                          {"Body Data", "Body Data"},
                                          {"Bootstrap", "Bootstrap"},
                                          {"Catalogue", "Catalogue"},
                                          {"Creature Database", "Creature Galleries"},
                                          {"Exported Vivarions", "My Vivarions"},
                                          {"Genetics", "Genetics"},
                                          {"Images", "Images"},
                                          {"Journal", "Journal"},
                                          {"Overlay Data", "Overlay Data"},
                                          {"Resource Files", "My Agents"},
                                          {"Sounds", "Sounds"},
                                          {"Users", "Users"},
                                          {"Worlds", "My Worlds"}};
    for (const char* sibling : {"../Orv", "../Orvanel"}) {
        if (!FolderExists(sibling)) continue;
        const std::string root = std::string(sibling) + "/";
        configuration.Set("Win32 Auxiliary Game Name 1", "Orvanel");
        configuration.Set("Auxiliary 1 Main Directory", root);
        for (const auto& [kind, folder] : folders) {
            configuration.Set(std::string("Auxiliary 1 ") + kind + " Directory",
                              root + folder + "/");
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
    const auto set = [&](const char* kind, const std::string& folder) {
        configuration.Set(std::string(kind) + " Directory", folder);
    };
    const auto choose = [&](const char* kind, bool firstWins, const char* first,
                            const char* second) {
        set(kind,
            firstWins ? ChooseDefaultFolder(first, second) : ChooseDefaultFolder(second, first));
    };
    configuration.Set("Game Name", game->name);
    set("Main", ".");
    set("Bootstrap", "Bootstrap");
    for (const char* folder : {"Images", "Sounds", "Genetics", "Catalogue", "Backgrounds",
                               "Journal", "Body Data", "Overlay Data"}) {
        set(folder, ChooseDefaultFolder(folder));
    }
    choose("Exported Vivarions", game->isStandard, "My Vivarions", "Exported Vivarions");
    choose("Resource Files", game->isStandard, "My Agents", "Resource Files");
    choose("Worlds", game->isVillage, "Worlds", "My Worlds");
    set("Creature Database", game->isStandard ? ChooseDefaultFolder("Creature Galleries") : ".");
    configuration.Set("Display Type", "2");
    if (game == &knownGames[0]) {
        set("Users", ChooseDefaultFolder("Users"));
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

bool InitInstance() {
    const std::string wanted = appState.gameName;
    const bool isKnown = !wanted.empty() && FindGame(wanted);
    if (!PathExists(machineFile)) WriteMachineDefaults(machineFile);

    Configurator& machine = Configurator::Machine();
    Configurator& user = Configurator::User();
    if (!machine.Read(machineFile) || !user.Read(userFile)) return false;

    const bool isFirstRun = !PathExists(machineFile) || !PathExists(userFile);
    if (isFirstRun && isKnown) ImportSettings();
    ImportAuxiliaryGames();

    appState.gameName = machine.GetString("Game Name");
    if (!wanted.empty() && !isKnown && wanted != appState.gameName) {
        std::cerr << "There is no game \"" << wanted << "\".";
        if (!appState.gameName.empty()) std::cerr << " This is \"" << appState.gameName << "\".";
        std::cerr << std::endl;
    }
    appState.dialect = ChooseDialect();
    if (appState.dialect == Dialect::DirectDisplay && !user.Contains("LockResolution")) {
        user.Set("LockResolution", "1");
        user.Write();
    }
    if (!appState.gameName.empty()) TellOtherGames();
    return true;
}
