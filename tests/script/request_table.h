#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "script/request.h"

// Script tests are tables. Each row is a script and what it answers; a row that ends in an error
// gives the error's text instead, without the excerpt of the script behind it:
//
//     TEST(Arithmetic, Adds) {
//         CheckScripts({{"setv va00 2 addv va00 1.5 outv va00", "3.500000"},
//                       {"divv va00 0", "Division by zero", failed}});
//     }
//
// The values that a script writes run together: 1 and 10 look like 11 and 0. Where the answer
// begins with a bar, as "|1|10" does, there is one before each of them.
constexpr int failed = 1;

struct ScriptRow {
    std::string script;
    std::string answer;
    int code = 0;
};

inline std::string WriteBars(std::string script) {
    const std::string bar = "outs \"|\" ";
    for (std::size_t at = 0; (at = script.find("out", at)) != script.npos; ++at) {
        if (script.compare(at, 5, "outv ") != 0 && script.compare(at, 5, "outs ") != 0) continue;
        script.insert(at, bar);
        at += bar.size();
    }
    return script;
}

inline void CheckScripts(const std::vector<ScriptRow>& rows) {
    for (const ScriptRow& row : rows) {
        const bool hasBars = row.answer.starts_with('|');
        RequestAnswer answer =
            RunRequest("execute\n" + (hasBars ? WriteBars(row.script) : row.script));
        if (answer.code == failed && row.code == failed) {
            answer.text.resize(std::min(answer.text.size(), row.answer.size()));
        }
        EXPECT_EQ(answer.text, row.answer) << row.script;
        EXPECT_EQ(answer.code, row.code) << row.script;
    }
}
