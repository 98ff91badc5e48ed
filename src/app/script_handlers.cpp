/*
 * Lets scripts reload the catalogue and ask for the player's language, by handing both to App.
 */
#include "app/app.h"
#include "script/handlers/handlers.h"

// Words of the language that only the program as a whole can carry out.

HELP(GeneralHandlers, Command_REAF) =
    "Reads all catalogue files again, those of the current world included.  An agent that brings a "
    "catalogue file of its own needs this before it can @#READ@ from it.  When a file has an "
    "error, that is shown and the texts stay as they were.";
void GeneralHandlers::Command_REAF(VEXOMachine&) {
    // The result is dropped here, so the script gets no sign of a failed reload; at startup the
    // same failure ends the program.
    App::InitLocalisation();
}

HELP(GeneralHandlers, StringRV_LANG) =
    "Returns the code of the player's language, for example \"en\" or \"de\".  Texts in that "
    "language come from the catalogue: see @#READ@.";
void GeneralHandlers::StringRV_LANG(VEXOMachine&, std::string& result) {
    result = App::ReadLanguage();
}
