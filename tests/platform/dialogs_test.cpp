#include "platform/dialogs.h"

#include <gtest/gtest.h>

#include <string>

TEST(Dialogs, FitOnTheScreen) {
    const std::string word(60, 'w'), path(250, 'p');
    std::string manyLines;
    for (int i = 0; i < 41; ++i)
        manyLines += "line\n";
    const struct {
        std::string text, shown;
    } rows[] = {
        {"", ""},
        {"One.\n\n  Two.\n", "One.\n\n  Two."},
        {"\tinst\n\t\touts", "    inst\n        outs"},
        {word + ".  " + word + " end\nNew", word + ". \n" + word + " end\nNew"},
        {path, path.substr(0, 100) + "\n" + path.substr(0, 100) + "\n" + path.substr(0, 50)},
        {path.substr(0, 100) + "\nNew", path.substr(0, 100) + "\nNew"},
        {manyLines, manyLines.substr(0, 200) + "..."},
    };
    for (const auto& row : rows)
        EXPECT_EQ(FitIntoDialog(row.text), row.shown);
}
