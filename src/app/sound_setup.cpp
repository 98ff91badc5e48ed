/*
 * Owns the sound managers and publishes them to the rest of the program through raw static
 * pointers. SetUpSound creates them, UpdateMusicSystem drives the music, ResetSound silences them
 * but keeps them, and CloseSound destroys them. Each may be missing, so the later functions test
 * before use.
 */
#include <SDL3/SDL_init.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <iostream>
#include <memory>

#include "app/app.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
#include "foundation/player_choices.h"
#include "foundation/player_settings.h"
#include "sound/midi_music.h"
#include "sound/music/music_manager.h"
#include "sound/sound_manager.h"
#include "world/world.h"

namespace {

std::unique_ptr<SoundManager> effects;
std::unique_ptr<SoundManager> musicSounds;
std::unique_ptr<MusicManager> music;

void SetUpMusic(std::int32_t volume) {
    musicSounds = std::make_unique<SoundManager>();
    SoundManager::music = musicSounds.get();
    auto manager = std::make_unique<MusicManager>();
    // Leaves musicSounds in place without music, which is why ResetSound tests the two separately.
    if (!manager->LoadScrambled()) return;
    music = std::move(manager);
    // Undoes the offset to get a share from 0 to 1: a setting of 70 arrives as silent + 7000 and
    // gives 0.7.
    music->volume = static_cast<float>(volume - SoundManager::silent) / 10000;
    music->Enable();
    MusicManager::current = music.get();
}

}  // namespace

void App::SetUpSound() {
    FlightRecorder::Log(FlightRecorder::Startup, "Setting up sound");
    if (ReadIntegerSetting("DisableSound") == 1) return;
    const std::int32_t initialVolume = ReadIntegerSetting("InitialVolume");
    // Settings outside 0 to 100 are clamped first, so 130 counts as 100 and gives silent + 10000.
    const std::int32_t volume = std::clamp(initialVolume, 0, 100) * 100 + SoundManager::silent;
    std::cout << "Initializing Sound" << std::endl;
    // The managers tell what is wrong when there is no sound after this.
    SDL_InitSubSystem(SDL_INIT_AUDIO);
    try {
        effects = std::make_unique<SoundManager>();
        SoundManager::effects = effects.get();
        effects->SetVolume(volume);
        if (!playerChoices.midiMusic) SetUpMusic(volume);
    } catch (const BasicException& exception) {
        // Startup goes on after this with whatever was created before the exception; if effects
        // failed, music isn't tried.
        ErrorMessageHandler::ShowException(exception, "App::SetUpSound");
    }
    World::Current()->ApplySoundGameVars();
}

void App::UpdateMusicSystem() {
    if (music) {
        musicSounds->Update();
        music->Update(SDL_GetTicks());
    }
    MidiMusic::Update();
}

void App::ResetSound() {
    if (music) music->Reset();
    if (musicSounds) musicSounds->StopAllSounds();
    if (effects) effects->StopAllSounds();
    MidiMusic::StopAndForget();
}

// The agents of the world, which ends later, find no manager any more.
void App::CloseSound() {
    // Each static pointer is cleared before its manager is destroyed, so that it never points to a
    // dead one.
    MusicManager::current = nullptr;
    music.reset();
    SoundManager::music = nullptr;
    musicSounds.reset();
    SoundManager::effects = nullptr;
    effects.reset();
}
