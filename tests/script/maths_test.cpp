/*
 * Runs tables of one-line scripts through CheckScripts and compares what they write, for
 * trigonometry, roots, rounding, random numbers and a command that has to wait.
 */
#include "script/request_table.h"

TEST(Maths, WorksInDegrees) {
    CheckScripts({
        {"outv sin_ 90 outv atan 1 outv acos 0", "1.00000045.00000090.000000"},
        {"outm cos_ 90", "4.48966e-11"},  // not exactly 0: the circle is a little short
        {"outv dist 0 0 3 4 outv dsqp 0 0 3 4 outv sqrt 0", "5.00000025.0000000.000000"},
        {"outv sqrt -1", "", failed},
        {"outv ftoi 2.5 outv ftoi 3.5 outv ftoi -2.5 outv itof 2", "24-22.000000"},
    });
}

// Equal bounds leave rand one answer, so 5 5 gives 5; reversed bounds are accepted too.
TEST(Waiting, IsAnErrorInScriptsThatRunInOneGo) {
    CheckScripts({
        {"wait 1", "This command has to wait", failed},
        {"outv rand 5 5 setv va00 rand 10 1 doif va00 ge 1 and va00 le 10 outs \"y\" endi", "5y"},
        {"setv va00 rndf 2 1 doif va00 ge 1 and va00 le 2 outs \"y\" endi", "y"},
    });
}
