#include "script/agent_command_test.h"

#include <sstream>

#include "agents/agent_copy.h"
#include "app/app.h"
#include "display/entity_image.h"
#include "display/input_event_queue.h"
#include "display/main_camera.h"
#include "foundation/random.h"
#include "images/tint_manager.h"

namespace {

TEST_F(AgentCommandTest, MakeAgents) {
    CheckScripts({
        {"new: simp 2 7 1 \"ball\" 4 2 100 outv fmly outv gnus outv spcs outv plne outv wdth outv "
         "hght outv abba outv pose",
         "|2|7|1|100|40|20|2|0"},
        {"new: simp 2 7 2 \"ball\" 1 0 1 new: simp 2 7 1 \"ball\" 1 0 1 outv spcs outv totl 2 7 0",
         "13"},
        {"new: simp 2 7 1 \"ball\" -1 3 1 pose 8 outv pose pupt 8 5 6 outv pupt 8 1", "85"},
        {"new: simp 2 9 9 \"missing\" 1 0 1", "AgentManager::CreateSimpleAgent", failed},
        {"outv totl 2 9 9 doif targ eq null outs \"none\" endi", "0none"},
    });
}

TEST_F(AgentCommandTest, ConstructorsRunAtOnce) {
    InstallScript({2, 7, 0, 10}, "setv ov00 11");
    CheckScripts(
        {{"new: simp 2 7 1 \"ball\" 1 0 1 outv ov00 new: simp 2 8 1 \"ball\" 1 0 1 outv "
          "ov00",
          "|11|0"}});
}

// The checked build stops where numbers overflow.
TEST_F(AgentCommandTest, TakeAnyNumbers) {
    game.Write("Backgrounds/far.blk", MakeBLK(Drawing(128, 128)));
    CheckScripts({
        {"outv keyd -2147483648 outv keyd -1", "00"},
        {ball + "mvto 2147483647.0 500 outv ontv targ 0 mvto -2147483648.0 -2147483648.0 outv ontv "
                "targ 0",
         "00"},
        {ball + "attr 1024 rotn 1000000.0 -2147483648.0 spin 0.4", ""},
        {"outv addm 2147483000 100 600 600 \"\" meta 1 -1 -1 0", "1"},
        {"outv addm 2147483647 100 600 600 \"far\" meta 2 -1 -1 0", "2"},
        {"doif limb 0 -2147483648 1 1 1 = limb 0 0 1 1 1 outs \"same\" endi", "same"},
    });
    Tick();
}

TEST_F(AgentCommandTest, PlaceAgents) {
    CheckScripts({
        {ball + "outv posl outv post outv posx outv posy outv posr outv posb",
         "100.000000100.000000120.000000110.000000140.000000120.000000"},
        {ball + "attr 64 mvto 980 100", "error 24", failed},
        {ball + "attr 64 mvby 900 0", "error 24", failed},
        {ball + "attr 64 outv tmvt 960 100 outv tmvt 970 100 outv tmvb 0 380 outv tmvb 0 390",
         "1010"},
        {ball + "mvto 5000 5000 attr 64", "error 24", failed},
        {ball + "mvto 5000 5000 mvsf 990 200 outv posr", "1000.000000"},
        {ball + "mvsf 3000 3000", "error 114", failed},
        {ball + "attr 32 mvsf 100 100", "error 113", failed},
        {ball + "mvby 10 -5.5 outv posl outv post", "110.00000094.500000"},
        {ball + "perm 0 outv perm perm 250 outv perm", "|1|100"},
        {ball + "mvto 5000 100 attr 64", "error 24", failed},
        {"mvto 1 1", "error 7", failed},
        {ball + "outs core core 10 0 5 -5 outs core outv tcor 0 1000 0 10 outs core",
         "0 0 0 00 10 -5 500 10 -5 5"},
        {"perm 5", "error 7", failed},
    });
}

TEST_F(AgentCommandTest, PlaceFloatingAgents) {
    CheckScripts({
        {ball + "attr 32 flto 10 20 outv fltx outv flty outv movs", "10.00000020.0000002"},
        {ball + "seta va00 targ " + ball +
             "attr 32 frel va00 flto 5 5 outv posl targ va00 mvby 50 0 doif frel eq null outs \" "
             "none\" endi",
         "105.000000 none"},
        {"setv va00 0 " + ball + "attr 32 frel targ frel null outv movs", "2"},
    });
}

// Those that follow the mouse in front of the world scale with it, once they stand at a place in
// it.
TEST_F(AgentCommandTest, FloatOnTheLayerThatTheirScriptsLeaveThemFor) {
    const struct {
        const char* script;
        ScreenLayer layer;
    } rows[] = {{"attr 32 imsk 4 mvto 100 100", ScreenLayer::ScaledScreen},
                {"frel null", ScreenLayer::Screen},
                {"mvto 100 100", ScreenLayer::ScaledScreen},
                {"plne -5", ScreenLayer::Screen},
                {"plne 5", ScreenLayer::ScaledScreen},
                {"imsk 0", ScreenLayer::Screen}};
    MainCamera::Instance().disabled = false;
    CheckScripts({{ball, ""}});
    for (const auto& row : rows) {
        CheckScripts({{std::string("rtar 2 7 1 ") + row.script, ""}});
        App::UpdateApp();
        EXPECT_EQ(row.layer, FindBalls()[0].GetAgentReference().screenLayer) << row.script;
    }
}

TEST_F(AgentCommandTest, WrapPlaces) {
    game.Write("Backgrounds/wide.blk", MakeBLK(Drawing(1024, 128)));
    CheckScripts({
        {"outv addm 0 1000 1000 600 \"wide\" outv addr 1 0 1000 1000 1000 1100 1100 wrap 1 1",
         "11"},
        {ball + "mvto 980 1020 mvby 30 0 outv posx mvto 990 1020 outv posx", "30.00000010.000000"},
        {ball + "mvto 970 1020 seta va00 targ " + ball +
             "mvto -10 1020 outv relx va00 targ outv disq va00 outv rely va00 targ",
         "20.000000400.0000000.000000"},
    });
}

TEST_F(AgentCommandTest, PoseAndAnimate) {
    CheckScripts({
        {ball + "pose 3 outv pose base 4 outv base outv pose pose 7 outv pose", "34-17"},
        {ball + "pose 12", "error 106", failed},
        {ball + "base 12", "error 105", failed},
        {ball + "anim [1 2 12]", "error 107", failed},
        {ball + "anms \"\"", "error 66", failed},
        {ball + "anms \"1 x\"", "error 66", failed},
        {ball + "anms \"1 256\"", "error 67", failed},
        {ball + "anms \"1 99\"", "error 109", failed},
        {ball + "anmr 0 255 0", "Animation range pose 255 is out of range", failed},
        {ball + "anmr 0 99 1", "Animation range has too many frames - the maximum is 100", failed},
        {ball + "anmr 0 12 0", "error 107", failed},
        {ball + "part 3 frat 0", "error 108", failed},
        {ball + "frat 256", "error 108", failed},
        {ball + "anim [1 2 3] over", "error 6", failed},
        {ball + "over outs \"over\"", "over"},
        {"over", "error 7", failed},
    });
    const struct {
        const char* command;
        std::vector<std::uint8_t> frames;
    } rows[] = {{"anim [3 4 5 255]", {3, 4, 5, 255}},
                {"anms \"3 4 5 255\"", {3, 4, 5, 255}},
                {"anmr 5 2 1", {5, 4, 3, 2, 255}},
                {"anmr 2 4 0", {2, 3, 4}}};
    for (const auto& row : rows) {
        CheckScripts({{ball + row.command, ""}});
        const auto frames = FindBalls().back().GetAgentReference().GetMainImage()->GetAnimation();
        EXPECT_EQ(row.frames, std::vector<std::uint8_t>(frames.begin(), frames.end()))
            << row.command;
    }
}

TEST_F(AgentCommandTest, OverWaitsForTheAnimation) {
    InstallScript({2, 7, 1, 1}, "anim [1 2 3] over setv ov00 pose");
    CheckScripts({{ball + "mesg writ targ 0", ""}});
    Tick(2);
    CheckScripts({{"rtar 2 7 1 outv ov00", "0"}});
    Tick(5);
    CheckScripts({{"rtar 2 7 1 outv ov00", "3"}});
}

TEST_F(AgentCommandTest, SetPhysics) {
    CheckScripts({
        {ball + "velo 2.5 -3.5 outv velx outv vely outv fvlx outv fvly", "2-42.500000-3.500000"},
        {ball + "setv velx 7 outv fvlx", "7.000000"},
        {ball + "velo 2.5 0 doif velx = 2 and velx <> 2.5 outs \"whole\" endi", "whole"},
        {ball + "fric 30 elas 200 aero -50 outv fric outv elas outv aero", "|30|200|-50"},
        {ball + "accg 1.5 outv accg outv fall outv wall outv movs", "1.5000001-10"},
        {ball + "rnge 1", "error 103", failed},
        {ball + "rnge 46000", "error 103", failed},
        {ball + "rnge 1.5 outv rnge", "1.500000"},
        {ball + "doif obst left gt 99.0 and obst left lt 101.0 and obst down lt 382.0 and obst "
                "rght gt 1000000.0 outs \"near\" endi",
         "near"},
        {ball + "setv avar targ 5 8 outv ov05", "8"},
        {ball + "setv avar targ 100 8", "error 103", failed},
        {"outv avar null 500", "error 9", failed},
    });
    const std::vector<AgentHandle> found = FindBalls();
    Agent& agent = found.front().GetAgentReference();
    agent.ComeToRest();
    CheckScripts({{"targ agnt " + std::to_string(agent.GetUniqueId()) +
                       " accg 0.5 outv fall attr 128 outv fall",
                   "01"}});
    agent.ComeToRest();
    CheckScripts({{"targ agnt " + std::to_string(agent.GetUniqueId()) +
                       " accg 0 outv fall velo 0 0 outv fall",
                   "01"}});
}

TEST_F(AgentCommandTest, TurnAgents) {
    CheckScripts({
        {ball + "avel -0.25 outv avel spin 1.25 outv spin varc 0.5 outv varc",
         "0.7500000.2500000.500000"},
        {ball + "velo 3 0 spin 0.25 doif fvel gt 2.999 and svel lt 0.001 and svel gt -0.001 outs "
                "\"east\" endi",
         "east"},
        {ball + "admp 2 fdmp -1 sdmp 0.5 outv admp outv fdmp outv sdmp",
         "1.0000000.0000000.500000"},
        {ball + "outv angl 120 50 outv angl 500 110 outv angl 120 300 outv angl 120 110",
         "0.0000000.2500000.5000000.000000"},
        {ball + "outv vecx 0.25 outv vecy 0 avel 30000000 spin 99999999999999.0 outv vecy 0",
         "1.000000-1.000000-1.000000"},
        {"outv vecx 0.25", "error 7", failed},
    });
    // It goes where it looks, and its pictures turn.
    CheckScripts({{ball + "attr 1024 rotn 3 4 spin 0.25 fvel 10", ""}});
    Tick();
    CheckScripts(
        {{"targ pcls ncls null 2 7 1 2 7 1 outv posl outv base outv pose", "|110.000000|3|0"}});
    // Who only bumps into others keeps the base that he was given.
    CheckScripts({{ball + "attr 2048 base 5", ""}});
    Tick();
    CheckScripts({{"targ pcls ncls null 2 7 1 2 7 1 outv base", "5"}});
}

// Those that turn or bump have speeds of their own, which follow a new velocity.
TEST_F(AgentCommandTest, AllAgentsTakeAVelocity) {
    const struct {
        const char* script;
        float way;
    } rows[] = {
        {"attr 2048 velo 5 0", 10},
        {"velo 5 0 attr 1024", 10},
        {"attr 3072 velo 5 0 setv velx -4", -8},
        {"attr 2048 velo 5 0 spin 0.25 fvel 7", 14},
        {"fvel 3 attr 1024 spin 0.5 fvel 0 svel -6", -12},
    };
    for (const auto& row : rows) {
        CheckScripts({{ball + row.script, ""}});
        Tick(2);
        const AgentHandle agent = FindBalls()[0];
        EXPECT_NEAR(100 + row.way, agent.GetAgentReference().GetPosition().x, 1e-3) << row.script;
        AgentManager::Instance().KillAgent(agent);
    }
}

TEST_F(AgentCommandTest, TheHandThrowsWhatDoesNotDriveItself) {
    PointerAgent& hand = PointerAgentHandle.GetPointerAgentReference();
    inputEventQueue.SetMousePosition({});
    for (int tick = 0; tick < 3; ++tick)  // it has been there for a while
        inputEventQueue.EndTick();
    for (const auto& [script, speed] :
         {std::pair{"attr 2114", 10.0f}, {"attr 1090 spin 0.25 fvel 3", 3.0f}}) {
        CheckScripts({{ball + script, ""}});
        const AgentHandle toy = FindBalls()[0];
        hand.followsMouse = false;
        hand.MoveTo({300, 200});
        hand.PickUp(toy);
        Tick();
        inputEventQueue.SetMousePosition({30, 0});
        hand.Drop(toy);
        inputEventQueue.SetMousePosition({});
        Tick();
        EXPECT_NEAR(speed, toy.GetAgentReference().GetVelocity().x, 1e-3) << script;
        AgentManager::Instance().KillAgent(toy);
    }
}

TEST_F(AgentCommandTest, SetAttributes) {
    CheckScripts({
        {ball + "attr 199 outv attr bhvr 32 outv bhvr imsk 4 outv imsk tick 7 outv tick",
         "|199|32|4|7"},
        {ball + "bhvr 33", "error 115", failed},
        {ball + "clik -1 -1 -1 outv clac outv clik 0", "-1-2"},
        {ball + "clik 1 -1 3 outv clac outv clik 0 outv clik 2 outv clik 3", "-21-13"},
        {ball + "clac -2 outv clik 0 outv clik 1", "-1-2"},
        {ball + "outv clik 4", "error 89", failed},
        {"outv clik 4", "error 7", failed},
        {ball + "pupt -1 10 20 outv pupt 11 1 outv pupt 3 2 pupt 3 -1 -1 outv pupt 3 1",
         "|10|20|0"},
        {ball + "pupt 12 1 1", "error 65", failed},
        // What the hand carries goes with its size on the screen.
        {"uisc 2 targ pntr pupt 0 5 10 outv pupt 0 1 outv pupt 0 2 uisc 1", "1020"},
        {ball + "puhl 2 7 8 outv puhl 2 1 outv puhl 0 1 outv puhl -1 2", "|7|20|5"},
        // The points belong to images, wherever the base is.
        {ball + "puhl 3 7 8 pupt 3 5 6 base 2 pose 1 outv puhl -1 1 outv pupt -1 1", "75"},
        {ball + "plne 77 outv plne", "77"},
        {ball + "setv va00 unid doif agnt va00 eq targ outs \"same\" endi kill targ doif agnt va00 "
                "eq null outs \"gone\" endi",
         "samegone"},
    });
}

TEST_F(AgentCommandTest, FindAgents) {
    CheckScripts({
        {"rtar 5 5 5 doif targ eq null outs \"none\" endi", "none"},
        {"star 0 0 0", "error 8", failed},
        {"ttar 0 0 0", "error 8", failed},
        {ball + "setv ov00 1 " + ball + "setv ov00 2 " + ball + "setv ov00 3 outv totl 2 7 1", "3"},
        {"targ ncls null 2 7 1 outv ov00 targ ncls targ 2 7 1 outv ov00 targ ncls targ 2 7 1 outv "
         "ov00 targ ncls targ 2 7 1 outv ov00",
         "1231"},
        {"targ pcls pntr 2 7 1 outv ov00 targ pcls targ 2 7 1 outv ov00", "13"},
        {"setv va00 1 reps 2 new: simp 2 7 5 \"ball\" 1 0 0 setv ov00 va00 addv va00 1 "
         "new: simp 2 8 5 \"ball\" 1 0 0 setv ov00 va00 addv va00 1 repe targ null "
         "reps 5 targ ncls targ 2 0 5 outv ov00 repe",
         "43214"},
        {"doif ncls null 9 9 9 eq null outs \"none\" endi outv mows", "none1"},
        {"targ ncls null 2 7 1 seta va00 targ targ ncls targ 2 7 1 outv touc va00 targ outv touc "
         "null targ mvto 300 100 outv touc va00 targ outv seee va00 targ mvto 900 100 outv seee "
         "va00 targ",
         "10010"},
        {"targ ncls null 2 7 1 doif held eq null and carr eq null and mirl eq null outs \"free\" "
         "endi",
         "free"},
        {"outv relx null targ", "error 9", failed},
        {"outv disq null", "error 7", failed},
    });
}

TEST_F(AgentCommandTest, ReckonWithTheirOwnVariables) {
    CheckScripts({
        {ball + "setv ov00 7 addv ov00 1 mulv ov00 ov00 modv ov00 10 subv ov00 1.5 outv ov00",
         "2.500000"},
        {"setv ov00 1", "error 7", failed},
        {"setv mv00 1", "error 8", failed},
        {"doif 1 eq 1 or ov00 eq 1 outs \"left out\" endi", "left out"},
        {"doif 1 eq 2 or ov00 eq 1 endi", "error 7", failed},
        {ball + "setv ov00 3 sets ov01 \"x\" doif ov00 gt 5 and ov00 lt 9 or ov00 eq 3 outv 1 endi "
                "doif ov00 eq 3 or ov00 eq 3 and ov00 eq 4 outv 2 else outv 3 endi "
                "doif ov00 eq 3 and ov01 eq \"x\" outv 4 endi",
         "134"},
        {ball + "setv ov00 0 loop addv ov00 1 untl ov00 ge 3 and ov00 ne 4 outv ov00", "3"},
    });
}

TEST_F(AgentCommandTest, OwnersLookAround) {
    InstallScript({2, 7, 1, 1},
                  "inst star 2 8 0 setv mv00 spcs star 2 9 0 doif targ eq null setv mv01 1 endi "
                  "ttar 2 8 0 setv mv02 spcs");
    CheckScripts({
        {"new: simp 2 8 3 \"ball\" 1 0 1 mvto 130 110 new: simp 2 9 1 \"ball\" 1 0 1 mvto 900 "
         "100 " +
             ball + "mesg writ targ 0",
         ""},
    });
    Tick(2);
    CheckScripts({{"targ ncls null 2 7 1 outv ov00 outv ov01 outv ov02", "313"}});
}

TEST_F(AgentCommandTest, KeepTheTintOfANewGallery) {
    game.Write("Images/stone.s16", MakeS16({Drawing(16, 8, 0xFF808080)}));
    CheckScripts({{ball, ""}});
    TintManager tint;
    tint.BuildTintTable(10, 20, 30, 40, 50);
    FindBalls().front().GetAgentReference().ApplyTint(&tint, 0, false);
    CheckScripts(
        {{"targ ncls null 2 7 1 galt \"stone\" 0 outs gall outv tint 1 outv tint 5 gall "
          "\"ball\" 0 outv tint 1",
          "stone1050-1"}});
}

TEST_F(AgentCommandTest, NameVariables) {
    CheckScripts({
        {ball + "setv name \"x\" 5 setv name 3 1 outv name \"x\" deln \"x\" deln \"y\" outv name "
                "\"x\"",
         "50"},
        {ball +
             "setv name 1 1 setv name \"a\" 1 setv name 2.5 1 sets va00 \"\" namn va00 outv va00 "
             "namn va00 outv va00 namn va00 outs va00 namn va00 outs va00",
         "12.500000a"},
        {"setv mame 1 1", "error 8", failed},
        {"setv name 1 1", "error 7", failed},
        {"outv type 1 outv type 1.5 outv type \"\" outv type null outv type pntr outv type {}",
         "012-148"},
        {ball + "outv type targ seta va00 targ kill targ outv type va00", "3-1"},
    });
}

TEST_F(AgentCommandTest, ChangeTheLook) {
    game.Write("Images/stone.s16", MakeS16(std::vector(4, Drawing(16, 8, 0xFF808080))));
    game.Write("Images/damaged.s16", "damaged");
    game.Write("Images/sheet.bmp", MakeBMP(Drawing(100, 90, 0xFF808080)));
    const std::string sheet = "new: simp 2 7 1 \"sheet\" 1 0 1 blck 40 40 pose 3 outv pose ";
    CheckScripts({
        {ball + "outv show show 0 outv show show 1 outv show", "101"},
        {ball + "mira 5 outv mira flip 1 outv flip mira 0 outv mira", "110"},
        {ball + "rota -90 outv rota rota 720 outv rota", "|270|0"},
        {ball + "outv rotp 1 rotp 3 4 1 outv rotp 1 outv rotp 2 outv rotp 3 rotp 0 0 0 outv rotp 2",
         "-134-1-1"},
        {ball + "outv tint 1 outv tint 6 outl 1 255 0 0 3 outl 0 0 0 0 0 ucln", "-1-1"},
        {ball + "outv tran 110 110 outv tran 5 5", "01"},
        {"outv ontv null 0", "error 9", failed},
        {ball + "pose 2 gall \"Stone\" 0 outs gall outv pose outv wdth outv hght", "stone2168"},
        {ball + "gall \"nowhere\" 0 outs gall", "ball\nno gallery", failed},
        {ball + "gall \"damaged\" 0 outs gall", "ball\nno gallery", failed},
        {sheet + sheet, "33"},
        {sheet + "tint 9 0 0 0 0 gall \"Sheet\" 0 outv tint 1", "39"},
        {ball + "pose 3 gall \"stone\" 4", "", failed},
        {"targ pcls ncls null 2 7 1 2 7 1 targ twin targ 0 outs gall outv pose", "ball3"},
        {ball + "imge \"../outside\"", "The agent's images can't be saved", failed},
        {ball + "imge \"copy\" gall \"copy\" 0 outs gall outv wdth", "copy40"},
    });
}

TEST_F(AgentCommandTest, PauseStopAndDrop) {
    CheckScripts({
        {ball + "paus 2 outv paus paus 1 outv paus stpt drop", "01"},
        {"paus 1", "error 7", failed},
        {"frel null", "AHE0001", failed},
    });
    CheckScripts({{ball, ""}});
    const std::vector<AgentHandle> found = FindBalls();
    found[0].GetAgentReference().PickUp(found[1]);
    CheckScripts(
        {{"targ ncls null 2 7 1 doif held ne null targ held outv movs targ carr endi drop "
          "doif held eq null outs \" free\" endi",
          "4 free"}});
    // The hand keeps what has no place there, and the next click asks for the same again.
    PointerAgent& hand = PointerAgentHandle.GetPointerAgentReference();
    hand.followsMouse = false;
    hand.MoveTo({2000, 2000});
    hand.PickUp(found[1]);
    CheckScripts({{"targ pntr targ held attr 64 clik 0 1 2 mesg writ targ 5", ""}});
    Tick();
    CheckScripts({{"targ pntr targ held outv clik 0", "3"}});
}

TEST_F(AgentCommandTest, CountUpdatesForTheProfiler) {
    // It rests after the first tick, and a message is no update.
    CheckScripts({{ball + "dbg: cpro", ""}});
    Tick(2);
    CheckScripts({{"enum 2 7 1 mesg writ targ 5 next", ""}});
    Tick(2);
    CheckScripts({{"dbg: spro", ""}});
    Tick(2);
    EXPECT_EQ(FindBalls()[0].GetAgentReference().profileCount, 4);
}

TEST_F(AgentCommandTest, CopyAgents) {
    CheckScripts({
        {ball + "seta va00 targ " + ball +
             "seta ov00 va00 seta ov01 targ setv ov02 9 seta va01 targ targ twin va01 0 doif ov00 "
             "eq va00 and ov01 eq targ and ov02 eq 9 and targ ne va01 outv totl 2 7 1 endi targ "
             "twin va01 1 doif ov00 eq null and ov01 eq targ outv posl endi",
         "|3|100.000000"},
        {"targ twin null 0", "error 9", failed},
        {"tobl va00 null", "error 9", failed},
        {"targ frbl 5", "Value is not a blob", failed},
        {ball +
             "setv ov02 8 setv name \"n\" 3 tobl va00 targ outv type va00 kill targ targ frbl va00 "
             "outv ov02 setv va01 unid targ frbl va00 outv name \"n\" doif va01 ne unid outv totl "
             "2 7 1 endi",
         "9836"},
    });
    // A blob that is damaged, and one that holds something else.
    const std::vector<AgentHandle> found = FindBalls();
    VEXOVar& blob = found[0].GetAgentReference().objectVariables[9];
    std::ostringstream stream;
    VivarionsArchive archive(stream, 66);
    TintManager tint;
    archive.WriteObject(&tint);
    archive.Finish();
    const std::string whole = WriteAgentCopy(found[1], VivarionsArchive::ExportMode::CutOut);
    for (const std::string& bytes : {std::string(), whole.substr(0, whole.size() / 2),
                                     whole.substr(0, whole.size() - 20), stream.str()}) {
        blob.SetBlob(bytes);
        CheckScripts({{"targ ncls null 2 7 1 targ frbl ov09", "Blob data is corrupt", failed},
                      {"outv totl 2 7 1", "6"}});
    }
}

TEST_F(AgentCommandTest, CopyTheHandThatThePlayerKeeps) {
    const std::int32_t id = PointerAgentHandle.GetIdentity()->GetUniqueId();
    const auto isShown = [] {
        return MainCamera::Instance().pointerImage ==
               PointerAgentHandle.GetAgentReference().GetMainImage();
    };
    CheckScripts({{"targ twin pntr 0 tint 1 2 3 4 5", ""}});
    EXPECT_TRUE(isShown());
    SaveAndLoad();
    EXPECT_EQ(id, PointerAgentHandle.GetIdentity()->GetUniqueId());
    CheckScripts({{"enum 2 1 1 doif targ ne pntr kill targ endi next outv totl 2 1 1", "1"}});
    EXPECT_TRUE(isShown());
}

// In a metaroom that wraps, among agents whose pictures reach far beyond them.
TEST_F(AgentCommandTest, TheForemostAtAPointIsFoundAmongMany) {
    game.Write("Backgrounds/wide.blk", MakeBLK(Drawing(1024, 128)));
    const auto make = [](const std::string& kind, const std::string& look) {
        return "new: " + kind + " 2 7 1 \"ball\" 12 0 rand 1 30 " + look +
               " mvto rand 0 999 rand 1000 1500 ";
    };
    CheckScripts({
        {"outv addm 0 1000 1000 600 \"wide\" outv addr 1 0 1000 1000 1000 1600 1600 wrap 1 1",
         "11"},
        {"reps 20 " + make("simp", "") + make("simp", "scle 7.0 1") + make("simp", "rota 90") +
             make("simp", "attr 8192 strc 900 5 1") + make("simp", "attr 32") +
             make("comp", "pat: dull 1 \"ball\" 0 350.0 40.0 1") + "repe",
         ""},
    });
    const AgentManager& manager = AgentManager::Instance();
    int hits = 0;
    for (int i = 0; i < 500; ++i) {
        const Vector2 point{static_cast<float>(RandomGenerator::Below(1000)),
                            static_cast<float>(1000 + RandomGenerator::Below(600))};
        const Agent* foremost = nullptr;
        for (AgentWalk walk; Agent* agent = walk.Next();) {
            if ((!foremost || agent->GetPlane(0) > foremost->GetPlane(0)) &&
                agent->HitTest(point, false)) {
                foremost = agent;
            }
        }
        EXPECT_EQ(foremost, manager.FindTopmostAgentAt(point, nullptr, 0, 0).GetIdentity());
        hits += foremost ? 1 : 0;
    }
    EXPECT_GT(hits, 100);
    EXPECT_LT(hits, 500);
}

TEST_F(AgentCommandTest, AskThePointer) {
    CheckScripts({
        {"outv pure pure 2 outv pure pure 1 outv pure mous 257", "101"},
        {"targ pntr outv type targ", "4"},
        {ball + "attr 8192 plne 200 setv ov00 2 " + ball + "setv ov00 1", ""},
    });
    PointerAgent& pointer = PointerAgentHandle.GetPointerAgentReference();
    EXPECT_EQ(1, pointer.buttonMapping);
    for (const std::string variable : {"game", "zida"}) {
        CheckScripts({{"setv " + variable + " \"engine_decouple_mouse\" 1", ""}});
        pointer.Update();
        EXPECT_FALSE(pointer.followsMouse) << variable;
        CheckScripts({{"setv " + variable + " \"engine_decouple_mouse\" 0", ""}});
        pointer.Update();
        EXPECT_TRUE(pointer.followsMouse) << variable;
    }
    pointer.followsMouse = false;
    pointer.MoveTo({105, 105});
    CheckScripts({{"targ hots outv ov00 targ hotr outv ov00", "12"}});
    AgentManager::Instance().KillAgent(PointerAgentHandle);
    CheckScripts({{"pure 1 mous 1 outv pure doif hots eq null and pntr eq null outs \"none\" endi",
                   "-1none"}});
}

}  // namespace
