// What sounds and music cost. The mixer is measured with a device that takes all it can get.

#include <benchmark/benchmark.h>

#include <ctime>

#include "sound/music/music_manager.h"
#include "sound/recorded_sound.h"
#include "sound/sound_manager.h"
#include "support/game_folder.h"

namespace {

constexpr int rate = 48000;
constexpr int seconds = 30;
constexpr std::int32_t volume = -1000;

double GetProcessorTime() {
    timespec time{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

// A game with a sound of half a minute, and nobody who listens.
class BenchSound {
public:
    BenchSound() {
        SDL_SetHint(SDL_HINT_AUDIO_DISK_TIMESCALE, "0");
        game.Write("Sounds/noise.wav", MakeWav(rate, seconds * rate, [](int i) {
                       return (i * 7919 % 1000 - 500) / 50000.0;
                   }));
    }
    ~BenchSound() { SDL_ResetHint(SDL_HINT_AUDIO_DISK_TIMESCALE); }

    GameFolder game;
    RecordedSound sound{game};
};

// The least that a stream needs: its data, again and again.
struct BareStream {
    const std::vector<SoundWave::Frame>* frames;
    std::size_t position = 0;
    std::atomic<bool> finished = false;

    static void SDLCALL Feed(void* data, SDL_AudioStream* stream, int wanted, int) {
        auto& self = *static_cast<BareStream*>(data);
        const std::size_t count =
            std::min(self.frames->size() - self.position, wanted / sizeof(SoundWave::Frame) + 1);
        SDL_PutAudioStreamData(stream, self.frames->data() + self.position,
                               static_cast<int>(count * sizeof(SoundWave::Frame)));
        self.position += count;
        if (self.position == self.frames->size()) self.finished = true;
    }
};

}  // namespace

// The time is that of one second of sound, of all threads.
static void MixSounds(benchmark::State& state) {
    BenchSound bench;
    SoundManager manager;
    SoundWave& wave = *manager.GetWave("noise");
    for (auto _ : state) {
        const double start = GetProcessorTime();
        SoundHandle last = noSound;
        for (std::int32_t i = 0; i < state.range(0); ++i)
            last = manager.PlayOnFreeChannel(wave, {.volume = volume, .pan = 20 * i - 2500});
        while (manager.IsPlaying(last))
            SDL_Delay(1);
        state.SetIterationTime((GetProcessorTime() - start) / seconds);
        manager.StopAllSounds();
    }
}
BENCHMARK(MixSounds)->Arg(64)->Arg(256)->UseManualTime()->Unit(benchmark::kMicrosecond);

static void MixBareStreams(benchmark::State& state) {
    BenchSound bench;
    const auto wave = LoadSoundFile("./Sounds/noise.wav");
    const SDL_AudioSpec spec{SDL_AUDIO_F32, 2, rate};
    for (auto _ : state) {
        const SDL_AudioDeviceID device =
            SDL_OpenAudioDevice(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &spec);
        const double start = GetProcessorTime();
        std::vector<BareStream> streams(static_cast<std::size_t>(state.range(0)));
        for (BareStream& bare : streams) {
            bare.frames = &wave->frames;
            SDL_AudioStream* const stream = SDL_CreateAudioStream(&spec, nullptr);
            SDL_SetAudioStreamGain(stream, 0.3f);
            SDL_SetAudioStreamGetCallback(stream, BareStream::Feed, &bare);
            SDL_BindAudioStream(device, stream);
        }
        while (!streams.back().finished)
            SDL_Delay(1);
        state.SetIterationTime((GetProcessorTime() - start) / seconds);
        SDL_CloseAudioDevice(device);
    }
}
BENCHMARK(MixBareStreams)->Arg(64)->Arg(256)->UseManualTime()->Unit(benchmark::kMicrosecond);

// One step of a track with ten layers, half of them loops that change all the time.
static void StepMusic(benchmark::State& state) {
    BenchSound bench;
    std::string script = "Track(All) { BeatLength(0.5) FadeIn(-1)";
    for (const std::string name : {"a", "b", "c", "d", "e"}) {
        script += "LoopLayer(" + name +
                  ") { Wave(x) Rate(0.05) Variable(way, 0) Update { way = Subtract(Mood, Volume) "
                  "way = Multiply(way, 0.01) Volume = Add(Volume, way) } }"
                  "AleotoricLayer(" +
                  name + name +
                  ") { BeatSynch(4) Update { Volume = Subtract(0.9, Threat) }"
                  "Voice { } Voice { Condition(Mood, 0, 1) } }";
    }
    bench.game.Write("Sounds/music.mng", MakeMungeFile(script + "}", {RecordedSound::MakeLevel()}));
    SoundManager sounds;
    SoundManager::music = &sounds;
    {
        MusicManager music;
        music.LoadScrambled();
        music.Enable();
        music.RequestTrack("All");
        std::uint64_t tick = 0;
        for (auto _ : state) {
            music.moodTarget = static_cast<float>(tick / 4096 % 2);
            music.Update(tick += 50);
        }
        if (music.GetCurrentTrackName().empty()) state.SkipWithError("There was no music.");
    }
    SoundManager::music = nullptr;
}
BENCHMARK(StepMusic);
