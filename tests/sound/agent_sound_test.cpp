// What is heard of agents, by their places and the view.

#include "agents/agent_manager.h"
#include "agents/simple_agent.h"
#include "display/display_fixture.h"
#include "images/picture_files.h"
#include "images/shared_gallery.h"
#include "script/request_table.h"
#include "sound/music/music_manager.h"
#include "sound/recorded_sound.h"
#include "sound/sound_manager.h"
#include "world/world.h"

namespace {

// A metaroom of 4000 by 1000 pixels, seen from 1600, 200, and an agent of no size to speak of.
class AgentSoundTest : public DisplayTest {
protected:
    void SetUp() override {
        DisplayTest::SetUp();
        WriteBackground("red", 32, std::vector<std::uint16_t>(32 * 8, red565));
        folder.Write("Images/dot.s16", MakeS16({Drawing(2, 2, 0xFFFFFFFF)}));
        sound = std::make_unique<RecordedSound>(folder);
        effects = std::make_unique<SoundManager>();
        SoundManager::effects = effects.get();
        world = std::make_unique<World>();
        CheckScripts(
            {{"mapd 10000 10000 outv addm 0 0 4000 1000 \"red\" outv addr 0 0 4000 0 0 "
              "1000 1000 meta 0 1600 200 0 new: simp 2 1 1 \"dot\" 1 0 1",
              "00"}});
        std::vector<AgentHandle> found;
        AgentManager::Instance().FindByClassifier({2, 1, 1}, found);
        agent = found.at(0);
    }

    void TearDown() override {
        AgentManager::Instance().KillAllAgents();
        SoundManager::effects = nullptr;
        effects.reset();
        sound.reset();
        MainCamera::Destroy();
        world.reset();
        SharedGallery::DestroyAll();
        DisplayTest::TearDown();
    }

    std::unique_ptr<RecordedSound> sound;
    std::unique_ptr<SoundManager> effects;
    std::unique_ptr<World> world;
    AgentHandle agent;
};

float FromDecibels(float decibels) {
    return std::pow(10.0f, decibels / 20);
}

}  // namespace

TEST_F(AgentSoundTest, GoesByPlaceAndZoom) {
    const struct {
        const char* what;
        float x;
        float zoom;
        float left, right;  // decibels
    } cases[] = {
        {"in the middle", 1999, 1, 0, 0},
        {"at the left edge", 1599, 1, 0, -25},
        {"half a view beyond the right edge", 2800, 1, -25 - 50, -25},
        {"out of hearing", 3300, 1, -200, -200},
        {"in the middle of a larger view", 2099, 0.8f, -12.5f, -12.5f},
    };
    for (const auto& c : cases) {
        Engine().SetZoom(c.zoom);
        Camera().UpdateView(true);
        Agent& heard = agent.GetAgentReference();
        heard.MoveTo({c.x, 499});
        heard.PlaySound("level", true);
        sound->GetLevel();
        const RecordedSound::Frame frame = sound->GetMix().back();
        EXPECT_NEAR(0.25f * FromDecibels(c.left), frame.left, 1e-3) << c.what;
        EXPECT_NEAR(0.25f * FromDecibels(c.right), frame.right, 1e-3) << c.what;
        heard.StopSound(false);
    }
}

// Only what can be seen makes the music uneasy, unless the game doesn't want that.
TEST_F(AgentSoundTest, ThreatensByBeingSeen) {
    MusicManager music;
    MusicManager::current = &music;
    const auto getThreat = [&](const std::string& script) {
        CheckScripts({{"rtar 2 1 1 " + script, ""}});
        world->UpdateMusic(true);
        return music.threatTarget;
    };
    EXPECT_FLOAT_EQ(0.2f, getThreat("thrt 51 mvto 1999 499"));
    EXPECT_EQ(0, getThreat("mvto 3500 499"));
    EXPECT_EQ(0, getThreat("mvto 1999 499 setv game \"engine_music_mood\" 3"));
    EXPECT_FLOAT_EQ(0.2f, getThreat("setv game \"engine_music_mood\" 4"));
    MusicManager::current = nullptr;
}
