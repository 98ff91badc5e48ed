/*
 * Checks that a saved world, loaded in a fresh process, goes on byte for byte like the one that
 * was never unloaded. The first process builds a busy world, runs it, saves it and keeps running;
 * the second loads the save and runs for as many ticks. Memory is not shared between the two, so
 * each leaves its final state as a file in the game folder, and the test compares those files.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "agents/agent_manager.h"
#include "app/app.h"
#include "display/main_camera.h"
#include "foundation/random.h"
#include "images/picture_files.h"
#include "map/map.h"
#include "script/request_table.h"
#include "support/game_folder.h"
#include "support/own_process.h"
#include "support/places.h"
#include "world/world.h"

namespace {

// It holds for 10,000 agents and 1,000 ticks as well, which take 40 seconds.
constexpr int agentCount = 300;
// Timers are set to between 5 and 40 ticks, so even the slowest comes due twice before the save
// and five times after it.
constexpr int ticksBefore = 100, ticksAfter = 200;

// Twenty rooms in a row, in which agents of five kinds walk, fall, bump, carry, smell and write to
// each other. All of them are somewhere in the middle of it at any moment.
constexpr const char* scripts = R"(
scrp 2 1 0 100
    setv ov00 rand 1 1000
    sets ov60 "agent "
    adds ov60 vtos ov00
    setv name "birth" ov00
    loop
        reps rand 1 5
            addv ov01 1
            wait rand 1 4
            gsub think
        repe
        doif rand 0 20 eq 0
            velo rand -15 15 rand -20 5
        endi
    ever
    subr think
        setm ov61 {1 2 {3 "four"}}
        elst va00 va01 ov61
            addv ov02 va01
            wait 1
        next
        call 120 ov01 ov00
    retn
endm
scrp 2 1 0 120
    reps 3
        addv ov03 _p1_
        wait 2
    repe
    inst
    rtar 2 1 rand 1 game "kinds"
    doif targ ne null
        mesg wrt+ targ 1000 ownr ov03 rand 0 30
        seta ov62 targ
    endi
endm
scrp 2 1 0 1000
    addv ov04 1
    seta ov63 _p1_
    addv game "letters" 1
endm
scrp 2 1 0 9
    addv ov05 1
    anim [0 1 2 3 255]
    doif rand 0 9 eq 0
        rtar 2 1 rand 1 game "kinds"
        doif targ ne ownr and targ ne null
            mesg writ targ 4
        endi
    endi
    doif rand 0 40 eq 0
        new: simp 2 1 5 "ball" 12 0 100
        attr 199
        mvto 500 100
        tick 9
        kill ownr
    endi
endm
scrp 2 1 0 6
    addv ov06 1
    addv ov07 _p1_
endm
)";

// The map has to come first, because the agents are then moved to places inside its rooms: x from
// 20 to 19900 of 20000, y from 20 to 800, above the highest floor at 900.
void Build() {
    std::string map = "mapd 30000 2000 setv va00 addm 0 0 20000 1000 \"\" ";
    // Even rooms slope from 900 down to 1000 and odd ones are flat at 900. Room 2 spans 2000 to
    // 3000 with type 2 and ends at 1000, where room 3, of type 0, starts at 900: a step of 100 to
    // bump into.
    for (int i = 0; i < 20; ++i) {
        const std::string left = std::to_string(i * 1000), right = std::to_string(i * 1000 + 1000);
        map += "setv va01 addr va00 " + left + " " + right + " 0 0 900 " +
               (i % 2 ? "900" : "1000") + " rtyp va01 " + std::to_string(i % 3) + " ";
    }
    CheckScripts(
        {{map + "meta va00 -1 -1 0 rate 1 3 0.3 0.1 0.7 rate 0 3 0.3 0.1 0.7 rate 2 5 0.2 0.1 0.9",
          ""}});
    // With 300 agents this gives 15 kinds, about 20 agents to each. The scripts are installed for
    // species 0, which stands for the whole genus, so one set serves them all.
    const std::string kinds = "setv game \"kinds\" " + std::to_string(agentCount / 20);
    CheckScripts({{kinds + " setv va00 " + std::to_string(agentCount) + R"(
        reps va00
            new: simp 2 1 rand 1 game "kinds" "ball" 12 0 rand 1 1000
            attr 199 elas 60 accg 0.5 fric 20 perm 60
            doif rand 0 4 eq 0
                emit rand 3 6 0.3
            endi
            mvsf rand 20 19900 rand 20 800
            tick rand 5 40
        repe
        enum 2 1 0
            mesg writ targ 100
            doif rand 0 20 eq 0
                attr 39
                frel pntr
                flto rand -100 100 10
            endi
        next)",
                   ""}});
}

void Tick(int count) {
    for (int i = 0; i < count; ++i)
        App::UpdateApp();
}

// The agents and their place as bytes: whatever differs between two worlds shows there.
std::string Describe() {
    // The tick and the count of letters received go in beside the map and the agents, so a
    // difference in either shows too.
    World& world = *World::Current();
    std::ostringstream stream;
    VivarionsArchive archive(stream, VivarionsArchive::currentVersion);
    archive.WriteInt(std::int32_t(world.GetTick()));
    archive.WriteInt(world.GetGameVar("letters").GetInteger());
    Map::Current()->Write(archive);
    AgentManager::Instance().Write(archive);
    archive.Finish();
    return stream.str();
}

}  // namespace

TEST(WorldGoesOn, InANewProcessAsInTheOld) {
    GameFolder game;
    const std::string content = SourceFolder() + "/content/starter/";
    std::filesystem::copy(content + "Catalogue", game.Path("Catalogue"));
    std::filesystem::create_directory(game.Path("Images"));
    std::filesystem::copy(content + "Images/hand.s32", game.Path("Images/hand.s32"));
    game.Write("Images/ball.s16", MakeS16(std::vector(12, Drawing(40, 20, 0xFF2040C0))));
    game.Write("Bootstrap/010 Vale/vale.vxs", scripts);
    const auto goOn = [&](const char* file) {
        // Both processes seed alike here, since a new process would not have the generator where
        // the old one left it.
        RandomGenerator::Seed(5);
        Tick(ticksAfter);
        game.Write(file, Describe());
    };
    InProcessOfItsOwn([&] {
        ASSERT_TRUE(App::DoLoadWorld("Home"));
        RandomGenerator::Seed(11);
        Build();
        Tick(ticksBefore);
        // Guards against a quiet world, which would pass without proving much: the first 1 means
        // some agent is being carried, the second that at least one letter has arrived.
        CheckScripts(
            {{"setv va00 0 enum 2 1 0 doif carr ne null setv va00 1 endi next outv va00 "
              "doif game \"letters\" gt 0 outv 1 endi",
              "11"}});
        ASSERT_TRUE(World::Current()->Save());
        goOn("old");
    });
    // Must come after the first process, whose save it loads; it neither builds nor runs anything
    // before going on.
    InProcessOfItsOwn([&] {
        ASSERT_TRUE(App::DoLoadWorld("Home"));
        goOn("new");
    });
    // Compared inside EXPECT_TRUE, as EXPECT_EQ would print both worlds' bytes on a mismatch.
    EXPECT_TRUE(game.Read("old") == game.Read("new"));
}
