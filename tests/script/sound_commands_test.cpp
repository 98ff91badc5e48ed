/*
 * Checks the commands for sounds, voices, volume and music. The fixture makes its own SoundManager
 * the current one, and the tests read back what an agent, a manager or the game then holds. A test
 * that needs a MusicManager makes a local one and points MusicManager::current at it, then clears
 * the pointer before that object ends.
 */
#include "foundation/player_choices.h"
#include "foundation/this_game.h"
#include "script/agent_command_test.h"
#include "sound/midi_music.h"
#include "sound/music/music_manager.h"
#include "sound/recorded_sound.h"
#include "sound/sound_manager.h"

namespace {

// A world in which sounds are heard.
class SoundCommandTest : public AgentCommandTest {
protected:
    SoundCommandTest() {
        SoundManager::effects = &effects;
        playerChoices.soundsAtMaximumLevel = true;
    }
    ~SoundCommandTest() override {
        // Agents go first, while the manager of their sounds still exists. The pointer is cleared
        // here because effects is destroyed right after this body.
        AgentManager::Instance().KillAllAgents();
        SoundManager::effects = nullptr;
    }

    // Declared before effects, so it is built earlier and destroyed later than the manager.
    RecordedSound sound{game};
    SoundManager effects;
};

}  // namespace

// Values out of range move to the nearest limit: a volume of 500 becomes 0 and -20000 becomes
// -10000.
TEST_F(SoundCommandTest, KeepWhatAnAgentSoundsLike) {
    CheckScripts({
        {ball + "outv volu volu 500 outv volu volu -20000 outv volu", "00-10000"},
        {ball + "outv thrt thrt 300 outv thrt thrt -5 outv thrt", "|0|255|0"},
        {ball + "outv sndr sndr -1 outv sndr sndr 2.5 outv sndr", "1.0000000.0000002.500000"},
        {"volu 5", "error 7", failed},
    });
}

TEST_F(SoundCommandTest, PlayOnlySoundsThatThereAre) {
    CheckScripts({
        {ball + "snde \"Level\" sndq \"level\" 5 sndc \"level\" sndl \"level\" stpc fade", ""},
        {ball + "snde \"missing\"", "error 116", failed},
        {ball + "sndq \"../Sounds/level\" 1", "error 116", failed},
        {ball + "midi \"missing\"", "error 116", failed},
        {ball + "midi \"\"", ""},
        {"snde \"level\"", "error 7", failed},
    });
}

TEST_F(SoundCommandTest, WaitForTheControlledSound) {
    // Without a controlled sound sndw goes on at once. With one it has to wait, which a request
    // can't, hence error 6.
    CheckScripts({{ball + "sndw", ""}, {ball + "sndl \"long\" sndw", "error 6", failed}});
    InstallScript({2, 7, 1, 10}, "sndl \"long\" sndw setv ov00 1");
    CheckScripts({{ball, ""}});
    Tick(10);
    CheckScripts({{"enum 2 7 1 outv ov00 next", "000"}, {"enum 2 7 1 stpc next", ""}});
    Tick(3);
    // Of the three balls only the last was made after the script was installed. It waited through
    // ten ticks and went on once stpc had ended its sound.
    CheckScripts({{"enum 2 7 1 outv ov00 next", "100"}});
}

TEST_F(SoundCommandTest, SpeakWithAVoice) {
    const std::string entries = [] {
        std::string text;
        // The array needs 65 entries: the name of the masks and these 32 pairs.
        for (int i = 0; i < 32; ++i)
            text += " \"level\" \"1\"";
        return text;
    }();
    std::string masks;
    for (int i = 0; i < 81; ++i)
        masks += " \"ffffffff\"";
    Catalogue::Instance();
    const PlainCatalogue voices("ARRAY \"DefaultVoice\" 65 \"Masks\"" + entries +
                                " ARRAY \"Masks\" 81" + masks);
    CheckScripts({
        {ball + "outs vois sezz \"hello\" vois \"no such voice\" outs vois", "DefaultVoice"},
        {ball + "voic 257 1 3 outs vois sezz \"hello\"", "DefaultVoice"},
        {"vois \"a\"", "error 7", failed},
    });
}

TEST_F(SoundCommandTest, SetTheVolumeOfEverything) {
    CheckScripts({
        {"volm 0 -3000 outv volm 0 volm 0 50 outv volm 0", "-30000"},
        {"volm 1 -5000 outv volm 1 volm 1 -9999 outv volm 1 volm 1 -10000 outv volm 1",
         "-5000-9000-10000"},
        {"volm 2 0 outv volm 2 outv volm 7", "00"},
        {"outv mute 3 0 outv mute 0 1 outv mute 3 0", "213"},
        {"outv game \"engine_mute_options\" outv mute 0 0", "30"},
    });
    EXPECT_FALSE(effects.IsMuted());
    MusicManager music;
    MusicManager::current = &music;
    CheckScripts({{"volm 2 -5000 outv volm 2", "-5000"}});
    // Halfway between -10000 and 0 becomes half of the full volume.
    EXPECT_EQ(0.5f, music.volume);
    MusicManager::current = nullptr;

    // In this dialect volm takes the volume first, so volm 20 0 gives number 0 the volume 20.
    thisGame.dialect = Dialect::Village;
    CheckScripts(
        {{"volm 20 0 outv volm 0 outv game \"engine_mute\" volm 0 0 outv game "
          "\"engine_mute\" volm -100 1 outv volm 1 outv volm 0",
          "|20|0|1|-100|0"}});
    EXPECT_EQ(89, MidiMusic::GetVolume());
    // MidiMusic keeps these settings in static state beyond the test, so they are put back.
    MidiMusic::SetMuted(false);
    MidiMusic::SetVolume(100);
}

// Music set with mmsc at 10 10 is also read at 900 400. mmsc accepts 2000 2000 as well, where rmsc
// gives error 38.
TEST_F(SoundCommandTest, ChooseTheMusicOfPlaces) {
    CheckScripts({
        {"mmsc 10 10 \"Meadow\" outs mmsc 900 400 outs rmsc 10 10", "Meadow"},
        {"rmsc 10 10 \"Cave\" outs rmsc 10 10 rclr 10 10 outs rmsc 10 10", "Cavenone"},
        {"mclr 10 10 outs mmsc 10 10 mmsc 2000 2000 \"x\" outs mmsc 2000 2000", "none"},
        {"rmsc 2000 2000 \"x\"", "error 38", failed},
        {"mmsc 5000 10 \"x\"", "error 38", failed},
        {"_cd_ play 1 5 _cd_ paws 1 _cd_ init outv _cd_ frql", "0"},
    });
}

TEST_F(SoundCommandTest, MusicFollowsTheWorld) {
    game.Write("Sounds/music.mng", MakeMungeFile("Track(Meadow) { } Track(Cave) { }", {}));
    MusicManager music;
    MusicManager::current = &music;
    ASSERT_TRUE(music.LoadScrambled());
    music.Enable();
    const auto choose = [&] {
        world.UpdateMusic(false);
        music.Update(0);
        return music.GetCurrentTrackName();
    };
    CheckScripts({{"mmsc 10 10 \"Meadow\"", ""}});
    EXPECT_EQ("Meadow", choose());
    CheckScripts({{"strk 2 \"Cave\"", ""}});
    // The 2 of strk lasts for two choices; the third goes back to the music of the place.
    EXPECT_EQ("Cave", choose());
    EXPECT_EQ("Cave", choose());
    EXPECT_EQ("Meadow", choose());
    MusicManager::current = nullptr;
}
