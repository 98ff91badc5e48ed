#include "sound/midi_music.h"

#include <algorithm>
#include <iostream>
#include <map>
#include <memory>
#include <utility>

#include "foundation/player_choices.h"
#include "foundation/this_game.h"
#include "platform/midi_player.h"
#include "sound/sound_files.h"
#include "sound/sound_manager.h"

namespace {

struct State {
    std::unique_ptr<MidiPlayer> player;
    std::string file;                         // stays when the player is stopped
    std::string path;                         // where that file is
    std::map<std::string, double> positions;  // milliseconds, by file
    std::int32_t volume = 100;
    bool muted = false;

    float GetGain() const { return static_cast<float>(volume) / 100 / SoundManager::GetHeadroom(); }
    void RememberPosition() {
        if (!file.empty()) positions[file] = player ? player->GetPosition() : 0;
    }
} midi;

}  // namespace

bool MidiMusic::DoesResume() {
    return thisGame.dialect == Dialect::Standard && playerChoices.resumeSounds;
}

void MidiMusic::Play(const std::string& name, bool resume) {
    if (name.empty() || midi.muted || name == midi.file) return;
    const FilePath file = FindSoundFile(name, SoundEnding::midi);
    if (!file.Exists()) return;
    midi.RememberPosition();
    const auto remembered = midi.positions.find(name);
    const bool isKnown = resume && remembered != midi.positions.end();
    midi.file = name;
    midi.path = file.GetLocation();
    if (!midi.player) midi.player = std::make_unique<MidiPlayer>(SoundManager::GetDevice());
    midi.player->SetVolume(midi.GetGain());
    midi.player->Play(midi.path, isKnown ? remembered->second : 0);
}

void MidiMusic::Stop() {
    if (midi.player) midi.player->Stop();
}

void MidiMusic::Close() {
    midi.player.reset();
}

void MidiMusic::StopAndForget() {
    Stop();
    midi.file.clear();
    midi.positions.clear();
}

void MidiMusic::SetMuted(bool muted) {
    if (!muted && SoundManager::music) muted = SoundManager::music->IsMuted();
    if (midi.muted == muted) return;
    midi.muted = muted;
    if (muted) {
        midi.RememberPosition();
        Stop();
    } else {
        Play(std::exchange(midi.file, {}), DoesResume());
    }
}

void MidiMusic::SetVolume(std::int32_t percent) {
    midi.volume = std::clamp(percent, 0, 100);
    if (midi.player) midi.player->SetVolume(midi.GetGain());
}

std::int32_t MidiMusic::GetVolume() {
    return midi.volume;
}

void MidiMusic::SetVolumeStep(std::int32_t level) {
    SetVolume(level < 10 ? 32 : level < 25 ? 89 : 100);
}

void MidiMusic::Update() {
    const std::string problem = midi.player ? midi.player->GetProblem() : "";
    if (problem.empty()) return;
    std::cerr << "MIDI music \"" << midi.path << "\" failed: " << problem << std::endl;
    Stop();
}
