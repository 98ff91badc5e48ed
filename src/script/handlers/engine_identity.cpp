#include "foundation/this_game.h"
#include "platform/system_text.h"
#include "script/handlers/handlers.h"
#include "script/vexo_machine.h"

HELP(GeneralHandlers,
     IntegerRV_VMJR) = "Returns the major version number of the engine.  See also @#VMNR@.";
std::int32_t GeneralHandlers::IntegerRV_VMJR(VEXOMachine&) {
    return 2;
}

HELP(GeneralHandlers,
     IntegerRV_VMNR) = "Returns the minor version number of the engine.  See also @#VMJR@.";
std::int32_t GeneralHandlers::IntegerRV_VMNR(VEXOMachine&) {
    return 296;
}

HELP(GeneralHandlers,
     StringRV_GNAM) = "Returns the name of the game that is running, as machine.cfg gives it.";
void GeneralHandlers::StringRV_GNAM(VEXOMachine&, std::string& result) {
    result = DecodeText(thisGame.name);
}

HELP(GeneralHandlers, Command_BANG) = "Does nothing.";
void GeneralHandlers::Command_BANG(VEXOMachine&) {}
