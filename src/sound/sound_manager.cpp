/*
 * Plays waves on a fixed set of channels, which feed SDL audio streams bound to one shared device.
 * The game's side starts, changes and releases channels and must call Update regularly; SDL's
 * audio thread pulls samples through StreamCallback, and PostMixLimiter works on the finished mix.
 * A channel's gain is a target that Mix approaches in small steps. A released channel may leave
 * its last milliseconds in fadingStreams, which Update frees. Waves are cached, and the channels
 * that play them are counted, so that a wave isn't freed under a sound.
 */
#include "sound/sound_manager.h"

#include <SDL3/SDL_error.h>

#include <algorithm>
#include <cmath>
#include <iostream>
#include <utility>

#include "foundation/crash_handler.h"
#include "foundation/game_time.h"
#include "sound/default_music.h"
#include "sound/midi_music.h"
#include "sound/sound_files.h"

namespace {

constexpr std::size_t fadeLength = 512;  // frames from full loudness to silence

// Hundredths of a decibel as a factor
float ToGain(std::int32_t volume) {
    if (volume <= SoundManager::silent) return 0;
    if (volume >= 0) return 1;
    // 20 decibels are a factor of 10: -2000 gives 0.1, and -600 about 0.5.
    return static_cast<float>(std::pow(10.0, volume / 2000.0));
}

// The volume of everything moves evenly for the ear of whoever turns a knob.
float ToMasterGain(std::int32_t volume) {
    const float part = static_cast<float>(std::clamp(volume, SoundManager::silent, 0) + 10000);
    // Halfway down, at -5000, the gain is 0.5 squared, which is 0.25.
    return part * part / 1e8f;
}

void PrepareAudioThread() {
    static thread_local bool isPrepared = false;
    if (!std::exchange(isPrepared, true)) CrashHandler::PrepareThread();
}

// Sounds that nobody needed for a while are read again when they are asked for.
template <class Cache>
void FreeIdleWaves(Cache& waves) {
    constexpr std::int32_t patience = 101;
    std::erase_if(waves, [](const auto& entry) {
        SoundWave& wave = *entry.second;
        // Channels point to waves, so one in use must stay. The counter rises only while nobody
        // uses the wave, and PlayOnFreeChannel sets it back to 0. The 102nd idle update frees the
        // wave.
        return wave.users == 0 && wave.idleUpdates++ >= patience;
    });
}

}  // namespace

// ---- The device ---------------------------------------------------------------------------------

SoundManager::SoundManager() {
    // The managers share the device, and the first one opens it. If that throws, managerCount
    // hasn't changed, and the next manager tries again.
    if (managerCount == 0) OpenDevice();
    ++managerCount;
    try {
        SetMNGFile(GetDefaultMungeFile());
    } catch (const SoundException&) {
        // A game without music has sounds all the same.
    }
}

SoundManager::~SoundManager() {
    // Comes before the loop, because stopping a sound may add another stream to fadingStreams.
    StopAllSounds();
    for (SDL_AudioStream* const stream : fadingStreams)
        SDL_DestroyAudioStream(stream);
    if (--managerCount > 0) return;
    MidiMusic::Close();
    SDL_CloseAudioDevice(std::exchange(device, 0));
}

void SoundManager::OpenDevice() {
    const SDL_AudioSpec preferred{SDL_AUDIO_F32, 2, 48000};
    device = SDL_OpenAudioDevice(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &preferred);
    if (device == 0) {
        std::cerr << "SDL_OpenAudioDevice with preferred format failed: " << SDL_GetError()
                  << std::endl;
        device = SDL_OpenAudioDevice(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, nullptr);
    }
    if (device == 0) {
        std::cerr << "SDL_OpenAudioDevice failed: " << SDL_GetError() << std::endl;
        throw SoundException("Sound initialisation failed (Game will run silently)", 128);
    }
    // Gains are divided by this, so the sum of many channels stays small until PostMixLimiter
    // multiplies it back.
    headroom = 1024;  // the limiter may begin at once
    if (!SDL_SetAudioPostmixCallback(device, PostMixLimiter, nullptr)) {
        // Without the limiter nobody would multiply the samples back, so the channels mustn't be
        // made quieter.
        headroom = 1;
        std::cerr << "SDL_SetAudioPostmixCallback failed: " << SDL_GetError() << std::endl;
    }
}

