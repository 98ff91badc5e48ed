/*
 * Drives ports and wires between agents through scripts. The strings input, output and wired are
 * pieces from which the tables build their scripts; wired joins output 0 of one ball to input 0 of
 * another. Many rows then read prt: from on the listening side to see whether the wire still
 * stands. The last test sends a signal through three wires and lets event scripts record when it
 * arrived.
 */
#include "foundation/random.h"
#include "script/agent_command_test.h"

namespace {

// The closing 1000 is the event that a signal runs on the listener; the test of the order of
// signals installs a script under that number.
const std::string input = "prt: inew 0 \"in\" \"\" 5 5 1000 ";
const std::string output = "prt: onew 0 \"out\" \"\" 35 5 ";
// Two devices, of which the second, TARG, hears the first.
const std::string wired =
    ball + output + "seta va00 targ " + ball + input + "seta va01 targ prt: join va00 0 va01 0 ";

}  // namespace

// prt: from gives the number of the output that feeds an input, -2 when none does and -1 when
// there is no such input. The totals reach to the highest number in use, so a lone input 3 makes
// 4. Ports beyond 10000 or below 0 are not made.
TEST_F(AgentCommandTest, PortsAndWires) {
    CheckScripts({
        {ball + "prt: inew 3 \"a\" \"\" 0 0 7 outv prt: itot prt: izap 1 outv prt: itot prt: izap "
                "3 outv prt: itot",
         "440"},
        {ball + "prt: onew 10000 \"a\" \"\" 0 0 outv prt: otot prt: onew 10001 \"a\" \"\" 0 0 outv "
                "prt: otot prt: onew -1 \"a\" \"\" 0 0 prt: ozap 20000 prt: ozap -1 outv prt: otot",
         "|10001|10001|10001"},
        {ball + input + output +
             "outs prt: name targ 0 0 outs prt: name targ 1 0 outs prt: name targ 1 7 outv prt: "
             "from 0 outv prt: from 1",
         "inout-2-1"},
        {wired + "outv prt: from 0 seta va02 prt: frma 0 doif va02 eq va00 outs \" fed\" endi",
         "0 fed"},
        // A new port, a new wire and a broken one each end the old wire.
        {wired + input + "outv prt: from 0", "-2"},
        {wired + "targ va00 " + output + "targ va01 outv prt: from 0", "-2"},
        {wired +
             "targ va00 prt: onew 2 \"b\" \"\" 0 0 targ va01 prt: join va00 2 va01 0 outv prt: "
             "from 0 targ va00 prt: krak va00 1 0 targ va01 outv prt: from 0 prt: krak va01 0 0 "
             "outv prt: from 0",
         "22-2"},
        {wired +
             "kill va00 outv prt: from 0 seta va02 prt: frma 0 doif va02 eq null outs \" none\" "
             "endi",
         "-2 none"},
        {wired + "prt: join va00 1 va01 0", "error 15", failed},
        {wired + "prt: join va00 0 va01 -1", "error 15", failed},
        {wired + "prt: krak va01 0 1", "error 15", failed},
        {wired + "prt: send 0 1", "error 15", failed},
        {wired + "prt: join null 0 va01 0", "AHE0001", failed},
        {"outs prt: name null 0 0", "error 9", failed},
        {"prt: send 0 1", "error 7", failed},
        // A machine may go in circles; the asked agent comes last.
        {wired + input + output + "prt: join va00 0 va01 0 targ va00 " + input +
             "prt: join va01 0 va00 0 econ va00 doif targ eq va00 outs \"first \" else outs "
             "\"other \" endi next",
         "other first "},
        {ball + "econ targ outv fmly next", "2"},
        {"econ null outv 1 next", "error 9", failed},
    });
}

TEST_F(AgentCommandTest, WiresBreakAtRandom) {
    const std::string twoMore = "prt: inew 2 \"\" \"\" 0 0 1 targ va00 ";
    for (const auto& [strength, source] : {std::pair("1", "0"), std::pair("101", "-2")}) {
        RandomGenerator::Seed(7);
        CheckScripts(
            {{wired + twoMore + "targ va01 prt: bang " + strength + " outv prt: from 0", source}});
        // Bang must draw once for each slot up to the highest input. Inputs 0 and 2 make three
        // slots, so three draws from the same seed have to end in the same state, whether the wire
        // held or broke.
        const std::uint32_t after = RandomGenerator::GetState();
        RandomGenerator::Seed(7);
        for (int slot = 0; slot < 3; ++slot)  // the hole counts as well
            RandomGenerator::Next();
        EXPECT_EQ(RandomGenerator::GetState(), after);
    }
}

TEST_F(AgentCommandTest, SignalsArriveInTheOrderOfTheWires) {
    CheckScripts({
        {wired + "prt: inew 1 \"\" \"\" 0 0 1001 targ va00 " + ball + input +
             "prt: join va00 0 targ 0 prt: join va00 0 va01 1 targ va00 setv ov90 1",
         ""},
    });
    InstallScript(
        {2, 7, 1, 1000},
        "inst setv ov00 _p1_ seta ov01 from setv ov02 game \"turn\" addv game \"turn\" 1");
    InstallScript({2, 7, 1, 1001}, "inst setv ov03 game \"turn\" addv game \"turn\" 1");
    // Variables such as va00 end with their request, so ov90 marks the sender for this one.
    CheckScripts({{"enum 2 7 1 doif ov90 eq 1 prt: send 0 42 endi next", ""}});
    Tick();
    const std::vector<AgentHandle> devices = FindBalls();
    ASSERT_EQ(3u, devices.size());
    const auto variable = [&](std::size_t device, std::size_t number) -> VEXOVar& {
        return devices[device].GetAgentReference().objectVariables[number];
    };
    EXPECT_EQ(42, variable(1, 0).GetInteger());
    EXPECT_TRUE(variable(2, 1).GetAgent() == devices[0]);
    // The wires were joined in the order device 1 input 0, device 2 input 0, device 1 input 1, so
    // the counter reads 0, 1 and 2 there. Serving one device after the other would give device 1
    // the turns 0 and 1.
    EXPECT_EQ(0, variable(1, 2).GetInteger());
    EXPECT_EQ(1, variable(2, 2).GetInteger());
    EXPECT_EQ(2, variable(1, 3).GetInteger());
}
