#pragma once

#include <SDL3/SDL.h>

#include <cstdint>
#include <cstring>
#include <functional>
#include <string>
#include <vector>

#include "support/game_folder.h"

// A WAV file of 16 bits and one channel.
inline std::string MakeWav(int rate, int frames, const std::function<double(int)>& sample) {
    std::string wav = "RIFF....WAVEfmt \x10...\x01.\x01.........\x02.\x10.data....";
    const auto put = [&wav](std::size_t place, std::uint32_t value, int size) {
        std::memcpy(&wav[place], &value, static_cast<std::size_t>(size));
    };
    const auto size = static_cast<std::uint32_t>(2 * frames);
    put(4, size + 36, 4);
    put(16, 16, 4);
    put(20, 1, 2);
    put(22, 1, 2);
    put(24, static_cast<std::uint32_t>(rate), 4);
    put(28, static_cast<std::uint32_t>(2 * rate), 4);
    put(32, 2, 2);
    put(34, 16, 2);
    put(40, size, 4);
    for (int i = 0; i < frames; ++i) {
        const auto value = static_cast<std::int16_t>(sample(i) * 32768);
        wav.append(reinterpret_cast<const char*>(&value), 2);
    }
    return wav;
}

// A game whose sound goes to a file, as it leaves the mixer. It has a sound "level", a tenth of a
// second of the constant 0.25, and one of five minutes, "long".
class RecordedSound : public GameFolder {
public:
    struct Frame {
        float left, right;
    };

    RecordedSound() {
        SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "disk", SDL_HINT_OVERRIDE);
        SDL_SetHint(SDL_HINT_AUDIO_DISK_OUTPUT_FILE, Path("mix").c_str());
        if (!SDL_InitSubSystem(SDL_INIT_AUDIO)) std::abort();
        Write("Sounds/level.wav", MakeWav(48000, 4800, [](int) { return 0.25; }));
        Write("Sounds/long.wav", MakeWav(8000, 2400000, [](int) { return 0.0; }));
    }
    ~RecordedSound() {
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
        SDL_ResetHint(SDL_HINT_AUDIO_DRIVER);
        SDL_ResetHint(SDL_HINT_AUDIO_DISK_OUTPUT_FILE);
    }

    // What was mixed since the device was opened.
    std::vector<Frame> GetMix() const {
        const std::string bytes = Read("mix");
        std::vector<Frame> frames(bytes.size() / sizeof(Frame));
        std::memcpy(frames.data(), bytes.data(), frames.size() * sizeof(Frame));
        return frames;
    }
};
