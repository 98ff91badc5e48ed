#pragma once

#include <SDL3/SDL_audio.h>

#include <array>
#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "foundation/exception.h"
#include "sound/munge_file.h"
#include "sound/sound_wave.h"

// Names a sound as long as it has its channel; later it names nothing, also when another sound
// plays there.
using SoundHandle = std::int32_t;
constexpr SoundHandle noSound = -1;

// Volumes are hundredths of a decibel, from 0 down to -10000; pans go from -10000 (left) to 10000.
struct SoundStart {
    std::int32_t volume = 0;
    std::int32_t pan = 0;
    bool looping = false;
    // The caller will stop the sound. Until then its channel is not given to another one, and it
    // may itself take the channel of a quieter sound when none is free.
    bool controlled = false;
    std::uint32_t startFrame = 0;
};

// Plays sounds on 256 channels. There are two managers: one for all that is heard in the world, and
// one for the generated music. They share the audio device, which the first one opens and the last
// one closes. SDL's audio thread fetches and mixes the sounds; everything else is on the main
// thread.
class SoundManager {
public:
    class SoundException : public NumberedException {
    public:
        using NumberedException::NumberedException;
    };

    // Null in a game that runs silently.
    static inline SoundManager* effects = nullptr;
    static inline SoundManager* music = nullptr;

    static constexpr std::int32_t silent = -10000;
    static constexpr std::size_t channelCount = 256;

    SoundManager();  // throws SoundException when there is no audio device
    ~SoundManager();
    SoundManager(const SoundManager&) = delete;
    SoundManager& operator=(const SoundManager&) = delete;
    static SDL_AudioDeviceID GetDevice() { return device; }
    // SDL cuts off what is above 1 with every stream that it adds to the mix. So all streams are
    // this much softer, and the mix is made loud again.
    static float GetHeadroom() { return headroom; }

    // ---- Samples --------------------------------------------------------------------------------

    // A file of the Sounds folder, without ".wav". Null when there is none that can be read.
    SoundWave* GetWave(const std::string& name);
    // The file that PlayMungedWave plays from. Throws SoundException when it can't be opened. A
    // change of the file ends all sounds.
    void SetMNGFile(const std::string& name);

    // ---- Playing --------------------------------------------------------------------------------

    // No sound when every channel is taken.
    SoundHandle PlayOnFreeChannel(SoundWave& wave, const SoundStart& how);
    SoundHandle PlayMungedWave(std::uint32_t sample, std::int32_t volume, std::int32_t pan,
                               bool looping);
    // Plays a sound after so many updates and forgets it.
    void QueueSound(const std::string& name, std::int32_t delay, std::int32_t volume,
                    std::int32_t pan);
    bool IsPlaying(SoundHandle handle) const;
    void SetChannelVolume(SoundHandle handle, std::int32_t volume, std::int32_t pan);
    void StopSound(SoundHandle handle, bool fade);
    void StopAllSounds();
    // Once a tick for the effects, every 50 ms for the music.
    void Update();

    // ---- The volume of everything ---------------------------------------------------------------

    std::int32_t GetVolume() const { return volume; }  // that it has when it isn't muted
    void SetVolume(std::int32_t volume);
    bool IsMuted() const { return muted; }
    void MuteNow();
    void Unmute();

private:
    struct Gain {  // how loud it is on each side
        float left = 0, right = 0;
    };
    struct Channel {
        SoundWave* wave = nullptr;  // null: free
        SDL_AudioStream* stream = nullptr;
        SoundStart how;
        std::int32_t fadeStep = 0;
        std::uint32_t generation = 0;
        // Shared with the audio thread, which alone moves the last two once it has the stream
        std::atomic<float> left = 0, right = 0;  // how loud it is to be on each side
        std::atomic<bool> finished = false;
        std::uint32_t position = 0;
        Gain heard;  // on its way to that

        bool IsHeard() const;
        Gain GetGain() const { return {left, right}; }
        // The next part of the sound, up to its end.
        std::span<const SoundWave::Frame> Mix(std::span<SoundWave::Frame> room, Gain target);
    };
    struct DelayedSound {
        std::string name;
        std::int32_t updatesLeft;
        SoundStart how;
    };
    template <class Key>
    using Cache = std::map<Key, std::unique_ptr<SoundWave>, std::less<>>;

    static void OpenDevice();
    static void SDLCALL StreamCallback(void* channel, SDL_AudioStream* stream, int wanted, int);
    static void SDLCALL PostMixLimiter(void*, const SDL_AudioSpec*, float* samples, int size);

    // Ticks that run as fast as they can leave no time for sounds. The music has a time of its own.
    bool IsHurried() const;
    Channel* Find(SoundHandle handle);
    const Channel* Find(SoundHandle handle) const;
    Channel* FindFreeChannel(const SoundStart& how);
    bool StartChannelStream(Channel& channel);
    void ApplyChannelGain(Channel& channel);
    void ReleaseChannel(Channel& channel);
    void FadeOut(Channel& channel);
    void FreeFadedStreams();
    void PlayDelayedSounds();
    void UpdateChannel(Channel& channel);

    static inline SDL_AudioDeviceID device = 0;
    static inline int managerCount = 0;
    static inline float headroom = 1;

    std::array<Channel, channelCount> channels;
    std::vector<SDL_AudioStream*> fadingStreams;  // the ends of sounds that were broken off
    std::vector<DelayedSound> delayedSounds;
    Cache<std::string> namedWaves;
    Cache<std::uint32_t> mungedWaves;
    std::unique_ptr<MungeFile> mungeFile;

    std::int32_t volume = 0;
    std::int32_t masterTarget = 0;  // what the master volume moves to
    std::int32_t master = 0;
    bool muted = false;
};
