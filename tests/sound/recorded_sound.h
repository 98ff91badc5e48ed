#pragma once

#include <SDL3/SDL.h>

#include <cstdint>
#include <cstring>
#include <functional>
#include <string>
#include <vector>

#include "support/temporary_folder.h"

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

// A music file: its script, hidden as the engine expects it, and its samples.
inline std::string MakeMungeFile(std::string script, const std::vector<std::string>& wavs) {
    for (std::size_t i = 0; i < script.size(); ++i)
        script[i] = static_cast<char>(script[i] ^ (0x56 + 0x49 * i));
    std::string index = "free", parts;
    const auto add = [&](const std::string& part) {
        const std::size_t offset = 4 + 8 * (wavs.size() + 1) + parts.size();
        for (const auto value : {offset, part.size()}) {
            const auto number = static_cast<std::uint32_t>(value);
            index.append(reinterpret_cast<const char*>(&number), sizeof number);
        }
        parts += part;
    };
    add(script);
    for (const std::string& wav : wavs)
        add(wav.substr(16));
    return index + parts;
}

// Sends the sound of a game to a file, as it leaves the mixer. The game gets a sound "level", a
// tenth of a second of the constant 0.25, and one of five minutes, "long".
class RecordedSound {
public:
    struct Frame {
        float left, right;
    };

    explicit RecordedSound(const TemporaryFolder& game) : folder(game) {
        SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "disk", SDL_HINT_OVERRIDE);
        SDL_SetHintWithPriority(SDL_HINT_AUDIO_DISK_OUTPUT_FILE, folder.Path("mix").c_str(),
                                SDL_HINT_OVERRIDE);
        if (!SDL_InitSubSystem(SDL_INIT_AUDIO)) std::abort();
        folder.Write("Sounds/Level.WAV", MakeLevel());
        folder.Write("Sounds/long.wav", MakeWav(8000, 2400000, [](int) { return 0.0; }));
    }
    ~RecordedSound() {
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
        SDL_ResetHint(SDL_HINT_AUDIO_DRIVER);
        SDL_ResetHint(SDL_HINT_AUDIO_DISK_OUTPUT_FILE);
    }

    static std::string MakeLevel() {
        return MakeWav(48000, 4800, [](int) { return 0.25; });
    }

    // What was mixed since the device was opened.
    std::vector<Frame> GetMix() const {
        const std::string bytes = folder.Read("mix");
        std::vector<Frame> frames(bytes.size() / sizeof(Frame));
        std::memcpy(frames.data(), bytes.data(), frames.size() * sizeof(Frame));
        return frames;
    }
    // How loud it is now, once what was mixed before has passed.
    float GetLevel() const {
        constexpr std::size_t tenthOfASecond = 4800;
        const std::size_t wanted = GetMix().size() + tenthOfASecond;
        for (int i = 0; i < 1000 && GetMix().size() < wanted; ++i)
            SDL_Delay(10);
        return GetMix().back().left;
    }

private:
    const TemporaryFolder& folder;
};