// Many loud sounds together are bent instead of cut off, which would crackle.
void SoundManager::PostMixLimiter(void*, const SDL_AudioSpec*, float* samples, int size) {
    PrepareAudioThread();
    constexpr float limit = 0.98f, room = 0.015f;
    for (float& sample : std::span(samples, static_cast<std::size_t>(size) / sizeof(float))) {
        sample *= headroom;
        const float loudness = std::abs(sample);
        if (loudness <= limit) continue;
        if (std::isfinite(sample)) {
            // What lies above 0.98 is squeezed into a room of 0.015, so the result doesn't pass
            // 0.995. A loudness of 0.995 has an excess of 0.015, which fills half of the room and
            // comes out as 0.9875.
            const float excess = loudness - limit;
            sample = std::copysign(limit + excess * room / (excess + room), sample);
        } else {
            sample = 0;
        }
    }
}

// ---- Samples ------------------------------------------------------------------------------------

SoundWave* SoundManager::GetWave(const std::string& name) {
    if (const auto found = namedWaves.find(name); found != namedWaves.end()) {
        return found->second.get();
    }
    if (name.empty()) return nullptr;
    const FilePath file = FindSoundFile(name, SoundEnding::wave);
    if (!file.Exists()) return nullptr;
    auto wave = LoadSoundFile(file.GetLocation());
    if (!wave) return nullptr;
    // The pointer is good until Update finds the wave idle for too long or SetMNGFile clears the
    // cache.
    return (namedWaves[name] = std::move(wave)).get();
}

void SoundManager::SetMNGFile(const std::string& name) {
    if (mungeFile && mungeFile->GetName() == name) return;
    // Must come first, because the channels point to waves that are cleared next. Sounds that
    // still fade have their last samples in their streams and don't need the waves any more.
    StopAllSounds();
    namedWaves.clear();
    mungedWaves.clear();
    mungeFile.reset();
    try {
        // When this fails, mungeFile stays empty, and PlayMungedWave returns noSound.
        mungeFile = std::make_unique<MungeFile>(name);
    } catch (const BasicException&) {
        throw SoundException("SoundManager::SetMNGFile() failed", 753);
    }
}

// ---- Channels -----------------------------------------------------------------------------------

bool SoundManager::IsHurried() const {
    // While the game runs fast, sounds are passed over, but the manager that music points to plays
    // on.
    return gameTime.fastTicks && this != music;
}

// The channel's number in the low byte, and its generation above.
const SoundManager::Channel* SoundManager::Find(SoundHandle handle) const {
    if (handle < 0) return nullptr;
    // With 256 channels, handle 515 is channel 3 in generation 2. ReleaseChannel raises the
    // generation, so an old handle finds nothing even when the channel plays another sound.
    const Channel& channel = channels[static_cast<std::size_t>(handle) % channelCount];
    const std::uint32_t generation = static_cast<std::uint32_t>(handle) / channelCount;
    return channel.wave && (channel.generation & 0x7FFFFF) == generation ? &channel : nullptr;
}
SoundManager::Channel* SoundManager::Find(SoundHandle handle) {
    return const_cast<Channel*>(std::as_const(*this).Find(handle));
}

SoundManager::Channel* SoundManager::FindFreeChannel(const SoundStart& how) {
    Channel* quietest = nullptr;
    for (Channel& channel : channels) {
        if (!channel.wave) return &channel;
        // Whoever started a controlled sound may still use its handle, so its channel isn't taken
        // away unless it is already fading out.
        const bool isProtected = channel.how.controlled && channel.fadeStep == 0;
        if (!isProtected && (!quietest || channel.how.volume < quietest->how.volume)) {
            quietest = &channel;
        }
    }
    // Only a controlled sound may push out another one, and only one that isn't louder than
    // itself. Otherwise the new sound isn't played.
    if (!how.controlled || !quietest || quietest->how.volume > how.volume) return nullptr;
    ReleaseChannel(*quietest);
    return quietest;
}

