#pragma once

#include <memory>
#include <vector>

#include "sound/music/music_layers.h"

// One piece of music: layers that begin and end together, and the beat that they follow.
class MusicTrack : public MusicUpdatable {
public:
    using MusicUpdatable::MusicUpdatable;
    ~MusicTrack() override { Stop(); }

    void Start(double now);
    void Update(float level, double now);
    void FadeOut(double now) { FadeOut(now, fadeOut); }
    void QuickFadeOut(double now) { FadeOut(now, 1); }
    void Stop();  // at once
    bool IsStopped() const { return state == State::Stopped; }
    float* GetVariable(std::string_view variable, bool forAssignment) override;

    // Set by the script
    std::vector<std::unique_ptr<MusicLayer>> layers;
    float initialVolume = 1;
    float initialBeatLength = 0;  // seconds; 0: no beat
    float barLength = 4;          // beats
    float fadeIn = 2;             // seconds, like the next
    float fadeOut = 2;

private:
    enum class State { FadingIn, Playing, FadingOut, Stopped };

    void FadeOut(double now, float length);
    void CountBeat(double now);
    float GetFadeLevel(double now);

    State state = State::FadingIn;
    double fadeEnd = 0;
    double fadeLength = 0;
    float volume = 1;
    float beatLength = 0;
    double beats = 0;
    float currentBeat = 0;  // within the bar
    float barCount = 0;
    double nextBeat = 0;
};
