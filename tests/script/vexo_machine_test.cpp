#include "script/vexo_machine.h"

#include <gtest/gtest.h>

#include <sstream>

#include "script/orderiser.h"
#include "support/opened_archive.h"

namespace {

// A machine with a script, and what it has written.
class RunningScript {
public:
    explicit RunningScript(const std::string& source) {
        Orderiser compiler;
        script = compiler.OrderFromVXS(source);
        if (!script) throw std::runtime_error(compiler.GetErrorText());
        machine.SetOutput(&output);
        machine.StartScriptExecuting(script, nullptr, VEXOVar::NoSender, VEXOVar(7), VEXOVar("p"));
    }
    // The text that the machine writes in one call.
    std::string Run(int quanta) {
        output.str("");
        machine.UpdateVM(quanta);
        return output.str();
    }
    std::string ErrorOf(int quanta) {
        try {
            machine.UpdateVM(quanta);
            return "no error";
        } catch (const VEXOMachineRunError& error) {
            return error.what();
        }
    }

    ScriptHandle script;
    VEXOMachine machine;
    std::ostringstream output;
};

std::unique_ptr<VEXOMachine> Copy(VEXOMachine& machine, int version) {
    std::stringstream stream;
    VivarionsArchive writer(stream, version);
    writer.WriteObject(&machine);
    writer.Finish();
    VivarionsArchive reader(stream);
    return std::unique_ptr<VEXOMachine>(reader.ReadObject<VEXOMachine>());
}

}  // namespace

TEST(VEXOMachine, RunsAsManyInstructionsAsItMay) {
    RunningScript slow("outv 1 outv 2 outv 3 outv 4");
    EXPECT_EQ(slow.Run(0), "");
    EXPECT_EQ(slow.Run(2), "12");
    EXPECT_EQ(slow.Run(1), "3");
    EXPECT_EQ(slow.Run(5), "4");
    EXPECT_FALSE(slow.machine.IsRunning());
    EXPECT_EQ(slow.script->useCount, 0);
    EXPECT_EQ(slow.Run(5), "");

    RunningScript quick("inst outv 1 outv 2 outv 3 slow outv 4 outv 5");
    EXPECT_EQ(quick.Run(2), "1234");
}

TEST(VEXOMachine, WaitsForTicks) {
    RunningScript script("inst wait 3 outv 1 outv 2 wait 0 outv 3");
    EXPECT_EQ(script.Run(5), "");
    EXPECT_EQ(script.Run(5), "");
    EXPECT_EQ(script.Run(5), "");
    EXPECT_EQ(script.Run(2), "1");  // WAIT has ended INST, and takes one of the two
    EXPECT_EQ(script.Run(5), "2");
    EXPECT_EQ(script.Run(5), "3");
}

// Never in the middle of the operands that weren't read, nor in the branch of an ELSE.
TEST(VEXOMachine, GoesOnAtTheNextStatementAfterAnError) {
    const struct {
        const char* source;
        const char* rest;
    } rows[] = {
        {"setv va00 sqrt -1 outv 1 outv 2", "12"},
        {"outm {1 2 char \"\" 1 3} outv 1", "1"},
        {"doif 1 = 1 setv va00 sqrt -1 else outv 1 endi outv 2", "2"},
        {"divv va00 0 outv 1", "1"},
        {"setm va00 {1 2} elst va01 va02 va00 addl va00 1 next outv 1", "1"},
    };
    for (const auto& row : rows) {
        RunningScript script(row.source);
        EXPECT_NE(script.ErrorOf(VEXOMachine::runToEnd), "no error") << row.source;
        EXPECT_EQ(script.Run(VEXOMachine::runToEnd), row.rest) << row.source;
        EXPECT_FALSE(script.machine.IsRunning());
    }
}

TEST(VEXOMachine, AbortsFrozenScripts) {
    RunningScript script("loop ever");
    EXPECT_EQ(script.ErrorOf(VEXOMachine::runToEnd), VEXOMachine::RunErrorText(RunError::Stopped));
}

TEST(VEXOMachine, ForgetsEverythingWhenItStops) {
    RunningScript script("sets va00 \"old\" setl va01 seta va02 targ setv va03 1.5 stop");
    script.Run(VEXOMachine::runToEnd);
    Orderiser compiler;
    script.machine.StartScriptExecuting(
        compiler.OrderFromVXS("outm va00 outm va01 outm va02 outm va03 outm _p1_ addv va00 2 outm "
                              "va00 sets va03 \"x\" adds va03 \"y\" outm va03"),
        nullptr, VEXOVar::NoSender, VEXOVar::NoParameter, VEXOVar::NoParameter);
    EXPECT_EQ(script.Run(VEXOMachine::runToEnd), "000002xy");
}

TEST(VEXOMachine, GoesOnAfterItWasSaved) {
    RunningScript script(
        "setv va99 5 reps 2 gsub x repe outv va99 stop subr x outv 1 wait 2 outs _p2_ retn");
    EXPECT_EQ(script.Run(10), "1");
    for (const int version : {66, 39}) {
        const auto copy = Copy(script.machine, version);
        ASSERT_NE(copy, nullptr);
        std::ostringstream output;
        copy->SetOutput(&output);
        for (int tick = 0; tick < 10; ++tick) {
            copy->UpdateVM(5);
        }
        EXPECT_EQ(output.str(), "p1p5");
    }
}

// Each time that a command goes on waiting, its start may have become the place behind it.
TEST(VEXOMachine, GoesOnWaitingWhereverItsCommandWasSaid) {
    RunningScript script("wait 3 outv 1");
    script.Run(5);
    std::stringstream stream;
    VivarionsArchive writer(stream, VivarionsArchive::currentVersion);
    writer.WriteObject(&script.machine);
    writer.Finish();

    OpenedArchive archive(stream.str());
    const std::int32_t next = 8;
    const std::int32_t saved[] = {next, 0, 2};  // blocked
    const std::size_t place =
        archive.values.find(std::string(reinterpret_cast<const char*>(saved), sizeof saved));
    ASSERT_NE(place, std::string::npos);
    std::memcpy(&archive.values[place + sizeof next], &next, sizeof next);

    std::istringstream changed(archive.Close());
    VivarionsArchive reader(changed);
    const std::unique_ptr<VEXOMachine> machine(reader.ReadObject<VEXOMachine>());
    std::ostringstream output;
    machine->SetOutput(&output);
    machine->UpdateVM(5);
    machine->UpdateVM(5);
    EXPECT_EQ(output.str(), "");
    machine->UpdateVM(5);
    EXPECT_EQ(output.str(), "1");
}

TEST(VEXOMachine, ShowsWhereAnErrorIs) {
    const std::string source = "0123456789012345678901234567890123456789012345678901234567890123";
    const struct {
        int position;
        std::string source;
        const char* excerpt;
    } rows[] = {
        {5, "hello world", " [hello{@} world]"},
        {0, "", " [{@}]"},
        {30, source + source, " ... 01234567890123456789{@}012345678901234567890123456789 ... "},
    };
    for (const auto& row : rows) {
        std::ostringstream text;
        VEXOMachine::ErrorExcerpt(text, row.position, row.source);
        EXPECT_EQ(text.str(), row.excerpt);
    }
    std::ostringstream text;
    EXPECT_THROW(VEXOMachine::ErrorExcerpt(text, 3, "ab"), std::out_of_range);
}
