#include <SDL3/SDL_keyboard.h>

#include <sstream>

#include "agents/agent_manager.h"
#include "agents/simple_agent.h"
#include "app/app.h"
#include "display/display_fixture.h"
#include "display/draw_list.h"
#include "display/entity_image.h"
#include "display/remote_camera.h"
#include "display/shader_pack.h"
#include "display/translated_char_target.h"
#include "foundation/archive.h"
#include "foundation/directory_manager.h"
#include "images/shared_gallery.h"
#include "map/map.h"
#include "script/request_table.h"
#include "world/world.h"

namespace {

// Two metarooms, red and blue, and an agent at 300, 200 with a green picture of 20 x 10 pixels. It
// is in the GAME variable "dot".
class DisplayCommandTest : public DisplayTest {
protected:
    void SetUp() override {
        DisplayTest::SetUp();
        DirectoryManager::SetCurrentWorld("Test");
        WriteBackground("red", 16, std::vector<std::uint16_t>(16 * 8, red565));
        WriteBackground("blue", 16, std::vector<std::uint16_t>(16 * 8, blue565));
        WriteBackground("small", 2, std::vector<std::uint16_t>(2 * 2, green565));
        world = std::make_unique<World>();
        CheckScripts({{"mapd 10000 10000 outv addm 0 0 2000 1000 \"red\" outv addm 3000 3000 2000 "
                       "1000 \"blue\" outv addr 0 0 2000 0 0 1000 1000",
                       "010"},
                      {"meta 0 100 100 0", ""}});
        std::string picture;
        for (const std::uint16_t word : {1, 0, 1, 14, 0, 20, 10}) {
            Append(picture, word);
        }
        for (int i = 0; i < 200; ++i) {
            Append(picture, green565);
        }
        folder.Write("Images/dot.s16", picture);
        agent = new SimpleAgent(Classifier(2, 1, 1), AgentManager::Instance().AllocateUniqueId(),
                                FilePath("dot.s16", DirectoryKind::Images), 0, 0, 10, false);
        ASSERT_EQ(agent->constructionError, "");
        AgentManager::Instance().AddAgent(agent);
        agent->MoveTo({300, 200});
        world->GetGameVar("dot").SetAgent(agent);
    }

    void TearDown() override {
        AgentManager::Instance().KillAllAgents();
        MainCamera::Destroy();
        world.reset();
        SharedGallery::DestroyAll();
        DirectoryManager::SetCurrentWorld("");
        DisplayTest::TearDown();
    }

    static void Append(std::string& bytes, std::uint16_t word) {
        bytes.push_back(static_cast<char>(word & 0xFF));
        bytes.push_back(static_cast<char>(word >> 8));
    }

    // The script acts on the agent.
    static std::string OnAgent(const std::string& script) { return "targ game \"dot\" " + script; }

    std::unique_ptr<World> world;
    SimpleAgent* agent = nullptr;
};

}  // namespace

TEST_F(DisplayCommandTest, MoveTheMainCamera) {
    CheckScripts({
        {"outv meta outs \" \" outv wndl outs \" \" outv wndt outs \" \" outv cmrx outs \" \" outv "
         "cmry",
         "0 100 100 500 400"},
        {"cmra 200 300 0 outv wndl outs \" \" outv wndb", "200 900"},
        {"cmrp 1000 500 0 outv cmrx outs \" \" outv cmry", "1000 500"},
        {"cmrp -5 -5 0", "There is no such metaroom", failed},
        // To another metaroom, and back to where it was.
        {"cmra 3500 3200 1 outv meta outs \" \" outv wndl", "1 3500"},
        {"meta 0 -1 -1 0 outv wndl", "600"},
        {"meta 7 0 0 0", "There is no such metaroom", failed},
        {"wzom 3.0 -1 -1 outv wndw outs \" \" outv wndh", "800 600"},
        {"wzom 2.0 -1 -1 outv wzom outs \" \" outv cmrx outs \" \" outv wndw", "2.000000 1000 800"},
        // A view over the seam has no place any more when the seam is closed.
        {"wrap 0 1 cmra 1900 100 0 outv cmrx wrap 0 0 outv cmrx", "|2100|1799"},
        {"uisc 20 outv uisc", "8.000000"},
        {"qorl 2 300 -5 128 outv qorl qorl 3 1 2 3 outv qorl qorl 0 0 0 0 outv qorl", "210"},
        {"bkgd 0 \"blue\" 0", "This background can't be shown in the metaroom", failed},
        {"addb 0 \"small\" bkgd 0 \"small\" 0 cmra 900 300 0 outv wndl", "0"},
        {"addb 0 \"blue\" bkgd 0 \"blue\" 0 outs bkgd 0 cmra 900 300 0 outv wndl", "blue900"},
    });
    EXPECT_EQ(RenderWindow().At(400, 300), blue);
}

