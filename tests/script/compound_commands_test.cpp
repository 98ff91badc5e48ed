#include <SDL3/SDL.h>

#include "agents/agent_copy.h"
#include "agents/compound_agent.h"
#include "agents/ui_text.h"
#include "display/input_event_queue.h"
#include "images/gallery.h"
#include "platform/clipboard.h"
#include "script/agent_command_test.h"

namespace {

// Beside "ball" there is a font of characters that are 5 wide and 8 high, without lower case, and a
// panel of 100 by 60 pixels.
class CompoundCommandTest : public AgentCommandTest {
protected:
    CompoundCommandTest() {
        std::vector<Drawing> font;
        for (int c = 32; c < 256; ++c)
            font.emplace_back(5, c >= 'a' && c <= 'z' ? 1 : 8, 0xFFFFFFFF);
        game.Write("Images/font.s16", MakeS16(font));
        game.Write("Images/cursor.s16", MakeS16(std::vector(12, Drawing(3, 8, 0xFF00FFFF))));
        game.Write("Images/panel.s16", MakeS16({Drawing(100, 60, 0xFF402010)}));
        game.Write("Images/large.s16",
                   MakeS16({Drawing(10, 10, 0xFF402010), Drawing(60, 40, 0xFF402010)}));
        game.Write("Images/blnk.s16", MakeS16({Drawing(1, 1)}));
        inputEventQueue.EndTick();
    }
    ~CompoundCommandTest() override { TranslatedCharTarget::focus = nullptr; }

    void Click(Vector2 place) {
        inputEventQueue.SetMousePosition(place -
                                         Vector2{2, 2});  // of the hand; this is its hotspot
        inputEventQueue.Add({.kind = InputEventQueue::buttonDown, .button = InputEventQueue::left});
        Tick();
        inputEventQueue.EndTick();
    }

    static void Type(const std::string& text) {
        ASSERT_NE(nullptr, TranslatedCharTarget::focus);
        for (const char c : text)
            TranslatedCharTarget::focus->HandleChar(static_cast<unsigned char>(c));
    }
    static void Press(std::int32_t key, bool withCtrl = false) {
        TranslatedCharTarget::focus->HandleKeyDown(
            {.kind = InputEventQueue::keyDown, .x = key, .withCtrl = withCtrl});
    }
};

const std::string panel = "new: comp 2 7 1 \"panel\" 1 0 100 mvto 100 100 ";
const std::string text = panel + "pat: text 1 \"panel\" 0 0 0 1 7 \"font\" part 1 ";

}  // namespace

TEST_F(CompoundCommandTest, MakeParts) {
    const std::string two = panel + "pat: dull 2 \"ball\" 3 10 20 5 ";
    CheckScripts({
        {two + "outv pnxt -1 outv pnxt 0 outv pnxt 2 outv part 1 outv part 2", "02-101"},
        {two + "part 2 outv plne outv wdth outv abba pose 4 outv pose", "|5|100|3|4"},
        {two + "pat: dull 2 \"ball\" 0 0 0 0", "error 118", failed},
        {panel + "pat: dull 10001 \"ball\" 0 0 0 0", "error 118", failed},
        {two + "pat: kill 2 pat: kill 0 pat: kill 77 outv part 2 outv part 0 outv pnxt 0", "01-1"},
        {two + "mira 1 pat: mira 2 1 outv pat: mira 2 outv pat: flip 2", "10"},
        {two + "pat: mira 1 1", "error 20", failed},
        {ball + "pat: dull 1 \"ball\" 0 0 0 0", "error 10", failed},
        {ball + "outv pnxt -1 outv pnxt 0 outv pnxt 7", "0-10"},
        {"new: comp 2 9 9 \"missing\" 1 0 1", "AgentManager::CreateCompoundAgent", failed},
        {panel + "pat: char 1 pat: cmra 2 \"panel\" 0 5 5 1 40 30 40 30 scam targ 2 outv part 2 "
                 "scam targ 1 scam null 0",
         "1"},
        {panel + "scam targ 4", "error 20", failed},
        {panel + "pat: move 0 5 5 pat: move 9 1 1 outv posl", "100.000000"},
    });
}

