#include <SDL3/SDL.h>

#include <clocale>
#include <cstdlib>
#include <exception>
#include <iostream>
#include <string_view>

#include "app/app.h"
#include "app/config_start.h"
#include "app/main_folder.h"
#include "app/main_loop.h"
#include "app/program_name.h"
#include "app/request_interface.h"
#include "display/display_engine.h"
#include "foundation/configurator.h"
#include "foundation/crash_handler.h"
#include "foundation/debug_aids.h"
#include "foundation/directory_manager.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
#include "foundation/strings.h"
#include "foundation/this_game.h"
#include "platform/memory_info.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/system_text.h"
#include "platform/window_errors.h"
#include "pray/install/newer_versions.h"
#include "world/world.h"

namespace {

// What the player would miss in a window goes to files, unless somebody looks at a terminal.
void SetUpOutput() {
    SurviveClosedOutput();
    const bool isConsoleWanted = std::getenv("K7Q_CONSOLE") || FileExists("console");
    if (!HasTerminal() && !isConsoleWanted) RedirectOutput("stdout.txt", "stderr.txt");
    // In a player's terminal, the errors would drown in it.
    ShowDebugOutput(isConsoleWanted || !HasTerminal());
    SDL_SetLogOutputFunction(
        [](void*, int, SDL_LogPriority, const char* message) {
            std::cerr << "SDL: " << message << std::endl;
        },
        nullptr);
}

// The switch with which a screen saver is started: "/s", "-s" or "s", and perhaps more behind it.
char GetScreenSaverSwitch(std::string_view text) {
    if (text.starts_with('/') || text.starts_with('-')) text.remove_prefix(1);
    text = text.substr(0, text.find_first_of(" :"));
    return text == "s" || text == "p" || text == "c" ? text[0] : '\0';
}

// A game's name doesn't begin with a dash: who asks for help must not get a new game of that name.
bool HasUnknownSwitch(std::string_view commandLine) {
    if (GetScreenSaverSwitch(commandLine)) return false;
    constexpr std::string_view autoKill = "--autokill";
    if (commandLine.starts_with(autoKill)) commandLine.remove_prefix(autoKill.size());
    if (commandLine.starts_with(' ')) commandLine.remove_prefix(1);
    return commandLine.starts_with('-');
}

// A screen saver is named after its program or at the end of the command line. Without a switch for
// one, the command line is the name of the game.
void ReadCommandLine(std::string text) {
    FlightRecorder::Log(FlightRecorder::Startup, "Processing command line\n");
    if (const char screenSaver = GetScreenSaverSwitch(text)) {
        std::string folder, name, extension;
        GetExecutableFromCommandLine(folder, name, extension);
        if (EqualsIgnoringCase(extension, "scr")) {
            SetGameName(name);
        } else if (const std::size_t blank = text.rfind(' '); blank != std::string::npos) {
            SetGameName(text.substr(blank + 1));
        }
        thisGame.screenSaverMode = screenSaver == 's';
        thisGame.screenSaverPreview = screenSaver == 'p';
        thisGame.screenSaverConfiguration = screenSaver == 'c';
        return;
    }
    const std::string autoKill = "--autokill";
    for (const std::string& start : {autoKill + " ", autoKill}) {
        if (!text.starts_with(start)) continue;
        debugAids.autoKill = true;
        text.erase(0, start.size());
    }
    SetGameName(text);
}

void SetUpWindow() {
    SDL_Window* const window =
        DisplayEngine::Current() ? DisplayEngine::Current()->GetWindow() : nullptr;
    if (!window) return;
    std::string icon;
    if (ReadWholeFile(Configurator::User().GetString("Icon"), icon)) {
        SDL_IOStream* const stream = SDL_IOFromConstMem(icon.data(), icon.size());
        if (SDL_Surface* const picture = SDL_LoadBMP_IO(stream, true)) {
            SDL_SetWindowIcon(window, picture);
            SDL_DestroySurface(picture);
        }
    }
    SDL_SetWindowTitle(window, App::GetWindowTitle().c_str());
    SDL_StartTextInput(window);
}

// For the next run, and for other programs.
void LeaveInOrder() {
    RequestInterface::Instance().Stop();
    if (World* const world = World::Current()) world->FinishSave();
    Configurator::User().Write();
    Configurator::Machine().Write();
    std::cout.flush();
    FlightRecorder::EndLog();
}

// Players who log out want to find the world as it was, whether the system asks the game to end or
// just takes the screen away.
void EndWithoutScreen() {
    DisplayEngine::Abandon();
    if (MainLoop::IsWorldAtRest() && App::IsWorldToStay()) App::SaveWorld();
    LeaveInOrder();
}

// For a game that has stopped halfway. Its world and its window are not in a state to be taken down
// in order, so the system clears them away.
[[noreturn]] void EndHalfway(int exitCode) {
    LeaveInOrder();
    SDL_Quit();
    EndProcess(exitCode);
}

// From the settings to the end of the main loop. Returns the exit code.
int Play() {
    const auto refuseSettings = [] {
        std::string text =
            "NLE0015: Parsing error reading in configuration file, machine.cfg or user.cfg";
        for (const Configurator* file : {&Configurator::Machine(), &Configurator::User()}) {
            if (!file->GetProblem().empty()) text += "\n\n" + file->GetProblem();
        }
        ErrorMessageHandler::NonLocalisable(text, "InitInstance");
        return 0;
    };
    if (!InitInstance()) return refuseSettings();
    if (!DirectoryManager::ReadFromConfigurationFiles()) return 0;
    EmptyMainFolder();
    if (!ReadPlayersSettings()) return refuseSettings();
    NewerVersions::DropOutdated();
    if (!App::InitLocalisation()) return 0;

    if (!SDL_Init(SDL_INIT_VIDEO)) {
        std::cerr << "Failed to initialise SDL " << std::endl << SDL_GetError() << std::endl;
        return 1;
    }
    SurviveWindowErrors(EndWithoutScreen);
    SDL_HideCursor();
    if (!App::Init()) EndHalfway(0);
    MainLoop loop;
    RequestInterface::Instance().Start(thisGame.name, MainLoop::Wake);
    SetUpWindow();
    loop.Run();
    RequestInterface::Instance().Stop();
    App::ShutDown();
    std::cout.flush();
    SDL_Quit();
    return 0;
}

[[noreturn]] void EndAfterException(const char* what) {
    FlightRecorder::Log(FlightRecorder::Shutdown, "Exiting due to %s", what);
    EndHalfway(1);
}

}  // namespace

