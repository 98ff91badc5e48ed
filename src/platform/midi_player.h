#pragma once

#include <SDL3/SDL_audio.h>

#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

// Plays MIDI files, one at a time and each again and again. The synthesiser is a library that is
// loaded when it is first needed, with the instruments that the system has, and stays for the next
// piece. A thread of its own does all that takes time, and keeps a little music ready for the
// device: nobody waits for it until this is destroyed.
class MidiPlayer {
public:
    explicit MidiPlayer(SDL_AudioDeviceID device);
    ~MidiPlayer();
    MidiPlayer(const MidiPlayer&) = delete;
    MidiPlayer& operator=(const MidiPlayer&) = delete;

    // Begins so many milliseconds into the piece.
    void Play(const std::string& file, double start);
    void Stop();
    void SetVolume(float volume);  // from 0 to 1
    double GetPosition() const;    // milliseconds; 0 when nothing plays
    // Why nothing can be heard; empty while all is well.
    std::string GetProblem() const;

private:
    struct Piece {
        std::string file;  // empty: none
        std::int64_t firstFrame = 0;
        int number = 0;
    };
    class Synthesiser;

    void Change(const std::string& file, double start);
    void Work();
    const char* Perform(std::unique_ptr<Synthesiser>& synthesiser, const Piece& wanted);

    SDL_AudioStream* stream;
    std::thread worker;
    // The rest is shared with the worker.
    mutable std::mutex mutex;
    std::condition_variable changed;
    Piece piece;
    bool stopping = false;
    const char* problem = nullptr;
    std::int64_t rendered = 0;  // frames since the piece began
};
