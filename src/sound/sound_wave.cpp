#include "sound/sound_wave.h"

#include <SDL3/SDL_audio.h>
#include <SDL3/SDL_error.h>

#include <cstring>
#include <iostream>

#include "platform/paths.h"

namespace {

// Strangers make sounds too, and a small package may unpack to a very long one. These lie far above
// what games play: the longest lasts eleven minutes at 48,000 frames for each second.
constexpr int highestRate = 384'000;
constexpr std::uint32_t mostFrames = 1 << 25;

std::unique_ptr<SoundWave> Fail(const std::string& what) {
    std::cerr << what << ": " << SDL_GetError() << std::endl;
    return nullptr;
}

// Takes over what SDL has read.
std::unique_ptr<SoundWave> ConvertWave(const SDL_AudioSpec& spec, Uint8* data, Uint32 size) {
    const std::unique_ptr<Uint8, decltype(&SDL_free)> source(data, SDL_free);
    if (spec.freq > highestRate || size / SDL_AUDIO_FRAMESIZE(spec) > mostFrames) {
        SDL_SetError("It is too long, or too fast");
        return Fail("This can't be played");
    }
    const SDL_AudioSpec wanted{SDL_AUDIO_F32, 2, spec.freq};
    Uint8* converted = nullptr;
    int convertedSize = 0;
    if (size > INT32_MAX || !SDL_ConvertAudioSamples(&spec, data, static_cast<int>(size), &wanted,
                                                     &converted, &convertedSize)) {
        return Fail("SDL_ConvertAudioSamples failed");
    }
    auto wave = std::make_unique<SoundWave>();
    wave->rate = spec.freq;
    wave->frames.resize(static_cast<std::size_t>(convertedSize) / sizeof(SoundWave::Frame));
    std::memcpy(wave->frames.data(), converted, wave->frames.size() * sizeof(SoundWave::Frame));
    SDL_free(converted);
    return wave;
}

}  // namespace

std::uint32_t SoundWave::GetFrameAfter(std::uint64_t milliseconds) const {
    if (frames.empty()) return 0;
    const std::uint64_t frame = milliseconds * static_cast<std::uint64_t>(rate) / 1000;
    return static_cast<std::uint32_t>(frame % frames.size());
}

std::unique_ptr<SoundWave> LoadSoundFile(const std::string& path) {
    SDL_AudioSpec spec;
    Uint8* data = nullptr;
    Uint32 size = 0;
    const std::string file = ResolvePath(path);
    const std::int64_t length = GetFileStamp(file).size;
    if (length < 0 || length > std::int64_t{mostFrames} * std::int64_t{sizeof(SoundWave::Frame)}) {
        SDL_SetError("It is no file, or too long");
        return Fail("Not loaded: " + path);
    }
    if (!SDL_LoadWAV(file.c_str(), &spec, &data, &size)) {
        return Fail("SDL_LoadWAV failed for " + path);
    }
    return ConvertWave(spec, data, size);
}

std::unique_ptr<SoundWave> LoadSound(std::span<const std::uint8_t> wavFile) {
    SDL_AudioSpec spec;
    Uint8* data = nullptr;
    Uint32 size = 0;
    if (!SDL_LoadWAV_IO(SDL_IOFromConstMem(wavFile.data(), wavFile.size()), true, &spec, &data,
                        &size)) {
        return Fail("SDL_LoadWAV_IO in munge wav load failed");
    }
    return ConvertWave(spec, data, size);
}
