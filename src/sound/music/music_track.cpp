/*
 * Keeps the state, the fade and the beat of one track. Start sets them up; after that Update, at
 * each step, runs the script's block, counts the beat, works out the fade and hands the time,
 * loudness and beat to the layers. Start, FadeOut and Update must be given times of the same
 * clock, in seconds.
 */
#include "sound/music/music_track.h"

float* MusicTrack::GetVariable(std::string_view variable, bool forAssignment) {
    if (variable == "Volume") return &volume;
    if (variable == "BeatLength") return &beatLength;
    if (!forAssignment) {
        if (variable == "BarLength") return &barLength;
        if (variable == "BarCount") return &barCount;
        if (variable == "CurrentBeat") return &currentBeat;
    }
    return MusicUpdatable::GetVariable(variable, forAssignment);
}

void MusicTrack::Start(double now) {
    // Set before Initialise, so that what the script assigns to them there isn't overwritten.
    volume = initialVolume;
    beatLength = initialBeatLength;
    Initialise(now);
    state = fadeIn > 0 ? State::FadingIn : State::Playing;
    fadeLength = fadeIn;
    fadeEnd = now + fadeLength;
    beats = 0;
    currentBeat = barCount = 0;
    nextBeat = now + beatLength;
    for (const auto& layer : layers)
        layer->Start(now);
}

void MusicTrack::Stop() {
    state = State::Stopped;
    for (const auto& layer : layers)
        layer->Stop();
}

void MusicTrack::FadeOut(double now, float length) {
    if (state == State::FadingOut || state == State::Stopped) return;
    if (length <= 0) {
        Stop();
        return;
    }
    // A track that was still coming in goes out from the level that it had reached.
    const double reached = state == State::FadingIn ? 1 - (fadeEnd - now) / fadeLength : 1;
    fadeLength = length;
    // Half a second into a fade-in of 2 seconds, reached is 0.25. With a length of 2 the end is
    // then 0.5 seconds away, and GetFadeLevel goes on from 0.5 / 2 = 0.25 without a jump.
    fadeEnd = now + length * reached;
    state = State::FadingOut;
}

void MusicTrack::Update(float level, double now) {
    if (IsStopped()) return;
    RunUpdate(now);
    CountBeat(now);
    const float fade = GetFadeLevel(now);
    // GetFadeLevel stops the track at the end of a fade-out, and its layers must not be updated
    // after that.
    if (IsStopped()) return;
    for (const auto& layer : layers)
        layer->Update({now, level * volume * fade, beatLength, beats});
}

void MusicTrack::CountBeat(double now) {
    if (!(beatLength > 0) || now + musicStep <= nextBeat) return;
    // Counted from the planned time and not from now, so the beat doesn't drift with the steps.
    nextBeat += beatLength;
    ++beats;
    if (!(barLength > 0) || ++currentBeat < barLength) return;
    currentBeat = 0;
    ++barCount;
}

float MusicTrack::GetFadeLevel(double now) {
    if (state == State::Playing) return 1;
    if (now >= fadeEnd) {
        if (state == State::FadingOut) Stop();
        if (state == State::FadingIn) state = State::Playing;
        return 1;
    }
    const auto left = static_cast<float>((fadeEnd - now) / fadeLength);
    return state == State::FadingOut ? left : 1 - left;
}
