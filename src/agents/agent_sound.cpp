// What is heard of an agent, and how loud.

#include <SDL3/SDL_timer.h>

#include <algorithm>

#include "agents/agent.h"
#include "display/camera_sprite.h"
#include "display/display_engine.h"
#include "display/main_camera.h"
#include "foundation/numbers.h"
#include "foundation/player_choices.h"
#include "foundation/strings.h"
#include "map/map.h"
#include "sound/sound_manager.h"

namespace {

Box ToBox(const Rect& rect) {
    return {static_cast<float>(rect.left), static_cast<float>(rect.top),
            static_cast<float>(rect.right), static_cast<float>(rect.bottom)};
}

// Moves a span of so many pixels back between the edges of the picture that it is taken from.
void KeepInside(std::int32_t& start, std::int32_t length, std::int32_t first, std::int32_t size) {
    if (size > 0) start = std::max(first, std::min(start, first + size - length));
}

// The part of the world that a player at normal zoom would see.
Box FindUnzoomedView(MainCamera& camera) {
    const Rect& view = camera.GetViewRect();
    const Background& background = camera.GetSprite().CurrentBackground();
    const DisplayEngine& engine = DisplayEngine::Instance();
    std::int32_t width = engine.GetLogicalWidth();
    std::int32_t height = engine.GetLogicalHeight();
    const MetaRoom* metaRoom = Map::Current()->GetMetaRoom(camera.GetMetaRoomID());
    const bool wraps = metaRoom && metaRoom->wraps;
    if (!background.wrap && background.Width() > 0) width = std::min(width, background.Width());
    if (background.Height() > 0) height = std::min(height, background.Height());
    std::int32_t left = (view.left + view.right - width) / 2;
    std::int32_t top = (view.top + view.bottom - height) / 2;
    if (!wraps) KeepInside(left, width, background.origin.x, background.Width());
    KeepInside(top, height, background.origin.y, background.Height());
    return ToBox({left, top, left + width, top + height});
}

bool IsEmpty(const Box& box) {
    return !(box.right > box.left && box.bottom > box.top);
}

// Edges included.
bool Meet(const Box& a, const Box& b) {
    return a.left <= b.right && a.right >= b.left && a.top <= b.bottom && a.bottom >= b.top;
}

// How far one box lies outside another, in widths and heights of a third.
float FindDistance(const Box& box, const Box& place, const Box& unit) {
    const float dx = std::max({0.0f, place.left - box.right, box.left - place.right});
    const float dy = std::max({0.0f, place.top - box.bottom, box.top - place.bottom});
    return dx / (unit.right - unit.left) + dy / (unit.bottom - unit.top);
}

}  // namespace

bool Agent::GetSoundVolumeAndPan(std::int32_t& soundVolume, std::int32_t& pan) const {
    if (playerChoices.soundsAtMaximumLevel) {
        soundVolume = volume;
        pan = 0;
        return IsOnScreen();
    }
    const float zoom = DisplayEngine::Instance().GetZoom();
    MainCamera& camera = MainCamera::Instance();
    const Box view = ToBox(camera.GetViewRect());
    const bool isZoomed = playerChoices.zoomSounds != 0 && zoom != 1;
    const Box listening = isZoomed ? FindUnzoomedView(camera) : view;
    if (IsEmpty(view) || IsEmpty(listening)) return false;

    // The copy of the agent that is nearest to the listener, in a metaroom that wraps.
    const bool aroundListener = playerChoices.zoomSounds == 1;
    const Box& place = aroundListener ? listening : view;
    const float middle = (place.left + place.right) / 2;
    const Map& map = *Map::Current();
    std::int32_t metaRoom = GetMetaRoomID();
    if (metaRoom == -1) metaRoom = map.GetMetaRoomIDForPoint(GetCentre());
    const bool isInViewedRoom = metaRoom == camera.GetMetaRoomID();
    float x = position.x;
    if (isInViewedRoom && metaRoom >= 0 && map.GetMetaRoom(metaRoom)->wraps) {
        const float centre = x + width / 2;
        x += middle + map.GetWrappedDeltaX(metaRoom, middle, centre) - centre;
    }
    const Box box{x, position.y, x + width, position.y + height};

    // What can be seen is heard. The rest is softer with its distance, where sounds carry at all.
    const bool isInside = aroundListener ? Meet(box, place) : IsOnScreen();
    const bool carries = playerChoices.offScreenSounds > 0;
    const float reach = carries ? soundRange * playerChoices.offScreenSounds : 1;
    float distance = 0;
    if (!carries) {
        if (!isInside) return false;
        distance = std::min(FindDistance({x, box.top, x, box.top}, place, listening), reach);
    } else if (!isInside) {
        distance = FindDistance(box, place, listening);
        if (!isInViewedRoom || !(distance < reach)) return false;
    }
    if (playerChoices.zoomSounds == 2 && zoom > 0 && zoom < 1) {
        distance += 1 / zoom - 1;
        if (distance >= reach) return false;
    }
    const float loss = distance > 0 ? RoundEven(distance * -5000 / reach) : 0;
    soundVolume = ToInt32(static_cast<double>(loss) + volume);
    if (soundVolume < -9999) soundVolume = SoundManager::silent;
    const float side = (x + width / 2 - middle) * 5000 / (place.right - place.left);
    pan = std::clamp(ToInt32(RoundEven(side)), -10000, 10000);
    return true;
}

