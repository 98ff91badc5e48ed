#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "sound/music/music_expression.h"
#include "sound/sound_manager.h"

// What a track tells its layers at every step.
struct MusicMoment {
    double now;        // seconds
    float level;       // of the track, with its fading
    float beatLength;  // seconds; 0: the track has no beat
    double beats;      // since the track began
};

// A number of a script that may be drawn anew at every use.
struct MusicRange {
    float start = 0;
    float size = 0;
    float Draw() const;
};

// Repeats a sample in stages, each softer or further to the side than the one before.
struct MusicEffect {
    struct Stage {
        MusicRange volume{1, 0};
        MusicRange pan;
        MusicRange delay{1, 0};  // until the next stage
        bool inBeats = true;
    };
    std::string name;
    std::vector<Stage> stages;
};

// One strand of a track. Volumes are factors and pans go from -1 to 1; the sound manager's own
// units come in when a sound is played. Samples are numbers in the music file, -1 for none.
class MusicLayer : public MusicUpdatable {
public:
    using MusicUpdatable::MusicUpdatable;

    virtual void Start(double now);
    virtual void Update(const MusicMoment& moment);
    virtual void Stop();
    float* GetVariable(std::string_view variable, bool forAssignment) override;

    float volume = 1;
    float initialVolume = 1;

protected:
    void Play(std::int32_t sample, float loudness, float pan, float level);
    void PlayLater(std::int32_t sample, float loudness, float pan, double due);

private:
    struct PlayingSound {
        SoundHandle handle;
        float volume, pan;
    };
    struct DelayedSound {
        std::int32_t sample;
        float volume, pan;
        double due;
    };
    std::vector<PlayingSound> playing;
    std::vector<DelayedSound> delayed;
};

// One sample that goes on and on, while the script moves its volume and pan.
class MusicLoopLayer : public MusicLayer {
public:
    using MusicLayer::MusicLayer;
    void Start(double now) override;
    void Update(const MusicMoment& moment) override;
    void Stop() override;
    float* GetVariable(std::string_view variable, bool forAssignment) override;

    std::int32_t sample = -1;
    float pan = 0;
    float initialPan = 0;
    float rate = 0.2f;  // seconds between two changes of the volume

private:
    void StopLoop();

    SoundHandle loop = noSound;
    double nextRefresh = 0;
};

// One of the sounds that an aleatoric layer chooses from.
struct MusicVoice {
    struct Condition {
        MusicExpression expression;
        float minimum, maximum;
    };
    bool IsWanted() const;

    std::int32_t sample = -1;
    const MusicEffect* effect = nullptr;      // null: the layer's
    std::optional<MusicExpression> interval;  // until the next sound, in place of the layer's
    std::optional<MusicExpression> volume;
    std::vector<Condition> conditions;
    MusicAssignments update;
};

// Short samples now and then, chosen by chance among those that suit the moment.
class MusicAleotoricLayer : public MusicLayer {
public:
    using MusicLayer::MusicLayer;
    void Start(double now) override;
    void Update(const MusicMoment& moment) override;
    float* GetVariable(std::string_view variable, bool forAssignment) override;

    const MusicEffect* effect = nullptr;
    float interval = 1;
    float initialInterval = 1;
    float beatSynch = 0;  // beats between two sounds; 0: they go by the interval
    std::vector<MusicVoice> voices;

private:
    const MusicVoice* Choose();
    // Returns the seconds until the next sound.
    float Speak(const MusicVoice& voice, const MusicMoment& moment);
    void PlayEffect(const MusicEffect& effect, std::int32_t sample, const MusicMoment& moment);

    std::vector<const MusicVoice*> candidates;
    const MusicVoice* lastVoice = nullptr;
    double nextPlay = 0;
    double nextBeat = 0;
};
