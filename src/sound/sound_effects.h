#pragma once

#include <cstdint>
#include <string>

// What agents ask of the sound-effects manager. There is none in a game that runs silently.
//
// Volumes are hundredths of a decibel, from 0 down to -10000; pans go from -10000 (left) to 10000.
class SoundEffects {
public:
    static inline SoundEffects* current = nullptr;

    virtual bool IsActive() const = 0;
    virtual bool HasSound(const std::string& name) = 0;
    // Starts a sound that its caller controls. A looping one begins so many milliseconds into it.
    // -1 when there is no channel for it.
    virtual std::int32_t Start(const std::string& name, std::int32_t volume, std::int32_t pan,
                               bool looping, std::uint64_t elapsed) = 0;
    virtual bool IsPlaying(std::int32_t handle) const = 0;
    virtual void SetChannelVolume(std::int32_t handle, std::int32_t volume, std::int32_t pan) = 0;
    virtual void StopSound(std::int32_t handle, bool fade) = 0;
    // Plays a sound after so many ticks and forgets it.
    virtual void QueueSound(const std::string& name, std::int32_t delay, std::int32_t volume,
                            std::int32_t pan) = 0;

protected:
    ~SoundEffects() = default;
};
