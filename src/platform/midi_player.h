#pragma once

#include <SDL3/SDL_audio.h>

#include <atomic>
#include <cstdint>
#include <string>
#include <thread>

// Plays a MIDI file again and again, from when this is made until it is destroyed. The synthesiser
// is a library that is loaded when it is first needed, with the instruments that the system has. A
// thread of its own does all that takes time, and keeps a little music ready for the device.
class MidiPlayer {
public:
    // Begins so many milliseconds into the piece.
    MidiPlayer(SDL_AudioDeviceID device, const std::string& file, double start, float volume);
    ~MidiPlayer();
    MidiPlayer(const MidiPlayer&) = delete;
    MidiPlayer& operator=(const MidiPlayer&) = delete;

    void SetVolume(float volume);  // from 0 to 1
    double GetPosition() const;    // milliseconds
    // Why nothing can be heard; empty while all is well.
    std::string GetProblem() const;

private:
    const char* Play(double start);  // returns the problem, or null when it has to stop

    std::string file;
    SDL_AudioStream* stream;
    std::atomic<bool> stopping = false;
    std::atomic<const char*> problem = nullptr;
    std::atomic<std::int64_t> rendered = 0;  // frames since the piece began
    std::thread worker;
};
