#include <algorithm>
#include <cmath>

#include "foundation/this_game.h"
#include "map/map.h"
#include "script/handlers/handlers.h"
#include "script/handlers/sound_access.h"
#include "script/vexo_machine.h"
#include "sound/midi_music.h"
#include "sound/music/music_manager.h"
#include "sound/sound_files.h"
#include "sound/sound_manager.h"
#include "world/world.h"

namespace {

const std::string noMusic = "none";

Vector2 FetchPoint(VEXOMachine& machine) {
    const std::int32_t x = machine.FetchInteger();
    const std::int32_t y = machine.FetchInteger();
    return {static_cast<float>(x), static_cast<float>(y)};
}

std::string& GetRoomMusic(Vector2 point) {
    Map& map = *Map::Current();
    int metaRoom = -1;
    Room* const room = map.GetMetaRoomIDForPoint(point, metaRoom)
                           ? map.GetRoom(map.GetRoomIDForPoint(point))
                           : nullptr;
    if (!room) VEXOMachine::ThrowRunError(RunError::NoMetaRoom);
    return room->music;
}

// Null between the metarooms.
std::string* FindMetaRoomMusic(Vector2 point) {
    Map& map = *Map::Current();
    int id = -1;
    if (!map.GetMetaRoomIDForPoint(point, id)) VEXOMachine::ThrowRunError(RunError::NoMetaRoom);
    MetaRoom* const metaRoom = map.GetMetaRoom(id);
    return metaRoom ? &metaRoom->music : nullptr;
}

void SetMetaRoomMusic(Vector2 point, const std::string& track) {
    if (std::string* const music = FindMetaRoomMusic(point)) *music = track;
}

// In these games MIDI has a volume of its own kind, which a GAME variable keeps.
bool IsVillage() {
    return thisGame.dialect == Dialect::Village;
}

enum Channel { effectsChannel, midiChannel, musicChannel };

constexpr std::int32_t silent = SoundManager::silent;

std::int32_t ToMidiPercent(std::int32_t volume) {
    if (volume <= silent) return 0;
    const double part = (std::min(volume, 0) - silent) / 10000.0;
    return std::max(1, static_cast<std::int32_t>(std::lround(100 * part * part)));
}

std::int32_t FromPart(double part) {
    return std::clamp(static_cast<std::int32_t>(std::lround(part * 10000)) + silent, silent, 0);
}

void SetVillageVolume(std::int32_t volume, std::int32_t module) {
    constexpr std::int32_t onlyMidi = 0, onlyEffects = 1;
    if (module != onlyEffects) {
        World::Current()->GetGameVar("engine_volume") = VEXOVar(volume);
        World::Current()->GetGameVar("engine_mute") = VEXOVar(volume == 0 ? 1 : 0);
        if (SoundManager::effects) {
            if (volume != 0) MidiMusic::SetVolumeStep(volume);
            MidiMusic::SetMuted(volume == 0);
        }
    }
    if (module != onlyMidi && SoundManager::effects) {
        SoundManager::effects->SetVolume(std::clamp(volume, silent, 0));
    }
}

}  // namespace

HELP(SoundHandlers, Command_RMSC) =
    "Sets the music track of the room at the point (x, y) of the map.  It plays while the view is "
    "there.  A room without a track (\"\") has that of its metaroom, see @#MMSC@.  The track is "
    "one of the game's music file, \"file\\\\track\" for one of another file (a script needs "
    "both backslashes), or \"Silence\"; in games with MIDI music it is a MIDI file.";
void SoundHandlers::Command_RMSC(VEXOMachine& machine) {
    const Vector2 point = FetchPoint(machine);
    const std::string track = machine.FetchString();
    GetRoomMusic(point) = track;
}

HELP(SoundHandlers, StringRV_RMSC) =
    "Returns the music track of the room at the point (x, y) of the map, as @#RMSC@ sets it.";
void SoundHandlers::StringRV_RMSC(VEXOMachine& machine, std::string& result) {
    result = GetRoomMusic(FetchPoint(machine));
}

HELP(SoundHandlers, Command_RCLR) =
    "Sets the music track of the room at the point (x, y) of the map to \"none\": no other music "
    "begins there, whatever the track of its metaroom.  See also @#RMSC@.";
void SoundHandlers::Command_RCLR(VEXOMachine& machine) {
    GetRoomMusic(FetchPoint(machine)) = noMusic;
}

HELP(SoundHandlers, Command_MMSC) =
    "Sets the music track of the metaroom at the point (x, y) of the map.  It plays in all of its "
    "rooms that have no track of their own, see @#RMSC@.";
void SoundHandlers::Command_MMSC(VEXOMachine& machine) {
    const Vector2 point = FetchPoint(machine);
    const std::string track = machine.FetchString();
    SetMetaRoomMusic(point, track);
}

HELP(SoundHandlers, StringRV_MMSC) =
    "Returns the music track of the metaroom at the point (x, y) of the map, as @#MMSC@ sets it.";
void SoundHandlers::StringRV_MMSC(VEXOMachine& machine, std::string& result) {
    if (const std::string* const music = FindMetaRoomMusic(FetchPoint(machine))) result = *music;
}

HELP(SoundHandlers, Command_MCLR) =
    "Sets the music track of the metaroom at the point (x, y) of the map to \"none\".  See also "
    "@#MMSC@.";
void SoundHandlers::Command_MCLR(VEXOMachine& machine) {
    SetMetaRoomMusic(FetchPoint(machine), noMusic);
}

HELP(SoundHandlers, Command_MIDI) =
    "Plays a MIDI file of the Sounds folder again and again, named without \".mid\".  An empty "
    "name stops it.";
