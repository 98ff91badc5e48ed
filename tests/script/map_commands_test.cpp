#include "agents/agent_manager.h"
#include "agents/simple_agent.h"
#include "images/picture_files.h"
#include "map/map.h"
#include "script/plain_catalogue.h"
#include "script/request_table.h"
#include "support/game_folder.h"
#include "world/world.h"

namespace {

// A world of 8000 by 8000 pixels with an empty map.
class MapCommandTest : public ::testing::Test {
protected:
    MapCommandTest() { CheckScripts({{"mapk mapd 8000 8000", ""}}); }

    PlainCatalogue catalogue{"TAG \"Navigable CA Indices\" \"5\" \"6\"\n"};
    World world;
};

// Three rooms in a row, and a metaroom without any.
const ScriptRow rooms{
    "outv addm 0 0 1000 600 \"park\" outv addr 0 100 200 50 60 150 170 outv addr 0 200 300 60 60 "
    "170 170 outv addr 0 300 400 60 60 170 170 outv addm 2000 0 500 500 \"cave\"",
    "00121"};

TEST_F(MapCommandTest, BuildAMap) {
    CheckScripts({
        rooms,
        {"outv mapw outv maph", "|8000|8000"},
        {"mapd 1 100 mapd 2499 5000 outv mapw", "8000"},  // the cave would stick out
        {"mapd 2500 5000 outv mapw", "2500"},
        {"outv door 0 1 door 1 0 40 outv door 0 1", "|100|40"},
        {"door 0 2 40", "error 40", failed},
        {"door 0 1 101", "error 40", failed},
        {"outv door 0 2", "error 46", failed},
        {"link 0 2 30 outv link 2 0 link 2 0 0 outv link 0 2 outv link 0 0", "3000"},
        {"link 0 0 30", "error 72", failed},
        {"link 0 2 -1", "error 72", failed},
        {"outv link 0 9", "error 73", failed},
        {"addb 0 \"beach\" outs bkds 0", "beach,park"},
        {"addb 7 \"beach\"", "error 37", failed},
        {"outs bkds 7", "error 78", failed},
        {"outv addr 7 0 1 0 0 1 1", "error 48", failed},
        {"delm 0", "error 36", failed},
        {"delr 1 delr 1", "error 35", failed},
        {"delr 0 delr 2 delm 0 outs emid", " 1"},
        {"brmi 20 30 outv addm 0 0 10 10 \"\" outv addr 20 0 5 0 0 5 5", "|20|30"},
        {"brmi 5000 0 outv addm 0 20 10 10 \"\" brmi -1 -1 outv addm 0 40 10 10 \"\"", "|21|0"},
        {"mapk outs emid outv mapw", "100"},
    });
}

TEST_F(MapCommandTest, AskWhereThingsAre) {
    CheckScripts({
        rooms,
        {"outv grap 150 100 outv grap 150 20 outv grap -1 0 outv gmap 2100 5 outv gmap 1500 5",
         "0-1-11-1"},
        {"outs rloc 0", "100 200 50 60 150 170"},
        {"outs rloc 9", "error 77", failed},
        {"outs mloc 1", "2000 0 500 500"},
        {"outs mloc 9", "error 38", failed},
        {"outs emid outs erid -1 outs erid 0 outs erid 1", " 0 1 0 1 2 0 1 2"},
        {"outs erid 5000", "error 76", failed},
        {"outv slpe 0 0 outv slpe 0 1", "0.200000-0.200000"},
        {"outv slpe 9 0", "error 77", failed},
        {"door 0 1 50 outv obsp 1 150.0 100.0 100.0 60", "50.000000"},
        {"doif obsp 1 150.0 100.0 40.0 60 gt 1000000000.0 and obsp 1 150.0 100.0 200.0 40 gt "
         "1000000000.0 outs "
         "\"far\" endi",
         "far"},
        {"outv obsp 1 150.0 100.0 300.0 40 outv obsp 2 250.0 100.0 300.0 40",
         "250.00000040.000000"},
        {"outv obry 150.0 100.0 350.0 100.0 60 outv obry 150.0 100.0 350.0 100.0 50",
         "50.000000-1.000000"},
        {"outv obry 150.0 10.0 350.0 100.0 60", "-1.000000"},
        {"outv wrap 0 outv wrap -1 outv wdel 0 10.0 990.0", "00980.000000"},
        {"outv room targ", "error 9", failed},
        {"outv grid targ 0", "error 9", failed},
        {"outv torx 0", "error 7", failed},
    });
}

TEST_F(MapCommandTest, GiveRoomsProperties) {
    CheckScripts({
        rooms,
        {"outv rtyp 0 rtyp 0 8 outv rtyp 0 outv rtyp 9", "08-1"},
        {"rtyp 0 256", "error 41", failed},
        {"prop 0 1 2.5 outv prop 0 1 outv prop -1 1", "2.5000000.000000"},
        {"prop 0 256 1.0", "error 42", failed},
        {"outv prop 9 1", "error 50", failed},
        {"rate 8 1 0.5 0.25 0.0000001 outs rate 8 1 outs rate 9 1", " 0.5 0.25 1e-07 0 0 0"},
        {"rate 8 -1 1 1 1", "error 43", failed},
        {"outs rate 256 1", "error 75", failed},
        {"prop 0 1 0.5 altr 0 1 0.7 outv prop 0 1 altr 0 1 -3 outv prop 0 1", "1.0000000.000000"},
        {"altr 0 5 0.1", "error 45", failed},  // navigable
        {"altr 9 1 0.1", "error 45", failed},
        {"altr -1 1 0.1", "error 7", failed},
        {"prop 0 1 0.2 prop 2 1 0.3 outv hirp 1 1 0 outv lorp 1 1 1 outv hirp -1 1 0", "21-1"},
        {"outv hirp 9 1 0", "error 52", failed},
        {"outv lorp 0 256 0", "error 53", failed},
        {"rate 0 2 0 0.5 0 prop 1 2 1 doca 0 outv prop 1 2 doca 2 outv prop 1 2",
         "1.0000000.250000"},
        {"emit 1 1", "error 7", failed},
        {"cacl 0 0 0 1", "error 111", failed},
        {"cacl 1 1 1 256", "error 111", failed},
    });
}

// Its author hears of it; the player's game goes on.
TEST_F(MapCommandTest, LiveWithoutAListOfSmells) {
    const PlainCatalogue empty;
    CheckScripts(
        {rooms,
         {"rate 0 5 1 0.5 0 prop 0 5 1", ""},
         {"outv prop 0 5", "Catalogue Error: CLE0015: Couldn't find Tag \"Navigable CA Indices\"",
          failed}});
    for (int ca = 0; ca < Map::caCount; ++ca)
        Map::Current()->UpdateCAs();
    EXPECT_EQ(Map::Current()->GetRoomCASlot(0, 5).value, 0.5f);
}

TEST_F(MapCommandTest, FindWays) {
    CheckScripts({
        rooms,
        {"outv path 0 2 100 {} outv patl 0 2 100 {} outv path 0 0 0 {} outv patl 0 0 0 {}", "1301"},
        {"outv path 0 2 101 {} outv patl 0 9 0 {}", "-1-1"},
        {"rtyp 1 8 outv path 0 2 0 {7 8.2 \"x\"} outv path 0 2 0 {7 \"8\" 999}", "-11"},
        {"rute va00 0 2 0 {} outv lenl va00 outv elem va00 1", "31"},
        {"rute va00 0 2 0 {8} outv lenl va00", "0"},
        {"outv path 0 2 0 8", "Value is not a list", failed},
        {"doif pnea 0 9 9 9 0 {} = targ outs \"none\" endi", "none"},
    });
}

// Agents are found with PNEA here: the nearest one to a room.
TEST_F(MapCommandTest, ConcernAgents) {
    CheckScripts({rooms, {"rate 0 5 1 0 0.5 rate 0 1 1 0 0", ""}});
    const auto add = [](std::uint32_t species, float x) {
        const AgentHandle agent = new Agent;
        agent.GetAgentReference().classifier = Classifier(2, 3, species);
        agent.GetAgentReference().SetWidth(10);
        agent.GetAgentReference().SetHeight(20);
        AgentManager::Instance().AddAgent(agent);
        agent.GetAgentReference().MoveTo({x, 90});
        return agent;
    };
    const AgentHandle near = add(1, 210);
    const AgentHandle far = add(2, 330);
    CheckScripts({
        {"outv room pnea 0 2 3 0 0 {} outv room pnea 2 2 3 0 0 {} outv room pnea 0 2 3 2 0 {}",
         "122"},
        {"rtyp 1 8 doif pnea 0 2 3 2 0 {8} = targ outs \"none\" endi rtyp 1 0", "none"},
        {"outv grid pnea 0 2 3 1 0 {} 0 outv grid pnea 0 2 3 1 0 {} 1 outv grid pnea 0 2 3 1 0 {} "
         "3 "
         "outv grid pnea 0 2 3 1 0 {} 4",
         "02-1-1"},
        {"targ pnea 0 2 3 1 0 {} outv torx 0 outv tory 0", "-60.00000017.500000"},
        {"targ pnea 0 2 3 1 0 {} outv torx -1 outv torx 9", "0.000000-210.000000"},
        {"targ pnea 0 2 3 1 0 {} emit 256 1", "error 110", failed},
        {"targ pnea 0 2 3 1 0 {} emit 5 1 targ pnea 2 2 3 2 0 {} emit 1 1", ""},
    });
    // Rooms take up what agents emit in the thirteen ticks before the update of the property.
    for (const auto& [ca, isTakenUp] : {std::pair{12, 1.0f}, {13, 0.0f}}) {
        near.GetAgentReference().SetEmission(ca, 1);
        for (int tick = 0; tick < 2; ++tick)  // the first only notes the change
            near.GetAgentReference().UpdateCAEmission();
        EXPECT_EQ(Map::Current()->GetRoomCASlot(1, ca).emission, isTakenUp);
    }
    near.GetAgentReference().SetEmission(5, 1);
    // The smell of the near one spreads at once, the other one's heat with the next updates.
    near.GetAgentReference().UpdateCAEmission();
    far.GetAgentReference().UpdateCAEmission();
    EXPECT_FLOAT_EQ(Map::Current()->GetRoomCASlot(1, 5).value, 10);
    EXPECT_FLOAT_EQ(Map::Current()->GetRoomCASlot(0, 5).value, 2.5f);
    CheckScripts({
        {"prop 0 5 3 calc doca 1 outv prop 2 1", "0.500000"},
        {"targ pnea 2 2 3 2 0 {} altr -1 1 -0.25 outv prop 2 1", "0.250000"},
    });
    EXPECT_FLOAT_EQ(Map::Current()->GetRoomCASlot(0, 5).value, 2.5f);
    CheckScripts({{"targ pnea 0 2 3 1 0 {} emit -1 0", ""}});
    near.GetAgentReference().UpdateCAEmission();
    EXPECT_FLOAT_EQ(Map::Current()->GetRoomCASlot(0, 5).value, 0);
    far.GetAgentReference().MoveTo({-500, -500});
    CheckScripts({{"altr -1 1 1", "error 7", failed},
                  {"outv room pnea 0 2 3 1 0 {}", "1"},
                  {"doif pnea 0 2 3 2 0 {} = targ outs \"none\" endi", "none"}});
}

TEST_F(MapCommandTest, WrapAMetaRoom) {
    const GameFolder game;
    game.Write("Backgrounds/wide.blk", MakeBLK(Drawing(1024, 128)));
    game.Write("Backgrounds/narrow.blk", MakeBLK(Drawing(896, 128)));
    CheckScripts({
        {"outv addm 0 0 1000 600 \"wide\" outv addr 0 0 1000 0 0 100 100", "00"},
        {"outv addm 0 700 127 600 \"wide\" outv addm 0 2000 1000 600 \"narrow\"", "12"},
        {"outv addm 0 3000 1000 600 \"\" outv addm 0 4000 1000 600 \"wide\"", "34"},
        {"outv addr 4 0 10 4000 4000 4100 4100 outv addr 4 0 10 4050 4050 4200 4200", "12"},
        {"wrap 9 1", "WRAP: invalid metaroom id", failed},
        {"wrap 1 1", "WRAP: metaroom is narrower than one background tile", failed},
        {"wrap 2 1", "WRAP: background pixel width must exactly match metaroom width", failed},
        {"wrap 3 1", "WRAP: metaroom has no current background", failed},
        {"wrap 4 1", "WRAP: boundary geometry cannot form an unambiguous periodic seam", failed},
        {"wrap 0 1 wrap 0 1 outv wrap 0 outv wdel 0 10.0 990.0", "1-20.000000"},
        {"doif obsp 1 950.0 50.0 5000.0 50 gt 5000.0 outs \"round\" endi", "round"},
        {"wrap 4 0 outv wrap 4", "0"},
    });
    const AgentHandle agent = new Agent;
    agent.GetAgentReference().SetWidth(20);
    agent.GetAgentReference().SetHeight(20);
    AgentManager::Instance().AddAgent(agent);
    agent.GetAgentReference().MoveTo({980, 50});
    CheckScripts({{"wrap 0 0", "WRAP: cannot disable while an agent intersects the seam", failed}});
    agent.GetAgentReference().MoveTo({970, 50});
    CheckScripts({{"wrap 0 0 outv wrap 0", "0"}});
}

}  // namespace
