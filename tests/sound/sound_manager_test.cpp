#include "sound/sound_manager.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <csignal>

#include "foundation/game_time.h"
#include "sound/recorded_sound.h"
#include "support/game_folder.h"

namespace {

SoundHandle Play(SoundManager& manager, const SoundStart& how, const char* name = "long") {
    return manager.PlayOnFreeChannel(*manager.GetWave(name), how);
}

}  // namespace

TEST(SoundManager, MixesByVolumeAndPan) {
    const struct {
        const char* what;
        int count;
        SoundStart how;
        int master;
        float left, right;
    } cases[] = {
        {"full", 1, {}, 0, 0.25f, 0.25f},
        {"20 dB less", 1, {.volume = -2000}, 0, 0.025f, 0.025f},
        {"to the left", 1, {.pan = -2000}, 0, 0.25f, 0.025f},
        {"only right", 1, {.pan = 10000}, 0, 0, 0.25f},
        {"half of the master volume", 1, {}, -5000, 0.0625f, 0.0625f},
        {"three at once", 3, {}, 0, 0.75f, 0.75f},
        {"more than there is room for", 8, {}, 0, 0.99478f, 0.99478f},
    };
    for (const auto& c : cases) {
        GameFolder game;
        const RecordedSound sound(game);
        {
            SoundManager manager;
            manager.SetVolume(c.master);
            SoundHandle last = noSound;
            for (int i = 0; i < c.count; ++i)
                last = Play(manager, c.how, "level");
            while (manager.IsPlaying(last))
                SDL_Delay(5);
        }
        float left = 0, right = 0;
        for (const auto& frame : sound.GetMix()) {
            left = std::max(left, frame.left);
            right = std::max(right, frame.right);
        }
        EXPECT_NEAR(c.left, left, 1e-4) << c.what;
        EXPECT_NEAR(c.right, right, 1e-4) << c.what;
    }
}

TEST(SoundManager, GivesChannelsToWhoNeedsThem) {
    GameFolder game;
    const RecordedSound sound(game);
    SoundManager manager;
    const SoundHandle kept = Play(manager, {.volume = -9000, .controlled = true});
    const SoundHandle quiet = Play(manager, {.volume = -3000});
    for (std::size_t i = 2; i < SoundManager::channelCount; ++i)
        EXPECT_NE(noSound, Play(manager, {.volume = -1000}));

    EXPECT_EQ(noSound, Play(manager, {}));
    EXPECT_EQ(noSound, Play(manager, {.volume = -4000, .controlled = true}));
    EXPECT_TRUE(manager.IsPlaying(quiet));
    const SoundHandle taker = Play(manager, {.volume = -2000, .controlled = true});
    EXPECT_TRUE(manager.IsPlaying(taker));
    EXPECT_FALSE(manager.IsPlaying(quiet));
    // The old handle reaches nothing, although its channel plays.
    manager.StopSound(quiet, false);
    EXPECT_TRUE(manager.IsPlaying(taker));
    // All others are louder, and a sound that is kept is safe until it fades.
    EXPECT_EQ(noSound, Play(manager, {.volume = -2000, .controlled = true}));
    manager.StopSound(kept, true);
    EXPECT_TRUE(manager.IsPlaying(kept));
    EXPECT_NE(noSound, Play(manager, {.volume = -2000, .controlled = true}));
    EXPECT_FALSE(manager.IsPlaying(kept));

    manager.StopAllSounds();
    EXPECT_FALSE(manager.IsPlaying(taker));
}

TEST(SoundManager, FadesInFifteenSteps) {
    GameFolder game;
    const RecordedSound sound(game);
    SoundManager manager;
    const SoundHandle fading = Play(manager, {.volume = -1000, .looping = true});
    const SoundHandle nearlySilent = Play(manager, {.volume = -9990});
    manager.StopSound(fading, true);
    manager.StopSound(nearlySilent, true);
    EXPECT_FALSE(manager.IsPlaying(nearlySilent));
    for (int i = 0; i < 14; ++i)
        manager.Update();
    EXPECT_TRUE(manager.IsPlaying(fading));
    manager.Update();
    EXPECT_FALSE(manager.IsPlaying(fading));
}

// The sound of a queue is heard when all channels but one are taken by then.
TEST(SoundManager, PlaysQueuedSoundsInTime) {
    GameFolder game;
    const RecordedSound sound(game);
    SoundManager manager;
    for (std::size_t i = 1; i < SoundManager::channelCount; ++i)
        Play(manager, {});
    manager.QueueSound("no such sound", 0, 0, 0);
    manager.QueueSound("long", 3, 0, 0);
    const auto isFull = [&] {
        const SoundHandle trial = Play(manager, {});
        manager.StopSound(trial, false);
        return trial == noSound;
    };
    for (int i = 0; i < 3; ++i)
        manager.Update();
    EXPECT_FALSE(isFull());
    manager.Update();
    EXPECT_TRUE(isFull());
}

// Nobody could hear the sounds of ticks that run as fast as they can. Those that somebody keeps go
// on afterwards.
TEST(SoundManager, IsSilentWhileTicksHurry) {
    GameFolder game;
    const RecordedSound sound(game);
    SoundManager manager;
    gameTime.fastTicks = true;
    const SoundHandle kept = Play(manager, {.looping = true, .controlled = true});
    const SoundHandle shot = Play(manager, {});
    EXPECT_FALSE(manager.IsPlaying(kept));
    manager.Update();
    gameTime.fastTicks = false;
    manager.Update();
    EXPECT_TRUE(manager.IsPlaying(kept));
    EXPECT_FALSE(manager.IsPlaying(shot));
}

