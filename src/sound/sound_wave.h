#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// A sound in memory, in the form in which it is mixed. It belongs to a cache of the sound manager,
// which keeps it as long as a channel uses it.
struct SoundWave {
    struct Frame {
        float left, right;
    };
    std::vector<Frame> frames;
    std::int32_t rate = 0;  // frames for each second
    std::int32_t users = 0;
    std::int32_t idleUpdates = 0;  // in a row, without a user

    // Where a looping sound is that began so long ago.
    std::uint32_t GetFrameAfter(std::uint64_t milliseconds) const;
};

// Both tell standard error why a sound can't be read, and return null.
std::unique_ptr<SoundWave> LoadSoundFile(const std::string& path);
std::unique_ptr<SoundWave> LoadSound(std::span<const std::uint8_t> wavFile);
