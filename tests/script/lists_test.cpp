#include "script/request_table.h"
#include "script/vexo_var.h"

TEST(Lists, ChangeTheirItems) {
    CheckScripts({
        {"setl va00 addl va00 1 addl va00 \"a\" addf va00 2.5 outm va00", "{2.5, 1, \"a\"}"},
        {"setm va00 {1 2} insl va00 2 3 insl va00 0 0 outm va00", "{0, 1, 2, 3}"},
        {"setm va00 {1 2} insl va00 3 3", "Index number outside list", failed},
        {"setm va00 {1 2 3} dell va00 1 outm va00 dell va00 2", "Index number outside list",
         failed},
        {"setm va00 {1 2 3} popl va01 va00 popf va02 va00 outv va01 outv va02 outm va00", "31{2}"},
        // A queue whose ends both move, and what its copy holds
        {"setl va00 reps 30 addf va00 1 addl va00 2 repe reps 29 popf va01 va00 popl va02 va00 "
         "repe "
         "addf va00 3 setm va03 va00 popf va01 va03 addl va03 4 outm va00 outm va03",
         "{3, 1, 2}{1, 2, 4}"},
        {"setl va00 popl va01 va00", "List is empty", failed},
        {"setm va00 {1 2} popl elem va00 0 va00", "Cannot store a popped value", failed},
        {"setm va00 {{1} 2} popl va00 elem va00 0", "Cannot store a popped value", failed},
        {"setm va00 {{1} {2}} popl elem va00 0 elem va00 1 outm va00", "{2, {}}"},
        {"setm va00 {3 \"a\" 1.5 2} srtl va00 0 outm va00 srtl va00 1 outm va00",
         "{1.5, 2, 3, \"a\"}{\"a\", 3, 2, 1.5}"},
        {"setm va00 {1 2 3} revl va00 outm va00 outv lenl va00", "{3, 2, 1}3"},
        {"setm va00 {1 \"x\" 3.0 {4}} outv fndl va00 3 outv fndl va00 {4} outv fndl va00 \"y\"",
         "23-1"},
        {"setm va00 {{1 2} 3} setv elem elem va00 0 1 9 outm va00 outv elem va00 1",
         "{{1, 9}, 3}3"},
        {"setm va00 {1} outv elem va00 -1", "Index number outside list", failed},
        {"outv elem va00 0", "Value is not a list", failed},
        {"setm va00 {1 {2}} setm va01 va00 setv elem elem va00 1 0 5 outm va01", "{1, {2}}"},
        {"setl va00 addl va00 va00 outm va00", "{{}}"},
    });
}

TEST(Lists, LoopOverItems) {
    CheckScripts({
        {"setm va00 {5 \"b\" 7} elst va01 va02 va00 outv va02 outm va01 next outs \".\"",
         "051b27."},
        {"setl va00 elst va01 va02 va00 outv 1 next outs \".\"", "."},
        {"setm va00 {1 2} elst va01 va02 va00 mulv elem va00 va02 5 next outm va00", "{5, 10}"},
        {"setm va00 {1 2} elst va01 va02 va00 elst va03 va04 va00 outv va03 next next", "1212"},
        {"setm va00 {{1 2} {3}} elst va01 va02 va00 elst va03 va04 va01 outv va03 next next",
         "123"},
        {"setm va00 {1 2} elst va01 va02 va00 addl va00 1 next", "List length cannot change",
         failed},
        {"setm va00 {1 2} elst va01 va02 va00 setm va03 va00 setm va00 va03 outv va01 next", "12"},
        {"setm va00 {1 2} elst va01 va02 va00 setm va00 {3 4} next", "List length cannot change",
         failed},
        {"setm va00 {1 2} elst va01 va02 va00 setm va00 {3 4} setm va00 {1 2} next",
         "List length cannot change", failed},
        {"setm va00 {1 2} elst va00 va02 va00 next", "ELST loop variable cannot be", failed},
        {"setm va00 {{1} 2} elst elem va00 1 va02 elem va00 0 next outm va00", "{{1}, 1}"},
        {"setm va00 {{1} 2} elst elem va00 1 va02 va00 next", "ELST loop variable cannot be",
         failed},
    });
}

TEST(Lists, KeepTheirLimits) {
    const std::string nested99 = std::string(99, '{') + std::string(99, '}');
    const std::string grow = "setm va00 {" + nested99 + "} ";  // a hundred levels
    CheckScripts({
        {"setm va00 {" + nested99 + "}", ""},
        {"setm va00 {{" + nested99 + "}}", "List is nested too deeply", failed},
        {grow + "setl va01 addl va01 va00", "List is nested too deeply", failed},
        {grow + "setm va01 {1} setm elem va01 0 va00", "List is nested too deeply", failed},
        {"setm va01 {1} setm elem va01 0 " + nested99, ""},
    });
}

// What has been stored stays readable, and can be made smaller.
TEST(Lists, AndTextsStopBeforeTheMemoryEnds) {
    const char* full = "The texts and lists of all scripts together have reached";
    const std::size_t limit = std::exchange(ValueMemory::limit, 1 << 20);
    CheckScripts({
        {"sets va00 \"a\" reps 60 adds va00 va00 repe", full, failed},
        {"setl va00 addl va00 1 reps 60 addl va00 va00 addl va00 va00 repe", full, failed},
        {"sets va00 \"a\" reps 15 adds va00 va00 repe outv strl va00", "32768"},
    });
    ValueMemory::limit = limit;
}