TEST_F(CompoundCommandTest, ShowTexts) {
    CheckScripts({
        {text + "ptxt \"A <TINT> <tint 255 0 0>B<tint> C<\" outs ptxt", "A <TINT> B C<"},
        {text + "outv npgs ptxt \"A\\nB\\nC\\nD\\nE\\nF\\nG\" outv npgs outv page page 1 outv page "
                "page 9 outv page",
         "12011"},
        {text + "frmt 0 0 0 0 0 0 0 ptxt \"A\\nB\\nC\\nD\\nE\\nF\" outv npgs", "1"},
        {panel + "outs ptxt ptxt \"A\"", "error 79", failed},
        {panel + "fcus", "error 80", failed},
        {panel + "part 3 outs ptxt", "error 20", failed},
        {panel + "pat: txtc 1 \"panel\" 0 0 0 1 0 \"font\" 1 1 256 0 0 1", "error 103", failed},
        {panel + "pat: fxdc 1 \"panel\" 0 0 0 1 \"font\" 1 1 255 0 9 1 part 1 ptxt \"BOLD\" outs "
                 "ptxt",
         "BOLD"},
        // A font without letters. The text is there all the same.
        {panel + "pat: text 1 \"panel\" 0 0 0 1 0 \"ball\" part 1 ptxt \"A\" fcus outs ptxt", "A"},
        {panel + "pat: fixd 1 \"panel\" 0 0 0 1 \"nofont\"", "SharedGallery::DoCreateGallery",
         failed},
    });
}

TEST_F(CompoundCommandTest, PlayersWriteTexts) {
    CheckScripts({{text + "ptxt \"AC\" fcus", ""}});
    constexpr std::int32_t left = 37, up = 38, right = 39, down = 40, del = 46;
    const auto shown = [] {
        return static_cast<UITextPart*>(FindBalls().back().GetCompoundAgentReference().GetPart(1))
            ->GetText();
    };
    Press(left);
    Type("B");
    EXPECT_EQ("ABC", shown());
    Type("\b\b\b\b");
    EXPECT_EQ("C", shown());
    Type("xD");  // the font has no x
    EXPECT_EQ("DC", shown());
    Press(del);
    EXPECT_EQ("D", shown());
    Type("\r");  // sends message 7
    Type(" EEEE FFFF GGGG HHHH");
    Press(up);
    Press(up);
    Type("1");
    Press(down);
    Type("2");
    Press(right);
    Press(down);
    Press(down);
    Type("3");
    EXPECT_EQ("1D EEEE FFFF 2GGGG HHHH3", shown());
    const std::string before = shown();
    Type(std::string(500, 'Z'));
    EXPECT_LT(shown().size(), 100u);
    CheckScripts({{"targ null fcus", ""}});
    EXPECT_EQ(nullptr, TranslatedCharTarget::focus);
}

