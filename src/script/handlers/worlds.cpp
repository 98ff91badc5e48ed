#include <sstream>

#include "agents/agent.h"
#include "app/app_state.h"
#include "foundation/error_message.h"
#include "foundation/file_path.h"
#include "foundation/log.h"
#include "foundation/strings.h"
#include "platform/paths.h"
#include "script/handlers/handlers.h"
#include "script/vexo_machine.h"

HELP(GeneralHandlers, Command_SAVE) = "Saves the world at the beginning of the next tick.";
void GeneralHandlers::Command_SAVE(VEXOMachine&) {
    appState.saveRequested = true;
}

HELP(GeneralHandlers, Command_LOAD) =
    "Loads another world at the beginning of the next tick.  What happened in the current one "
    "since "
    "it was last saved is lost: use @#SAVE@ first to keep it.";
void GeneralHandlers::Command_LOAD(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    if (name.empty() || IsPlainName(name)) {
        appState.pendingWorldName = name;
    } else {
        ErrorMessageHandler::Show("archive_error", 4, "World::Load");
    }
}

HELP(GeneralHandlers, Command_QUIT) =
    "Ends the engine at the beginning of the next tick, without saving.  Use @#SAVE@ first to keep "
    "the world.";
void GeneralHandlers::Command_QUIT(VEXOMachine& machine) {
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
    appState.quitRequested = true;
}

HELP(GeneralHandlers, Command_WRLD) =
    "Makes the folder of a new world, which @#LOAD@ can then start.  Nothing happens when there is "
    "one of that name.";
void GeneralHandlers::Command_WRLD(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    if (IsPlainName(name)) CreateFolder(FilePath(name, DirectoryKind::Worlds).GetLocation());
}

HELP(GeneralHandlers,
     Command_DELW) = "Deletes a world and everything in its folder.  There is no way back.";
void GeneralHandlers::Command_DELW(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    // Any other name would take all worlds along, or the game.
    if (!IsPlainName(name) ||
        !DeleteFolderTree(FilePath(name, DirectoryKind::Worlds).GetLocation())) {
        ErrorMessageHandler::Show("archive_error", 8, "World::Delete");
    }
}

HELP(GeneralHandlers, StringRV_FVWM) =
    "Returns a name as it can be used for a file or a world: characters that file names can't have "
    "become underscores, and full stops and blanks at its ends are left out.";
void GeneralHandlers::StringRV_FVWM(VEXOMachine& machine, std::string& result) {
    machine.FetchString(result);
    MakeSafeFileName(result);
}