int App::Run(int argumentCount, char** arguments) {
    KeepFreedMemory();
    LetStackGrow();
    if (CrashHandler::ShowCrashDialog(product, argumentCount, arguments)) return 0;
    std::string commandLine;
    for (int i = 1; i < argumentCount; ++i)
        commandLine += (i > 1 ? " " : "") + FromUtf8IfWhole(arguments[i]);
    if (HasUnknownSwitch(commandLine)) {
        std::cerr << "vivarions [--autokill] [NAME]   starts the game in the folder where you are\n"
                     "\n"
                     "  NAME         of a game, where the folder has several\n"
                     "  --autokill   removes agents whose scripts fail\n"
                     "\n"
                     "vexo --help tells how to run scripts in a running game.\n";
        return 2;
    }
    CrashHandler::Install(product, GetVersionText().c_str());
    ErrorReport::SetVersionText(GetVersionText());
    std::atexit(FlightRecorder::EndLog);
    SetUpOutput();
    std::setlocale(LC_NUMERIC, "C");
    // When the system asks the program to end, it must end, whatever the game does about it.
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    OnEndRequest(MainLoop::RequestEnd);

    try {
        ReadCommandLine(commandLine);
        return thisGame.screenSaverPreview ? 0 : Play();
    } catch (const std::exception& exception) {
        FlightRecorder::Log(FlightRecorder::Fatal, "FATAL: Unrecoverable exception in main: %s",
                            exception.what());
        ErrorMessageHandler::ShowException(exception, "main");
        EndAfterException("unrecoverable exception");
    } catch (...) {
        FlightRecorder::Log(FlightRecorder::Fatal,
                            "FATAL: Unknown unrecoverable exception in main");
        ErrorMessageHandler::NonLocalisable(
            "NLE0004: Unknown exception caught in initialisation or main loop", "main");
        EndAfterException("unknown unrecoverable exception");
    }
}
