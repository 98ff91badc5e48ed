#include <sstream>

#include "agents/script_event.h"
#include "foundation/archive.h"
#include "foundation/catalogue.h"
#include "script/agent_command_test.h"
#include "support/places.h"

namespace {

// Three balls and a van fly about, bump, carry each other, hang on wires and get every message. All
// of them run the same script in one of the events, at once and to its end.
class RuthlessScripts : public AgentCommandTest {
protected:
    RuthlessScripts() {
        // Scripts that end themselves run into errors, whose texts are here.
        Catalogue::Instance().Load({SourceFolder() + "/content/starter/Catalogue"}, "en");
        game.Write("Bootstrap/Subboot 3/1/a.vxs",
                   "mapd 4000 4000 setv va00 addm 0 0 1000 500 \"\" setv va00 addr va00 0 1000 0 0 "
                   "500 500");
    }

    static void Execute(const std::string& script) { RunRequest("execute\n" + script); }

    static void Live(std::int32_t event) {
        const std::string ports =
            " prt: inew 0 \"\" \"\" 5 5 1000 prt: onew 0 \"\" \"\" 5 5 seta va00 ncls targ 2 7 1 "
            "prt: join va00 0 targ 0 prt: send 0 1";
        for (int i = 0; i < 3; ++i)
            Execute(ball + "attr 2247 tick 2 velo 40 " + std::to_string(i * 10) + ports);
        Execute("new: vhcl 2 7 1 \"ball\" 12 0 100 attr 2255 tick 2 cabn 0 0 200 100 mvto 60 80" +
                ports + " gpas 2 7 0 1");
        World& world = *World::Current();
        for (const std::int32_t number : {4, 4, 5, 4, 0, 1, 2, 3, 12, 13, 14, 95, 1000}) {
            const std::vector<AgentHandle> balls = FindBalls();
            for (std::size_t i = 0; i < balls.size() && i < 10; ++i) {
                world.WriteMessage(balls[(i + 1) % balls.size()], balls[i], number, VEXOVar(1),
                                   VEXOVar(balls[0]), 0);
            }
            AgentManager::Instance().QueueGlobalEvent(event, VEXOVar(), VEXOVar(), VEXOVar());
            Tick();
            world.AdvanceTime();
        }
    }
};

}  // namespace

TEST_F(RuthlessScripts, MayEndMoveCopyAndReplaceAnybody) {
    const char* const deeds[] = {
        "kill ownr",
        "enum 2 7 0 kill targ next",
        "enum 2 7 0 doif movs ne 3 mvto 700 300 velo 90 90 endi next",
        "enum 2 7 0 doif targ ne ownr kill targ endi next addv ov00 1 mvto 960 100",
        "enum 2 7 0 tobl va00 targ next seta va01 twin ownr 0 kill ownr",
        "new: simp 2 7 1 \"ball\" 12 0 100 attr 199 mvto 300 100 kill ownr",
        "enum 2 7 0 attr 199 frel ownr gall \"ball\" 0 next",
        "seta va00 ownr enum 2 7 0 doif targ ne va00 mesg writ targ 4 endi next",
        "boot 3 1 1",
    };
    using namespace ScriptEvent;
    const std::int32_t events[] = {
        deactivate, activate1,       activate2,        hit,   pickup,
        drop,       collision,       impact,           timer, constructor,
        eat,        gotCarriedAgent, lostCarriedAgent, 1000};
    for (const std::int32_t event : events) {
        for (const char* deed : deeds) {
            SCOPED_TRACE(std::to_string(event) + ": " + deed);
            RunRequest("scrp 2 7 0 " + std::to_string(event) + "\ninst " + deed);
            Live(event);
            std::ostringstream stream;
            VivarionsArchive archive(stream, VivarionsArchive::currentVersion);
            EXPECT_TRUE(World::Current()->Write(archive));
            // A script can't be removed while it runs, and the end of an agent may make others.
            const std::string killAll = "enum 2 7 0 kill targ next";
            Execute(killAll);
            Execute("scrx 2 7 0 " + std::to_string(event));
            Execute(killAll);
            EXPECT_TRUE(FindBalls().empty());
        }
    }
}
