#include "agents/agent_manager.h"
#include "foundation/error_message.h"
#include "foundation/file_path.h"
#include "images/draw_options.h"
#include "images/picture_names.h"
#include "images/tint_manager.h"
#include "platform/paths.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

namespace {

// A gallery that isn't there is the player's business, not the script's: it goes on.
void ChangeGallery(VEXOMachine& machine, const std::string& name, std::int32_t firstImage) {
    const FoldersAtRest rest;  // the picture is looked for in several steps
    FilePath gallery = MakeSpriteFilePath(name);
    gallery.LowerCaseName();
    if (!IsPictureThere(name)) {
        ErrorMessageHandler::Show("display_engine", 1, "AgentHandlers::Command_GALL",
                                  gallery.GetLocation());
        return;
    }
    machine.GetTarg().GetAgentReference().ChangeGallery(gallery, firstImage, machine.GetPart());
}

}  // namespace

HELP(AgentHandlers, Command_GALL) =
    "Gives @#TARG@, or its current @#PART@, another sprite file: its name in the Images folder "
    "without the ending, and the first image to use of it.  The agent keeps its pose and loses its "
    "tint; see also @#GALT@.";
void AgentHandlers::Command_GALL(VEXOMachine& machine) {
    RequireTarg(machine);
    const std::string name = machine.FetchString();
    const std::int32_t firstImage = machine.FetchInteger();
    ChangeGallery(machine, name, firstImage);
}

HELP(AgentHandlers, Command_GALT) =
    "Gives @#TARG@, or its current @#PART@, another sprite file like @#GALL@, and tints it like "
    "the old one.";
void AgentHandlers::Command_GALT(VEXOMachine& machine) {
    const Target target(machine);
    const std::string name = machine.FetchString();
    const std::int32_t firstImage = machine.FetchInteger();
    const std::int32_t part = machine.GetPart();
    TintParams tint;
    const bool tinted = (*target).QueryTint(tint, part);
    ChangeGallery(machine, name, firstImage);
    if (!tinted) return;
    TintManager table;
    table.BuildTintTable(tint.red, tint.green, tint.blue, tint.rotation, tint.swap);
    (*target).ApplyTint(&table, part, false);
}

HELP(AgentHandlers, StringRV_GALL) =
    "Returns the name of the sprite file that @#TARG@, or its current @#PART@, shows, without the "
    "ending.";
void AgentHandlers::StringRV_GALL(VEXOMachine& machine, std::string& result) {
    result.clear();
    RequireTarg(machine).GetGalleryName(result, machine.GetPart());
    const std::size_t dot = result.rfind('.');
    if (dot == std::string::npos) return;
    const std::size_t separator = result.find_last_of("\\/", dot);
    if (separator != std::string::npos) result = result.substr(separator + 1, dot - separator - 1);
}
