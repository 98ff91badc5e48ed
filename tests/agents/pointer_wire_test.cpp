#include "display/input_event_queue.h"
#include "script/agent_command_test.h"

namespace {

// Two devices of 40 by 20 pixels, each with an input on the left and an output on the right. The
// hand writes down what it hears: 110 to 114 as the digits 0 to 4.
class PointerWires : public AgentCommandTest {
protected:
    PointerWires() {
        for (std::uint32_t event = 110; event <= 114; ++event)
            InstallScript({2, 1, 1, event},
                          "inst adds ov00 \"" + std::to_string(event - 110) + "\"");
        for (const char* place : {"100 100", "300 100"}) {
            CheckScripts({{ball + "mvto " + place +
                               " prt: inew 0 \"in\" \"\" 5 10 1000 prt: onew 0 \"out\" \"\" 35 10",
                           ""}});
        }
    }
    ~PointerWires() override { inputEventQueue.SetMousePosition({}); }

    // What the hand hears of a click there; none for no button.
    static std::string Click(Vector2 place, std::int32_t button) {
        VEXOVar& heard = PointerAgentHandle.GetAgentReference().objectVariables[0];
        heard.SetString("");
        inputEventQueue.SetMousePosition(place - Vector2{2, 2});
        if (button) inputEventQueue.Add({.kind = InputEventQueue::buttonDown, .button = button});
        Tick();
        inputEventQueue.EndTick();
        return heard.GetString();
    }

    static constexpr Vector2 input{105, 110};
    static constexpr Vector2 output{135, 110};
    static constexpr Vector2 otherInput{305, 110};
    static constexpr Vector2 otherOutput{335, 110};
    static constexpr Vector2 ground{220, 300};
    static constexpr std::int32_t left = InputEventQueue::left;
    static constexpr std::int32_t right = InputEventQueue::right;
};

const std::string wires =
    "targ ncls null 2 7 1 outv prt: from 0 targ ncls targ 2 7 1 outv prt: "
    "from 0";

}  // namespace

TEST_F(PointerWires, ArePulledFromPortToPort) {
    const struct {
        Vector2 place;
        std::int32_t button;
        const char* heard;
        const char* wires;
    } steps[] = {
        {output, left, "0", "-2-2"},      {input, left, "4", "-2-2"},  // its own input
        {otherOutput, left, "4", "-2-2"}, {ground, left, "4", "-2-2"},
        {otherInput, left, "1", "-20"},   {otherInput, left, "20", "-2-2"},  // comes off again
        {ground, right, "3", "-2-2"},     {ground, right, "", "-2-2"},
        {otherInput, left, "0", "-2-2"},  {output, left, "1", "-20"},
        {otherInput, right, "2", "-2-2"}, {input, right, "", "-2-2"},
    };
    for (const auto& step : steps) {
        SCOPED_TRACE(&step - steps);
        EXPECT_EQ(step.heard, Click(step.place, step.button));
        CheckScripts({{wires, step.wires}});
    }
}

TEST_F(PointerWires, AreGivenUpWithWhateverHoldsThem) {
    const char* const ends[] = {
        "targ ncls null 2 7 1 prt: ozap 0",
        "kill ncls null 2 7 1",
        // The hand took the wire off this one, and holds it by the output of the other.
        "kill pcls null 2 7 1",
    };
    for (const char* end : ends) {
        SCOPED_TRACE(end);
        CheckScripts(
            {{"enum 2 7 0 kill targ next " + ball + "prt: onew 0 \"\" \"\" 35 10 seta va00 targ " +
                  ball + "mvto 300 100 prt: inew 0 \"\" \"\" 5 10 1 prt: join va00 0 targ 0",
              ""}});
        EXPECT_EQ("20", Click(otherInput, left));
        EXPECT_EQ("", Click(ground, 0));
        CheckScripts({{end, ""}});
        EXPECT_EQ("3", Click(ground, 0));
        EXPECT_EQ("", Click(ground, 0));
    }
}

TEST_F(PointerWires, SnapWhenTheyAreTooLong) {
    EXPECT_EQ("0", Click(output, left));
    EXPECT_EQ("", Click({135 + 805, 110}, 0));
    EXPECT_EQ("3", Click({135 + 806, 110}, 0));
}

TEST_F(PointerWires, GoOnAfterALoad) {
    EXPECT_EQ("0", Click(output, left));
    SaveAndLoad();
    EXPECT_EQ("1", Click(otherInput, left));
    CheckScripts({{wires, "-20"}});
}