TEST_F(DisplayCommandTest, LeaveScrollingAtTheEdgesToThePlayer) {
    playerChoices.windowedEdgeScrolling = true;
    Camera().pointerImage = agent->GetMainImage();
    const auto scrolled = [&](const std::string& script) {
        CheckScripts({{OnAgent(script), ""}});
        const int x = Camera().GetPosition().x;
        Camera().Render(50, true, false);
        return Camera().GetPosition().x - x;
    };
    EXPECT_EQ(scrolled("cmra 200 100 0"), 0);
    EXPECT_EQ(scrolled("mvto 202 200"), -1);
    EXPECT_EQ(scrolled("mvto 300 200"), 0);
    // In the middle of a view that reaches over the seam of the metaroom.
    EXPECT_EQ(scrolled("wrap 0 1 cmra 1900 100 0"), 0);
    Camera().pointerImage = nullptr;
}

// Turned away from the player, it shows what is above.
TEST_F(DisplayCommandTest, ScrollWithTheWheel) {
    inputEventQueue.Add({.kind = InputEventQueue::wheel, .button = 60});
    App::UpdateApp();
    inputEventQueue.EndTick();
    EXPECT_EQ(Camera().GetPosition().y, 40);
}

// Who writes a "d" doesn't want to leave for the east.
TEST_F(DisplayCommandTest, LeaveLettersToTheTextThatIsWritten) {
    struct : TranslatedCharTarget {
        bool AllowsScrollKeys() const override { return allows; }
        bool allows = false;
    } text;
    bool& isHeld = const_cast<bool&>(SDL_GetKeyboardState(nullptr)[SDL_SCANCODE_D]);
    playerChoices.scrollKeys = {'A', 'D', 'W', 'S'};
    Camera().pointerImage = agent->GetMainImage();
    TranslatedCharTarget::focus = &text;
    isHeld = true;
    for (const bool allows : {false, true}) {
        text.allows = allows;
        const int x = Camera().GetPosition().x;
        Camera().Render(50, true, false);
        EXPECT_EQ(Camera().GetPosition().x > x, allows);
    }
    isHeld = false;
    Camera().pointerImage = nullptr;
}

TEST_F(DisplayCommandTest, TellWhatCamerasInsideTheWorldShow) {
    CheckScripts(
        {{"new: comp 1 1 1 \"dot\" 1 0 0 pat: cmra 1 \"\" 0 0 0 0 200 100 200 100 scam targ 1 "
          "cmra 1700 100 0 outv meta outs \" \" outv wndl",
          "0 1700"},
         {"rtar 1 1 1 scam targ 1 wrap 0 1 cmra 1950 100 0 outv meta outs \" \" outv wndl",
          "0 1950"},
         {"rtar 1 1 1 scam targ 1 cmra 3000 3000 0 outv meta outs \" \" outv wndl kill targ",
          "1 3000"}});
}

TEST_F(DisplayCommandTest, AFrameIsInFrontOfWhatItsCameraSees) {
    CheckScripts(
        {{"new: comp 1 1 1 \"dot\" 1 0 10 mvto 300 300 pat: cmra 1 \"dot\" 0 40 0 1 25 10 25 10 "
          "scam targ 1 cmra 3100 3100 0",
          ""}});
    for (const std::string change : {"", "plne 20", "show 0 show 1", "part 1 gall \"dot\" 0",
                                     "seta va00 twin targ 0 kill targ"}) {
        CheckScripts({{"rtar 1 1 1 " + change, ""}});
        EXPECT_EQ(Sketch(RenderWindow(), {238, 205, 267, 206}), "rrggggggggggggggggggggbbbbbrr\n")
            << change;
    }
}

