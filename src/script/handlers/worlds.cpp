#include <algorithm>
#include <fstream>
#include <sstream>

#include "agents/agent.h"
#include "display/input_event_queue.h"
#include "foundation/app_requests.h"
#include "foundation/archive.h"
#include "foundation/configurator.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
#include "foundation/strings.h"
#include "foundation/this_game.h"
#include "platform/dialogs.h"
#include "platform/paths.h"
#include "platform/system_files.h"
#include "platform/system_text.h"
#include "script/handlers/handlers.h"
#include "script/lexer.h"
#include "script/vexo_machine.h"
#include "world/world.h"

namespace {

// A menu asks every world for its password, also a friend's with a huge one, or a huge script.
constexpr std::int32_t mostForPassword = 1 << 20;

// A world's password is the first thing in its archive.
std::string ReadArchivedPassword(const std::string& path) {
    try {
        std::ifstream stream = OpenInput(ResolvePath(path));
        VivarionsArchive archive(stream);
        std::string password(std::size_t(archive.ReadCount(mostForPassword)), ' ');
        archive.ReadBytes(password.data(), password.size());
        return password;
    } catch (const std::exception& error) {
        ErrorMessageHandler::ShowException(error, "World::GetPassword");
        return {};
    }
}

// A world that was never played has no archive, but may come with a script that sets its password.
// That is only read, however others may have made it: nobody has gone to that world yet.
std::string FindPasswordOfNewWorld(const std::string& script) {
    std::string text(mostForPassword, ' '), password;
    std::ifstream stream = OpenInput(ResolvePath(script));
    stream.read(text.data(), std::streamsize(text.size()));
    text.resize(std::size_t(stream.gcount()));
    text = DecodeText(text);
    Lexer lexer;
    lexer.Start(text.c_str());
    bool isNamed = false;
    for (TokenKind kind; (kind = lexer.Next()) != TokenKind::End && kind != TokenKind::Error;) {
        const bool isText = kind == TokenKind::String;
        if (isText && isNamed) password = lexer.GetText();
        isNamed = isText && lexer.GetText() == "engine_password";
    }
    return password;
}

// A joke or a slip may end the game soon after each start, and nobody could play it any more. So
// the player is asked when that happens in two runs, one after the other.
bool MayQuit(VEXOMachine& machine) {
    if (appRequests.quitRequested || thisGame.screenSaverMode || !CanShowDialogs()) return true;
    const AgentHandle agent = machine.GetOwner();
    std::ostringstream text;
    machine.GetScript()->classifier.WriteText(text, true);
    const std::string script = text.str();
    // The player has said no to this one, whatever he clicks on while he plays on.
    if (agent.IsLive() && script == appRequests.unwantedQuit) return false;
    constexpr const char* mark = "EndedByItself";
    Configurator& user = Configurator::User();
    if (inputEventQueue.hasPlayerActed) {
        user.Remove(mark);
        return true;
    }
    if (!appRequests.unwantedQuit.empty()) return false;
    if (!user.Contains(mark)) {
        user.Set(mark, "1");
        return true;
    }
    enum { end, goOn, kill };
    Dialog dialog{.title = thisGame.name,
                  .text = "A script ends the game by itself, as in the last run:\n\n" + script,
                  .buttons = {"End the game", "Play on"},
                  .defaultButton = goOn,
                  .answerUnseen = end};
    if (agent.IsLive()) dialog.buttons.push_back("Kill the agent");
    const int answer = ShowDialog(dialog);
    if (answer == goOn) appRequests.unwantedQuit = script;
    if (answer == kill) agent.GetAgentReference().EndForPlayer();
    return answer == end;
}

}  // namespace

HELP(GeneralHandlers, Command_SAVE) = "Saves the world at the beginning of the next tick.";
void GeneralHandlers::Command_SAVE(VEXOMachine&) {
    appRequests.saveRequested = true;
}

HELP(GeneralHandlers, Command_LOAD) =
    "Loads another world at the beginning of the next tick.  What happened in the current one "
    "since it was last saved is lost: use @#SAVE@ first to keep it.";
void GeneralHandlers::Command_LOAD(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    // A world whose disk isn't there must not begin anew.
    if (name.empty() || (IsPlainName(name) && !IsBrokenLink(World::GetFolder(name)))) {
        // By any other name it would take the player's save, and every start would open that.
        const std::string start = World::GetFolder("Startup");
        const bool isStart = CreateFolder(start) && IsSamePlace(World::GetFolder(name), start);
        appRequests.pendingWorldName = isStart ? "Startup" : name;
    } else {
        ErrorMessageHandler::Show("archive_error", 4, "World::Load");
    }
}

HELP(GeneralHandlers, Command_QUIT) =
    "Ends the engine at the beginning of the next tick, without saving.  Use @#SAVE@ first to keep "
    "the world.  When scripts end two runs in a row, and the player has done nothing for it, he is "
    "asked.";