SoundHandle SoundManager::PlayOnFreeChannel(SoundWave& wave, const SoundStart& how) {
    Channel* const channel = FindFreeChannel(how);
    if (!channel) return noSound;
    channel->wave = &wave;
    ++wave.users;
    wave.idleUpdates = 0;
    channel->how = how;
    // There is no stream while the game hurries. UpdateChannel then releases the channel or, for a
    // controlled sound, makes the stream when the hurry is over.
    channel->finished = IsHurried();
    if (!IsHurried() && !StartChannelStream(*channel)) {
        ReleaseChannel(*channel);
        return noSound;
    }
    const auto number = static_cast<std::uint32_t>(channel - channels.data());
    return static_cast<SoundHandle>(number | (channel->generation & 0x7FFFFF) * channelCount);
}

SoundHandle SoundManager::PlayMungedWave(std::uint32_t sample, std::int32_t loudness,
                                         std::int32_t pan, bool looping) {
    if (!mungeFile) {
        std::cerr << "Munged file pointer is NULL" << std::endl;
        return noSound;
    }
    auto found = mungedWaves.find(sample);
    if (found == mungedWaves.end()) {
        auto wave = mungeFile->LoadSample(sample);
        if (!wave) return noSound;
        found = mungedWaves.emplace(sample, std::move(wave)).first;
    }
    return PlayOnFreeChannel(
        *found->second, {.volume = loudness, .pan = pan, .looping = looping, .controlled = true});
}

bool SoundManager::StartChannelStream(Channel& channel) {
    const SDL_AudioSpec spec{SDL_AUDIO_F32, 2, channel.wave->rate};
    channel.stream = SDL_CreateAudioStream(&spec, nullptr);
    if (!channel.stream) return false;
    channel.position = channel.how.startFrame;
    channel.finished = false;
    ApplyChannelGain(channel);
    // What begins in its middle would click.
    channel.heard = channel.position == 0 ? channel.GetGain() : Gain{};
    // Set before the stream is bound, since the audio thread may ask for samples from then on. The
    // position and both gains must be ready by this point.
    SDL_SetAudioStreamGetCallback(channel.stream, StreamCallback, &channel);
    if (SDL_BindAudioStream(device, channel.stream)) return true;
    SDL_DestroyAudioStream(std::exchange(channel.stream, nullptr));
    return false;
}

void SoundManager::ApplyChannelGain(Channel& channel) {
    const float gain = ToGain(channel.how.volume) * ToMasterGain(master) / headroom;
    // Panning only makes the far side quieter: a pan of 2000 leaves the right as it is and takes
    // the left down to a tenth.
    channel.left = gain * ToGain(-channel.how.pan);
    channel.right = gain * ToGain(channel.how.pan);
}

// Where the stream ends, the audio thread has let go of the channel.
void SoundManager::ReleaseChannel(Channel& channel) {
    if (channel.stream && !channel.finished) FadeOut(channel);
    SDL_DestroyAudioStream(std::exchange(channel.stream, nullptr));
    --std::exchange(channel.wave, nullptr)->users;
    channel.fadeStep = 0;
    // Makes the handle that was given out for this sound invalid.
    ++channel.generation;
}

