#include "script/request_table.h"

TEST(Flow, RunsBlocksAndSubroutines) {
    CheckScripts({
        {"doif 1 = 2 outv 1 elif 2 = 2 outv 2 else outv 3 endi outv 4", "24"},
        {"doif 1 = 2 outv 1 elif 2 = 3 outv 2 else outv 3 endi outv 4", "34"},
        {"doif 1 = 2 outv 1 endi outv 4", "4"},
        {"reps 3 outv 1 repe reps 1 outv 2 repe reps 2.5 outv 3 repe", "|1|1|1|2|3|3"},
        {"reps 0 repe", "REPS must repeat", failed},
        {"loop addv va00 1 outv va00 untl va00 ge 3", "123"},
        {"loop addv va00 1 doif va00 = 3 stop endi outv va00 ever", "12"},
        {"reps 2 gsub x outv 1 repe stop subr x outv 2 retn", "|2|1|2|1"},
        {"outv 1 subr x outv 2", "1"},
        {"loop loop addv va00 1 untl va00 > 2 outv va00 untl va00 > 4", "345"},
        {"reps 2 reps 3 reps 5 loop addv va00 1 untl va00 > 0 repe outv va00 repe repe outv va00",
         "|5|10|15|20|25|30|30"},
    });
}

// A script that leaves a block the wrong way gets an error, or does something odd, but never more.
TEST(Flow, SurvivesUnbalancedScripts) {
    CheckScripts({
        {"retn", "A block or subroutine ends that hasn't begun", failed},
        {"reps 2 gsub x repe stop subr x reps 5 retn repe", "The script jumps to a place", failed},
        {"goto x reps 2 subr x repe", "A block or subroutine ends that hasn't begun", failed},
        {"goto x loop subr x ever", "A block or subroutine ends that hasn't begun", failed},
        {"goto x loop subr x untl 1 = 2", "A block or subroutine ends that hasn't begun", failed},
        {"goto x enum 1 1 1 subr x next", "A block or subroutine ends that hasn't begun", failed},
    });
}

TEST(Flow, ComparesByTheLeftSide) {
    const struct {
        const char* condition;
        bool result;
    } rows[] = {
        {"16777217 = 16777216", true},  // numbers meet as floats
        {"1 <> 2", true},
        {"2 gt 1.5", true},
        {"1.5 lt 1", false},
        {"1 ge 1", true},
        {"1 le 0", false},
        {"\"abc\" gt \"ab\"", true},
        {"\"ab\" lt \"b\"", true},
        {"va00 = 0", true},
        {"va01 = \"abc\"", true},
        {"va01 ne lowa \"ABC\"", false},
        {"{1 2} lt {1 2 3}", true},
        {"va02 = {1 \"x\"}", true},
        {"targ = ownr", true},
        {"targ <> ownr", false},
        // From left to right, without precedence
        {"1 = 1 or 1 = 2 and 1 = 2", false},
        {"1 = 2 and 1 = 1 or 1 = 1", true},
        // What can't change the result isn't evaluated.
        {"1 = 2 and sqrt -1 = 0", false},
        {"1 = 1 or sqrt -1 = 0", true},
        {"1 = 1 or sqrt -1 = 0 and 1 = 2", false},
    };
    std::vector<ScriptRow> scripts;
    for (const auto& row : rows) {
        scripts.push_back({std::string("sets va01 \"abc\" setm va02 {1 \"x\"} doif ") +
                               row.condition + " outv 1 else outv 0 endi",
                           row.result ? "1" : "0"});
    }
    CheckScripts(scripts);
    CheckScripts({
        {"doif targ > ownr endi", "Agents can only be compared", failed},
        {"sets va00 \"a\" doif va00 = 1 endi", "Expected a text", failed},
        {"setl va00 doif va00 = 1 endi", "Value is not a list", failed},
    });
}
