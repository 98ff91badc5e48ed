#include <SDL3/SDL_init.h>

#include <algorithm>
#include <iostream>
#include <memory>

#include "app/app.h"
#include "foundation/configurator.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
#include "sound/sound_manager.h"

namespace {

std::unique_ptr<SoundManager> effects;

}  // namespace

void App::SetUpSound() {
    FlightRecorder::Log(FlightRecorder::Startup, "Setting up sound");
    std::int32_t disabled = 0;
    Configurator::User().GetInteger("DisableSound", disabled);
    if (disabled == 1) return;
    std::int32_t initialVolume = 100;
    Configurator::User().GetInteger("InitialVolume", initialVolume);
    const std::int32_t volume = std::clamp(initialVolume, 0, 100) * 100 + SoundManager::silent;
    std::cout << "Initializing Sound" << std::endl;
    // The managers tell what is wrong when there is no sound after this.
    SDL_InitSubSystem(SDL_INIT_AUDIO);
    try {
        effects = std::make_unique<SoundManager>();
        SoundManager::effects = effects.get();
        effects->SetVolume(volume);
    } catch (const BasicException& exception) {
        ErrorMessageHandler::ShowException(exception, "App::SetUpSound");
    }
}

void App::ResetSound() {
    if (effects) effects->StopAllSounds();
}

void App::CloseSound() {
    SoundManager::effects = nullptr;
    effects.reset();
}
