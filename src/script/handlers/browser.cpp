#include "platform/dialogs.h"
#include "script/handlers/handlers.h"
#include "script/vexo_machine.h"

HELP(GeneralHandlers, Command_WEBB) =
    "Opens a page in the player's web browser.  Leave out the \"http://\" at the beginning.";
void GeneralHandlers::Command_WEBB(VEXOMachine& machine) {
    std::string address = "http://";
    for (const char c : machine.FetchString()) {
        switch (c) {
            case ' ':
                address += "%20";
                break;
            case '"':
                address += "%22";
                break;
            case '\'':
                address += "%27";
                break;
            case '\\':
                address += '/';
                break;
            case '`':
                address += "%60";
                break;
            case '|':
                address += "%7c";
                break;
            default:
                address += c;
        }
    }
    OpenInBrowser(address);
}
