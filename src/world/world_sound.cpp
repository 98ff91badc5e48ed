// How loud the world is, and which music goes with what the player sees.

#include <algorithm>
#include <string>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "display/main_camera.h"
#include "foundation/player_choices.h"
#include "foundation/this_game.h"
#include "map/map.h"
#include "sound/midi_music.h"
#include "sound/music/music_manager.h"
#include "sound/sound_manager.h"
#include "world/world.h"

namespace {

// What the creatures on the screen feel, on average.
struct Feelings {
    float mood = 0;
    float fear = 0;
    bool nearDeath = false;
};

Feelings ReadFeelings() {
    Feelings sum;
    int count = 0;
    for (AgentHandle handle : AgentManager::Instance().GetCreatures()) {
        if (!handle.IsCreatureAgent()) continue;
        Agent& creature = handle.GetAgentReference();
        if (!creature.IsOnScreen()) continue;
        const Agent::Vitals vitals = creature.GetVitals();
        if (!vitals.setsMusic) continue;
        ++count;
        sum.mood += vitals.mood;
        sum.fear += vitals.fear;
        sum.nearDeath |= vitals.nearDeath;
    }
    if (count == 0) return {};
    return {sum.mood / static_cast<float>(count), sum.fear / static_cast<float>(count),
            sum.nearDeath};
}

// From 0 to 1, the average of the agents on the screen that scripts call a threat.
float ReadThreat() {
    AgentManager& manager = AgentManager::Instance();
    float sum = 0;
    int count = 0;
    for (const std::uint32_t id : manager.GetThreateningAgents()) {
        AgentHandle agent = manager.FindAgentByUniqueId(id);
        if (!agent.IsValid() || !agent.GetAgentReference().IsOnScreen()) continue;
        sum += static_cast<float>(agent.GetAgentReference().threat);
        ++count;
    }
    return count == 0 ? 0 : sum / static_cast<float>(count * 255);
}

Vector2 GetViewCentre() {
    const Rect& view = MainCamera::Instance().GetViewRect();
    return {static_cast<float>(view.left + view.Width() / 2),
            static_cast<float>(view.top + view.Height() / 2)};
}

}  // namespace

// ---- Music --------------------------------------------------------------------------------------

std::string World::GetRoomMusic(Vector2 point) const {
    std::string track;
    int metaRoom = -1;
    if (map->GetMetaRoomIDForPoint(point, metaRoom)) {
        map->GetRoomMusicTrack(map->GetRoomIDForPoint(point), track);
    }
    return track;
}

// The room under the selected creature, when it is in view, comes before the room in the middle of
// the view, and that before the whole metaroom.
std::string World::ChooseMusic() const {
    std::string track;
    if (selectedCreature.IsLive() && !playerChoices.midiMusic) {
        const MainCamera& camera = MainCamera::Instance();
        Vector2 place = selectedCreature.GetAgentReference().GetPosition();
        place.x = camera.WrapX(place.x, place.y);
        const Rect& view = camera.GetViewRect();
        if (place.x >= static_cast<float>(view.left) && place.x < static_cast<float>(view.right) &&
            place.y >= static_cast<float>(view.top) && place.y < static_cast<float>(view.bottom)) {
            track = GetRoomMusic(place);
        }
    }
    const Vector2 centre = GetViewCentre();
    if (track.empty()) track = GetRoomMusic(centre);
    if (track.empty()) {
        const int metaRoom = map->GetMetaRoomIDForPoint(centre);
        map->GetMetaRoomMusicTrack(metaRoom == -1 ? map->GetCurrentMetaRoom() : metaRoom, track);
    }
    return track;
}

void World::UpdateMusic(bool resetHoldOff) {
    if (resetHoldOff) musicHoldOff = 0;
    if (playerChoices.midiMusic) {
        const std::string track = ChooseMusic();
        if (track != "none" && SoundManager::effects) {
            MidiMusic::Play(track, MidiMusic::DoesResume());
        }
        return;
    }
    MusicManager* const music = MusicManager::current;
    if (!music) return;
    const Feelings feelings = ReadFeelings();
    std::string track;
    if (feelings.nearDeath && musicHoldOff == 0) {
        const VEXOVar& sadTrack = GetGameVar("engine_near_death_track_name");
        constexpr std::int32_t longHoldOff = 15;
        if (sadTrack.GetKind() == VEXOVar::Kind::String) {
            track = sadTrack.GetString();
            musicHoldOff = longHoldOff;
        }
    }
    if (musicHoldOff > 0) {
        --musicHoldOff;
    } else {
        track = ChooseMusic();
    }
    if (!track.empty() && track != music->GetCurrentTrackName()) {
        music->RequestTrack(track);
        musicHoldOff = 2;
    }

    std::int32_t tracking = MusicManager::GetMoodTracking();
    const auto ownTracking = gameVariables.find("engine_music_mood");
    if (ownTracking != gameVariables.end() &&
        ownTracking->second.GetKind() == VEXOVar::Kind::Integer) {
        tracking = ownTracking->second.GetInteger();
    }
    enum { byMood = 1, byFear = 2, byThreat = 4 };
    const float fear = tracking & byFear ? feelings.fear : 0;
    const float threat = tracking & byThreat ? ReadThreat() : 0;
    music->moodTarget = tracking & byMood ? std::clamp(feelings.mood, 0.0f, 1.0f) : 0;
    music->threatTarget = std::clamp(std::max(fear, threat), 0.0f, 1.0f);
}

// ---- Volume -------------------------------------------------------------------------------------

void World::ApplySoundGameVars() {
    if (thisGame.dialect == Dialect::Village && SoundManager::effects) {
        const std::int32_t volume = GetGameNumber("engine_volume").GetInteger();
        if (volume != 0) MidiMusic::SetVolumeStep(volume);
        MidiMusic::SetMuted(GetGameNumber("engine_mute").GetInteger() == 1);
    }
    const std::int32_t muted = GetGameNumber("engine_mute_options").GetInteger();
    ToggleMute(0, muted >= 1 && muted <= 3 ? muted : 0);
}

std::int32_t World::ToggleMute(std::int32_t kept, std::int32_t turned) {
    SoundManager* const managers[] = {SoundManager::effects, SoundManager::music};
    std::int32_t muted = 0;
    for (int i = 0; i < 2; ++i)
        muted |= (!managers[i] || managers[i]->IsMuted()) << i;
    muted = (muted & kept) ^ turned;
    for (int i = 0; i < 2; ++i) {
        if (!managers[i]) continue;
        if (muted >> i & 1) {
            managers[i]->MuteNow();
        } else {
            managers[i]->Unmute();
        }
    }
    if (managers[0] && managers[1]) {
        MidiMusic::SetMuted(GetGameNumber("engine_mute").GetInteger() == 1);
    }
    return muted;
}