// The channel is free at once, but its stream still plays a few milliseconds, since a sound that is
// cut off clicks.
void SoundManager::FadeOut(Channel& channel) {
    SDL_AudioStream* const stream = std::exchange(channel.stream, nullptr);
    // SDL holds this lock while it runs the callback. Once it is ours, the audio thread is out of
    // the channel, and without a callback it doesn't come back.
    SDL_LockAudioStream(stream);
    SDL_SetAudioStreamGetCallback(stream, nullptr, nullptr);
    std::array<SoundWave::Frame, fadeLength> room;
    while (channel.heard.left > 0 || channel.heard.right > 0) {
        const auto frames = channel.Mix(room, {});
        SDL_PutAudioStreamData(stream, frames.data(), static_cast<int>(frames.size_bytes()));
        if (channel.position < channel.wave->frames.size()) continue;
        // A sound that doesn't loop has nothing left to fade with. An empty wave would keep this
        // loop going for ever.
        if (!channel.how.looping || frames.empty()) break;
        channel.position = 0;
    }
    // No more samples follow, so SDL must give out what it still holds back for converting.
    SDL_FlushAudioStream(stream);
    SDL_UnlockAudioStream(stream);
    fadingStreams.push_back(stream);
}

void SoundManager::FreeFadedStreams() {
    std::erase_if(fadingStreams, [](SDL_AudioStream* stream) {
        if (SDL_GetAudioStreamAvailable(stream) > 0) return false;
        SDL_DestroyAudioStream(stream);
        return true;
    });
}

// A loudness that jumps would click, so it takes some time to reach another one.
std::span<const SoundWave::Frame> SoundManager::Channel::Mix(std::span<SoundWave::Frame> room,
                                                             Gain target) {
    // No more than is left of the wave, so position must not lie beyond its end. Going back to the
    // beginning is up to the caller.
    const std::size_t count = std::min(wave->frames.size() - position, room.size());
    const SoundWave::Frame* const source = wave->frames.data() + position;
    std::size_t i = 0;
    // The gains already contain the division by headroom, so this step covers the greatest of them
    // in fadeLength frames.
    const float step = 1 / (headroom * fadeLength);
    for (; i < count && (heard.left != target.left || heard.right != target.right); ++i) {
        heard.left += std::clamp(target.left - heard.left, -step, step);
        heard.right += std::clamp(target.right - heard.right, -step, step);
        room[i] = {source[i].left * heard.left, source[i].right * heard.right};
    }
    for (; i < count; ++i)
        room[i] = {source[i].left * target.left, source[i].right * target.right};
    position += static_cast<std::uint32_t>(count);
    return room.first(count);
}

// On the audio thread. The wave doesn't change as long as the channel has it.
void SoundManager::StreamCallback(void* data, SDL_AudioStream* stream, int wanted, int) {
    PrepareAudioThread();
    Channel& channel = *static_cast<Channel*>(data);
    const std::size_t length = channel.wave->frames.size();
    // An empty wave adds no bytes, so the loop below would never reach what is wanted.
    if (length == 0) channel.finished = true;
    if (channel.finished) return;

    const Gain target = channel.GetGain();
    std::array<SoundWave::Frame, 1024> room;
    while (wanted > 0) {
        const auto frames = channel.Mix(room, target);
        const int size = static_cast<int>(frames.size_bytes());
        if (!SDL_PutAudioStreamData(stream, frames.data(), size)) return;
        wanted -= size;
        if (channel.position < length) continue;
        channel.position = 0;
        if (!channel.how.looping) {
            SDL_FlushAudioStream(stream);
            channel.finished = true;
            return;
        }
    }
}

// Whether there is anything left of the sound, in the channel or on its way to the device.
bool SoundManager::Channel::IsHeard() const {
    // The flag finished only says that the last samples were handed over; they may still wait in
    // the stream.
    return stream && (how.looping || !finished || SDL_GetAudioStreamQueued(stream) > 0 ||
                      SDL_GetAudioStreamAvailable(stream) > 0);
}

bool SoundManager::IsPlaying(SoundHandle handle) const {
    const Channel* const channel = Find(handle);
    return channel && channel->IsHeard();
}

void SoundManager::SetChannelVolume(SoundHandle handle, std::int32_t loudness, std::int32_t pan) {
    Channel* const channel = Find(handle);
    if (!channel) return;
    channel->how.volume = loudness;
    channel->how.pan = pan;
    ApplyChannelGain(*channel);
}