// The button that closes a window may save the world in the same moment.
TEST_F(DisplayCommandTest, AWorldOpensWhoseCamerasWereToGo) {
    CheckScripts({{"new: comp 1 1 1 \"dot\" 1 0 0 pat: cmra 1 \"\" 0 0 0 0 200 100 200 100", ""}});
    AgentManager& manager = AgentManager::Instance();
    manager.GetByClassifier({1, 1, 1}, 0).GetAgentReference().markedForDeath = true;
    std::stringstream saved;
    VivarionsArchive writer(saved, VivarionsArchive::currentVersion);
    ASSERT_TRUE(world->Write(writer));
    writer.Finish();
    world->SetName("Startup");
    VivarionsArchive reader(saved);
    ASSERT_TRUE(world->Read(reader, -1));
    EXPECT_EQ(manager.CountByClassifier({1, 1, 1}), 0u);
    EXPECT_EQ(manager.CountByClassifier({2, 1, 1}), 1u);
    EXPECT_TRUE(Camera().remoteCameras.empty());
}

TEST_F(DisplayCommandTest, TakeNumbersWhoseSumsDoNotFit) {
    CheckScripts(
        {{"new: comp 1 1 1 \"dot\" 1 0 5 pat: cmra 1 \"\" 0 0 0 -2147483648 20 10 20 10 "
          "outv plne kill targ",
          "5"}});
    const std::string numbers = "setv va00 2147483647 setv va01 -2147483648 ";
    for (const char* script :
         {"meta 0 va00 va00 0", "wzom 0.5 va00 va00", "wzom 1.0 va00 5",
          "snap \"far\" va00 va00 99 99 100", "sn32 \"far\" va01 va01 99 99 100",
          "line va01 va01 va00 va00 1 2 3 4 5", "shad 10 va01 va01 1", "shad 10 va00 va00 1",
          "trck targ va00 va01 7 99", "mvto va01 va01 trck targ 10 10 2 0"}) {
        CheckScripts({{numbers + OnAgent(script), ""}});
        Camera().Tick();
        EXPECT_EQ(RenderWindow().width, 800) << script;
    }
}

TEST_F(DisplayCommandTest, DrawLinesThatCompoundAgentsSoonLose) {
    CheckScripts({{OnAgent("line 300 250 320 250 0 255 0 0 0 new: comp 2 1 2 \"dot\" 1 0 10 "
                           "seta game \"parts\" targ line 300 260 320 260 0 255 0 0 0"),
                   ""}});
    EXPECT_EQ(RenderWindow().At(210, 150), green);
    EXPECT_EQ(RenderWindow().At(210, 160), green);
    agent->Update();
    world->GetGameVar("parts").GetAgent().GetAgentReference().Update();
    EXPECT_EQ(RenderWindow().At(210, 150), green);
    EXPECT_EQ(RenderWindow().At(210, 160), red);
}

