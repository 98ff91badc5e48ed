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
constexpr int failed = 1;

struct ScriptRow {
    std::string script;
    std::string answer;
    int code = 0;
};

inline void CheckScripts(const std::vector<ScriptRow>& rows) {
    for (const ScriptRow& row : rows) {
        RequestAnswer answer = RunRequest("execute\n" + row.script);
        if (answer.code == failed && row.code == failed) {
            answer.text.resize(std::min(answer.text.size(), row.answer.size()));
        }
        EXPECT_EQ(answer.text, row.answer) << row.script;
        EXPECT_EQ(answer.code, row.code) << row.script;
    }
}
