#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "script/request_table.h"
#include "script/vexo_machine.h"
#include "world/world.h"

TEST(DebugCommands, CollectLines) {
    CheckScripts({
        {"dbg: outs \"x\" dbg: outv 2.5 dbg: outm {1} dbg: poll dbg: poll", "x\n2.5\n{1}\n"},
        {"dbg: ctag 1 dbg: outs \"x\" dbg: ctag 0 dbg: poll", "[0 0 0 0 12] x\n"},
        {"dbg: asrt 1 = 1 outv 1 dbg: asrt 1 = 2",
         VEXOMachine::RunErrorText(RunError::ConditionFailed), failed},
        {"outv heap 3 outs dbg# 5", VEXOMachine::RunErrorText(RunError::NoTarg), failed},
        {"dbg: paws outv paws dbg: play outv paws", "10"},
    });
}

TEST(DebugCommands, ShowWhatTheTargetRuns) {
    World world;
    const AgentHandle agent(new Agent);
    Agent& target = agent.GetAgentReference();
    target.classifier = {2, 3, 4};
    AgentManager::Instance().AddAgent(agent);
    const std::string id = std::to_string(target.GetUniqueId());
    target.objectVariables[7] = VEXOVar("seven");
    const std::string find = "enum 0 0 0 ";
    EXPECT_EQ(RunRequest("scrp 2 3 4 9\nsetv va05 5 lock wait 9").code, 0);
    CheckScripts({
        {find + "outv codf outv codp next", "-1-1"},
        {find + "outs dbga 7 outs dbga -1 outs dbg# -4 next", "seven0NULL"},
    });
}
