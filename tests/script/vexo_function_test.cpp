#include "script/request_table.h"
#include "script/vexo_machine.h"
#include "world/world.h"

TEST(VEXOFunction, RunsAndInstallsScripts) {
    World world;
    CheckScripts({
        {"outs vexo 0 0 0 0 \"outv 7 endm scrp 3 7 11 6 outv 3 endm outv 9\" 1 0 va00", "79"},
        {"outs vexo 0 0 0 0 \"\" 1 0 va00 outs vexo 0 0 0 0 \"outv 1 endm endm  \" 1 0 va00", "1"},
        {"outs vexo 0 0 0 0 \"outs \\\"endm\\\" endm outs \\\"a\\\\\\\"endm\\\"\" 1 0 va00",
         "endma\"endm"},
        {"outs vexo 0 0 5 \"x\" \"outv _p1_ outs _p2_\" 1 0 va00", "5x"},
        {"setv va00 1 outs vexo 0 0 0 0 \"addv va00 1 outv va00\" 1 0 va01 outv va00", "11"},
        {"setv va00 1 outs vexo 1 0 0 0 \"addv va00 1 outv va00\" 1 0 va01 outv va00", "22"},
        {"setm va00 {{1 2}} elst va01 va02 elem va00 0 outs vexo 1 0 0 0 \"outv va01\" 0 0 va03 "
         "next",
         "12"},
        // Failures: as errors of the caller, or reported to it
        {"outs vexo 0 0 0 0 \"outv 1 endm divv va00 0\" 1 1 va00 outs va00", "###Division by zero"},
        {"outs vexo 0 0 0 0 \"divv va00 0\" 0 0 va00", "Division by zero", failed},
        {"outs vexo 0 0 0 0 \"wait 1\" 0 1 va00 outs subs va00 1 12", "###This command"},
        {"outs vexo 0 0 0 0 \"loop ever\" 0 1 va00", VEXOMachine::RunErrorText(RunError::Stopped),
         failed},
        {"outs vexo 0 0 0 0 \"nonsense\" 1 0 va00 outs subs va00 1 8", "###Expected"},
        {"outs vexo 0 0 0 0 \"scrp 1 2 3 4\" 0 0 va00 outv va00", "***70"},
        {"outs vexo 0 0 0 0 \"scrp 1 2 3 4\" 1 0 va00", "", failed},
    });
}

// A script that runs itself ends with an error, long before the program's own stack does.
TEST(VEXOFunction, LimitsHowDeepScriptsRunScripts) {
    World world;
    CheckScripts({
        {"sets game \"self\" \"addv game \\\"n\\\" 1 sets va00 vexo 0 0 0 0 game \\\"self\\\" 0 0 "
         "va01\" sets va00 vexo 0 0 0 0 game \"self\" 0 1 va01 outs va00 outv game \"n\" outs va01",
         "###63Scripts that run other scripts are nested too deeply"},
    });
}

TEST(VEXOFunction, CannotPullAVariableFromUnderACommand) {
    World world;
    const char* freed = "The list element or named variable being accessed was freed";
    CheckScripts({
        {"setv game \"x\" stoi vexo 0 0 0 0 \"delg \\\"x\\\"\" 0 0 va01", freed, failed},
        {"setm va00 {1 2} sets elem va00 1 vexo 1 0 0 0 \"setl va00\" 0 0 va01", freed, failed},
        {"sets va00 vexo 1 0 0 0 \"setl va00 outv 1\" 0 0 va01 outs va00", "1"},
        {"sets va00 \"a\" adds va00 vexo 1 0 0 0 \"setl va00 outv 1\" 0 0 va01 outs va00", "a1"},
        {"setm va00 {{1}} doif elem va00 0 = {1} outv 1 endi", "1"},
        {"outv elem va00 stoi vexo 1 0 0 0 \"setm va00 {5}\" 0 0 va01", "Value is not a list",
         failed},
    });
}
