/*
 * Runs the same script with its operands in different places and requires the same answer. Each
 * combination runs once with GAME variables, which gives the expected result, and then with
 * numbered variables and with a literal, so the test holds no results of its own.
 */
#include "script/quick_commands.h"

#include "script/request_table.h"
#include "world/world.h"

namespace {

std::string PutIn(std::string script, const std::string& a, const std::string& b) {
    // The search starts anew after each replacement, so a name that held its own letter would
    // never let it end. Scripts must have no other capital A or B.
    for (const auto& [letter, name] : {std::pair('A', a), std::pair('B', b)}) {
        for (std::size_t at; (at = script.find(letter)) != std::string::npos;)
            script.replace(at, 1, name);
    }
    return script;
}

// What stands in numbered variables, or in the script, goes one of the quick ways. What stands in
// GAME variables never does.
TEST(QuickCommands, AnswerAsTheHandlersDo) {
    World world;
    const char* const scripts[] = {
        "setv A B",
        "addv A B",
        "subv A B",
        "mulv A B",
        "modv A B",
        "doif A eq B outv 1 elif A lt B outv 2 else outv 3 endi",
        "doif A ne B outv 1 endi doif A ge B outv 2 endi doif A le B outv 3 endi",
        "doif A gt B and A gt 0 or B eq 7 outv 1 endi",
        "setv va02 0 loop addv va02 1 untl A lt B or va02 ge 3 outv va02",
    };
    // 16777217 is the first whole number that a float can't hold, and 3000000000 exceeds a 32-bit
    // integer.
    const char* const values[] = {"0",   "1",    "-3",   "7",          "2147483647",  "-2147483648",
                                  "0.0", "0.75", "-2.5", "16777217.0", "3000000000.0"};
    for (const std::string script : scripts) {
        for (const std::string left : values) {
            for (const std::string right : values) {
                const std::string whole = "setv A " + left + ' ' + script + " outv A";
                const std::string first = "execute\nsetv B " + right + ' ';
                const RequestAnswer slow =
                    RunRequest(PutIn(first + whole, "game \"a\"", "game \"b\""));
                // The second way writes the right value in place of B and so leaves out first,
                // since setv can't assign to a literal.
                for (const RequestAnswer& quick :
                     {RunRequest(PutIn(first + whole, "va00", "va01")),
                      RunRequest(PutIn("execute\n" + whole, "va00", right))}) {
                    EXPECT_EQ(quick.code, slow.code) << whole << ' ' << right;
                    // Behind an error stands the place in the script, which differs.
                    if (quick.code == 0) {
                        EXPECT_EQ(quick.text, slow.text) << whole << ' ' << right;
                    }
                }
            }
        }
    }
}

}  // namespace
