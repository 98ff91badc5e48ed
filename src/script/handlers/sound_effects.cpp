#include <algorithm>

#include "agents/agent_manager.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"
#include "script/handlers/sound_access.h"
#include "sound/sound_files.h"
#include "sound/sound_manager.h"

void RequireSoundFile(const std::string& name, const char* ending) {
    if (name.find_first_of("/\\") != std::string::npos || !FindSoundFile(name, ending).Exists())
        VEXOMachine::ThrowRunError(RunError::NoSound, name + "." + ending);
}

namespace {

std::string FetchSoundName(VEXOMachine& machine) {
    std::string name = machine.FetchString();
    RequireSoundFile(name, SoundEnding::wave);
    return name;
}

void PlayControlledSound(VEXOMachine& machine, bool looping) {
    const Target target(machine);
    const std::string name = FetchSoundName(machine);
    (*target).PlaySound(name, looping);
}

}  // namespace

HELP(SoundHandlers, Command_SNDE) =
    "Plays a sound once, from where @#TARG@ is now.  Sound names are those of the WAV files in the "
    "Sounds folder, without \".wav\"; it is an error when there is no such file.  Nothing is heard "
    "when the agent is too far from the view, see @#SNDR@.";
void SoundHandlers::Command_SNDE(VEXOMachine& machine) {
    const Target target(machine);
    const std::string name = FetchSoundName(machine);
    (*target).QueueSoundEffect(name, 0);
}

HELP(SoundHandlers, Command_SNDQ) =
    "Plays a sound once as @#SNDE@ does, but delay ticks later.  It is heard from where @#TARG@ "
    "was when the command ran.";
void SoundHandlers::Command_SNDQ(VEXOMachine& machine) {
    const Target target(machine);
    const std::string name = FetchSoundName(machine);
    const std::int32_t delay = machine.FetchInteger();
    (*target).QueueSoundEffect(name, delay);
}

HELP(SoundHandlers, Command_SNDC) =
    "Plays a controlled sound once.  It moves with @#TARG@ and ends with it.  An agent has one "
    "controlled sound: the one before fades out.  See also @#SNDL@, @#STPC@, @#FADE@ and @#SNDW@.";
void SoundHandlers::Command_SNDC(VEXOMachine& machine) {
    PlayControlledSound(machine, false);
}

HELP(SoundHandlers, Command_SNDL) =
    "Plays a controlled sound again and again, until @#STPC@, @#FADE@ or another controlled sound "
    "ends it.  See @#SNDC@.  Out of hearing it is silent, and is heard again when @#TARG@ comes "
    "back.";
void SoundHandlers::Command_SNDL(VEXOMachine& machine) {
    PlayControlledSound(machine, true);
}

HELP(SoundHandlers,
     Command_STPC) = "Stops the controlled sound of @#TARG@ at once.  See also @#FADE@.";
void SoundHandlers::Command_STPC(VEXOMachine& machine) {
    RequireTarg(machine).StopSound(false);
}

HELP(SoundHandlers, Command_FADE) = "Fades out the controlled sound of @#TARG@.  See also @#STPC@.";
void SoundHandlers::Command_FADE(VEXOMachine& machine) {
    RequireTarg(machine).StopSound(true);
}

HELP(SoundHandlers, Command_SNDW) =
    "Waits until the controlled sound of @#TARG@ is over.  One that loops is over when another "
    "script ends it.  It is an error to wait in a script that has to run to its end at once.";
void SoundHandlers::Command_SNDW(VEXOMachine& machine) {
    if (RequireTarg(machine).IsSoundPlaying()) {
        machine.Block();
    } else {
        machine.Unblock();
    }
}

HELP(SoundHandlers, Command_VOLU) =
    "Sets how loud the sounds of @#TARG@ are, from 0 (full) down to -10000 (silent), in hundredths "
    "of a decibel: -600 is half as loud.  Sounds that @#SNDE@ and @#SNDQ@ have started keep their "
    "volume.";
void SoundHandlers::Command_VOLU(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t volume = machine.FetchInteger();
    (*target).volume = std::clamp(volume, SoundManager::silent, 0);
}

HELP(SoundHandlers, IntegerRV_VOLU) =
    "Returns how loud the sounds of @#TARG@ are, as the @#VOLU@ command sets it.";
std::int32_t SoundHandlers::IntegerRV_VOLU(VEXOMachine& machine) {
    return RequireTarg(machine).volume;
}

HELP(SoundHandlers, Command_SNDR) =
    "Sets how far the sounds of @#TARG@ carry beyond the view: 1 is as far as the player has "
    "chosen, 2 twice as far.  With 0 it is heard only when it can be seen.";
void SoundHandlers::Command_SNDR(VEXOMachine& machine) {
    const Target target(machine);
    const float range = machine.FetchFloat();
    (*target).soundRange = range > 0 ? range : 0;
}

HELP(SoundHandlers,
     FloatRV_SNDR) = "Returns how far the sounds of @#TARG@ carry, as the @#SNDR@ command sets it.";
float SoundHandlers::FloatRV_SNDR(VEXOMachine& machine) {
    return RequireTarg(machine).soundRange;
}

HELP(SoundHandlers, Command_THRT) =
    "Sets how threatening @#TARG@ is, from 0 to 255.  The generated music becomes uneasy while "
    "such agents are on the screen, unless @#engine_music_mood@ forbids it.";
void SoundHandlers::Command_THRT(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t threat = machine.FetchInteger();
    Agent& agent = *target;
    agent.threat = std::clamp(threat, 0, 255);
    AgentManager::Instance().SetThreatening(static_cast<std::uint32_t>(agent.GetUniqueId()),
                                            agent.threat > 0);
}

HELP(SoundHandlers,
     IntegerRV_THRT) = "Returns how threatening @#TARG@ is, as the @#THRT@ command sets it.";
std::int32_t SoundHandlers::IntegerRV_THRT(VEXOMachine& machine) {
    return RequireTarg(machine).threat;
}