// The clipboard holds UTF-8. What is pasted arrives as if it were typed.
TEST_F(CompoundCommandTest, PlayersCopyAndPaste) {
    SDL_InitSubSystem(SDL_INIT_VIDEO);
    CheckScripts({{text + "ptxt \"A\" fcus", ""}});
    Type("\xC9");
    Press('C', true);
    EXPECT_EQ("A\xC3\x89", GetClipboardText());
    SetClipboardText("B\tC\r\n\xC3\x89\xE2\x82\xAC");
    Press('V', true);
    std::string typed;
    for (const InputEventQueue::Event& event : inputEventQueue.GetEvents())
        typed += static_cast<char>(event.x);
    EXPECT_EQ(
        "B    C\n\xC9"
        "EUR",
        typed);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

TEST_F(CompoundCommandTest, ClicksGoToThePartBelow) {
    InstallScript({2, 7, 1, 55}, "setv ov01 _p1_ addv ov02 1");
    InstallScript({2, 7, 1, 1}, "setv ov03 1");
    InstallScript({2, 7, 1, 7}, "setv ov04 1");
    CheckScripts({{text + "attr 4 clac 0 pat: butt 3 \"ball\" 0 3 50 40 2 [1 2 255] 55 0 "
                          "pat: butt 4 \"ball\" 0 3 50 20 2 [] 56 0",
                   ""}});
    const AgentHandle handle = FindBalls().back();
    const CompoundAgent& agent = handle.GetCompoundAgentReference();
    const auto variable = [&agent](std::size_t i) { return agent.objectVariables[i].GetInteger(); };
    Click({160, 145});
    Tick(2);
    EXPECT_EQ(3, variable(1));
    EXPECT_EQ(0, variable(3));  // the agent itself isn't activated
    EXPECT_EQ(1, agent.GetPose(3));
    EXPECT_EQ(0, agent.GetPose(4));
    CheckScripts({{"outv hotp outv hota null", "3-1"}});

    CheckScripts({{"part 3 rtar 2 7 1 part 3 anim [0]", ""}});
    Click({110, 110});
    Tick(2);
    EXPECT_EQ(0, agent.GetPose(3));
    ASSERT_NE(nullptr, TranslatedCharTarget::focus);
    Type("\r");
    Tick();
    EXPECT_EQ(1, variable(4));
    EXPECT_EQ(1, variable(2));
}

TEST_F(CompoundCommandTest, AButtonThatWasSavedUnderTheHandKnowsWhenThatHasGone) {
    CheckScripts({{panel + "pat: butt 1 \"ball\" 0 3 0 0 2 [1] 55 0 part 1 anim [1 2]", ""}});
    inputEventQueue.SetMousePosition({110, 105});
    Tick(4);
    EXPECT_EQ(1, FindBalls().back().GetAgentReference().GetPose(1));
    SaveAndLoad();
    inputEventQueue.SetMousePosition({600, 300});
    Tick(4);
    EXPECT_EQ(2, FindBalls().back().GetAgentReference().GetPose(1));
}

TEST_F(CompoundCommandTest, AButtonThatWasSavedAwayFromTheHandStaysAsItWas) {
    struct Case {
        std::string hover, animation, then;
        std::int32_t pose;
    };
    for (const auto& [hover, animation, then, pose] : {Case{"[0]", "[0 1 2]", "", 2},
                                                       {"[0 1]", "[0 1]", "", 1},
                                                       {"[1]", "[1 2 255]", "pose 0", 0}}) {
        CheckScripts(
            {{panel + "pat: butt 1 \"ball\" 0 3 0 0 2 " + hover + " 55 0 part 1 anim " + animation,
              ""}});
        Tick(3);
        CheckScripts({{"rtar 2 7 1 part 1 " + then, ""}});
        SaveAndLoad();
        Tick(2);
        EXPECT_EQ(pose, FindBalls().back().GetAgentReference().GetPose(1)) << hover;
        CheckScripts({{"enum 2 7 1 kill targ next", ""}});
    }
}

TEST_F(CompoundCommandTest, TheFocusEndsWithItsPart) {
    for (const char* end : {"pat: kill 1", "kill targ"}) {
        CheckScripts({{text + "fcus", ""}});
        EXPECT_NE(nullptr, TranslatedCharTarget::focus);
        CheckScripts({{std::string("rtar 2 7 1 ") + end, ""}});
        EXPECT_EQ(nullptr, TranslatedCharTarget::focus) << end;
        Tick();
        CheckScripts({{"enum 2 7 1 kill targ next", ""}});
    }
}

TEST_F(CompoundCommandTest, ACopyDoesNotTakeTheKeyboard) {
    CheckScripts({{text + "fcus", ""}});
    const TranslatedCharTarget* const written = TranslatedCharTarget::focus;
    CheckScripts({{"rtar 2 7 1 seta va00 twin targ 0", ""}});
    EXPECT_EQ(written, TranslatedCharTarget::focus);
}

// As far out as a number goes, and a little further.
TEST_F(CompoundCommandTest, PartsMayBeAnywhere) {
    CheckScripts({{text + "fcus pat: move 1 2147483646 5 pat: move 1 -2147483648 -2147483648 "
                          "pat: cmra 2 \"panel\" 0 2147483646 2147483646 1 40 30 40 30 "
                          "pat: cmra 3 \"\" 0 -2147483648 5 1 40 30 40 30 "
                          "pat: move 2 5 5 pat: move 3 2147483646 2147483646 outv posl",
                   "100.000000"}});
}

TEST_F(CompoundCommandTest, DrawGraphs) {
    const std::string graph = panel + "pat: grph 1 \"panel\" 0 0 0 1 10 part 1 ";
    CheckScripts({
        {graph + "grpl 255 0 0 0 100 grpl 0 255 0 5 5 grpv 0 50 grpv 1 5 grpv 0 100 grpv 1 7 grpv "
                 "2 1 grpv -1 1",
         ""},
        {panel + "pat: grph 1 \"panel\" 0 0 0 1 0 part 1 grpl 1 2 3 0 1 grpv 0 1 grpv 0 2", ""},
        {panel + "grpl 1 2 3 0 1", "error 88", failed},
    });
    const AgentHandle handle = FindBalls().front();
    const CompoundAgent& agent = handle.GetCompoundAgentReference();
    int green = 0;
    const_cast<CompoundPart*>(agent.GetPart(1))->ChangeImages([&](EntityImage& image) {
        Bitmap& canvas = *image.GetGallery()->GetBitmap(0);
        if (!image.GetSprite().privateGallery) return;
        for (int x = 0; x < canvas.width; ++x) {
            for (int y = 0; y < canvas.height; ++y)
                green += !canvas.IsTransparentAt(x, y);
        }
    });
    EXPECT_GT(green, 10);  // from the last but one of ten places to the last
    EXPECT_LT(green, 50);
}

TEST_F(CompoundCommandTest, HideAllPictures) {
    CheckScripts(
        {{panel + "pat: cmra 1 \"panel\" 0 5 5 1 40 30 40 30 pat: fixd 2 \"panel\" 0 0 0 1 "
                  "\"font\" show 0 outv show",
          "0"}});
    const AgentHandle handle = FindBalls().back();
    const CompoundAgent& agent = handle.GetCompoundAgentReference();
    const auto countShown = [&agent] {
        int shown = 0;
        for (int part = 0; part < 3; ++part) {
            agent.GetPart(part)->ChangeImages(
                [&shown](EntityImage& image) { shown += image.IsInMainCamera(); });
        }
        return shown;
    };
    EXPECT_EQ(0, countShown());
    CheckScripts({{"rtar 2 7 1 show 1 outv show", "1"}});
    EXPECT_EQ(5, countShown());
}

// A metaroom without a height has no picture. That is no reason to lose the world.
TEST_F(CompoundCommandTest, CamerasThatSeeNothingOutliveALoad) {
    game.Write("Backgrounds/far.blk", MakeBLK(Drawing(128, 128)));
    CheckScripts({{panel + "pat: cmra 1 \"panel\" 0 5 5 1 40 30 40 30 "
                           "setv game \"nowhere\" addm 2000 2000 1000 0 \"far\" "
                           "setv game \"somewhere\" addm 2000 3000 128 128 \"far\" "
                           "scam targ 1 meta game \"nowhere\" 2000 2000 0",
                   ""}});
    SaveAndLoad();
    MainCamera::Instance().Render(0, false, true);
    CheckScripts({{"rtar 2 7 1 scam targ 1 outv wndh meta game \"somewhere\" 2000 3000 0 outv wndh",
                   "-130"}});
    MainCamera::Instance().Render(0, false, true);
}

// Old worlds of one dialect hold only the file of the pictures that texts and graphs are drawn
// into.
TEST_F(CompoundCommandTest, AreDrawnAgainAfterALoad) {
    thisGame.dialect = Dialect::DirectDisplay;
    for (const char* part :
         {"pat: fixd 1 \"large\" 1 0 0 1 \"font\" part 1 ptxt \"ABC\"",
          "pat: grph 1 \"large\" 1 0 0 1 9 part 1 grpl 0 255 0 0 9 grpv 0 5 grpv 0 5"}) {
        CheckScripts({{panel + part, ""}});
        std::vector<std::string> drawings;
        for (const int version : {VivarionsArchive::currentVersion, 41}) {
            const AgentHandle agent = ReadAgentCopy(
                WriteAgentCopy(FindBalls().back(), VivarionsArchive::ExportMode::CutOut, version),
                VivarionsArchive::ExportMode::CutOut);
            std::string& drawing = drawings.emplace_back();
            agent.GetCompoundAgentReference().GetPart(1)->ChangeImages([&](EntityImage& image) {
                if (!image.GetSprite().privateGallery) return;
                Bitmap& canvas = *image.GetGallery()->GetBitmap(0);
                for (int y = 0; y < canvas.height; ++y) {
                    for (int x = 0; x < canvas.width; ++x)
                        drawing += canvas.IsTransparentAt(x, y) ? '.' : 'x';
                    drawing += '\n';
                }
            });
            AgentManager::Instance().KillAgent(agent);
        }
        EXPECT_NE(std::string::npos, drawings[0].find('x'));
        EXPECT_EQ(drawings[0], drawings[1]);
    }
}

// All kinds of parts, in the middle of an edit, and a copy that goes on with it.
TEST_F(CompoundCommandTest, GoOnAfterALoad) {
    CheckScripts({{text + "frmt 1 2 3 4 5 6 8 ptxt \"<tint 255 0 0>AB\" fcus "
                          "pat: butt 2 \"ball\" 0 3 0 0 2 [1 255] 55 1 "
                          "pat: grph 3 \"panel\" 0 0 0 1 10 part 3 grpl 9 9 9 0 1 grpv 0 1 "
                          "pat: cmra 5 \"panel\" 0 5 5 1 40 30 40 30 "
                          "pat: fixd 6 \"panel\" 0 0 0 1 \"font\" part 6 ptxt \"FIXED\" "
                          "pat: cmra 7 \"\" 0 5 5 1 40 30 20 15",
                   ""}});
    Type("C");
    const std::string copy =
        WriteAgentCopy(FindBalls().back(), VivarionsArchive::ExportMode::CutOut);
    AgentManager::Instance().KillAgent(FindBalls().back());
    EXPECT_EQ(nullptr, TranslatedCharTarget::focus);
    const AgentHandle read = ReadAgentCopy(copy, VivarionsArchive::ExportMode::CutOut);
    AgentManager::Instance().AddAgent(read);
    Type("D");
    CheckScripts(
        {{"rtar 2 7 1 part 1 outs ptxt part 6 outs ptxt part 3 grpv 0 0.5 scam targ 5 outv "
          "pnxt 3 scam targ 7 outv wndw",
          "ABCDFIXED540"}});
}