TEST(SoundManager, ReadsEachFileOnce) {
    GameFolder game;
    const RecordedSound sound(game);
    game.Write("Sounds/short.wav", MakeWav(22050, 100, [](int i) { return i / 200.0; }));
    game.Write("Sounds/broken.wav", "RIFF, but nothing behind it");
    game.Write("Sounds/fast.wav", MakeWav(INT32_MAX, 100, [](int) { return 0; }));
    game.Write("Sounds/endless.wav", MakeWav(48000, (1 << 25) + 1, [](int) { return 0; }));
    SoundManager manager;
    SoundWave* const wave = manager.GetWave("Short");
    ASSERT_TRUE(wave);
    EXPECT_EQ(22050, wave->rate);
    EXPECT_EQ(100u, wave->frames.size());
    EXPECT_NEAR(0.25f, wave->frames[50].right, 1e-4);
    EXPECT_EQ(70u, wave->GetFrameAfter(7010));
    EXPECT_EQ(wave, manager.GetWave("Short"));
    EXPECT_FALSE(manager.GetWave(""));
    EXPECT_FALSE(manager.GetWave("broken"));
    EXPECT_FALSE(manager.GetWave("fast"));
    EXPECT_FALSE(manager.GetWave("endless"));
    EXPECT_FALSE(manager.GetWave("../machine"));
    // It is forgotten after a while, and read again.
    game.Write("Sounds/short.wav", MakeWav(22050, 50, [](int) { return 0; }));
    for (int i = 0; i < 102; ++i)
        manager.Update();
    EXPECT_EQ(50u, manager.GetWave("Short")->frames.size());
}

TEST(SoundManager, MutesAtOnceAndComesBackSlowly) {
    GameFolder game;
    const RecordedSound sound(game);
    {
        SoundManager manager;
        const SoundHandle loop = Play(manager, {.looping = true}, "level");
        manager.MuteNow();
        manager.SetVolume(-3000);
        EXPECT_EQ(-3000, manager.GetVolume());
        EXPECT_EQ(0, sound.GetLevel());
        manager.Unmute();
        for (int i = 0; i < 34; ++i)
            manager.Update();
        EXPECT_TRUE(manager.IsPlaying(loop));
        EXPECT_NEAR(0.25f * 0.68f * 0.68f, sound.GetLevel(), 1e-3);
    }
}

// The sound is a constant, so each click is a jump of what is heard.
TEST(SoundManager, ChangesNothingSuddenly) {
    const struct {
        const char* what;
        void (*change)(SoundManager& manager, SoundHandle sound);
    } cases[] = {
        {"softer", [](SoundManager& m, SoundHandle s) { m.SetChannelVolume(s, -1000, 0); }},
        {"to the right", [](SoundManager& m, SoundHandle s) { m.SetChannelVolume(s, 0, 10000); }},
        {"stopped", [](SoundManager& m, SoundHandle s) { m.StopSound(s, false); }},
        {"muted", [](SoundManager& m, SoundHandle) { m.MuteNow(); }},
        {"ended", [](SoundManager& m, SoundHandle) { m.StopAllSounds(); }},
    };
    for (const auto& c : cases) {
        GameFolder game;
        const RecordedSound sound(game);
        SoundManager manager;
        const SoundHandle loop = Play(manager, {.looping = true}, "level");
        EXPECT_EQ(0.25f, sound.GetLevel()) << c.what;
        const std::size_t before = sound.GetMix().size() - 1;
        c.change(manager, loop);
        EXPECT_LT(sound.GetLevel(), 0.25f) << c.what;
        const auto mix = sound.GetMix();
        float jump = 0;
        for (std::size_t i = before; i + 1 < mix.size(); ++i)
            jump = std::max(jump, std::abs(mix[i + 1].left - mix[i].left));
        EXPECT_LT(jump, 0.001f) << c.what;
    }
}

// What waits for the end of a sound must not wait for ever. This device is a pipe whose other end
// is closed.
TEST(SoundManager, GoesOnWhenTheDeviceIsLost) {
    GameFolder game;
    const RecordedSound sound(game);
    ASSERT_EQ(0, mkfifo(game.Path("mix").c_str(), 0600));
    const int device = open(game.Path("mix").c_str(), O_RDONLY | O_NONBLOCK);
    const auto before = std::signal(SIGPIPE, SIG_IGN);
    {
        SoundManager manager;
        const SoundHandle cutOff = Play(manager, {}, "level");
        close(device);
        const auto isOver = [&](SoundHandle handle) {
            for (int i = 0; i < 500 && manager.IsPlaying(handle); ++i)
                SDL_Delay(10);
            return !manager.IsPlaying(handle);
        };
        EXPECT_TRUE(isOver(cutOff));
        const SoundHandle unheard = Play(manager, {}, "level");
        EXPECT_NE(noSound, unheard);
        EXPECT_TRUE(isOver(unheard));
    }
    std::signal(SIGPIPE, before);
}

TEST(SoundManager, NeedsADevice) {
    GameFolder game;
    const RecordedSound sound(game);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    EXPECT_THROW(SoundManager(), SoundManager::SoundException);
    SDL_InitSubSystem(SDL_INIT_AUDIO);
    SoundManager works;
}
