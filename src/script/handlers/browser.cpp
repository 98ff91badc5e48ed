#include <chrono>
#include <optional>

#include "platform/dialogs.h"
#include "script/handlers/handlers.h"
#include "script/vexo_machine.h"

HELP(GeneralHandlers, Command_WEBB) =
    "Opens a page in the player's web browser.  Leave out the \"http://\" at the beginning.  "
    "Does nothing within three seconds after another page.";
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
    // A script that repeats itself must not bury the player's screen.
    using Clock = std::chrono::steady_clock;
    static std::optional<Clock::time_point> last;
    const Clock::time_point now = Clock::now();
    if (last && now - *last < std::chrono::seconds(3)) return;
    last = now;
    OpenInBrowser(address);
}
