#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "foundation/record.h"
#include "sound/music/music_script.h"

// Plays the music of a music file's script, which follows the mood of the place. What is asked of
// it is carried out at its next step.
class MusicManager : public PersistentObject, public MusicUpdatable {
public:
    // Null in a game without generated music.
    static inline MusicManager* current = nullptr;

    MusicManager();

    // Reads the game's own music file. False after the player was told that it is missing, or the
    // log what is wrong with its script.
    bool LoadScrambled();
    // One step, every 50 ms. The time is SDL's, in milliseconds.
    void Update(std::uint64_t tick);
    void Enable() { wantsEnabled = true; }
    void Disable() { wantsEnabled = false; }
    // Falls silent and forgets what was asked: another world comes.
    void Reset();

    // A track of the file that plays, "file\track" for one of another file, or "Silence". The old
    // track fades out before the new one begins; with the second in one second.
    void RequestTrack(const std::string& track) { request = {track, false}; }
    void RequestTrackQuick(const std::string& track) { request = {track, true}; }
    const std::string& GetCurrentTrackName() const;  // empty when there is none

    // What the music follows in a world that doesn't choose: see engine_music_mood.
    static std::int32_t GetMoodTracking();

    float volume = 1;
    // From 0 to 1. The music gets there in a second or less.
    float moodTarget = 0;
    float threatTarget = 0;

    float* GetVariable(std::string_view variable, bool forAssignment) override;

    PERSISTENT_MEMBERS(MusicManager)

private:
    struct Request {
        std::string track;
        bool quick = false;
    };
    struct Place {
        std::string file;
        std::string track;
    };
    static Place Split(const std::string& request);

    void SetEnabled(bool on);
    void CarryOut(const Request& wanted);
    void ChangeTo(MusicTrack& track, bool quick);
    void FadeOutCurrent(bool quick);
    MusicTrack* FindTrack(const std::string& track) const;
    void SwitchFile(const Place& place);
    void StopTracks();
    void AdvanceClock(std::uint64_t tick);

    std::string fileName;
    std::string unusableFile;  // the last one that couldn't be opened
    MusicScore score;
    MusicTrack* currentTrack = nullptr;   // plays, or waits for the previous one
    MusicTrack* previousTrack = nullptr;  // fades out

    bool enabled = false;
    std::optional<bool> wantsEnabled;
    std::optional<Request> request;
    std::optional<Place> pending;  // in another file, when the previous track has faded out

    float mood = 0;
    float threat = 0;
    double time = 0;  // seconds of music
    std::optional<std::uint64_t> lastTick;
};