void SoundHandlers::Command_MIDI(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    if (!SoundManager::effects) return;
    if (name.empty()) {
        MidiMusic::StopAndForget();
        return;
    }
    RequireSoundFile(name, SoundEnding::midi);
    MidiMusic::Play(name, false);
}

HELP(SoundHandlers, Command_VOLM) =
    "Set overall the volume of the sound effects (channel 0), the MIDI (channel 1) or the "
    "generated music (channel 2).  Values range from -10000 (silent) to 0 (loudest).";
void SoundHandlers::Command_VOLM(VEXOMachine& machine) {
    const std::int32_t first = machine.FetchInteger();
    const std::int32_t second = machine.FetchInteger();
    if (IsVillage()) {
        SetVillageVolume(first, second);
        return;
    }
    const std::int32_t volume = std::clamp(second, silent, 0);
    if (first == musicChannel && MusicManager::current) {
        MusicManager::current->volume = static_cast<float>(volume - silent) / 10000;
    } else if (!SoundManager::effects) {
        return;
    } else if (first == effectsChannel) {
        SoundManager::effects->SetVolume(volume);
    } else if (first == midiChannel || first == musicChannel) {
        MidiMusic::SetVolume(ToMidiPercent(volume));
    }
}

HELP(SoundHandlers, IntegerRV_VOLM) =
    "Returns the volume of the sound effects (channel 0), the MIDI (channel 1) or the generated "
    "music (channel 2), as the @#VOLM@ command sets it.  0 in a game that runs silently.";
std::int32_t SoundHandlers::IntegerRV_VOLM(VEXOMachine& machine) {
    const std::int32_t channel = machine.FetchInteger();
    if (IsVillage() && channel != 1) {
        return World::Current()->GetGameNumber("engine_volume").GetInteger();
    }
    if (channel == musicChannel && MusicManager::current) {
        return FromPart(double{MusicManager::current->volume});
    }
    if (!SoundManager::effects) return 0;
    if (channel == effectsChannel || IsVillage()) return SoundManager::effects->GetVolume();
    const bool isMidi = channel == midiChannel || channel == musicChannel;
    return isMidi ? FromPart(std::sqrt(MidiMusic::GetVolume() / 100.0)) : 0;
}

// ---- The CD player of older games, which does nothing -------------------------------------------

HELP(SoundHandlers, Command_CD_INIT) = "Does nothing: there is no CD player any more.";
void SoundHandlers::Command_CD_INIT(VEXOMachine&) {}

HELP(SoundHandlers, Command_CD_PLAY) = "Does nothing: there is no CD player any more.";
void SoundHandlers::Command_CD_PLAY(VEXOMachine& machine) {
    machine.FetchInteger();
    machine.FetchInteger();
}

HELP(SoundHandlers, Command_CD_STOP) = "Does nothing: there is no CD player any more.";
void SoundHandlers::Command_CD_STOP(VEXOMachine&) {}

HELP(SoundHandlers, Command_CD_PAWS) = "Does nothing: there is no CD player any more.";
void SoundHandlers::Command_CD_PAWS(VEXOMachine& machine) {
    machine.FetchInteger();
}

HELP(SoundHandlers, Command_CD_EJCT) = "Does nothing: there is no CD player any more.";
void SoundHandlers::Command_CD_EJCT(VEXOMachine&) {}

HELP(SoundHandlers, Command_CD_SHUT) = "Does nothing: there is no CD player any more.";
void SoundHandlers::Command_CD_SHUT(VEXOMachine&) {}

HELP(SoundHandlers, IntegerRV_CD_FRQL) = "Returns 0: there is no CD player any more.";
std::int32_t SoundHandlers::IntegerRV_CD_FRQL(VEXOMachine&) {
    return 0;
}

HELP(SoundHandlers, IntegerRV_CD_FRQM) = "Returns 0: there is no CD player any more.";
std::int32_t SoundHandlers::IntegerRV_CD_FRQM(VEXOMachine&) {
    return 0;
}

HELP(SoundHandlers, IntegerRV_CD_FRQH) = "Returns 0: there is no CD player any more.";
std::int32_t SoundHandlers::IntegerRV_CD_FRQH(VEXOMachine&) {
    return 0;
}

// ---- Engine-wide --------------------------------------------------------------------------------

HELP(GeneralHandlers, Command_STRK) =
    "Plays a track of the generated music now, and for at least latency seconds before the music "
    "of rooms and metarooms takes over again.  See @#RMSC@ for the names of tracks.";
void GeneralHandlers::Command_STRK(VEXOMachine& machine) {
    const std::int32_t latency = machine.FetchInteger();
    const std::string track = machine.FetchString();
    MusicManager* const music = MusicManager::current;
    if (!music || track == music->GetCurrentTrackName()) return;
    World::Current()->musicHoldOff = latency;
    music->RequestTrack(track);
}

HELP(GeneralHandlers, IntegerRV_MUTE) =
    "Mutes and unmutes the sound effects (1) and the music (2).  Bits that andMask lacks are "
    "cleared, then those of eorMask are turned over; the result is returned.  MUTE 3 0 only reads "
    "them, MUTE 0 3 mutes both, MUTE 3 1 switches the sound effects.  The world remembers them, in "
    "the @#GAME@ variable engine_mute_options.";
std::int32_t GeneralHandlers::IntegerRV_MUTE(VEXOMachine& machine) {
    const std::int32_t kept = machine.FetchInteger();
    const std::int32_t turned = machine.FetchInteger();
    World& world = *World::Current();
    const std::int32_t muted = world.ToggleMute(kept, turned);
    world.GetGameVar("engine_mute_options").SetInteger(muted);
    return muted;
}
