#include "platform/midi_player.h"

#include <dlfcn.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "platform/crash_signals.h"
#include "platform/paths.h"

namespace {

constexpr int rate = 48000;
constexpr int frameSize = 2 * sizeof(float);

// The functions of FluidSynth that are used here: result, name and parameters. It is installed with
// the game, but not needed to build it.
#define FLUID_FUNCTIONS(FUNCTION)                                                            \
    FUNCTION(void*, new_fluid_settings, ())                                                  \
    FUNCTION(void, delete_fluid_settings, (void* settings))                                  \
    FUNCTION(int, fluid_settings_setnum, (void* settings, const char* name, double value))   \
    FUNCTION(void*, fluid_set_log_function, (int level, void* function, void* data))         \
    FUNCTION(void*, new_fluid_synth, (void* settings))                                       \
    FUNCTION(void, delete_fluid_synth, (void* synth))                                        \
    FUNCTION(int, fluid_synth_sfload, (void* synth, const char* file, int resetPresets))     \
    FUNCTION(int, fluid_synth_system_reset, (void* synth))                                   \
    FUNCTION(int, fluid_synth_reverb_on, (void* synth, int group, int on))                   \
    FUNCTION(int, fluid_synth_chorus_on, (void* synth, int group, int on))                   \
    FUNCTION(int, fluid_synth_write_float,                                                   \
             (void* synth, int frames, void* left, int leftStart, int leftStep, void* right, \
              int rightStart, int rightStep))                                                \
    FUNCTION(int, fluid_synth_handle_midi_event, (void* synth, void* event))                 \
    FUNCTION(int, fluid_midi_event_get_type, (const void* event))                            \
    FUNCTION(int, fluid_is_midifile, (const char* file))                                     \
    FUNCTION(void*, new_fluid_player, (void* synth))                                         \
    FUNCTION(void, delete_fluid_player, (void* player))                                      \
    FUNCTION(int, fluid_player_add_mem, (void* player, const void* data, std::size_t size))  \
    FUNCTION(int, fluid_player_play, (void* player))                                         \
    FUNCTION(int, fluid_player_set_loop, (void* player, int count))                          \
    FUNCTION(int, fluid_player_set_playback_callback,                                        \
             (void* player, int (*handler)(void* data, void* event), void* data))            \
    FUNCTION(int, fluid_player_get_current_tick, (void* player))

constexpr int fluidOk = 0;  // all else is a failure, but for sound fonts: these have numbers from 0
constexpr int fluidFailed = -1;

struct Fluid {
#define MEMBER(result, name, parameters) result(*name) parameters = nullptr;
    FLUID_FUNCTIONS(MEMBER)
#undef MEMBER
    bool isComplete = false;

    Fluid() {
        void* const library = dlopen("libfluidsynth.so.3", RTLD_NOW | RTLD_LOCAL);
        if (!library) return;
        isComplete = true;
#define FIND(result, name, parameters)                              \
    name = reinterpret_cast<decltype(name)>(dlsym(library, #name)); \
    isComplete = isComplete && name;
        FLUID_FUNCTIONS(FIND)
#undef FIND
        if (!isComplete) return;
        constexpr int logLevels = 5;
        for (int level = 0; level < logLevels; ++level)
            fluid_set_log_function(level, nullptr, nullptr);
    }
};

const Fluid& GetFluid() {
    static const Fluid fluid;
    return fluid;
}

// The instruments that the system has: the folders are where its packages put them.
std::string FindSoundFont() {
    for (const std::string folder : {"/usr/share/sounds/sf2/", "/usr/share/soundfonts/"}) {
        std::vector<FolderEntry> fonts;
        ListFolder(folder, "*.sf2", fonts);
        if (!fonts.empty()) return ResolvePath(folder + fonts.front().name);
    }
    return {};
}

}  // namespace

// Plays one piece after the other on the same instruments, which take long to load.
class MidiPlayer::Synthesiser {
public:
    Synthesiser() {
        fluid.fluid_settings_setnum(settings.get(), "synth.sample-rate", rate);
        synth.reset(fluid.new_fluid_synth(settings.get()));
    }

    const char* Open(const std::string& file) {
        if (!synth) return "The synthesiser can't be made";
        std::string content;
        if (!ReadWholeFile(file, content) || !fluid.fluid_is_midifile(file.c_str()))
            return "This is no MIDI file";
        if (!hasInstruments) {
            const std::string font = FindSoundFont();
            if (font.empty() ||
                fluid.fluid_synth_sfload(synth.get(), font.c_str(), 1) == fluidFailed)
                return "There are no instruments: install a sound font";
            hasInstruments = true;
        }
        player.reset();
        fluid.fluid_synth_system_reset(synth.get());
        tick = 0;
        player.reset(fluid.new_fluid_player(synth.get()));
        if (!player ||
            fluid.fluid_player_add_mem(player.get(), content.data(), content.size()) != fluidOk)
            return "The file can't be read";
        fluid.fluid_player_set_playback_callback(player.get(), HandleEvent, this);
        fluid.fluid_player_set_loop(player.get(), -1);
        return fluid.fluid_player_play(player.get()) == fluidOk ? nullptr : "It can't be played";
    }

