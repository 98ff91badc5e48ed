#include "sound/music/music_layers.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/numbers.h"
#include "foundation/random.h"

namespace {

// What can be heard at all is never softer than half of the way to silence.
std::int32_t ToVolume(float factor) {
    if (factor <= 0) return SoundManager::silent;
    return std::min(0, ToInt32(RoundEven(5000 * std::sqrt(factor))) - 5000);
}

std::int32_t ToPan(float pan) {
    return std::clamp(ToInt32(RoundEven(pan * 10000)), -10000, 10000);
}

SoundHandle PlaySample(std::int32_t sample, std::int32_t volume, float pan, bool looping) {
    if (!SoundManager::music || sample < 0) return noSound;
    return SoundManager::music->PlayMungedWave(static_cast<std::uint32_t>(sample), volume,
                                               ToPan(pan), looping);
}

void StopSample(SoundHandle handle, bool fade) {
    if (SoundManager::music) SoundManager::music->StopSound(handle, fade);
}

}  // namespace

float MusicRange::Draw() const {
    return size == 0 ? start : start + size * RandomGenerator::Part();
}

// ---- What all layers do -------------------------------------------------------------------------

float* MusicLayer::GetVariable(std::string_view variable, bool forAssignment) {
    return variable == "Volume" ? &volume : MusicUpdatable::GetVariable(variable, forAssignment);
}

void MusicLayer::Start(double now) {
    volume = initialVolume;
    Initialise(now);
}

void MusicLayer::Update(const MusicMoment& moment) {
    RunUpdate(moment.now);
    SoundManager* const manager = SoundManager::music;
    std::erase_if(playing, [&](const PlayingSound& sound) {
        if (manager && manager->IsPlaying(sound.handle)) {
            manager->SetChannelVolume(sound.handle, ToVolume(sound.volume * volume * moment.level),
                                      ToPan(sound.pan));
            return false;
        }
        StopSample(sound.handle, false);
        return true;
    });
    const auto isDue = [&](const DelayedSound& sound) {
        return sound.due <= moment.now + musicStep;
    };
    for (const DelayedSound& sound : delayed) {
        if (isDue(sound)) Play(sound.sample, sound.volume, sound.pan, moment.level);
    }
    std::erase_if(delayed, isDue);
}

void MusicLayer::Stop() {
    delayed.clear();
    for (const PlayingSound& sound : std::exchange(playing, {}))
        StopSample(sound.handle, false);
}

void MusicLayer::Play(std::int32_t sample, float loudness, float pan, float level) {
    const SoundHandle handle = PlaySample(sample, ToVolume(level * volume * loudness), pan, false);
    if (handle != noSound) playing.push_back({handle, loudness, pan});
}

void MusicLayer::PlayLater(std::int32_t sample, float loudness, float pan, double due) {
    delayed.push_back({sample, loudness, pan, due});
}

// ---- Loops --------------------------------------------------------------------------------------

float* MusicLoopLayer::GetVariable(std::string_view variable, bool forAssignment) {
    return variable == "Pan" ? &pan : MusicLayer::GetVariable(variable, forAssignment);
}

void MusicLoopLayer::Start(double now) {
    StopLoop();
    pan = initialPan;
    MusicLayer::Start(now);
    loop = PlaySample(sample, SoundManager::silent, pan, true);
    nextRefresh = now;
}

void MusicLoopLayer::Update(const MusicMoment& moment) {
    MusicLayer::Update(moment);
    if (nextRefresh > moment.now + musicStep) return;
    nextRefresh += rate;
    if (SoundManager::music) {
        SoundManager::music->SetChannelVolume(loop, ToVolume(moment.level * volume), ToPan(pan));
    }
}

void MusicLoopLayer::Stop() {
    MusicLayer::Stop();
    StopLoop();
}

void MusicLoopLayer::StopLoop() {
    StopSample(std::exchange(loop, noSound), true);
}

// ---- Sounds by chance ---------------------------------------------------------------------------

bool MusicVoice::IsWanted() const {
    return std::all_of(conditions.begin(), conditions.end(), [](const Condition& condition) {
        const float value = condition.expression.Evaluate();
        return condition.minimum <= value && value <= condition.maximum;
    });
}

float* MusicAleotoricLayer::GetVariable(std::string_view variable, bool forAssignment) {
    return variable == "Interval" ? &interval : MusicLayer::GetVariable(variable, forAssignment);
}

void MusicAleotoricLayer::Start(double now) {
    interval = initialInterval;
    nextPlay = now;
    nextBeat = 0;
    MusicLayer::Start(now);
}

void MusicAleotoricLayer::Update(const MusicMoment& moment) {
    MusicLayer::Update(moment);
    const bool isDue = beatSynch == 0 ? nextPlay <= moment.now + musicStep
                                      : beatSynch > 0 && moment.beats >= nextBeat;
    if (!isDue) return;
    constexpr float shortest = static_cast<float>(musicStep);
    float pause = shortest;
    if (const MusicVoice* const voice = Choose()) {
        pause = std::max(shortest, Speak(*voice, moment));
        lastVoice = voice;
    }
    nextPlay += pause;
    nextBeat += beatSynch;
}

// Not the same one twice in a row, unless it is alone.
const MusicVoice* MusicAleotoricLayer::Choose() {
    candidates.clear();
    for (const MusicVoice& voice : voices) {
        if (voice.IsWanted()) candidates.push_back(&voice);
    }
    if (candidates.empty()) return nullptr;
    const MusicVoice* chosen = nullptr;
    do {
        const std::int32_t index =
            RandomGenerator::Below(static_cast<std::int32_t>(candidates.size()));
        chosen = candidates[static_cast<std::size_t>(index)];
    } while (chosen == lastVoice && candidates.size() > 1);
    return chosen;
}

float MusicAleotoricLayer::Speak(const MusicVoice& voice, const MusicMoment& moment) {
    Run(voice.update);
    const float pause = voice.interval ? voice.interval->Evaluate() : interval;
    // The voice's volume only takes part in the game of chance.
    if (voice.volume) voice.volume->Evaluate();
    if (voice.sample < 0) return pause;
    const MusicEffect* const itsEffect = voice.effect ? voice.effect : effect;
    if (itsEffect) {
        PlayEffect(*itsEffect, voice.sample, moment);
    } else {
        Play(voice.sample, 1, 0, moment.level);
    }
    return pause;
}

void MusicAleotoricLayer::PlayEffect(const MusicEffect& itsEffect, std::int32_t sample,
                                     const MusicMoment& moment) {
    double due = moment.now;
    for (const MusicEffect::Stage& stage : itsEffect.stages) {
        const float loudness = stage.volume.Draw();
        const float pan = stage.pan.Draw();
        const float delay = stage.delay.Draw();
        if (&stage == itsEffect.stages.data()) {
            Play(sample, loudness, pan, moment.level);
        } else {
            PlayLater(sample, loudness, pan, due);
        }
        due += stage.inBeats ? delay * moment.beatLength : delay;
    }
}
