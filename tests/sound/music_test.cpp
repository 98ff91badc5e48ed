#include <gtest/gtest.h>

#include <cmath>

#include "foundation/archive.h"
#include "foundation/random.h"
#include "platform/midi_player.h"
#include "sound/midi_music.h"
#include "sound/music/music_manager.h"
#include "sound/recorded_sound.h"
#include "sound/sound_manager.h"
#include "support/game_folder.h"

// FluidSynth's libraries keep a little memory to the end of the program.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libglib-2.0\nleak:libSDL3.so";
}

namespace {

float Get(MusicUpdatable& scope, const char* variable) {
    const float* const value = scope.GetVariable(variable, false);
    return value ? *value : NAN;
}

}  // namespace

TEST(MusicScript, Calculates) {
    const struct {
        const char* expression;
        float value;
    } cases[] = {
        {"7", 7},
        {"-2.25", -2.25f},
        {"Later", 3},
        {"Add(later, 2)", 5},
        {"Subtract(1, 3)", -2},
        {"Multiply(3, -2)", -6},
        {"Divide(1, 4)", 0.25f},
        {"Divide(1, 0)", 0},
        {"Mod(-1, 4)", 3},
        {"Mod(1, -4)", -3},
        {"Mod(1, 0)", 0},
        {"Div(-1, 4)", -1},
        {"SineWave(1, 4)", 1},
        {"CosineWave(2, 4)", -1},
        {"Less(1, 2)", 1},
        {"LessEquals(2, 1)", 0},
        {"Greater(2, 2)", 0},
        {"GreaterEquals(2, 2)", 1},
        {"Equals(2, 2)", 1},
        {"Add(,, 2)", 2},  // a stray sign counts as 0
    };
    for (const auto& c : cases) {
        MusicUpdatable music;
        MusicScore score;
        ReadMusicScript("Variable(x, 0) Initialise { x = " + std::string(c.expression) +
                            " } // to the end of the line\r\nVariable(later, 3)",
                        music, score);
        EXPECT_FLOAT_EQ(c.value, Get(music, "X")) << c.expression;
    }
}

TEST(MusicScript, TellsWhatIsWrong) {
    const struct {
        const char* script;
        const char* problem;
    } cases[] = {
        {"Track(a) { Volume(1) Loud(2) }", "line 1: Loud doesn't belong here"},
        {"Track(a) {\r\n Volume(1.) }", "line 2: a number was expected"},
        {"Track(a) { Volume(1)", "line 1: \"}\" was expected"},
        {"Track(a) { LoopLayer(b) {", "line 1: \"}\" was expected"},
        {"Track(a) { Update { Volume = b } }", "line 1: there is no variable b"},
        {"Track(a) { Update { BarCount = 1 } }", "line 1: BarCount can't be changed here"},
        {"Track(a) { AleotoricLayer(b) { Effect(c) } } Effect(c) { }",
         "line 1: no effect c stands above"},
        {"Variable(a, b)", "line 1: a number was expected"},
        {"Update { a_b_c = 1 }", "line 1: a name was expected"},
    };
    for (const auto& c : cases) {
        MusicUpdatable music;
        MusicScore score;
        try {
            ReadMusicScript(c.script, music, score);
            ADD_FAILURE() << c.script;
        } catch (const BasicException& exception) {
            EXPECT_STREQ(c.problem, exception.what()) << c.script;
        }
    }
    // A line feed alone ends no comment: this one hides the rest.
    MusicUpdatable music;
    MusicScore score;
    ReadMusicScript("// nothing\nTrack(a) { ", music, score);
    EXPECT_TRUE(score.tracks.empty());
}