void GeneralHandlers::Command_QUIT(VEXOMachine& machine) {
    if (!MayQuit(machine)) return;
    std::ostringstream text;
    text << "VEXO Command Quit has activated from";
    if (machine.GetOwner().IsValid()) {
        text << "... ";
        machine.GetOwner().GetAgentReference().GetClassifier().WriteText(text);
        text << ". The agent was running script ";
        machine.GetScript()->classifier.WriteText(text, true);
    } else {
        text << " install script";
    }
    FlightRecorder::Log(FlightRecorder::Shutdown, "%s", text.str().c_str());
    appRequests.quitRequested = true;
}

HELP(GeneralHandlers, Command_WRLD) =
    "Makes the folder of a new world, which @#LOAD@ can then start.  Nothing happens when there is "
    "one of that name.";
void GeneralHandlers::Command_WRLD(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    if (IsPlainName(name)) CreateFolder(World::GetFolder(name));
}

HELP(GeneralHandlers,
     Command_DELW) = "Deletes a world and everything in its folder.  There is no way back.";
void GeneralHandlers::Command_DELW(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    if (World* const world = World::Current()) world->FinishSave();
    // Any other name would take all worlds along, or the game.
    if (!IsPlainName(name) || !DeleteFolderTree(World::GetFolder(name)))
        ErrorMessageHandler::Show("archive_error", 8, "World::Delete");
}

HELP(GeneralHandlers, IntegerRV_NWLD) =
    "Returns the number of worlds that the player has.  See @#WRLD@ for their names.";
std::int32_t GeneralHandlers::IntegerRV_NWLD(VEXOMachine&) {
    return static_cast<std::int32_t>(World::ScanWorlds().size());
}

HELP(GeneralHandlers, StringRV_WRLD) =
    "Returns the name of a world.  World_index goes from 0 to one less than @#NWLD@.";
void GeneralHandlers::StringRV_WRLD(VEXOMachine& machine, std::string& result) {
    const std::vector<std::string> worlds = World::ScanWorlds();
    const auto index = static_cast<std::size_t>(machine.FetchInteger());
    if (index >= worlds.size()) {
        ErrorMessageHandler::Throw("archive_error", 9, "GeneralHandlers::StringRV_WRLD");
    }
    result = worlds[index];
}

HELP(GeneralHandlers, IntegerRV_WNTI) =
    "Returns the index of the world of this name, for @#WRLD@ and @#PSWD@, or -1 if there is "
    "none.  Upper and lower case count.";
std::int32_t GeneralHandlers::IntegerRV_WNTI(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    const std::vector<std::string> worlds = World::ScanWorlds();
    const auto found = std::find(worlds.begin(), worlds.end(), name);
    return found == worlds.end() ? -1 : static_cast<std::int32_t>(found - worlds.begin());
}

HELP(GeneralHandlers, StringRV_WNAM) = "Returns the name of the current world.";
void GeneralHandlers::StringRV_WNAM(VEXOMachine&, std::string& result) {
    result = World::Current()->GetName();
}

HELP(GeneralHandlers, StringRV_WUID) =
    "Returns an identifier of the current world.  No other world has the same, and it stays when "
    "the world's folder is renamed.";
void GeneralHandlers::StringRV_WUID(VEXOMachine&, std::string& result) {
    result = World::Current()->uniqueIdentifier;
}

HELP(GeneralHandlers, Command_PSWD) =
    "Sets the password of the next world that is loaded.  Use it before @#LOAD@.  It lasts once "
    "that world has been saved.";
void GeneralHandlers::Command_PSWD(VEXOMachine& machine) {
    World::passwordOfNextWorld = machine.FetchString();
}

HELP(GeneralHandlers, StringRV_PSWD) =
    "Returns the password of a world, or an empty string if it has none.  WorldIndex is as for "
    "@#WRLD@.";
void GeneralHandlers::StringRV_PSWD(VEXOMachine& machine, std::string& result) {
    const auto index = static_cast<std::size_t>(machine.FetchInteger());
    const std::vector<std::string> worlds = World::ScanWorlds();
    if (index >= worlds.size()) return;
    World& current = *World::Current();
    if (worlds[index] == current.GetName() && !current.password.empty()) {
        result = current.password;
        return;
    }
    current.FinishSave();
    const std::string folder = World::GetFolder(worlds[index]);
    for (const char* archive : {World::GetWorldArchiveName(), WorldFile::olderArchive}) {
        if (!FileExists(folder + archive)) continue;
        result = ReadArchivedPassword(folder + archive);
        return;
    }
    result = FindPasswordOfNewWorld(folder + WorldFile::firstScript);
}

HELP(GeneralHandlers, StringRV_FVWM) =
    "Returns a name as it can be used for a file or a world: characters that file names can't have "
    "become underscores, and full stops and blanks at its ends are left out.";
void GeneralHandlers::StringRV_FVWM(VEXOMachine& machine, std::string& result) {
    machine.FetchString(result);
    MakeSafeFileName(result);
}
