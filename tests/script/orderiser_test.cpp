/*
 * Feeds script source to the compiler and checks what it gives back: the code, the places where
 * conditions may stop early, the source position behind an address, and the error with its
 * position. Good source is compared as code values or as a printed listing. Bad source must give
 * an empty handle, after which the same Orderiser still holds the error text and position.
 */
#include "script/orderiser.h"

#include <gtest/gtest.h>

#include "foundation/catalogue.h"
#include "support/print_script.h"

namespace {

// Code as its 16-bit values; 32-bit ones take two.
std::vector<int> Compile(const std::string& source) {
    Orderiser compiler;
    const ScriptHandle script = compiler.OrderFromVXS(source);
    if (!script) {
        ADD_FAILURE() << source << ": " << compiler.GetErrorText();
        return {};
    }
    std::vector<int> values;
    // The low byte of each value comes first, so the bytes 0x61 0x62 become 0x6261. The code must
    // have an even length, since each step reads two bytes.
    for (std::size_t i = 0; i < script->code.size(); i += 2) {
        values.push_back(script->code[i] | script->code[i + 1] << 8);
    }
    return values;
}

// The row with else has no word for goTo in its source: the compiler puts it before the else, so
// that a branch that was taken goes on behind the endi.
enum { goTo = 16, stop = 17, gsub = 18 };

TEST(Orderiser, WritesTheCodeOfEveryForm) {
    const struct {
        const char* source;
        // Jumps count bytes while a row lists 16-bit values, so a jump is twice the index of its
        // target: the 22 of the first doif means value 11, counted from 0, which is the 3 of endi.
        std::vector<int> code;
    } rows[] = {
        {"", {stop}},
        {" * only a comment", {stop}},
        // Numbers, and the tables that a word is sought in
        {"wait 5", {37, 0, 5, 0, stop}},
        {"WAIT 1.5", {37, 1, 0, 0x3fc0, stop}},
        {"wait %101 wait 'a' wait -", {37, 0, 5, 0, 37, 0, 97, 0, 37, 0, 0, 0, stop}},
        {"setv va01 scle", {31, 1, 7, 4, stop}},  // a float function first
        {"setv va01 va02", {31, 1, 3, 2, stop}},
        {"outs \"abc\" outs \"\"", {75, 2, 0x6261, 0x63, 75, 2, 0, stop}},
        {"outs \"ab\\0c\"", {75, 2, 0x6261, 0, stop}},
        {"outm {1 {} \"x\"}", {78, 8, 3, 0, 0, 1, 0, 8, 0, 0, 2, 'x', stop}},
        {"anim [1 2 3] anim []", {38, 3, 0, 0x201, 3, 38, 0, 0, stop}},
        {"targ ownr targ va00", {20, 6, 1, 20, 3, 0, stop}},
        {"gids gnus 1 2", {290, 2, 0, 1, 0, 0, 2, 0, stop}},
        // Blocks. Each jump holds the position where it goes on.
        {"doif 1 = 1 endi", {0, 22, 0, 0, 1, 0, 1, 0, 1, 0, 0, 3, stop}},
        {"doif va00 eq 1 inst else slow endi",
         {0, 28, 0, 3, 0, 1, 0, 1, 0, 0, 34, goTo, 38, 0, 2, 36, 0, 35, 3, stop}},
        {"enum 1 2 3 inst next", {4, 26, 0, 0, 1, 0, 0, 2, 0, 0, 3, 0, 34, 8, stop}},
        {"elst va00 va01 va02 inst next", {133, 16, 0, 0, 1, 2, 34, 134, stop}},
        {"reps 2 repe loop untl va00 = 0 loop ever",
         {9, 0, 2, 0, 10, 11, 12, 3, 0, 1, 0, 0, 0, 0, 11, 13, stop}},
        {"gsub x stop subr x retn", {gsub, 10, 0, stop, 14, 19, stop}},
    };
    for (const auto& row : rows)
        EXPECT_EQ(row.code, Compile(row.source)) << row.source;
}

TEST(Orderiser, CanBeReadBack) {
    Orderiser compiler;
    const ScriptHandle script = compiler.OrderFromVXS(
        "doif va00 = 1 and unid <> 2 new: simp 1 2 3 \"a\" 1 0 0 endi outm {1 2.5}");
    ASSERT_TRUE(script) << compiler.GetErrorText();
    EXPECT_EQ(PrintScript(*script),
              "0: DOIF ->78 VA00 = 1 and (else to 32) UNID <> 2 then\n"
              "34: NEW: SIMP 1 2 3 \"a\" 1 0 0\n"
              "78: ENDI\n"
              "80: OUTM list of 2 1 2.5f\n"
              "100: STOP\n"
              "102: STOP\n");
}

TEST(Orderiser, TellsWhereConditionsMayStopEarly) {
    Orderiser compiler;
    const ScriptHandle script =
        compiler.OrderFromVXS("doif va00 = 1 and va01 = 2 or va02 = 3 endi");
    // Opcode and jump 6 bytes, each comparison 12, each connective 2.
    const std::vector<std::pair<std::int32_t, std::int32_t>> expected = {{20, 32}, {34, 46}};
    // The first comparison fills bytes 6 to 18 and its connective 18 to 20. Each pair gives the
    // start and end of a comparison behind a connective: the second runs from 20 to 32, the third,
    // behind the two bytes of the or, from 34 to 46.
    EXPECT_EQ(expected, script->shortCircuits);
}

TEST(Orderiser, RemembersTheSourceOfStatements) {
    Orderiser compiler;
    const ScriptHandle script = compiler.OrderFromVXS("  inst * fast\n wait 1\nslow");
    EXPECT_EQ(2, script->debugInfo->PositionOfAddress(0));
    EXPECT_EQ(15, script->debugInfo->PositionOfAddress(2));
    // Address 6 lies inside wait, whose code fills bytes 2 to 10, and still answers with the start
    // of that statement.
    EXPECT_EQ(15, script->debugInfo->PositionOfAddress(6));
    EXPECT_EQ(22, script->debugInfo->PositionOfAddress(10));
}

TEST(Orderiser, ReportsTheFirstError) {
    const struct {
        int number;
        // Counted in characters from 0, this is where the offending word begins, or the end of the
        // source when something is left open, as in the loop at 10.
        std::int32_t position;
        std::string source;
    } rows[] = {
        {0, 5, "inst \"open"},
        {0, 5, "outs \"tab\t\""},
        {1, 5, "inst blah"},
        {1, 0, "5"},
        {2, 10, "loop inst "},
        {3, 5, "outs 5"},
        {4, 5, "new: blah"},
        {4, 5, "new: 5"},
        {5, 5, "setv 5 5"},
        {6, 5, "wait \"x\""},
        {6, 5, "wait 1.2.3"},
        {6, 5, "wait %" + std::string(32, '1')},
        {7, 5, "targ 5"},
        {8, 10, "doif va00 va01"},
        {9, 5, "gsub 5"},
        {11, 5, "gsub NAME subr name"},
        {11, 5, "loop elif 1 = 1 untl 1 = 1"},
        {12, 0, "endi"},
        {12, 0, "ever"},
        {13, 5, "loop endi"},
        {14, 12, "doif 1 = 1  next"},
        {15, 7, "reps 2 ever"},
        {16, 5, "loop repe"},
        {17, 13, "subr x  subr x"},
        {18, 5, "anim 5"},
        {19, 8, "anim [1 256]"},
        {19, 6, "anim [-1]"},
        {21, 8, "anim [1 x]"},
        {20, 8, "outm {1 "},
        {20, 5, "outm inst"},
        {6, 5, "wait " + std::string(512, '1')},
    };
    for (const auto& row : rows) {
        Orderiser compiler;
        EXPECT_FALSE(compiler.OrderFromVXS(row.source)) << row.source;
        std::string text = Catalogue::Instance().Get("orderiser", row.number);
        // The compiler may fill in placeholders, so only the part before the first % is compared.
        // Without one, find gives npos and the whole text stays.
        text.resize(std::min(text.size(), text.find('%')));
        EXPECT_TRUE(compiler.GetErrorText().starts_with(text))
            << row.source << ": " << compiler.GetErrorText();
        EXPECT_EQ(row.position, compiler.GetErrorPosition()) << row.source;
    }
}

// Scripts come from other people.
TEST(Orderiser, LimitsNesting) {
    Orderiser compiler;
    const std::string lists(101, '{');
    // A depth of 101 lists still compiles; the far longer sources below must come back as an
    // ordinary failed compile.
    EXPECT_TRUE(compiler.OrderFromVXS("outm " + lists + std::string(101, '}')));
    EXPECT_FALSE(compiler.OrderFromVXS("outm " + std::string(100000, '{')));
    std::string functions = "wait";
    for (int i = 0; i < 100000; ++i)
        functions += " abba rand";
    EXPECT_FALSE(compiler.OrderFromVXS(functions));
}

}  // namespace