// Voices count how often they are chosen.
TEST(MusicTrack, ChoosesVoicesByBeatAndCondition) {
    RandomGenerator::Seed(1);
    MusicUpdatable music;
    MusicScore score;
    ReadMusicScript(
        "Variable(joy, 0.5)\n"
        "Track(a) { FadeIn(-1) BeatLength(0.5) BarLength(4)\n"
        "  AleotoricLayer(b) { BeatSynch(2) Variable(one, 0) Variable(two, 0) Variable(all, 0)\n"
        "    Voice { Update { one = Add(one, 1) } Condition(joy, 0.5, 1) }\n"
        "    Voice { Update { two = Add(two, 1) } }\n"
        "    Voice { Update { all = 99 } Condition(joy, 0.5, 1) Condition(CurrentBeat, 7, 9) } }\n"
        "  AleotoricLayer(c) { Interval(1) Variable(all, 0)\n"
        "    Voice { Update { all = Add(all, 1) } Interval(Add(b_one, 0.25)) } }\n"
        "  LoopLayer(d) { UpdateRate(0.5) Variable(all, 0) Update { all = Add(all, 1) } } }",
        music, score);
    MusicTrack& track = *score.tracks.at(0);
    track.Start(100);
    for (int step = 0; step < 200; ++step)  // ten seconds
        track.Update(1, 100 + step * musicStep);
    MusicLayer& byBeat = *track.layers.at(0);
    EXPECT_EQ(5, Get(byBeat, "one"));
    EXPECT_EQ(5, Get(byBeat, "two"));
    EXPECT_EQ(0, Get(byBeat, "all"));
    EXPECT_EQ(4, Get(track, "BarCount"));
    EXPECT_EQ(21, Get(*track.layers.at(2), "all"));
    EXPECT_GT(Get(*track.layers.at(1), "all"), 3);
    EXPECT_LT(Get(*track.layers.at(1), "all"), 9);
}

// The music of two files, at the volume at which it reaches the device.
class MusicManagerTest : public ::testing::Test {
protected:
    MusicManagerTest() {
        const std::string level = RecordedSound::MakeLevel();
        game.Write("Sounds/music.mng",
                   MakeMungeFile("Track(Meadow) { FadeIn(1) FadeOut(1) LoopLayer(a) { Wave(x) } }"
                                 "Track(Cave) { FadeIn(-1) FadeOut(0) Volume(0.25)"
                                 " LoopLayer(a) { Wave(X) } }",
                                 {level}));
        game.Write(
            "Sounds/other.mng",
            MakeMungeFile("Track(Sea) { FadeIn(-1) LoopLayer(a) { Pan(-1) Wave(x) } }", {level}));
        sounds = std::make_unique<SoundManager>();
        SoundManager::music = sounds.get();
        EXPECT_TRUE(music.LoadScrambled());
        music.Enable();
    }
    ~MusicManagerTest() override { SoundManager::music = nullptr; }

    void Play(double seconds) {
        for (int i = 0; i < std::lround(seconds / musicStep); ++i) {
            sounds->Update();
            music.Update(tick += 50);
        }
    }

    GameFolder game;
    RecordedSound sound{game};
    std::unique_ptr<SoundManager> sounds;
    MusicManager music;
    std::uint64_t tick = 1000;
};

TEST_F(MusicManagerTest, FadesFromTrackToTrack) {
    music.RequestTrack("Cave");
    music.RequestTrack("meadow");
    Play(0.5);
    EXPECT_EQ("Meadow", music.GetCurrentTrackName());
    const float rising = sound.GetLevel();
    EXPECT_GT(rising, 0.01f);
    EXPECT_LT(rising, 0.1f);
    Play(1);
    EXPECT_NEAR(0.25f, sound.GetLevel(), 1e-3);
    // An unknown one changes nothing.
    music.RequestTrack("nowhere");
    Play(0.5);
    EXPECT_EQ("Meadow", music.GetCurrentTrackName());

    music.RequestTrack("Cave");
    Play(0.5);
    EXPECT_LT(sound.GetLevel(), 0.1f);
    Play(1.5);
    EXPECT_NEAR(0.25f * std::pow(10.0f, -2500 / 2000.0f), sound.GetLevel(), 1e-3);
    music.RequestTrack("Silence");
    Play(1);
    EXPECT_EQ("", music.GetCurrentTrackName());
    EXPECT_EQ(0, sound.GetLevel());
}

TEST_F(MusicManagerTest, ChangesFiles) {
    music.RequestTrack("Cave");
    Play(0.2);
    music.RequestTrack("other.mng\\Sea");
    Play(1);
    EXPECT_EQ("Sea", music.GetCurrentTrackName());
    sound.GetLevel();
    EXPECT_EQ(0, sound.GetMix().back().right);
    EXPECT_NEAR(0.25f, sound.GetMix().back().left, 1e-3);

    // A place whose file is missing is silent, and the next one has its music.
    music.RequestTrack("missing.mng\\Sea");
    Play(3);
    EXPECT_EQ("", music.GetCurrentTrackName());
    music.RequestTrack("Cave");
    Play(0.2);
    EXPECT_EQ("Cave", music.GetCurrentTrackName());
}

