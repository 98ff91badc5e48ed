#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

HELP(AgentHandlers, Command_VOIS) =
    "Gives @#TARG@ the voice with this name, with which it speaks what @#SEZZ@ says.  Voices are "
    "lists in the catalogue files.  When there is none of that name, the agent gets "
    "\"DefaultVoice\".  See also @#VOIC@.";
void AgentHandlers::Command_VOIS(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    Voice& voice = RequireTarg(machine).GetVoice();
    if (!voice.LoadVoice(name)) voice.LoadVoice("DefaultVoice");
}

HELP(AgentHandlers, Command_VOIC) =
    "Gives @#TARG@ the voice of a creature: genus 1 to 4, gender 1 male or 2 female, and age 0 to "
    "7.  Where the game has no such voice, the one of a younger creature, of the other gender or "
    "of a lower genus takes its place, at last \"DefaultVoice\".";
void AgentHandlers::Command_VOIC(VEXOMachine& machine) {
    const auto fetchByte = [&machine] { return machine.FetchInteger() & 0xFF; };
    const std::int32_t genus = fetchByte();
    const std::int32_t gender = fetchByte();
    const std::int32_t age = fetchByte();
    RequireTarg(machine).GetVoice().SetCreatureVoice(genus, gender, age);
}

HELP(AgentHandlers, StringRV_VOIS) =
    "Returns the name of the voice of @#TARG@, or \"\" when it has none.  An agent that was saved "
    "with its world keeps its voice, but that is called \"Lozenged\" then.";
void AgentHandlers::StringRV_VOIS(VEXOMachine& machine, std::string& result) {
    result = RequireTarg(machine).GetVoice().GetName();
}

HELP(AgentHandlers, Command_SEZZ) =
    "Makes @#TARG@ say the text with its voice, one syllable for every two letters or so.  A "
    "creature shows it in a speech bubble too.  Nothing is heard of an agent without a voice: see "
    "@#VOIS@ and @#VOIC@.";
void AgentHandlers::Command_SEZZ(VEXOMachine& machine) {
    const std::string text = machine.FetchString();
    RequireTarg(machine).Speak(text);
}
