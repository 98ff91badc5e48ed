#include "sound/music/music_manager.h"

#include <algorithm>
#include <utility>

#include "foundation/error_message.h"
#include "foundation/log.h"
#include "foundation/player_settings.h"
#include "foundation/record.h"
#include "foundation/strings.h"
#include "sound/default_music.h"
#include "sound/munge_file.h"
#include "sound/sound_manager.h"

namespace {

const std::string silence = "Silence";

// False after the log was told what is wrong; the score keeps what was read before.
bool ReadScript(MungeFile& file, MusicUpdatable& music, MusicScore& score) {
    try {
        ReadMusicScript(file.ReadScript(), music, score);
        return true;
    } catch (const BasicException& exception) {
        FlightRecorder::Log(FlightRecorder::Fatal, "The music of %s can't be played, %s",
                            file.GetName().c_str(), exception.what());
        return false;
    }
}

void MoveTowards(float target, float most, float& value) {
    value += std::clamp(target - value, -most, most);
}

}  // namespace

MusicManager::MusicManager() : fileName(GetDefaultMungeFile()) {}

bool MusicManager::LoadScrambled() {
    try {
        MungeFile file(fileName);
        return ReadScript(file, *this, score);
    } catch (const File::FileException& exception) {
        ErrorMessageHandler::ShowException(exception, "MusicManager::LoadScrambled");
        return false;
    }
}

float* MusicManager::GetVariable(std::string_view variable, bool forAssignment) {
    if (!forAssignment && variable == "Mood") return &mood;
    if (!forAssignment && variable == "Threat") return &threat;
    return MusicUpdatable::GetVariable(variable, forAssignment);
}

const std::string& MusicManager::GetCurrentTrackName() const {
    static const std::string none;
    return currentTrack ? currentTrack->name : none;
}

// ---- Time ---------------------------------------------------------------------------------------

void MusicManager::Update(std::uint64_t tick) {
    if (wantsEnabled) SetEnabled(*std::exchange(wantsEnabled, std::nullopt));
    if (request) CarryOut(*std::exchange(request, std::nullopt));
    if (!enabled) return;
    AdvanceClock(tick);
    RunUpdate(time);
    MoveTowards(moodTarget, 0.05f, mood);
    MoveTowards(threatTarget, 0.1f, threat);

    bool begins = false;
    if (previousTrack) {
        previousTrack->Update(volume, time);
        if (!previousTrack->IsStopped()) return;
        previousTrack = nullptr;
        begins = true;
    }
    if (pending) {
        SwitchFile(*std::exchange(pending, std::nullopt));
        begins = true;
    }
    if (!currentTrack) return;
    if (begins) currentTrack->Start(time);
    currentTrack->Update(volume, time);
}

// After a moment without steps the music goes on where it was.
void MusicManager::AdvanceClock(std::uint64_t tick) {
    constexpr double longest = 0.2;
    const double elapsed = static_cast<double>(tick - lastTick.value_or(tick)) / 1000;
    time += elapsed > longest ? musicStep : elapsed;
    lastTick = tick;
}

void MusicManager::SetEnabled(bool on) {
    if (on == enabled) return;
    enabled = on;
    if (!on) {
        if (currentTrack) currentTrack->Stop();
        if (previousTrack) std::exchange(previousTrack, nullptr)->Stop();
    } else if (currentTrack) {
        currentTrack->Start(time);
    }
}

void MusicManager::StopTracks() {
    for (MusicTrack** const track : {&currentTrack, &previousTrack}) {
        if (*track) std::exchange(*track, nullptr)->Stop();
    }
}

std::int32_t MusicManager::GetMoodTracking() {
    return ReadIntegerSetting("MusicMoodTracking");
}

void MusicManager::Reset() {
    if (wantsEnabled) enabled = *std::exchange(wantsEnabled, std::nullopt);
    request.reset();
    pending.reset();
    StopTracks();
    lastTick.reset();
    mood = moodTarget = threat = threatTarget = 0;
}

// ---- Tracks -------------------------------------------------------------------------------------

MusicManager::Place MusicManager::Split(const std::string& request) {
    const std::size_t split = request.find('\\');
    if (split == std::string::npos) return {GetDefaultMungeFile(), request};
    return {request.substr(0, split), request.substr(split + 1)};
}

MusicTrack* MusicManager::FindTrack(const std::string& track) const {
    for (const auto& candidate : score.tracks) {
        if (EqualsIgnoringCase(candidate->name, track)) return candidate.get();
    }
    return nullptr;
}

void MusicManager::CarryOut(const Request& wanted) {
    pending.reset();
    const Place place = Split(wanted.track);
    if (wanted.track == silence || place.file == unusableFile) {
        if (enabled) FadeOutCurrent(false);
    } else if (place.file != fileName) {
        pending = place;
        if (enabled) FadeOutCurrent(wanted.quick);
    } else if (MusicTrack* const track = FindTrack(place.track); !enabled) {
        currentTrack = track;
    } else if (track && track != currentTrack) {
        ChangeTo(*track, wanted.quick);
    }
}

void MusicManager::ChangeTo(MusicTrack& track, bool quick) {
    if (&track == previousTrack) {
        // It was on its way out, and begins again.
        previousTrack = nullptr;
        track.Start(time);
    } else {
        FadeOutCurrent(quick);
        if (!previousTrack) track.Start(time);
    }
    currentTrack = &track;
}

// A track that still waits for the one before it is only dropped.
void MusicManager::FadeOutCurrent(bool quick) {
    MusicTrack* const track = std::exchange(currentTrack, nullptr);
    if (previousTrack || !track) return;
    previousTrack = track;
    if (quick) {
        track->QuickFadeOut(time);
    } else {
        track->FadeOut(time);
    }
}

void MusicManager::SwitchFile(const Place& place) {
    try {
        MungeFile file(place.file);
        StopTracks();
        score.tracks.clear();
        score.effects.clear();
        fileName = place.file;
        unusableFile.clear();
        if (SoundManager::music) SoundManager::music->SetMNGFile(fileName);
        ReadScript(file, *this, score);
        currentTrack = FindTrack(place.track);
    } catch (const BasicException& exception) {
        // Silence, and the next request can ask for another file.
        FlightRecorder::Log(FlightRecorder::Fatal, "The music file %s can't be opened: %s",
                            place.file.c_str(), exception.what());
        unusableFile = place.file;
    }
}

// ---- Archive ------------------------------------------------------------------------------------

namespace {
constexpr std::int32_t recordVersion = 1;
}

template <class Record>
void MusicManager::Describe(Record& r) {
    std::string track = currentTrack ? currentTrack->name : silence;
    r.Text(track);
    r.Float(volume);
    r.Float(moodTarget);
    r.Float(threatTarget);
    if (r.Reading()) RequestTrackQuick(track);
}

bool MusicManager::Write(VivarionsArchive& archive) {
    SaveRecord record(archive);
    record.Int(recordVersion);
    Describe(record);
    return true;
}

bool MusicManager::Read(VivarionsArchive& archive) {
    LoadRecord record(archive);
    std::int32_t version = 0;
    record.Int(version);
    if (version != recordVersion) return false;
    Describe(record);
    return true;
}
REGISTER_PERSISTENT_CLASS(MusicManager)