    // On the way to a place in the piece the instruments are set, but no note sounds.
    void SetSkipping(bool on) {
        if (std::exchange(skipping, on) == on) return;
        for (const auto effect : {fluid.fluid_synth_reverb_on, fluid.fluid_synth_chorus_on})
            effect(synth.get(), -1, !on);
    }

    // True when the piece has begun again.
    bool Render(std::span<float> samples) {
        fluid.fluid_synth_write_float(synth.get(), static_cast<int>(samples.size() / 2),
                                      samples.data(), 0, 2, samples.data(), 1, 2);
        const int before = std::exchange(tick, fluid.fluid_player_get_current_tick(player.get()));
        return tick < before;
    }

private:
    static int HandleEvent(void* data, void* event) {
        constexpr int noteOff = 0x80, noteOn = 0x90;
        const auto& self = *static_cast<Synthesiser*>(data);
        const int type = self.fluid.fluid_midi_event_get_type(event);
        if (self.skipping && (type == noteOn || type == noteOff)) return fluidOk;
        return self.fluid.fluid_synth_handle_midi_event(self.synth.get(), event);
    }

    using Owned = std::unique_ptr<void, void (*)(void*)>;

    const Fluid& fluid = GetFluid();
    Owned settings{fluid.new_fluid_settings(), fluid.delete_fluid_settings};
    Owned synth{nullptr, fluid.delete_fluid_synth};
    Owned player{nullptr, fluid.delete_fluid_player};
    bool hasInstruments = false;
    bool skipping = false;
    int tick = 0;
};

MidiPlayer::MidiPlayer(SDL_AudioDeviceID device) {
    const SDL_AudioSpec spec{SDL_AUDIO_F32, 2, rate};
    stream = SDL_CreateAudioStream(&spec, nullptr);
    if (stream && SDL_BindAudioStream(device, stream)) {
        worker = std::thread(&MidiPlayer::Work, this);
    } else {
        SDL_DestroyAudioStream(std::exchange(stream, nullptr));
    }
}

MidiPlayer::~MidiPlayer() {
    {
        const std::lock_guard lock(mutex);
        stopping = true;
        Change({}, 0);
    }
    if (worker.joinable()) worker.join();
    SDL_DestroyAudioStream(stream);
}

void MidiPlayer::Play(const std::string& file, double start) {
    const std::lock_guard lock(mutex);
    Change(ResolvePath(file), start);
    if (!stream) problem = "There is no audio device";
}

void MidiPlayer::Stop() {
    const std::lock_guard lock(mutex);
    Change({}, 0);
}

void MidiPlayer::Change(const std::string& file, double start) {
    piece = {file, static_cast<std::int64_t>(start * rate / 1000), piece.number + 1};
    rendered = piece.firstFrame;
    problem = nullptr;
    SDL_ClearAudioStream(stream);
    changed.notify_one();
}

void MidiPlayer::SetVolume(float volume) {
    SDL_SetAudioStreamGain(stream, volume);
}

double MidiPlayer::GetPosition() const {
    const std::lock_guard lock(mutex);
    const int waiting = SDL_GetAudioStreamQueued(stream) / frameSize;
    return static_cast<double>(std::max<std::int64_t>(rendered - waiting, 0)) * 1000 / rate;
}

std::string MidiPlayer::GetProblem() const {
    const std::lock_guard lock(mutex);
    return problem ? problem : "";
}

void MidiPlayer::Work() {
    ReserveCrashStack();
    std::unique_ptr<Synthesiser> synthesiser;
    std::unique_lock lock(mutex);
    for (int done = 0; !stopping;) {
        if (piece.number == done || piece.file.empty()) {
            changed.wait(lock);
            continue;
        }
        const Piece wanted = piece;
        done = wanted.number;
        lock.unlock();
        const char* const failure = Perform(synthesiser, wanted);
        lock.lock();
        if (piece.number == done) problem = failure;
    }
}

// Returns the problem, or null when something else is wanted.
const char* MidiPlayer::Perform(std::unique_ptr<Synthesiser>& synthesiser, const Piece& wanted) {
    if (!GetFluid().isComplete) return "FluidSynth isn't installed";
    if (!synthesiser) synthesiser = std::make_unique<Synthesiser>();
    if (const char* const failure = synthesiser->Open(wanted.file)) return failure;

    constexpr int ready = rate / 5 * frameSize;
    constexpr std::chrono::milliseconds pause(20);
    std::array<float, 2048> samples;
    constexpr std::int64_t frames = samples.size() / 2;
    std::int64_t place = 0;
    while (true) {
        const bool skips = place < wanted.firstFrame;
        synthesiser->SetSkipping(skips);
        place = (synthesiser->Render(samples) ? 0 : place) + frames;
        std::unique_lock lock(mutex);
        const auto isWanted = [&] { return piece.number == wanted.number; };
        while (isWanted() && !skips && SDL_GetAudioStreamQueued(stream) >= ready)
            changed.wait_for(lock, pause);
        if (!isWanted()) return nullptr;
        if (skips) continue;
        SDL_PutAudioStreamData(stream, samples.data(), sizeof samples);
        rendered = place;
    }
}