TEST_F(DisplayCommandTest, PhotographAPlaceAndTheWindow) {
    // x 290 to 330, y 195 to 215: the agent is at 300, 200.
    CheckScripts({
        {"outv snax \"wide\" snap \"wide\" 310 205 10 10 100 sn32 \"shot\" 310 205 10 10 100", "0"},
        // These replace them.
        {"snap \"shot\" 310 205 40 20 100 sn32 \"wide\" 310 205 40 20 0 outv snax \"shot\" "
         "outv snax \"wide\"",
         "11"},
        {"snaw \"window\"", ""},
    });
    EXPECT_TRUE(Camera().remoteCameras.empty());
    for (const char* name : {"shot", "wide"}) {
        const Gallery* gallery = SharedGallery::GetGallery(
            FilePath(std::string(name) + ".s16", DirectoryKind::Images).GetLocation());
        ASSERT_NE(gallery, nullptr);
        Bitmap& photograph = *gallery->GetBitmap(0);
        ASSERT_EQ(photograph.width, 40);
        ASSERT_EQ(photograph.height, 20);
        Picture picture = {std::vector<std::uint32_t>(800), 40, 20};
        ASSERT_TRUE(photograph.GetRGBA(picture.pixels.data()));
        EXPECT_EQ(Sketch(picture, {8, 4, 13, 6}), "rrrrr\nrrggg\n");
        EXPECT_EQ(Sketch(picture, {28, 14, 32, 16}), "ggrr\nrrrr\n");
    }
    // The player's zoom doesn't matter, but there are limits.
    CheckScripts({
        {"wzom 8.0 -1 -1 sn32 \"near\" 310 205 300 200 0", ""},
        {"snap \"huge\" 310 205 16385 20 0", "", failed},
        {"sn32 \"huge\" 310 205 16000 16000 0", "", failed},
    });
    Gallery* near =
        SharedGallery::GetGallery(FilePath("near.s32", DirectoryKind::Images).GetLocation());
    EXPECT_EQ(near->GetBitmap(0)->width, 300);
    EXPECT_EQ(near->GetBitmap(0)->height, 200);
    // It is shown, so it stays.
    CheckScripts({{"outv loft \"shot\"", "1"}});
}

TEST_F(DisplayCommandTest, DrawAgentsInOtherWays) {
    const auto pixel = [this] { return RenderWindow().At(205, 105); };
    EXPECT_EQ(pixel(), green);
    CheckScripts({
        {OnAgent("outv visi 0 mvto 50 50 outv visi 0 mvto 300 200 outv ontv targ 0"), "101"},
        {OnAgent("alph 256 1"), ""},
    });
    EXPECT_EQ(pixel(), red);
    CheckScripts({{OnAgent("alph 0 0 tint 128 128 128 128 128"), ""}});
    EXPECT_EQ(pixel(), green);
    CheckScripts({{OnAgent("tint 255 0 128 128 128"), ""}});
    EXPECT_NE(pixel(), green);
    CheckScripts({{OnAgent("tint -1 -1 -1 0 0"), ""}});
    EXPECT_EQ(pixel(), green);

    CheckScripts({{OnAgent("scle 3 1 outv scle scle 3 0 outv scle"), "3.0000001.000000"},
                  {OnAgent("shad 0 5 20 1"), ""}});
    Picture picture = RenderWindow();
    EXPECT_EQ(picture.At(210, 125), black);
    EXPECT_EQ(picture.At(204, 125), red);
    CheckScripts({{OnAgent("shad 0 0 0 0 line 300 300 310 300 0 0 255 0 0"), ""}});
    EXPECT_EQ(RenderWindow().At(205, 200), blue);
    CheckScripts({{OnAgent("line 0 0 0 0 0 0 0 0 0"), ""}});
    EXPECT_EQ(RenderWindow().At(205, 200), red);
}

TEST_F(DisplayCommandTest, CheckShaders) {
    // One section with code that no engine has to understand here.
    folder.Write(
        "Shaders/glow.qvshad",
        std::string("QVSHADPK\1\0\0\0\1\0\0\0\1\0\0\0\0\0\0\0SPV \x24\0\0\0\4\0\0\0code", 40));
    ShaderPack::FreeAll();
    const std::string list = "setm va00 {1 2.5} ";
    CheckScripts({
        {OnAgent("setv va00 1 shdr \"glow\" va00"), "Value is not a list", failed},
        {OnAgent("shdr \"\" {1 2.5}"), ""},
        {OnAgent(list + "shdr \"nothing\" va00"),
         "Shader 'nothing' not found in the Shaders directory", failed},
        {OnAgent(list + "shdr \"Glow\" va00 outs shdr shdr \"\" va00 outs shdr"), "glow"},
        {list + "shdm 9 \"\" va00", "There is no such metaroom", failed},
        {list + "shdm 1 \"Glow\" va00 outs shdm 1", "glow"},
        {OnAgent(list + "shdf \"a\" va00 shdf \"b\" va00 outs shdf shdf \"\" va00 outs shdf"), "b"},
    });
    ShaderPack::FreeAll();
}
