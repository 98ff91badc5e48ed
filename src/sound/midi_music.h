#pragma once

#include <cstdint>
#include <string>

// The music of games that play MIDI files: one at a time, again and again.
class MidiMusic {
public:
    // Plays a file of the Sounds folder, named without ".mid". With the second it goes on where it
    // was when another one took its place. Nothing happens when the file already plays or isn't
    // there.
    static void Play(const std::string& name, bool resume);
    // Whether music that comes back goes on where it was, as the player and the game have chosen.
    static bool DoesResume();
    static void Stop();
    static void StopAndForget();
    static void Close();  // lets go of the audio device

    // False follows the generated music, when there is any.
    static void SetMuted(bool muted);
    static void SetVolume(std::int32_t percent);
    static std::int32_t GetVolume();
    // For games that know only soft, medium and loud: below 10, below 25, and above.
    static void SetVolumeStep(std::int32_t level);

    // Every 50 ms. Tells standard error, once, why a file can't be heard.
    static void Update();
};