void Agent::PlaySound(const std::string& name, bool looping) {
    SoundManager* const effects = SoundManager::effects;
    if (!effects) return;
    SoundStart how{.looping = looping, .controlled = true};
    SoundHandle handle = noSound;
    if (GetSoundVolumeAndPan(how.volume, how.pan)) {
        SoundWave* const wave = effects->GetWave(name);
        if (!wave) return;
        handle = effects->PlayOnFreeChannel(*wave, how);
    }
    if (handle == noSound && !looping) return;
    StopSound(true);
    sound = {name, handle, looping, SDL_GetTicks()};
    hasSound = !name.empty();
}

void Agent::StopSound(bool fade) {
    if (SoundManager::effects) SoundManager::effects->StopSound(sound.handle, fade);
    sound = {};
    hasSound = false;
}

bool Agent::IsSoundPlaying() const {
    const SoundManager* const effects = SoundManager::effects;
    return effects && !sound.name.empty() &&
           (sound.handle == noSound || effects->IsPlaying(sound.handle));
}

// A looping sound falls silent out of earshot, and goes on when its agent comes back.
void Agent::UpdateSound() {
    SoundManager* const effects = SoundManager::effects;
    if (!effects) return;
    SoundStart how{.looping = sound.looping, .controlled = true};
    const bool isAudible = GetSoundVolumeAndPan(how.volume, how.pan);
    if (sound.handle == noSound) {
        SoundWave* const wave = isAudible ? effects->GetWave(sound.name) : nullptr;
        if (!wave) return;
        if (sound.looping && playerChoices.resumeSounds) {
            how.startFrame = wave->GetFrameAfter(SDL_GetTicks() - sound.startTime);
        }
        sound.handle = effects->PlayOnFreeChannel(*wave, how);
    } else if (isAudible && effects->IsPlaying(sound.handle)) {
        effects->SetChannelVolume(sound.handle, how.volume, how.pan);
    } else {
        effects->StopSound(sound.handle, false);
        sound.handle = noSound;
        if (sound.looping) return;
        sound.name.clear();
        hasSound = false;
    }
}

void Agent::QueueSoundEffect(std::uint32_t token, std::int32_t delay) {
    QueueSoundEffect(SoundNameFromToken(token), delay);
}

void Agent::QueueSoundEffect(const std::string& name, std::int32_t delay) {
    std::int32_t loudness = 0;
    std::int32_t pan = 0;
    if (!SoundManager::effects || !GetSoundVolumeAndPan(loudness, pan)) return;
    SoundManager::effects->QueueSound(name, delay, loudness, pan);
}

void Agent::Speak(const std::string& text) {
    if (!voice.BeginSentence(text)) return;
    std::uint32_t token = 0;
    std::int32_t delay = 0;
    while (voice.NextSyllable(token, delay))
        QueueSoundEffect(token, delay);
}

std::string Agent::SoundNameFromToken(std::uint32_t token) {
    std::string name;
    for (; (token & 0xFF) != 0; token >>= 8)
        name += ToLowerCase(static_cast<char>(token & 0xFF));
    return name;
}

// Names of more than four characters have no token.
std::uint32_t Agent::TokenFromSoundName(const std::string& name) {
    if (name.size() > 4) return 0;
    std::uint32_t token = 0;
    for (std::size_t i = 0; i < name.size(); ++i) {
        token |= static_cast<std::uint32_t>(static_cast<unsigned char>(ToLowerCase(name[i])))
                 << (8 * i);
    }
    return token;
}