void SoundManager::StopSound(SoundHandle handle, bool fade) {
    Channel* const channel = Find(handle);
    if (!channel) return;
    constexpr std::int32_t fadeSteps = 15;
    // With silent at -10000, a fade from 0 goes down by 666 at each update, and the sixteenth
    // releases the channel. Less than 15 above silence the step becomes 0, and the sound stops at
    // once.
    const std::int32_t step = (silent - channel->how.volume) / fadeSteps;
    if (fade && step < 0) {
        channel->fadeStep = step;
    } else {
        ReleaseChannel(*channel);
    }
}

void SoundManager::StopAllSounds() {
    delayedSounds.clear();
    for (Channel& channel : channels) {
        if (channel.wave) ReleaseChannel(channel);
    }
}

// ---- Time ---------------------------------------------------------------------------------------

void SoundManager::QueueSound(const std::string& name, std::int32_t delay, std::int32_t loudness,
                              std::int32_t pan) {
    // Asking for the wave now drops an unknown name at once and reads the file before the sound is
    // due.
    SoundWave* const wave = GetWave(name);
    if (!wave) return;
    const SoundStart how{.volume = loudness, .pan = pan};
    if (delay > 0) {
        // The name is kept and not the wave, which may be freed as idle during a long delay.
        delayedSounds.push_back({name, delay, how});
    } else {
        PlayOnFreeChannel(*wave, how);
    }
}

void SoundManager::PlayDelayedSounds() {
    for (DelayedSound& sound : delayedSounds) {
        // A delay of 1 becomes 0 at the first update, and the sound starts at the second.
        if (--sound.updatesLeft >= 0) continue;
        if (SoundWave* const wave = GetWave(sound.name)) PlayOnFreeChannel(*wave, sound.how);
    }
    std::erase_if(delayedSounds, [](const DelayedSound& sound) { return sound.updatesLeft < 0; });
}

void SoundManager::Update() {
    FreeFadedStreams();
    PlayDelayedSounds();
    constexpr std::int32_t mostChange = 200;
    // Moves before the channels are updated, since their gains take it in. The way from 0 to
    // -10000 takes 50 updates.
    master += std::clamp(masterTarget - master, -mostChange, mostChange);
    for (Channel& channel : channels) {
        if (channel.wave) UpdateChannel(channel);
    }
    FreeIdleWaves(namedWaves);
    FreeIdleWaves(mungedWaves);
}

void SoundManager::UpdateChannel(Channel& channel) {
    // While the game runs fast, the music's manager counts no channel as over, even one that can't
    // be heard.
    const bool isOver = IsHurried() || (!gameTime.fastTicks && !channel.IsHeard());
    if (isOver && !channel.how.controlled) {
        ReleaseChannel(channel);
        return;
    }
    // A controlled sound that was started in the hurry begins here. If its stream can't be made,
    // the next update tries again.
    if (!channel.stream && !IsHurried()) StartChannelStream(channel);
    channel.how.volume += channel.fadeStep;
    if (channel.fadeStep != 0 && channel.how.volume <= silent) {
        ReleaseChannel(channel);
    } else {
        ApplyChannelGain(channel);
    }
}

// ---- The volume of everything -------------------------------------------------------------------

void SoundManager::SetVolume(std::int32_t newVolume) {
    volume = newVolume;
    // While muted, the new volume is only remembered, and Unmute makes it the target.
    if (muted) return;
    masterTarget = volume;
    // There is nothing yet that would jump.
    const auto isFree = [](const Channel& channel) { return !channel.wave; };
    if (std::all_of(channels.begin(), channels.end(), isFree)) master = volume;
}

void SoundManager::MuteNow() {
    muted = true;
    master = masterTarget = silent;
    // The gains change now and not at the next update; Mix still smooths the way down.
    for (Channel& channel : channels)
        ApplyChannelGain(channel);
}

void SoundManager::Unmute() {
    muted = false;
    // Only the target changes, so Update brings the loudness back by at most 200 at a time.
    masterTarget = volume;
}