TEST_F(MusicManagerTest, FollowsMoodAndThreatInTime) {
    music.moodTarget = music.threatTarget = 1;
    Play(0.5);
    EXPECT_FLOAT_EQ(0.5f, Get(music, "Mood"));
    EXPECT_FLOAT_EQ(1, Get(music, "Threat"));
    music.Reset();
    EXPECT_EQ(0, Get(music, "Mood"));
}

TEST_F(MusicManagerTest, IsSavedWithItsTrack) {
    music.RequestTrack("Cave");
    music.volume = 0.5f;
    Play(0.1);
    for (const char version : {1, 2}) {
        std::stringstream stream;
        VivarionsArchive writer(stream, VivarionsArchive::currentVersion);
        const std::int32_t number = version;
        if (version == 1) {
            music.Write(writer);
        } else {
            writer.WriteBytes(&number, sizeof number);
        }
        writer.Finish();
        VivarionsArchive reader(stream);
        MusicManager loaded;
        EXPECT_EQ(version == 1, loaded.Read(reader));
        EXPECT_EQ(version == 1 ? 0.5f : 1, loaded.volume);
    }
}

TEST(MungeFile, RefusesWhatLiesOutside) {
    GameFolder game;
    const std::string whole = MakeMungeFile("Track", {RecordedSound::MakeLevel()});
    game.Write("Sounds/whole.mng", whole);
    MungeFile file("Whole.mng");
    EXPECT_EQ("Track", file.ReadScript());
    ASSERT_TRUE(file.LoadSample(0));
    EXPECT_EQ(4800u, file.LoadSample(0)->frames.size());
    for (const std::uint32_t number : {1u, 1000u, 0x1FFFFFFFu, UINT32_MAX})
        EXPECT_FALSE(file.LoadSample(number)) << number;
    // The sample's length is one byte too long.
    game.Write("Sounds/short.mng", whole.substr(0, whole.size() - 1));
    EXPECT_FALSE(MungeFile("short.mng").LoadSample(0));
    for (const std::size_t size : {0, 4, 12, 21}) {
        game.Write("Sounds/bad.mng", whole.substr(0, size));
        EXPECT_THROW(MungeFile("bad.mng").ReadScript(), BasicException) << size;
    }
}

// One note, for two seconds.
std::string MakeMidi() {
    using namespace std::string_literals;
    return "MThd\0\0\0\6\0\0\0\1\0\x60MTrk\0\0\0\x0D\0\x90\x45\x70\x83\x00\x80\x45\0\0\xFF\x2F\0"s;
}

// From its second second on, and then from the beginning again.
TEST(MidiPlayer, BeginsWhereItIsTold) {
    GameFolder game;
    const RecordedSound sound(game);
    game.Write("Sounds/Tune.MID", MakeMidi());
    SoundManager manager;
    MidiPlayer player(SoundManager::GetDevice());
    player.Play(game.Path("Sounds/tune.mid"), 1200);
    const auto waitFor = [&](auto condition) {
        for (int i = 0; i < 1000 && !condition(player.GetPosition()); ++i)
            SDL_Delay(10);
        return condition(player.GetPosition());
    };
    EXPECT_TRUE(waitFor([](double position) { return position >= 1200; }));
    EXPECT_TRUE(waitFor([](double position) { return position < 1000; }));
    EXPECT_EQ("", player.GetProblem());
}

TEST(MidiMusic, PlaysAndIsMuted) {
    GameFolder game;
    const RecordedSound sound(game);
    game.Write("Sounds/Tune.MID", MakeMidi());
    game.Write("Sounds/other.mid", "no MIDI");
    SoundManager manager;
    const auto isHeard = [&] {
        for (int i = 0; i < 100; ++i) {
            if (sound.GetLevel() != 0) return true;
        }
        return false;
    };
    MidiMusic::Play("missing", false);
    MidiMusic::Play("tune", false);
    EXPECT_TRUE(isHeard());
    MidiMusic::SetMuted(true);
    EXPECT_EQ(0, sound.GetLevel());
    MidiMusic::SetMuted(false);
    EXPECT_TRUE(isHeard());

    MidiMusic::Play("other", false);
    const auto update = [] {
        SDL_Delay(20);
        testing::internal::CaptureStderr();
        MidiMusic::Update();
        return testing::internal::GetCapturedStderr();
    };
    std::string complaint;
    for (int i = 0; i < 500 && complaint.empty(); ++i)
        complaint = update();
    EXPECT_EQ("MIDI music \"./Sounds/other.mid\" failed: This is no MIDI file\n", complaint);
    EXPECT_EQ("", update()) << "once is enough";
    MidiMusic::StopAndForget();
}
