#include "script/request_table.h"

TEST(Arithmetic, FollowsTheKindsOfItsNumbers) {
    CheckScripts({
        {"setv va00 1 outv va00 setv va00 1.5 outv va00 setv va00 2 outv va00", "11.5000002"},
        {"setv va00 2 addv va00 1.5 outv va00", "3.500000"},
        {"setv va00 2.5 addv va00 1 outv va00", "3.500000"},
        {"addv va00 3 outv va00", "3"},
        {"sets va00 \"x\" addv va00 1 outv va00", "1.000000"},
        {"setv va00 2147483647 addv va00 1 outv va00", "-2147483648"},
        {"setv va00 -2147483647 subv va00 2 outv va00", "2147483647"},
        {"setv va00 65536 mulv va00 65536 outv va00", "0"},
        {"setv va00 7 divv va00 2 outv va00 setv va00 -7 divv va00 2 outv va00", "3-3"},
        {"setv va00 7 divv va00 2.0 outv va00", "3.500000"},
        {"setv va00 -2147483648 divv va00 -1 outv va00", "-2147483648"},
        {"setv va00 1 divv va00 0", "Division by zero", failed},
        {"setv va00 1 divv va00 -0.0", "Division by zero", failed},
        {"setv va00 -7 modv va00 3 outv va00 setv va00 7 modv va00 -3 outv va00", "-11"},
        {"setv va00 7 modv va00 2.6 outv va00", "1"},
        {"setv va00 -2147483648 modv va00 -1 outv va00", "0"},
        {"setv va00 7 modv va00 0.4", "Division by zero", failed},
        {"setv va00 1.5 modv va00 1", "The variable must hold a whole number", failed},
        {"setv va00 12 andv va00 10 outv va00 orrv va00 3 outv va00 notv va00 outv va00",
         "|8|11|-12"},
        {"setv va00 0.0 negv va00 outv va00 setv va01 -2147483648 absv va01 outv va01",
         "-0.000000-2147483648"},
        {"sets va00 \"x\" negv va00", "Expected a number", failed},
        {"sets va00 \"a\" adds va00 \"b\" adds va00 va00 outs va00", "abab"},
        {"setv va00 1 adds va00 \"b\"", "Expected a text", failed},
        {"seta va00 targ seta va01 va00 setv va01 va00", "Expected a number", failed},
    });
}
